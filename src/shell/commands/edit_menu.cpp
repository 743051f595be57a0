/*
 * Names the first two items of the Edit menu after the newest steps in the current picture's undo
 * history. Without a picture or without steps an item gets the text that says it is impossible.
 * Only texts change here, not whether the items are enabled.
 */
#include "shell/commands/edit_menu.h"

#include "foundation/dialogs/messages.h"
#include "picture/document/picture.h"
#include "picture/undo/undo_record.h"
#include "platform/controls/menus.h"
#include "platform/files/resources.h"
#include "shell/commands/menu_bar.h"

namespace canvora {

static constexpr int undo_item = 1, redo_item = 2;
static constexpr int16_t step_names = 17;
static constexpr int undo_text = 68, redo_text = 69, cannot_undo_text = 70, cannot_redo_text = 392;

static std::string name_of(const UndoRecord& step)
{
    // A step's own name wins over the one from the string list.
    return step.custom_name.empty() ? mtb_get_indexed_string(step_names, step.name_index) : step.custom_name;
}

static std::string item_text(const std::vector<std::unique_ptr<UndoRecord>>* steps, int verb, int impossible)
{
    if (!steps || steps->empty())
        return mtb_get_indexed_string(general_strings, impossible);
    // The newest step is at the back of either list.
    const std::string name = name_of(*steps->back());
    // A nameless step leaves the verb alone, without a trailing space.
    return mtb_get_indexed_string(general_strings, verb) + (name.empty() ? "" : " " + name);
}

void update_edit_menu()
{
    Menu* menu = mtb_get_menu_handle(edit_menu);
    const UndoHistory* history = current_picture ? &current_picture->history : nullptr;
    if (!menu)
        return;
    mtb_set_menu_item_text(menu, undo_item, item_text(history ? &history->undo : nullptr, undo_text, cannot_undo_text));
    mtb_set_menu_item_text(menu, redo_item, item_text(history ? &history->redo : nullptr, redo_text, cannot_redo_text));
}

}  // namespace canvora
