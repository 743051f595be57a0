/*
 * Runs the open and save dialogs, each as a modal loop around a shared file panel. A dialog is
 * built from its plan, bound to a panel that lists folders, and shown; then each item hit goes to
 * a handler that returns true when the dialog is to end. When opening, the choice is worked out
 * anew after each hit, from the list or else from the typed name. When saving, the name field
 * decides, and the list only fills it. The result must be complete before the panel is finished,
 * since that frees the dialog.
 */
#include "platform/base/bytes.h"
#include "platform/controls/look.h"
#include "platform/dialogs/dialog_focus.h"
#include "platform/dialogs/dialog_plan.h"
#include "platform/dialogs/file_panel.h"
#include "platform/files/resources.h"

#include <algorithm>
#include <cctype>
#include <cerrno>
#include <cstring>
#include <sys/stat.h>
#include <utility>

namespace canvora {

namespace {

constexpr int16_t open_dialog_id = 1600, save_dialog_id = 1601, new_folder_dialog_id = 1603;
constexpr int16_t replace_alert = 1601, not_found_alert = 1603, no_new_folder_alert = 1604;
constexpr int16_t panel_strings = 1600;
constexpr int all_readable_files = 1;
// Extra buttons take the numbers from `first_extra` up without gaps: the second one is item 14.
enum OpenItem {
    preview_item = 6, types_label = 7, types_item = 8, check_item = 9, note_item = 10, open_name_item = 12, first_extra = 13,
};
enum SaveItem { name_item = 8, save_type_label = 9, save_type_item = 10, new_folder_item = 11 };
constexpr size_t longest_path = 4095;

bool exists(const FileSpec& file)
{
    FileInfo info;
    return mtb_pb_get_file_info(file, info);
}

void tell_not_found(const std::string& name)
{
    mtb_set_param_text(name);
    mtb_alert(not_found_alert, AlertStyle::stop, nullptr);
}

// With a first line, value 1 is that line and value 2 is types[0]; without one, value 1 is
// types[0]. The item must have a control, so callers skip this when the popup was left out.
void fill_type_popup(Dialog* dialog, int item, const std::string& first_line, const std::vector<uint32_t>& types)
{
    auto menu = std::make_unique<Menu>();
    if (!first_line.empty())
        append_menu_item(menu.get(), {.text = first_line});
    for (uint32_t type : types)
        append_menu_item(menu.get(), {.text = filter_text_of_type(type)});
    dialog_item(dialog, item).control->menu = std::move(menu);
    set_dialog_item_value(dialog, item, 1);
}

// Open

struct OpenState {
    // Borrowed from the caller for as long as the dialog runs.
    const FileDialogOptions* options = nullptr;
    FileChoice choice;
    int only_type = 0;      // of the options' types, from 1; 0 = all of them
};

// Holds only for panels of the open dialog; the save dialog sets no state.
OpenState& open_state(const FilePanel& panel) { return *static_cast<OpenState*>(panel.ref_value); }

// Asked about files only; the panel keeps folders without asking.
bool is_wanted(const FilePanel& panel, const FileInfo& file)
{
    const OpenState& state = open_state(panel);
    const std::vector<uint32_t>& types = state.options->types;
    if (state.only_type)
        return file.type == types[size_t(state.only_type - 1)];
    return types.empty() || std::find(types.begin(), types.end(), file.type) != types.end();
}

// Installed only when there is a preview function, so that isn't tested here. Erasing first
// removes the old picture when no file is chosen any more.
void draw_preview(Dialog* dialog, int item)
{
    const OpenState& state = open_state(*static_cast<FilePanel*>(dialog->ref_value));
    const Rect& rect = dialog_item(dialog, item).rect;
    mtb_erase_rect(rect);
    if (!state.choice.file.name.empty())
        state.options->preview(state.choice.file, rect);
}

// Leaves out what the caller doesn't use, before the dialog is laid out.
Dialog* new_open_dialog(const FileDialogOptions& options)
{
    std::optional<DialogPlan> plan = get_dialog_plan(open_dialog_id);
    if (!plan)
        return nullptr;
    const int extra_count = int(options.extra_buttons.size());
    // A popup with fewer than two types offers no choice. With two extra buttons the items 13 and
    // 14 stay and those from 15 on go.
    const auto unused = [&](const DialogPart& part) {
        switch (part.item) {
        case preview_item: return !options.preview;
        case check_item:
        case note_item: return options.check_box.empty();
        case types_label:
        case types_item: return options.types.size() < 2;
        default: return part.item >= first_extra + extra_count;
        }
    };
    std::erase_if(plan->parts, unused);
    for (DialogPart& part : plan->parts) {
        // The surplus buttons are gone by now, so the index stays within `extra_buttons`.
        if (part.item >= first_extra)
            part.text = options.extra_buttons[size_t(part.item - first_extra)];
        if (part.item == check_item)
            part.text = options.check_box;
    }
    plan->title = options.prompt;
    return new_dialog_from_plan(std::move(*plan), nullptr);
}

std::string typed_name(const FilePanel& panel) { return mtb_get_dialog_item_text(panel.dialog, open_name_item); }

// The file that is chosen in the list, or else the one that was typed. No name: there is none.
FileSpec file_to_open(const FilePanel& panel)
{
    // A chosen folder gives no name, but the result still holds the panel's folder, which the
    // caller gets when an extra button ends the dialog.
    if (const FileInfo* entry = chosen_entry(panel))
        return panel_file(panel, entry->is_folder ? "" : entry->name);
    const FileSpec typed = path_to_spec(typed_path(panel, typed_name(panel)));
    FileInfo info;
    return mtb_pb_get_file_info(typed, info) && !info.is_folder ? typed : panel_file(panel, "");
}

// A path that is begun in the list goes on in the name field.
bool open_filter(Dialog* dialog, Event& event, int& item)
{
    // Only while no field is active; inside a field these are ordinary characters. The event isn't
    // consumed here, so the character itself still reaches the field.
    const char32_t c = event_character(event);
    if (event.kind == key_down && (c == '/' || c == '~') && dialog->edit_field < 0)
        select_dialog_text(dialog, open_name_item);
    return panel_filter(dialog, event, item);
}

void show_choice(FilePanel& panel)
{
    OpenState& state = open_state(panel);
    const FileSpec old_file = std::exchange(state.choice.file, file_to_open(panel));
    // Any typed text is enough, even if it names no file: pressing the button then enters a folder
    // or reports that nothing was found.
    enable_dialog_item(panel.dialog, panel_confirm, chosen_entry(panel) || !typed_name(panel).empty());
    mtb_set_dialog_item_text(panel.dialog, note_item, state.choice.note);
    for (int i = 0; i < int(state.options->extra_buttons.size()); ++i)
        enable_dialog_item(panel.dialog, first_extra + i, state.choice.buttons_on);
    // Fields are hit at each change, so the preview is redrawn only when another file results.
    if (state.options->preview && state.choice.file != old_file)
        invalidate_dialog_item(panel.dialog, preview_item);
}

// True when the dialog ends.
bool open_item_hit(FilePanel& panel, int item, FileReply& reply)
{
    OpenState& state = open_state(panel);
    const FileDialogOptions& options = *state.options;
    // Item 0 means that the program is to quit. `reply.good` is still false, as on Cancel.
    if (item == panel_cancel || item == 0)
        return true;
    const bool taken = panel_item_hit(panel, item);
    // The name field follows the list. After a change of folder, at most the folder just left is
    // selected, so the field is emptied.
    if (taken || item == panel_files) {
        const FileInfo* entry = chosen_entry(panel);
        mtb_set_dialog_item_text(panel.dialog, open_name_item, entry && !entry->is_folder ? entry->name : "");
    }
    if (taken)
        return false;
    ListBox& files = *dialog_item(panel.dialog, panel_files).list;
    if (item == open_name_item) {
        // A selected row would win over the typed name in file_to_open, so typing clears it.
        files.selected = -1;
        invalidate_dialog_item(panel.dialog, panel_files);
    } else if (item == panel_confirm && state.choice.file.name.empty()) {
        // No file is chosen, so the text can still name a folder to enter. This case must precede
        // the plain confirm below, which would just do nothing.
        if (open_if_folder(panel, typed_path(panel, typed_name(panel))))
            mtb_set_dialog_item_text(panel.dialog, open_name_item, "");
        else
            tell_not_found(typed_name(panel));
    } else if (item == types_item) {
        // Value 1 is the line for all types and gives 0; value 3 gives 2, which is types[1].
        // Opening the same folder again applies the new filter.
        state.only_type = dialog_item_value(panel.dialog, item) - 1;
        open_panel_folder(panel, panel.folder);
    } else if (item == check_item) {
        state.choice.checked = !state.choice.checked;
        set_dialog_item_value(panel.dialog, item, state.choice.checked);
        // The hook may change the note and the state of the extra buttons; show_choice puts them
        // on screen right after. A change to the file would be overwritten there.
        if (options.check_changed)
            options.check_changed(state.choice);
    } else if (item >= first_extra) {
        // Ends the dialog without the checks for reading and `accept`. Item 13 is button 1.
        reply.button = item - first_extra + 1;
        reply.good = !state.choice.file.name.empty();
        return true;
    } else if (item == panel_confirm || (item == panel_files && files.double_clicked)) {
        // The order matters: `accept` runs only for a named file that has passed may_read, which
        // shows its own alert. Any refusal keeps the dialog up.
        reply.good = !state.choice.file.name.empty() && may_read(file_path(state.choice.file)) && (!options.accept || options.accept(state.choice));
        return reply.good;
    }
    return false;
}

// Save

std::string lower_case(std::string text)
{
    // std::tolower is undefined for negative values, which bytes above 127 can be as a plain char;
    // hence the cast.
    std::transform(text.begin(), text.end(), text.begin(), [](char c) { return char(std::tolower(uint8_t(c))); });
    return text;
}

// For an ending of ".png", "Cat.PNG" stays as it is and "cat" becomes "cat.png". A type without an
// extension leaves the name alone.
std::string with_extension(const std::string& name, uint32_t type)
{
    std::string ending = ".";
    ending += lower_case(extension_of_type(type));
    if (ending.size() == 1)
        return name;
    // The name must be longer than the ending: a bare ".png" has no stem and gets the ending
    // added.
    if (name.size() > ending.size() && lower_case(name).ends_with(ending))
        return name;
    constexpr size_t longest_name = 255;
    // The name is cut, not the ending: with four bytes of ending, 251 remain for the name.
    return std::string(cut_text(name, longest_name - ending.size())) + ending;
}

// True for an empty name too.
bool is_blank(const std::string& name) { return name.find_first_not_of(' ') == name.npos; }

bool may_replace(const std::string& name)
{
    mtb_set_param_text(name);
    // Item 1 replaces. A missing alert gives -1 and so counts as a refusal.
    return mtb_alert(replace_alert, AlertStyle::caution, nullptr) == 1;
}

// Returns an empty name on Cancel.
std::string ask_folder_name()
{
    enum { create = 1, cancel = 2, name_field = 4 };
    Dialog* dialog = mtb_new_dialog_from_resource(new_folder_dialog_id, nullptr);
    if (!dialog)
        return {};
    mtb_show_window(dialog);
    int item = name_field;
    // Changes in the field come back as item 4 and go round again, which updates the button. Item
    // 0, when the program quits, ends the loop like Cancel.
    while (item > cancel) {
        enable_dialog_item(dialog, create, !is_blank(mtb_get_dialog_item_text(dialog, name_field)));
        mtb_modal_dialog(nullptr, item);
    }
    const std::string name = item == create ? mtb_get_dialog_item_text(dialog, name_field) : "";
    mtb_dispose_dialog(dialog);
    return name;
}

void make_folder(FilePanel& panel)
{
    const std::string name = ask_folder_name(), path = typed_path(panel, name);
    if (name.empty())
        return;
    // errno is kept at once, because the calls below can overwrite it. What counts is whether the
    // folder opens, so one that existed already is entered without an alert.
    const int error = mkdir(path.c_str(), 0777) == 0 ? 0 : errno;
    if (!open_if_folder(panel, path)) {
        mtb_set_param_text(name, std::strerror(error));
        mtb_alert(no_new_folder_alert, AlertStyle::stop, nullptr);
    }
}

// Selects the name without its extension.
void offer_name(FilePanel& panel, std::string_view name)
{
    mtb_set_dialog_item_text(panel.dialog, name_item, name);
    // "a.tar.gz" selects "a.tar"; a name whose only dot comes first, like ".profile", is selected
    // whole.
    const size_t dot = name.rfind('.');
    select_dialog_text(panel.dialog, name_item, int(dot == name.npos || dot == 0 ? name.size() : dot));
}

// Whoever has chosen a folder goes on with the name, without a click on its field.
bool save_filter(Dialog* dialog, Event& event, int& item)
{
    FilePanel& panel = *static_cast<FilePanel*>(dialog->ref_value);
    const char32_t c = event_character(event);
    // Spaces, control characters and shortcuts stay with the list. For other keys the stem gets
    // selected and the event goes on, so typing "c" over "photo.png" leaves "c.png".
    const bool writes = event.kind == key_down && c > ' ' && c != char_delete && !(event.modifiers & (command_key | control_key));
    if (writes && panel.just_opened && dialog->edit_field < 0)
        offer_name(panel, mtb_get_dialog_item_text(dialog, name_item));
    return panel_filter(dialog, event, item);
}

// A folder that is named is entered. Returns true if `file` is the one to write.
bool take_typed_name(FilePanel& panel, std::string_view default_name, uint32_t type, FileSpec& file)
{
    // With the panel in "/home/a/" and an ending of ".png", "b/c" gives the folder "/home/a/b/"
    // and the name "c.png".
    const std::string typed = mtb_get_dialog_item_text(panel.dialog, name_item), path = typed_path(panel, typed);
    const size_t name_start = path.rfind('/') + 1;
    const std::string folder = path.substr(0, name_start), name = with_extension(path.substr(name_start), type);
    // Both forms are tried, since a folder may itself bear the extension. The text has served as a
    // folder then, so the field returns to the default name.
    if (open_if_folder(panel, path) || open_if_folder(panel, folder + name)) {
        offer_name(panel, default_name);
        return false;
    }
    if (folder != panel.folder && !open_if_folder(panel, folder)) {
        tell_not_found(typed.substr(0, typed.rfind('/')));
        return false;
    }
    // The folder part leaves the field, or it would be added again next time: "b/c" would then
    // mean "b/b/c".
    if (typed != path.substr(name_start))
        offer_name(panel, path.substr(name_start));     // the panel shows its folder now
    file = panel_file(panel, name);
    // A refusal to replace returns false, and the dialog stays up for another name.
    return !exists(file) || may_replace(name);
}

// A name that ends in the extension of the old type gets that of the new one.
void change_type(FilePanel& panel, uint32_t& type, uint32_t new_type)
{
    const std::string name = mtb_get_dialog_item_text(panel.dialog, name_item);
    // The exchange runs in either case, so `type` changes even when the name is left alone.
    if (file_type_from_name(name) != std::exchange(type, new_type))
        return;
    const std::string stem = name.substr(0, name.rfind('.'));
    const TextEdit& edit = *panel.dialog->edit;
    // Read before the new text is set. In "cat.png" a caret at 7 moves back to 3, the end of the
    // stem.
    const int start = edit.select_start, end = edit.select_end, last = int(stem.size());
    mtb_set_dialog_item_text(panel.dialog, name_item, with_extension(stem, new_type));
    if (has_focus(panel.dialog, name_item))         // the user goes on typing where he was, before the extension
        mtb_text_edit_set_select(std::min(start, last), std::min(end, last), *panel.dialog->edit);
}

// True ends the dialog, with `reply.good` telling a file from a cancel; false waits for the next
// hit.
bool save_item_hit(FilePanel& panel, int item, std::string_view default_name, FileReply& reply)
{
    if (item == panel_cancel || item == 0)
        return true;
    if (item == panel_files) {
        // This points into the panel's entries, which are replaced when panel_item_hit opens a
        // folder. It is read only after that returned false.
        const FileInfo* entry = chosen_entry(panel);
        if (!panel_item_hit(panel, item) && entry && !entry->is_folder)     // its name is taken over
            mtb_set_dialog_item_text(panel.dialog, name_item, entry->name);
    } else if (item == new_folder_item) {
        make_folder(panel);
        // Gives the field its own text again, to make it active with the stem selected.
        offer_name(panel, mtb_get_dialog_item_text(panel.dialog, name_item));
    } else if (item != panel_confirm) {
        panel_item_hit(panel, item);
    } else {
        // Return on a folder opens it; from the name field it saves.
        if (panel.dialog->focus_item == panel_files && panel_item_hit(panel, item))
            return false;
        reply.good = take_typed_name(panel, default_name, reply.type, reply.file);
        return reply.good;
    }
    return false;
}

}  // namespace

FileReply mtb_get_file_dialog(const FileDialogOptions& options)
{
    PortScope port(mtb_get_port());
    FileReply reply;
    Dialog* dialog = new_open_dialog(options);
    if (!dialog)
        return reply;
    OpenState state;
    state.options = &options;
    FilePanel panel;
    // Filter and state must be set before start_file_panel, which lists the first folder at once
    // and calls the filter.
    panel.shows = is_wanted;
    panel.ref_value = &state;
    start_file_panel(panel, dialog);
    if (options.preview)
        dialog_item(dialog, preview_item).draw = draw_preview;
    // The same condition under which new_open_dialog keeps the popup; without it there is no
    // control to fill.
    if (options.types.size() > 1)
        fill_type_popup(dialog, types_item, mtb_get_indexed_string(panel_strings, all_readable_files), options.types);
    // The field takes whole paths, for which the usual 255 bytes are too few.
    dialog_item(dialog, open_name_item).max_bytes = longest_path;
    // Sets the buttons and the note before the window appears.
    show_choice(panel);
    set_dialog_focus(dialog, panel_files);
    mtb_show_window(dialog);
    int item = 0;
    do {
        mtb_modal_dialog(open_filter, item);
        const bool done = open_item_hit(panel, item, reply);
        if (done)
            break;
        show_choice(panel);
    } while (true);
    reply.file = state.choice.file;
    // A typed path can lead outside the folder shown, so the panel is given the file's own folder,
    // which finish_file_panel remembers for the next dialog.
    if (FileInfo info; reply.good && mtb_pb_get_file_info(reply.file, info)) {
        reply.type = info.type;
        panel.folder = folder_path(reply.file.volume, reply.file.folder);
    }
    finish_file_panel(panel);
    return reply;
}

FileReply mtb_put_file_dialog(std::string_view prompt, std::string_view default_name, uint32_t type)
{
    return put_file_dialog_with_types(prompt, default_name, {type});
}

FileReply put_file_dialog_with_types(std::string_view prompt, std::string_view default_name, const std::vector<uint32_t>& types)
{
    PortScope port(mtb_get_port());
    FileReply reply;
    // `types` must not be empty. The first one is in force until the popup changes it.
    reply.type = types.front();
    std::optional<DialogPlan> plan = get_dialog_plan(save_dialog_id);
    if (!plan)
        return reply;
    plan->title = prompt;
    if (types.size() == 1)
        std::erase_if(plan->parts, [](auto& part) { return part.item == save_type_label || part.item == save_type_item; });
    Dialog* dialog = new_dialog_from_plan(std::move(*plan), nullptr);
    if (!dialog)
        return reply;
    FilePanel panel;
    panel.shows = [](const FilePanel&, const FileInfo&) { return true; };
    start_file_panel(panel, dialog);
    dialog_item(dialog, name_item).max_bytes = longest_path;
    if (types.size() > 1)
        fill_type_popup(dialog, save_type_item, {}, types);
    // Another type's extension stays in the name, so the user is shown what will become of it.
    const bool of_other_type = default_name.find('.') != default_name.npos;
    // If the first type's ending is ".jpg", "cat.png" is offered as "cat.png.jpg". A name without
    // a dot is offered bare and gets its ending on saving.
    const std::string offered = of_other_type ? with_extension(std::string(default_name), reply.type) : std::string(default_name);
    offer_name(panel, offered);
    // Opening the first folder set this, but the user hasn't chosen that one.
    panel.just_opened = false;
    mtb_show_window(dialog);
    for (bool done = false; !done;) {
        enable_dialog_item(dialog, panel_confirm, !is_blank(mtb_get_dialog_item_text(dialog, name_item)));
        int item = 0;
        mtb_modal_dialog(save_filter, item);
        // Cleared before the hit is handled: a folder opened by this hit sets it again, and it
        // then holds for the next wait only.
        panel.just_opened = false;
        if (item == save_type_item)
            change_type(panel, reply.type, types[size_t(dialog_item_value(dialog, item) - 1)]);
        else
            done = save_item_hit(panel, item, offered, reply);
    }
    // The folder is remembered after Cancel too.
    finish_file_panel(panel);
    return reply;
}

}  // namespace canvora
