#pragma once
#include "platform/dialogs/dialogs.h"
#include "platform/windows/events.h"

// What the event loop asks of the features above it, in one record for each feature. A feature
// puts its functions in at start-up; a row that nobody filled acts as if the feature were off.
// What document windows ask is in documents/document_hooks.h.

namespace canvora {

struct NetHooks {
    bool (*editing_allowed)() = [] { return true; };
};
extern NetHooks net_hooks;

// False while another painter has the floor; a refused action shows the message below.
inline bool net_editing_allowed() { return net_hooks.editing_allowed(); }
constexpr int another_has_the_floor = 521;

struct ClipboardHooks {
    // Takes in a picture that another program has copied, before it is needed.
    void (*check_system_clipboard)() = [] {};
};
extern ClipboardHooks clipboard_hooks;

struct PaletteHooks {
    void (*tear_off_menu_item)(MenuChoice) = [](MenuChoice) {};     // makes a button that runs the item's command
    void (*run_pending_button_command)() = [] {};                   // commits what is being typed in a palette
    void (*blink_caret)() = [] {};
    void (*close_tooltip)() = [] {};
    bool (*tooltip_shown)() = [] { return false; };
    bool (*tooltip_due)() = [] { return false; };                   // the pointer rests; look again soon
    void (*click_during_playback)(Event&) = [](Event&) {};          // only the buttons that stop a script react
};
extern PaletteHooks palette_hooks;

// For dialogs with a live preview, which follows what the user chooses in palettes and can be panned.
struct PreviewHooks {
    void (*before_click)() = [] {};                                 // any click while a dialog is modal
    void (*after_click)() = [] {};
    void (*click)(Dialog*, Event&) = [](Dialog*, Event&) {};        // in the dialog, on none of its items
    bool (*adjust_cursor)(Dialog*, Event&) = [](Dialog*, Event&) { return false; };     // true if it set the cursor
};
extern PreviewHooks preview_hooks;

}  // namespace canvora
