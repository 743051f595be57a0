#pragma once
#include "platform/controls/controls.h"

#include <span>

// How controls look. Only the control files use this.

namespace canvora {

// Drawing a part leaves the port's pen, colors and font as they were.
struct StyleScope {
    StyleScope();
    ~StyleScope();
    StyleScope(const StyleScope&) = delete;
    StyleScope& operator=(const StyleScope&) = delete;

    Port* port;
    Point pen;
    int pen_width, pen_height, pen_mode;
    uint8_t pattern[8];
    uint32_t fore, back;
    int16_t font, font_size, text_mode;
    bool bold;
};

void draw_control(const Control& control);      // in the current port
void draw_menu_text(std::string_view text, int h, int baseline, uint32_t rgb);  // in the port's font

void fill_around(const Rect& r, int width, uint32_t rgb);      // a frame outside the rectangle

// Triangles of whole pixels at scale 1, with smooth edges above.
enum class Arrow : uint8_t { up, down, left, right };
// `long_side` is odd: 7 units and 4 deep, 5 and 3. The position is that of the box round it.
void draw_arrow(Arrow arrow, int v, int h, int long_side, uint32_t rgb);

void scroll_list(ListBox& list, int lines);     // down; up if negative

// Scroll bars. The longer side tells the direction.
void draw_scroll_bar(const Control& bar);
int scroll_bar_part(const Control& bar, Point local);
// Follows the mouse; `changed` runs at each step, the thumb's too, and may change the value itself.
int track_scroll_bar(Control& bar, Point local, void (*changed)(Control*, int part), bool live_thumb);

}  // namespace canvora
