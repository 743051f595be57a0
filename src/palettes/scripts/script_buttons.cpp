/*
 * Carries out the script playback and recording commands, and lets clicks reach their page while a
 * script plays. Each command looks at the new state of its button, at playback_control and at
 * script_recording, acts through the player or recorder, and then calls show_script_buttons. That
 * function works out the button states afresh, with pause_waits as the only state kept here.
 * Registration also hands it and the click filter to palette_hooks, for use during playback.
 */
#include "palettes/scripts/scripts_page.h"

#include "brush/strokes/stroke.h"
#include "foundation/dialogs/adjust_menus.h"
#include "foundation/dialogs/messages.h"
#include "palettes/drawers/drawer.h"
#include "palettes/windows/control_clicks.h"
#include "picture/feature_hooks.h"
#include "platform/windows/windows.h"
#include "script/recorder/playback.h"
#include "script/recorder/recording.h"
#include "script/sessions/script_library.h"
#include "shell/commands/announcements.h"
#include "shell/commands/command_control.h"
#include "shell/commands/commands.h"
#include "shell/events/event_loop.h"

#include <utility>

// Stop, Play, Record, Pause and Single Step. A click has already turned its button over when the
// command runs, so each command ends by showing all of them as things really are.

namespace canvora {

namespace {

bool pause_waits = false;               // Pause was pressed inside a stroke

void show_script_buttons()
{
    const PlaybackControl& now = playback_control;
    // pause_script_command sets the flag at each press, and it lasts only while playback is in
    // single step. Until then Paused is shown in place of Single Step; once single_step is off,
    // `paused` alone decides.
    pause_waits &= now.single_step;
    announce_state("Script Stopping", false);
    announce_state("Script Playing", now.playing && !now.single_step);
    announce_state("Script Paused", now.paused || pause_waits);
    announce_state("Script Single Step", now.single_step && !pause_waits);
    announce_state("Script Recording", script_recording != nullptr);
    adjust_menus();
}

bool script_is_started() { return playback_control.playing || playback_control.paused; }

void play_script_command(const CommandArgs& args)
{
    // Play also leaves a pause or single stepping, since resuming with false turns to normal
    // playing. Turning the button off does nothing by itself, and it is shown pressed again if the
    // script still plays.
    if (command_arg_toggle(args.control) && script_is_started())
        resume_playback(false);
    else if (command_arg_toggle(args.control))
        start_current_script();
    show_script_buttons();
}

void pause_script_command(const CommandArgs& args)
{
    if (command_arg_toggle(args.control)) {
        pause_playback();
        // Set without asking whether a stroke is under way; show_script_buttons drops it if it
        // doesn't apply.
        pause_waits = true;
    } else if (playback_control.paused || pause_waits) {
        resume_playback(false);
    }
    show_script_buttons();
}

void single_step_script_command(const CommandArgs& args)
{
    // A script is started only if none is playing or paused. If it can't be started, no step is
    // taken.
    if (command_arg_toggle(args.control) && (script_is_started() || start_current_script())) {
        // Left set, the flag would make the step show as Paused for as long as single_step is on.
        pause_waits = false;
        resume_playback(true);
    }
    show_script_buttons();
}

// The recording must not end inside a stroke that a script is painting.
void end_recording()
{
    PlaybackState* playback = current_playback();
    // in_stroke is cleared along with ending the stroke, so playback no longer counts it as open.
    // Playback from the net keeps its stroke.
    if (playback && !playback->from_net && std::exchange(playback->in_stroke, false))
        end_stroke();
    // Has to be read before the recording is moved away in the next statement.
    const FileSpec library = script_recording->library.spec;
    const int number = save_recorded_session(std::move(script_recording));
    // A saved recording opens in the list only if its library is still the current one and no
    // script is playing or paused.
    if (number >= 0 && library == script_library.spec && !script_is_started())
        show_recorded_script(number);
}

void stop_script_command(const CommandArgs& args)
{
    // While recording, Stop ends just the recording, and a script that plays goes on. It takes
    // another press to stop that.
    if (command_arg_toggle(args.control) && script_recording)
        end_recording();
    else if (command_arg_toggle(args.control))
        stop_script_playback(true);
    show_script_buttons();
}

// Goes by whether a recording exists, not by the button, because two commands share it.
void toggle_script_recording(const CommandArgs&)
{
    if (script_recording)
        end_recording();
    else if (!(script_recording = start_session_recording(script_options.record_initial_state)))
        show_message(nothing_is_recorded);
    show_script_buttons();
}

// Only the page's own controls take clicks. A tab, or the drawer when it opens, would hide Stop.
void route_click_during_playback(Event& event)
{
    const Drawer* drawer = find_library_drawer("Script");
    Window* window = nullptr;
    if (!drawer || !drawer->toggle || !control_is_shown(*drawer->toggle) || mtb_find_window(event.where, window) != in_content
        || window != drawer->toggle->palette->window)
        return;
    // Controls are looked up by window coordinates, while the event has screen ones.
    const Point local = {int16_t(event.where.v - window->origin.v), int16_t(event.where.h - window->origin.h)};
    const PaletteObject* control = clickable_control_at(*drawer->toggle->palette, local);
    // The drawer's own toggle passes only while the drawer is open, so a click can close it but
    // not open it.
    if (control && control->state && control->kind != ControlKind::menu_strip && (control != drawer->toggle || drawer->is_open))
        dispatch_mouse_down(event);
}

}  // namespace

void register_script_buttons()
{
    static constexpr Command commands[] = {
        {"Play Script", play_script_command},
        {"Pause Script", pause_script_command},
        {"Single Step Script", single_step_script_command},
        {"Stop Script", stop_script_command},
        {"Record Script", toggle_script_recording},
        {"Toggle Script Recording", toggle_script_recording},
    };
    register_commands(commands);
    palette_hooks.show_playback = show_script_buttons;
    palette_hooks.click_during_playback = route_click_during_playback;
}

}  // namespace canvora
