/*
 * Connects the menu commands with the outline in shown_script. The editing commands go through
 * on_shown_script, which does nothing without an open script and refreshes the list after the
 * work. Copying takes one unbroken stretch of the script's bytes into copied_tokens; cutting
 * deletes as far as that stretch went, and pasting puts it in front of the selected row. The
 * condition source at the end reports the same state, for commands that depend on it.
 */
#include "palettes/scripts/script_list.h"

#include "foundation/dialogs/messages.h"
#include "palettes/scripts/script_outline.h"
#include "platform/windows/cursors.h"
#include "script/recorder/recording.h"
#include "script/recorder/script_chooser.h"
#include "script/sessions/script_library.h"
#include "shell/commands/commands.h"
#include "shell/commands/conditions.h"

#include <algorithm>
#include <climits>

// The commands that make, open and close the script of the list, and its own clipboard.

namespace canvora {

namespace {

constexpr int open_title = 468;
constexpr int steps_do_not_adjoin = 25;     // in string list 32

// Not cleared when a script closes, so tokens can be carried from one script to another.
std::vector<uint8_t> copied_tokens;         // with their marks, so they come back selected

void new_script_command(const CommandArgs&)
{
    std::string name;
    if (!script_library.sessions || !ask_session_name(name))
        return;
    // A recording to which nothing is added here is stored like any other session, which gives the
    // new script its place in the library.
    std::unique_ptr<Recording> recording = create_recording_stream(SessionKind::script);
    if (!recording) {
        show_message(script_not_saved);
        return;
    }
    const int number = store_recorded_session(std::move(recording), name);
    make_blank_session_thumbnail(number);
    show_script_in_list(number);
}

void open_script_command(const CommandArgs&)
{
    // A negative number opens nothing. The library is asked about after the dialog, not before it.
    if (const int number = script_chooser_dialog(open_title); number >= 0 && script_library.sessions)
        show_script_in_list(number);
}

// Copies the selected tokens up to the first gap between them. Returns the row of the last one, or -1.
int copy_script_items()
{
    const ScriptSelection selection = shown_script.selection;
    if (selection.count == 0)
        return -1;
    const std::vector<ScriptRow>& rows = shown_script.rows;
    size_t last = size_t(selection.first);
    const uint32_t start = rows[last].address;
    uint32_t end = start;
    // Goes on over selected rows, over fields, and over tokens inside the stretch taken so far. If
    // a selected token covers bytes 0 to 40, an unselected one at 12 is passed as part of it,
    // while an unselected one at 40 ends the copy.
    for (size_t i = last; i < rows.size() && (rows[i].selected || !rows[i].is_token() || rows[i].address < end); ++i) {
        if (rows[i].selected) {
            last = i;
            // A selected token inside another ends before the outer one does, so the end must
            // never move back.
            end = std::max(end, rows[i].end());
        }
    }
    copied_tokens.assign(shown_script.bytes.begin() + start, shown_script.bytes.begin() + end);
    // Selected rows remain behind the gap. The user is told, but the first stretch stays copied.
    if (int(last) != selection.last)
        debug_message_by_index(steps_do_not_adjoin);
    return int(last);
}

void cut_script_items_command()
{
    if (const int last = copy_script_items(); last >= 0)
        delete_selected_script_items(shown_script, last);
}

void paste_script_items_command()
{
    const ScriptSelection selection = shown_script.selection;
    // There has to be exactly one row to paste in front of, unless the script is empty, when the
    // tokens go in at address 0.
    if (copied_tokens.empty() || (selection.count != 1 && !shown_script.rows.empty()))
        return;
    const uint32_t address = selection.count == 1 ? shown_script.rows[size_t(selection.first)].address : 0;
    // The address is taken above because this clears the selection. With the old marks gone, the
    // pasted tokens are left as the selected ones. If deselecting fails, nothing is inserted.
    if (deselect_script_rows(shown_script))
        insert_script_items(shown_script, address, copied_tokens);
}

// `work` is the function itself, and its result is ignored, so copy_script_items fits although it
// returns a row.
template <auto work> void on_shown_script(const CommandArgs&)
{
    if (!shown_script.file)
        return;
    mtb_set_cursor(get_cursor(busy_cursor));
    work();
    refresh_script_list();
}

// INT_MAX sets no last row, unlike cutting, so selected rows behind a gap go too.
void clear_script_items_command() { delete_selected_script_items(shown_script, INT_MAX); }
void select_all_script_items_command() { select_script_rows(shown_script, 0, INT_MAX, false); }
void deselect_script_items_command() { deselect_script_rows(shown_script); }

}  // namespace

void register_script_list_commands()
{
    static constexpr Command commands[] = {
        {"New Script", new_script_command},
        {"Open Script", open_script_command},
        {"Close Script", [](const CommandArgs&) { close_script_in_list(); }},
        {"Cut Script List Item", on_shown_script<cut_script_items_command>},
        {"Copy Script List Item", on_shown_script<copy_script_items>},
        {"Paste Script List Item", on_shown_script<paste_script_items_command>},
        {"Clear Script List Item", on_shown_script<clear_script_items_command>},
        {"Select All Script List Items", on_shown_script<select_all_script_items_command>},
        {"Deselect Script List Item", on_shown_script<deselect_script_items_command>},
    };
    register_commands(commands);
    add_condition_source([](Conditions& now) {
        now[Condition::script_open] = shown_script.file != nullptr;
        now[Condition::script_item_selected] = shown_script.selection.count > 0;
        // The copied tokens outlive the script, so an open script is asked for as well.
        now[Condition::script_items_copied] = shown_script.file && !copied_tokens.empty();
    });
}

}  // namespace canvora
