#pragma once
#include "foundation/rects.h"
#include "platform/geometry.h"

#include <cstdint>

// How a document is seen in its window: zoom, scroll position and rotation.

namespace canvora {

struct Picture;

// {top, left, bottom, right} where 16 bits are too few.
struct LongRect {
    int32_t top = 0, left = 0, bottom = 0, right = 0;
    bool operator==(const LongRect&) const = default;
};

// x' = xx x + xy y, y' = yx x + yy y
struct ViewMatrix {
    Fixed xx = fixed_one, xy = 0, yx = 0, yy = fixed_one;
    bool operator==(const ViewMatrix&) const = default;
};

constexpr int no_view = -1000;

struct PictureView {
    int zoom_index = no_view;           // -8 (1/12) to 8 (12 times), 0 = 1:1
    int32_t scroll_divisor = 1;         // units of the scroll space in one step of a scroll bar
    LongRect scroll_space;              // the picture with its margins, in window pixels
    LongRect visible_scroll_rect;       // what the content area shows of it
    Rect content;                       // of the window, without scroll bars
    Rect visible_picture;               // the part of it where the picture is seen
    int32_t vertical_margin = 0, horizontal_margin = 0;
    FixedPoint window_origin;           // the window point where scroll_origin lies
    FixedPoint scroll_origin;           // picture pixels
    Fixed angle = 0;                    // radians, 0 to 2 pi
    Fixed tangent = 0, cotangent = 0;
    ViewMatrix forward, inverse;        // zoom and rotation; used only while rotated
    ViewMatrix rotation;
    bool rotated = false;
};

// The window rectangle of a picture rectangle, the whole picture for null, clipped to the
// content area. False when nothing of it is seen.
bool picture_rect_to_window(const Picture& picture, const Rect* rect_or_null, Rect& out);

// Has it drawn again. Plug-in floaters under it, but not `source`, bring themselves up to date first.
void invalidate_picture_rect(Picture& picture, const Rect& rect, const Picture* source = nullptr);

}  // namespace canvora
