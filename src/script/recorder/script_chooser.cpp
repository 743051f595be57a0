#include "script/recorder/script_chooser.h"

#include "foundation/dialogs/dialog_tools.h"
#include "foundation/dialogs/file_dialogs.h"
#include "foundation/dialogs/messages.h"
#include "foundation/files/volumes.h"
#include "picture/feature_hooks.h"
#include "script/recorder/recording.h"
#include "script/recorder/script_text.h"
#include "script/sessions/script_library.h"
#include "script/sessions/session_file.h"
#include "shell/preferences/saved_folders.h"

#include <algorithm>
#include <optional>

namespace canvora {

namespace {

constexpr int16_t chooser_dialog = 57;
constexpr int live_session_text = 533, crashed_session_text = 768;
constexpr int library_prompt = 179, export_prompt = 231, import_prompt = 240;
constexpr uint32_t text_type = type_code("TEXT");

enum Item {
    choose_item = 1, cancel_item, delete_item, info_item, library_item, list_item, library_name, import_item, export_item,
    size_text = 11,
};

struct Chooser {
    Dialog* dialog = nullptr;
    bool for_editing = false;
    std::vector<ScriptName> scripts;    // as the list shows them
};

bool is_live_session(int number)
{
    return script_library.sessions && live_recording && live_recording->file == script_library.sessions
        && live_recording->slot == number;
}

bool ended_by_crash(int number)
{
    const SessionEntry* entry = script_library.sessions ? get_session_entry(*script_library.sessions, number) : nullptr;
    return entry && entry->flags & crashed_session;
}

// Bytes above 127 first.
bool name_comes_before(const ScriptName& a, const ScriptName& b)
{
    return std::lexicographical_compare(a.name.begin(), a.name.end(), b.name.begin(), b.name.end(),
                                        [](char x, char y) { return int8_t(x) < int8_t(y); });
}

const ScriptName* chosen_script(const Chooser& chooser)
{
    const int row = dialog_item(chooser.dialog, list_item).list->selected;
    return row >= 0 && row < int(chooser.scripts.size()) ? &chooser.scripts[size_t(row)] : nullptr;
}

void show_choice(const Chooser& chooser)
{
    const ScriptName* script = chosen_script(chooser);
    if (!script_library.sessions && chooser.for_editing)
        script = nullptr;
    const SessionEntry* entry = script && script_library.sessions
        ? get_session_entry(*script_library.sessions, script->number)
        : nullptr;
    const bool finished = script && !(entry && entry->flags & session_in_recording);
    enable_dialog_item(chooser.dialog, choose_item, finished || (script && chooser.for_editing));
    enable_dialog_item(chooser.dialog, delete_item, finished && !script_is_in_use(script->number));
    enable_dialog_item(chooser.dialog, info_item, finished);
    enable_dialog_item(chooser.dialog, export_item, finished);
    mtb_set_dialog_item_text(chooser.dialog, size_text, script ? std::to_string(session_size(script->number)) : "");
}

void show_library(Chooser& chooser)
{
    chooser.scripts = script_names();
    for (ScriptName& script : chooser.scripts) {
        if (is_live_session(script.number))
            script.name = mtb_get_indexed_string(general_strings, live_session_text);
        else if (ended_by_crash(script.number))
            script.name = fill_format(mtb_get_indexed_string(general_strings, crashed_session_text), {script.name});
    }
    std::stable_sort(chooser.scripts.begin(), chooser.scripts.end(), name_comes_before);
    ListBox& list = *dialog_item(chooser.dialog, list_item).list;
    list.rows.clear();
    for (const ScriptName& script : chooser.scripts)
        list.rows.push_back(script.name);
    list.selected = -1;
    list.top_row = 0;
    invalidate_dialog_item(chooser.dialog, list_item);
    mtb_set_dialog_item_text(chooser.dialog, library_name, script_library.spec.name);
    show_choice(chooser);
}

void delete_chosen_script(const Chooser& chooser)
{
    delete_script(chosen_script(chooser)->number);
    if (script_library.sessions)
        flush_session_header(*script_library.sessions);
    else
        mtb_update_res_file(script_library.resources);
    flush_volume(script_library.spec.volume);
}

// Returns false when the user cancelled the name, which also ends the chooser.
bool import_text()
{
    FileSpec file;
    if (!ask_open_file(mtb_get_indexed_string(general_strings, import_prompt), {text_type}, file))
        return true;
    std::string name;
    if (!ask_session_name(name))
        return false;
    std::unique_ptr<Recording> recording = create_recording_stream(SessionKind::script);
    if (!recording)
        show_message(script_not_saved);
    else if (play_text_script(file, *recording))
        make_blank_session_thumbnail(store_recorded_session(std::move(recording), name));
    else
        discard_recorded_session(std::move(recording));
    return true;
}

void export_text(const Chooser& chooser)
{
    FileSpec file;
    if (ask_save_file(mtb_get_indexed_string(general_strings, export_prompt), untitled_name(), text_type, file))
        export_session_text(chosen_script(chooser)->number, SessionKind::script, file);
}

// Returns the script, or -1; nothing while the dialog goes on.
std::optional<int> take_item(Chooser& chooser, int item)
{
    const ScriptName* script = chosen_script(chooser);
    const bool double_click = item == list_item && dialog_item(chooser.dialog, list_item).list->double_clicked;
    if (double_click && press_dialog_button(chooser.dialog, choose_item))
        item = choose_item;
    switch (item) {
    case choose_item:
        return script ? script->number : -1;
    case 0:
    case cancel_item:
        return -1;
    case list_item:
        show_choice(chooser);
        return {};
    case info_item:
        show_session_info(script->number);
        return {};
    case delete_item:
        delete_chosen_script(chooser);
        palette_hooks.script_library_changed();
        break;
    case library_item:
        if (!ask_for_script_library(!chooser.for_editing))
            return {};
        break;
    case import_item:
        if (!import_text())
            return -1;
        break;
    case export_item:
        export_text(chooser);
        return -1;
    default:
        return {};
    }
    show_library(chooser);
    return {};
}

}  // namespace

bool ask_for_script_library(bool also_older)
{
    std::vector<uint32_t> types = {type_code("K4SD")};
    if (also_older)
        types.push_back(type_code("QVSE"));
    FileSpec file = saved_folder(SavedFolder::scripts);
    mtb_pb_set_default_dir(file.volume, file.folder);
    file = {};
    if (!choose_or_create_file(mtb_get_indexed_string(general_strings, library_prompt), types, file, create_script_library))
        return false;
    set_saved_folder(SavedFolder::scripts, file);
    return open_script_library_file(file);
}

void make_blank_session_thumbnail(int number)
{
    if (number < 0)
        return;
    if (script_library.sessions) {
        const std::vector<uint32_t> white(session_thumbnail_pixels, 0xFFFFFFFF);
        store_session_thumbnail(*script_library.sessions, number, std::span<const uint32_t, session_thumbnail_pixels>(white));
        flush_session_header(*script_library.sessions);
    } else {
        const ResFileScope scope(script_library.resources);
        mtb_remove_resource(mtb_get_resource(script_thumbnail_type, int16_t(number)));
        mtb_update_res_file(script_library.resources);
    }
    palette_hooks.script_library_changed();
}

int script_chooser_dialog(int title)
{
    Chooser chooser{open_dialog(chooser_dialog), title != -1, {}};
    if (!chooser.dialog) {
        show_message(not_enough_memory);
        return -1;
    }
    if (chooser.for_editing)
        set_control_title(dialog_item(chooser.dialog, choose_item).control, mtb_get_indexed_string(general_strings, title));
    show_library(chooser);
    mtb_show_window(chooser.dialog);
    std::optional<int> chosen;
    while (!chosen) {
        int item = 0;
        mtb_modal_dialog(nullptr, item);
        chosen = take_item(chooser, item);
    }
    mtb_dispose_dialog(chooser.dialog);
    return *chosen;
}

}  // namespace canvora
