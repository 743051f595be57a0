#pragma once
#include "platform/drawing/drawing.h"

#include <cstdint>
#include <memory>

// The screen puts the windows, the menu bar and open menus together in the frame's pixels.
// Only damaged parts are composed and shown. For the toolbox itself.

namespace canvora {

struct Window;

// Composed anew at the next presentation; global.
void damage_screen(const Rect& area);
void damage_screen(const Region& area);

// Makes room for `bounds` at the screen's scale, filled with `rgb`. False when memory is short.
bool make_pixels(PixMap& map, const Rect& bounds, uint32_t rgb);

// A port above all windows: the menu bar, an open menu. It is on the screen as long as it
// lives; the newest lies on top.
struct ScreenLayer : Port {
    explicit ScreenLayer(const Rect& global);
    ~ScreenLayer();
    ScreenLayer(const ScreenLayer&) = delete;
    ScreenLayer& operator=(const ScreenLayer&) = delete;
    PixMap pixels;
    Rect place;                     // global
};

// Keeps what was drawn and invalidates what is new. False when memory is short.
bool resize_content(Window& window, int width, int height, bool update);

// What surrounds a window's content. The title bar has pixels of its own, in the window; the
// rest is bands of one color.
struct FrameSides { int top = 0, left = 0, bottom = 0, right = 0; };
FrameSides frame_sides(const Window& window);
struct FrameBand {
    Rect rect;                      // global
    uint32_t rgb = 0;
};
struct FrameBands {
    FrameBand bands[7];
    int count = 0;
};
FrameBands frame_bands(const Window& window);
Rect content_rect(const Window& window);    // global
bool has_title_bar(const Window& window);
bool make_title_bar(Window& window);            // its pixels; false without the memory for them
void draw_title_bar(Window& window, int pressed_part = 0);  // and marks it for presentation

// Moves it so far that the user can get hold of its title bar.
void keep_reachable(Window& window);

// Clips each window to what the ones above leave free. Called after every change of order,
// place or size.
void update_visible_regions();

}  // namespace canvora
