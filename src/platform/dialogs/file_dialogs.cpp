#include "platform/base/bytes.h"
#include "platform/controls/look.h"
#include "platform/dialogs/dialog_focus.h"
#include "platform/dialogs/dialog_plan.h"
#include "platform/dialogs/file_panel.h"
#include "platform/files/resources.h"

#include <algorithm>
#include <cctype>

namespace canvora {

namespace {

constexpr int16_t open_dialog_id = 1600, save_dialog_id = 1601, replace_alert = 1601;
constexpr int16_t panel_strings = 1600;
constexpr int all_readable_files = 1;
enum OpenItem { preview_item = 6, types_label = 7, types_item = 8, check_item = 9, note_item = 10, first_extra = 11 };
enum SaveItem { name_item = 8 };

// Open

struct OpenState {
    const FileDialogOptions* options = nullptr;
    FileChoice choice;
    int only_type = 0;      // of the options' types, from 1; 0 = all of them
};

OpenState& open_state(const FilePanel& panel) { return *static_cast<OpenState*>(panel.ref_value); }

bool is_wanted(const FilePanel& panel, const FileInfo& file)
{
    const OpenState& state = open_state(panel);
    const std::vector<uint32_t>& types = state.options->types;
    if (state.options->hide && state.options->hide(file))
        return false;
    if (state.only_type)
        return file.type == types[size_t(state.only_type - 1)];
    return types.empty() || std::find(types.begin(), types.end(), file.type) != types.end();
}

void draw_preview(Dialog* dialog, int item)
{
    const OpenState& state = open_state(*static_cast<FilePanel*>(dialog->ref_value));
    const Rect& rect = dialog_item(dialog, item).rect;
    mtb_erase_rect(rect);
    if (!state.choice.file.name.empty())
        state.options->preview(state.choice.file, rect);
}

void build_type_popup(FilePanel& panel)
{
    const OpenState& state = open_state(panel);
    auto menu = std::make_unique<Menu>();
    append_menu_item(menu.get(), {.text = mtb_get_indexed_string(panel_strings, all_readable_files)});
    for (uint32_t type : state.options->types)
        append_menu_item(menu.get(), {.text = filter_text_of_type(type)});
    dialog_item(panel.dialog, types_item).control->menu = std::move(menu);
    set_dialog_item_value(panel.dialog, types_item, 1);
}

// Leaves out what the caller doesn't use, before the dialog is laid out.
Dialog* new_open_dialog(const FileDialogOptions& options)
{
    std::optional<DialogPlan> plan = get_dialog_plan(open_dialog_id);
    if (!plan)
        return nullptr;
    const int extra_count = int(options.extra_buttons.size());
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
        if (part.item >= first_extra)
            part.text = options.extra_buttons[size_t(part.item - first_extra)];
        if (part.item == check_item)
            part.text = options.check_box;
    }
    plan->title = options.prompt;
    return new_dialog_from_plan(std::move(*plan), nullptr);
}

void show_choice(FilePanel& panel)
{
    OpenState& state = open_state(panel);
    const FileInfo* entry = chosen_entry(panel);
    const FileSpec old_file = state.choice.file;
    state.choice.file = panel_file(panel, entry && !entry->is_folder ? entry->name : "");
    enable_dialog_item(panel.dialog, panel_confirm, entry != nullptr);
    mtb_set_dialog_item_text(panel.dialog, note_item, state.choice.note);
    for (int i = 0; i < int(state.options->extra_buttons.size()); ++i)
        enable_dialog_item(panel.dialog, first_extra + i, state.choice.buttons_on);
    if (state.options->preview && state.choice.file != old_file)
        invalidate_dialog_item(panel.dialog, preview_item);
}

// True when the dialog ends.
bool open_item_hit(FilePanel& panel, int item, FileReply& reply)
{
    OpenState& state = open_state(panel);
    const FileDialogOptions& options = *state.options;
    if (item == panel_cancel || item == 0)
        return true;
    if (panel_item_hit(panel, item))
        return false;
    if (item == types_item) {
        state.only_type = dialog_item_value(panel.dialog, item) - 1;
        open_panel_folder(panel, panel.folder);
    } else if (item == check_item) {
        state.choice.checked = !state.choice.checked;
        set_dialog_item_value(panel.dialog, item, state.choice.checked);
        if (options.check_changed)
            options.check_changed(state.choice);
    } else if (item >= first_extra) {
        reply.button = item - first_extra + 1;
        reply.good = !state.choice.file.name.empty();
        return true;
    } else if (item == panel_confirm || dialog_item(panel.dialog, panel_files).list->double_clicked) {
        reply.good = !state.choice.file.name.empty() && (!options.accept || options.accept(state.choice));
        return reply.good;
    }
    return false;
}

// Save

std::string lower_case(std::string text)
{
    std::transform(text.begin(), text.end(), text.begin(), [](char c) { return char(std::tolower(uint8_t(c))); });
    return text;
}

std::string with_extension(const std::string& name, uint32_t type)
{
    std::string ending = ".";
    ending += lower_case(extension_of_type(type));
    if (ending.size() == 1)
        return name;
    if (name.size() > ending.size() && lower_case(name).ends_with(ending))
        return name;
    constexpr size_t longest_name = 255;
    return std::string(cut_text(name, longest_name - ending.size())) + ending;
}

bool is_file_name(const std::string& name)
{
    return name.find_first_not_of(' ') != name.npos && name.find('/') == name.npos && name != "." && name != "..";
}

bool exists(const FileSpec& file)
{
    FileInfo info;
    return mtb_pb_get_file_info(file, info);
}

bool may_replace(const std::string& name)
{
    mtb_set_param_text(name);
    return mtb_alert(replace_alert, AlertStyle::caution, nullptr) == 1;
}

bool save_item_hit(FilePanel& panel, int item, uint32_t type, FileReply& reply)
{
    if (item == panel_cancel || item == 0)
        return true;
    if (item == panel_files) {
        const FileInfo* entry = chosen_entry(panel);
        if (!panel_item_hit(panel, item) && entry && !entry->is_folder)     // its name is taken over
            mtb_set_dialog_item_text(panel.dialog, name_item, entry->name);
    } else if (item != panel_confirm) {
        panel_item_hit(panel, item);
    } else {
        // Return on a folder opens it; from the name field it saves.
        if (panel.dialog->focus_item == panel_files && panel_item_hit(panel, item))
            return false;
        const std::string name = with_extension(mtb_get_dialog_item_text(panel.dialog, name_item), type);
        reply.file = panel_file(panel, name);
        reply.good = !exists(reply.file) || may_replace(name);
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
    panel.shows = is_wanted;
    panel.ref_value = &state;
    start_file_panel(panel, dialog);
    if (options.preview)
        dialog_item(dialog, preview_item).draw = draw_preview;
    if (options.types.size() > 1)
        build_type_popup(panel);
    show_choice(panel);
    set_dialog_focus(dialog, panel_files);
    mtb_show_window(dialog);
    int item = 0;
    do {
        mtb_modal_dialog(panel_filter, item);
        const bool done = open_item_hit(panel, item, reply);
        if (done)
            break;
        show_choice(panel);
    } while (true);
    reply.file = state.choice.file;
    if (const FileInfo* entry = chosen_entry(panel); entry && reply.good)
        reply.type = entry->type;
    finish_file_panel(panel);
    return reply;
}

FileReply mtb_put_file_dialog(std::string_view prompt, std::string_view default_name, uint32_t type)
{
    PortScope port(mtb_get_port());
    FileReply reply;
    std::optional<DialogPlan> plan = get_dialog_plan(save_dialog_id);
    if (!plan)
        return reply;
    plan->title = prompt;
    Dialog* dialog = new_dialog_from_plan(std::move(*plan), nullptr);
    if (!dialog)
        return reply;
    FilePanel panel;
    panel.shows = [](const FilePanel&, const FileInfo&) { return true; };
    start_file_panel(panel, dialog);
    mtb_set_dialog_item_text(dialog, name_item, default_name);
    const size_t dot = default_name.rfind('.');
    select_dialog_text(dialog, name_item, 0, int(dot == default_name.npos || dot == 0 ? default_name.size() : dot));
    mtb_show_window(dialog);
    for (bool done = false; !done;) {
        enable_dialog_item(dialog, panel_confirm, is_file_name(mtb_get_dialog_item_text(dialog, name_item)));
        int item = 0;
        mtb_modal_dialog(panel_filter, item);
        done = save_item_hit(panel, item, type, reply);
    }
    reply.type = type;
    finish_file_panel(panel);
    return reply;
}

}  // namespace canvora
