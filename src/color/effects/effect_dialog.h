#pragma once
#include "color/effects/effect.h"

// The dialog that an effect's knobs describe, and what dialogs of their own share with it.

namespace canvora {

struct Dialog;

Values start_values(const Effect& effect);

// Returns false on Cancel. `show` is called at the start and after each change of the values,
// for an effect that is seen in the document itself.
bool run_effect_dialog(const Effect& effect, Values& values, const Target& target, const std::function<void()>& show = {});

// Owns a dialog, and its preview if one is opened. One lives at a time.
struct EffectDialog {
    enum { ok = 1, cancel = 2 };

    // With `clear_of_picture` it stands low on the screen, as the user works in the document or watches it.
    EffectDialog(int16_t id, bool clear_of_picture);
    ~EffectDialog();
    EffectDialog(const EffectDialog&) = delete;

    // Shows the dialog and waits for an item. Quitting counts as Cancel.
    int next_hit();
    // Lets one user item follow presses itself, in the dialog's port.
    void click_item(int item, std::function<void(Point local)> follow);

    Dialog* dialog = nullptr;           // null when its resource is missing
    std::function<int16_t(Point local)> cursor_at;      // over the dialog; 0 is the usual cursor
    int16_t picture_cursor = 0;
    std::function<void(Point window_point)> click_in_picture;       // in the current document
    std::function<void(Point local)> item_clicked;
    std::function<void()> color_changed;        // the current color, by a palette or the dialog itself
    uint32_t shown_color = 0;
};

// Calls `moved` for each new place of the pointer in the current port until the button is released.
void follow_pointer(Point start, const std::function<void(Point)>& moved);

void register_effect_dialogs();

}  // namespace canvora
