#include "app/start_up.h"

#include "app/machine_check.h"
#include "app/register_features.h"
#include "brush/looks/look_library.h"
#include "brush/paper/paper_library.h"
#include "brush/settings/brush_choice.h"
#include "brush/strokes/brush_tracking.h"
#include "brush/strokes/stroke_tokens.h"
#include "fileio/movies/frame_navigation.h"
#include "fileio/recovery/checkpoint.h"
#include "foundation/dialogs/adjust_menus.h"
#include "foundation/dialogs/messages.h"
#include "foundation/files/byte_order.h"
#include "foundation/files/program_files.h"
#include "materials/color_sets/color_set_files.h"
#include "materials/register_materials.h"
#include "palettes/appearance.h"
#include "palettes/register_palettes.h"
#include "palettes/windows/make_room.h"
#include "picture/document/picture.h"
#include "picture/pixels/color_math.h"
#include "picture/tiles/tile_pool.h"
#include "platform/base/memory.h"
#include "platform/controls/menus.h"
#include "platform/dialogs/dialogs.h"
#include "platform/files/files.h"
#include "platform/host/host.h"
#include "platform/host/single_instance.h"
#include "platform/windows/cursors.h"
#include "script/recorder/playback.h"
#include "script/recorder/recording.h"
#include "script/sessions/script_library.h"
#include "selection/library/path_library.h"
#include "shapes/paths/shape.h"
#include "shapes/shape_preferences.h"
#include "shell/commands/command_menus.h"
#include "shell/commands/command_table.h"
#include "shell/commands/commands.h"
#include "shell/commands/menu_bar.h"
#include "shell/commands/menu_commands.h"
#include "shell/commands/program_menu.h"
#include "shell/documents/document_scripts.h"
#include "shell/documents/document_window.h"
#include "shell/documents/documents.h"
#include "shell/documents/screen_mode.h"
#include "shell/events/allocation_guard.h"
#include "shell/events/event_loop.h"
#include "shell/preferences/frame_place.h"
#include "shell/preferences/function_keys.h"
#include "shell/preferences/preferences.h"
#include "shell/preferences/preferences_file.h"
#include "shell/preferences/saved_folders.h"

#include <csignal>
#include <algorithm>
#include <cstdio>
#include <cstdlib>

namespace canvora {

static constexpr int16_t program_strings = 128;
static constexpr int program_title = 1, first_machine_fault = 10;      // in program_strings
static constexpr int script_library_name = 10;
static constexpr int preferences_replaced = 621, files_mismatch = 622, folder_not_writable = 626,
                     scripts_replaced = 669;

static bool open_resources()
{
    resource_byte_order = swap_resource_bytes;
    app_res_file = mtb_open_res_file(program_folder() + "Canvora.rsr", false);
    if (app_res_file == no_res_file)
        std::fprintf(stderr, "Canvora: its resources are missing or damaged: %sCanvora.rsr\n", program_folder().c_str());
    return app_res_file != no_res_file;
}

static bool machine_can_run_the_program()
{
    Machine machine;
    machine.free_memory = mtb_free_mem();
    const int code = check_display_and_memory(machine);
    if (code == 0)
        return true;
    debug_message(mtb_get_indexed_string(program_strings, first_machine_fault + code - unusable_depth));
    return false;
}

static void tell_of_missing_browser(const std::string& page)
{
    constexpr int no_browser = 689;
    show_message_with(no_browser, page);
}

static void open_documents(const std::vector<std::string>& paths)
{
    for (const std::string& path : paths)
        open_startup_document(path);
}

static void close_frame()
{
    if (document_tool_is_dragging())    // its release would go to the question about unsaved work
        return;
    if (quit_application())
        quit_requested = true;
}

// All cursors must be there, so that no caller has to check later.
static bool cursors_are_complete()
{
    static constexpr struct { int16_t first, last; } ranges[] = {
        {200, 200}, {4, 4}, {2, 2}, {204, 213}, {215, 218}, {220, 226}, {116, 123}, {136, 154}, {98, 99}, {128, 135},
        {228, 251}, {400, 401}};
    for (const auto& range : ranges) {
        for (int16_t id = range.first; id <= range.last; ++id) {
            if (!get_cursor(id))
                return false;
        }
    }
    return mtb_get_color_cursor(200) != nullptr;
}

// Each step may need those before it. False, after a message: the program can't run.
static bool init_application(PreferencesState preferences, const std::string& kept_as)
{
    mtb_init_cursor();
    register_features();
    if (preferences == PreferencesState::unusable) {
        show_message_with(folder_not_writable, user_data_folder());
        return false;
    }
    if (preferences == PreferencesState::replaced)
        show_message_with(preferences_replaced, kept_as);
    load_saved_folders();
    load_undo_levels();

    Dialog* splash = show_splash();
    if (!splash) {
        show_message(not_enough_memory);
        return false;
    }
    init_noise_tables();
    if (!cursors_are_complete()) {
        show_message(files_mismatch);
        return false;
    }
    load_general_prefs();
    load_shape_prefs();
    load_default_shape();
    load_internet_prefs();
    load_brush_tracking();
    add_program_menus();
    load_appearance();
    if (!load_density_tables())
        return false;
    mtb_dispose_dialog(splash);

    if (!init_tile_pool(general_prefs.half_memory_for_tiles))
        return false;
    load_function_keys();
    tell_missing_libraries();
    open_default_paper_library();
    open_default_brush_library();
    open_default_look_library();
    open_default_path_library();
    open_default_materials();
    const std::string scripts = mtb_get_indexed_string(file_name_strings, script_library_name);
    std::string damaged_scripts;
    const bool has_scripts = open_own_script_library(path_to_spec(user_data_folder() + scripts), damaged_scripts);
    if (has_scripts)
        give_sessions_to_checkpoints();
    if (has_scripts && !damaged_scripts.empty())
        show_message_with(scripts_replaced, damaged_scripts);
    if (!open_palettes())               // their drawers choose the brush and the paper of the last run
        return false;
    if (has_scripts)
        start_live_session();
    begin_checkpoints();
    before_menu_use = [] {
        adjust_menus();             // strokes and others don't tell what they change
        update_menus();
    };
    adjust_menus();
    update_menus();
    return true;
}

// Asks about each document that has changed. False when the user wants to stay.
static bool close_all_documents()
{
    while (current_picture) {
        if (!close_document())
            return false;
        record_close();
    }
    return true;
}

static void save_preferences()
{
    save_palette_locations();
    store_saved_folders();
    store_undo_levels();
    save_sample_stroke();
    write_preferences(true);
}

bool quit_application()
{
    if (quit_in_progress)
        return true;
    if (frame_stack_busy())
        return false;
    const MenuChoice quit = find_bound_menu_item(command_number("Quit"));
    if (quit.menu && !mtb_is_menu_item_enabled(mtb_get_menu_handle(quit.menu), quit.item))
        return false;                   // something runs that must end first
    if (current_picture && dialog_is_open()) {      // it may be about the document
        mtb_beep(1);
        return false;
    }
    if (!ask_save_changed_color_set() || !close_all_documents())
        return false;
    shut_down_scripts();
    end_checkpoints();
    close_brush_library();
    save_preferences();
    close_swap_file();
    quit_in_progress = true;
    return true;
}

void register_quit_command()
{
    static constexpr Command commands[] = {{"Quit", [](const CommandArgs&) { close_frame(); }}};
    register_commands(commands);
}

static bool all_is_saved()
{
    const auto documents = list_items<Picture>(picture_list);
    return std::none_of(documents.begin(), documents.end(), [](const Picture& document) { return document.changed; });
}

bool start_program()
{
    std::signal(SIGXFSZ, SIG_IGN);      // a write beyond the limit on file sizes then fails like one to a full disk
    std::signal(SIGPIPE, SIG_IGN);      // and so does a warning to a pipe that nobody reads any more
    if (!open_resources())
        return false;
    load_messages();
    std::string damaged_preferences;
    const PreferencesState preferences = open_preferences(damaged_preferences);
    if (!host::open(load_frame_place(), mtb_get_indexed_string(program_strings, program_title).c_str()))
        return false;
    app_hooks = {suspend_application, resume_application, open_documents, tell_of_missing_browser, close_frame, [] {
        follow_screen_size();
        fit_palettes_to_screen();
    }};
    // A document that opened now would get the script's steps, or the rest of a drag.
    app_hooks.files_must_wait = [] {
        return playback_control.playing || frame_stack_busy() || document_tool_is_dragging();
    };
    host::session_may_end = all_is_saved;
    host::display_is_lost = [] {
        write_point_block();
        store_recordings();
    };
    other_events = modal_event_filter;
    return machine_can_run_the_program() && init_application(preferences, damaged_preferences);
}

// The terminal is told too, as a window may need more than is left. An alert that can't be seen would wait forever.
static bool start_with_memory_left()
{
    constexpr int too_little_memory_to_run = 67;
    constexpr size_t memory_for_alert = 16 << 20;       // the frame's pixels, twice
    begin_guarded_step();
    try {
        return start_program();
    } catch (const std::bad_alloc&) {
        std::fputs("Canvora: there is not enough memory to start.\n", stderr);
    }
    void* volatile room = std::malloc(memory_for_alert);        // volatile, or the compiler leaves it out
    std::free(room);
    if (!room)
        return false;
    try {
        show_message(too_little_memory_to_run);
    } catch (const std::bad_alloc&) {
    }
    return false;
}

int app_main(const std::vector<std::string>& documents)
{
    const Claim claim = claim_program(user_data_folder(), documents);
    if (claim != Claim::first)
        return claim == Claim::handed_over ? 0 : 1;
    const bool ready = start_with_memory_left();
    if (ready) {
        // The desktop has found room for the frame's title by now; documents take the size that is left.
        Event event;
        mtb_get_next_event(0, event);
        run_guarded([&] { open_documents(documents); });
        run_event_loop();
    }
    host::close();
    release_program();
    return ready ? 0 : 1;
}

}  // namespace canvora
