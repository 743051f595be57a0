#pragma once
#include "foundation/sliders/readouts.h"
#include "platform/base/geometry.h"

#include <functional>
#include <memory>
#include <string>
#include <string_view>

// The slider of palettes and dialogs: a track with a thumb, a step box at each end, a label at
// its left and a read-out at its right. The value lives outside; the slider writes it and then
// calls `change_proc`. Dialogs use dialog_sliders.h.

namespace canvora {

struct Port;

struct Slider {
    Port* window = nullptr;             // null: nothing is drawn
    Rect frame;                         // the track and both step boxes
    Rect track;
    int thumb_pos = 0;                  // 0 to the width of the track
    std::string label;
    bool in_dialog = false;

    Fixed minimum = 0, maximum = 0;
    Fixed step = 0;                     // for one press of a step box
    Fixed* value = nullptr;             // null until it is bound
    std::function<void()> change_proc;  // after the user changed the value; may be empty

    ReadoutProc readout_proc = nullptr; // null: no read-out
    int readout_chars = 4;              // length of the text last shown
    bool boxed_readout = false;         // in palettes: a box 30 wide
    // Paints what lies behind a rectangle. Empty: the window's back color.
    std::function<void(const Rect&)> background_proc;
    bool disabled = false;
    int pressed_box = 0;                // -1 or 1 while that step box is shown pressed
};

// The frame lies 1 inside `rect`, and 4 at the bottom, where the thumb needs room. Draws nothing.
std::unique_ptr<Slider> new_slider(const Rect& rect, Fixed minimum, Fixed maximum, Fixed* value, Port* window,
                                   std::function<void()> change_proc, std::string_view label,
                                   ReadoutProc readout_proc, Fixed step);
void place_slider(Slider& slider, const Rect& rect);    // as new_slider does
void offset_slider(Slider& slider, int dh, int dv);

Rect slider_thumb_rect(const Slider& slider);
Rect slider_body_rect(const Slider& slider);            // the frame with its border
Rect slider_readout_rect(const Slider& slider);
bool point_in_slider(Point local, const Slider& slider);

// Follows a press until the button is released.
void track_slider(Slider& slider, Point local);
// Both clamp the value and store it. Neither calls change_proc.
void set_slider_value(Slider& slider, Fixed value);
void set_slider_value_quietly(Slider& slider, Fixed value);     // draws nothing
// Moves the thumb to the bound value, which others may have changed. Draws nothing.
void sync_slider_thumb(Slider& slider);

// Shows the bound value anew, with label and read-out.
void redraw_slider(Slider& slider);
// The same in the current port, over a background that the caller has just painted.
void draw_slider(Slider& slider);
void draw_slider_body(const Slider& slider);            // in its window, without label and read-out
void update_slider_readout(Slider& slider);

}  // namespace canvora
