#pragma once
#include "platform/dialogs/dialogs.h"
#include "platform/windows/events.h"

// What the event loop and the windows ask of features above them. A feature puts its own
// functions in at start-up; a row that nobody filled answers as if the feature were off.

namespace canvora {

struct FeatureHooks {
    // Net painting.
    bool (*net_editing_allowed)() = [] { return true; };    // false: another painter has the floor

    // Script playback. `from_net`: tokens come from other painters, the user may go on.
    struct Playback { bool running = false, from_net = false; };
    Playback (*playback)() = [] { return Playback{}; };
    void (*play_next_token)() = [] {};
    void (*stop_playback)() = [] {};                        // Command-period
    void (*click_during_playback)(Event&) = [](Event&) {};

    // Clipboard pictures made by other programs are taken in before they are needed.
    void (*check_system_clipboard)() = [] {};

    // Palettes.
    void (*tear_off_menu_item)(MenuChoice) = [](MenuChoice) {};     // makes a button of it
    void (*run_pending_button_command)() = [] {};
    void (*blink_palette_caret)() = [] {};
    void (*close_tooltip)() = [] {};
    bool (*tooltip_shown)() = [] { return false; };

    // The current document: its outlines march, its text caret blinks. Answers the ticks to sleep.
    int (*animate_document)() = [] { return 100; };
    void (*blink_document_caret)() = [] {};

    // The pen was turned round: each end keeps its own brush.
    void (*switch_tablet_end)(bool eraser) = [](bool) {};

    // Dialogs with a live preview: what the user chose in palettes meanwhile, and panning.
    void (*before_click_in_dialog)() = [] {};
    void (*after_click_in_dialog)() = [] {};
    void (*click_in_preview)(Dialog*, Event&) = [](Dialog*, Event&) {};
    bool (*adjust_preview_cursor)(Dialog*, Event&) = [](Dialog*, Event&) { return false; };
};

extern FeatureHooks feature_hooks;

}  // namespace canvora
