#include "script/recorder/playback.h"

#include "foundation/dialogs/dialog_tools.h"
#include "foundation/dialogs/messages.h"
#include "foundation/dialogs/number_fields.h"
#include "platform/base/time.h"
#include "platform/windows/events.h"
#include "script/recorder/register_scripts.h"
#include "script/recorder/script_chooser.h"
#include "script/sessions/script_library.h"
#include "shell/commands/commands.h"

// Commands of the Scripts menu.

namespace canvora {

static constexpr uint32_t hot_key_ticks = 120;
static constexpr int16_t options_dialog = 135;

static char32_t upper_case(char32_t c) { return c >= 'a' && c <= 'z' ? c - 'a' + 'A' : c; }

// "Sketch\A" is played by A.
static bool has_hot_key(std::string_view name, char32_t key)
{
    return name.size() >= 2 && name[name.size() - 2] == '\\' && upper_case(uint8_t(name.back())) == key;
}

static void run_script_hot_key(const CommandArgs&)
{
    Event event;
    const uint32_t start = mtb_tick_count();
    uint32_t waited = 0;
    while (waited < hot_key_ticks && !mtb_wait_next_event(event_bit(key_down), event, hot_key_ticks - waited, nullptr))
        waited = mtb_tick_count() - start;
    if (event.kind == key_down) {
        const char32_t key = upper_case(event_character(event));
        for (const ScriptName& script : script_names()) {
            if (has_hot_key(script.name, key)) {
                play_script(script.number);
                return;
            }
        }
    }
    mtb_beep(1);
}

static void script_options_command(const CommandArgs&)
{
    enum { ok = 1, cancel, initial_state, on_movie_frames, interval };
    Dialog* dialog = open_dialog(options_dialog);
    if (!dialog) {
        show_message(not_enough_memory);
        return;
    }
    constexpr int ticks_in_unit = 6;    // tenths of a second
    set_dialog_item_value(dialog, initial_state, script_options.record_initial_state);
    set_dialog_item_value(dialog, on_movie_frames, script_options.play_on_movie_frames);
    set_item_text_int(dialog, interval, script_options.frame_interval / ticks_in_unit);
    select_dialog_text(dialog, interval);
    mtb_show_window(dialog);
    for (int item = -1; item != cancel && item != 0;) {
        mtb_modal_dialog(nullptr, item);
        if (item == initial_state || item == on_movie_frames)
            set_dialog_item_value(dialog, item, !dialog_item_value(dialog, item));
        if (item != ok)
            continue;
        script_options.record_initial_state = dialog_item_value(dialog, initial_state) != 0;
        script_options.play_on_movie_frames = dialog_item_value(dialog, on_movie_frames) != 0;
        if (int16_t tenths = 0; get_item_short(dialog, interval, tenths, 1, 1000)) {
            script_options.frame_interval = tenths * ticks_in_unit;
            break;
        }
    }
    mtb_dispose_dialog(dialog);
}

static void playback_script_command(const CommandArgs&)
{
    if (const int script = script_chooser_dialog(); script >= 0)
        play_script(script);
}

void register_script_menu_commands()
{
    static constexpr Command commands[] = {
        {"Playback Script", playback_script_command},
        {"Script Hot Key", run_script_hot_key},
        {"Script Options", script_options_command},
    };
    register_commands(commands);
}

void register_scripts()
{
    register_recording();
    register_session_commands();
    register_script_menu_commands();
}

}  // namespace canvora
