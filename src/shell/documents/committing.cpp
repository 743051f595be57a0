#include "shell/documents/committing.h"

#include "foundation/dialogs/adjust_menus.h"
#include "foundation/dialogs/dialog_tools.h"
#include "foundation/dialogs/messages.h"
#include "picture/document/picture.h"
#include "platform/files/resources.h"
#include "script/recorder/recording.h"
#include "script/tokens/command_registry.h"
#include "shell/preferences/preferences.h"

namespace canvora {

constexpr int16_t commit_dialog = 155;
constexpr int first_kind_name = 720;        // general strings, by ObjectKind
constexpr int cannot_commit = 724;

ObjectCommit object_commits[4];

bool needs_commit(const Cruiser& object)
{
    const ObjectCommit& row = object_commits[int(object.kind)];
    return object.kind != ObjectKind::image || (row.is_pending && row.is_pending(object));
}

bool commit_to_image_floater(Cruiser& object)
{
    if (!needs_commit(object))
        return true;
    const ObjectCommit& row = object_commits[int(object.kind)];
    if (!row.commit) {
        show_message(cannot_commit);
        return false;
    }
    const bool is_current = current_picture && current_picture->current_cruiser == &object;
    if (const RecordingPause pause; !row.commit(object))
        return false;
    if (is_current)
        record_command("commit_to_floater");
    adjust_menus();
    return true;
}

static bool user_agrees_to_commit(ObjectKind kind)
{
    enum { ok = 1, cancel = 2, never_ask_box = 4 };
    mtb_set_param_text(mtb_get_indexed_string(general_strings, first_kind_name + int(kind)));
    Dialog* dialog = show_dialog(commit_dialog);
    if (!dialog)
        return false;
    int item = 0;
    while ((item = next_dialog_hit()) > cancel)
        toggle_dialog_item(dialog, item);
    const bool never_again = item == ok && dialog_item_value(dialog, never_ask_box);
    mtb_dispose_dialog(dialog);
    if (never_again) {
        general_prefs.ask_before_committing = false;
        save_general_prefs();
    }
    return item == ok;
}

bool confirm_commit_before_edit(Cruiser& object)
{
    const bool asks = needs_commit(object) && object_commits[int(object.kind)].commit && general_prefs.ask_before_committing;
    return (!asks || user_agrees_to_commit(object.kind)) && commit_to_image_floater(object);
}

void register_committing()
{
    static constexpr ScriptCommand commands[] = {
        {"commit_to_floater", needs_document, "", {},
         [](const PlayedToken&) {
             Cruiser* object = current_picture->current_cruiser;
             return !object || commit_to_image_floater(*object);
         }},
    };
    register_script_commands(commands);
}

}  // namespace canvora
