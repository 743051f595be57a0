#pragma once
#include "foundation/basics/rects.h"
#include "platform/base/geometry.h"

#include <array>
#include <cstdint>

// How a document is seen in its window: zoom, scroll position and rotation.
//
// Window positions are clamped to 16 bits, 32,767 pixels away: a picture may be much
// larger than any window.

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

// The same with real numbers.
struct RealMatrix {
    double xx = 1, xy = 0, yx = 0, yy = 1;
};

constexpr int no_view = -1000;
constexpr int max_zoom_index = 8;
constexpr std::array<int, 9> zoom_factors = {1, 2, 3, 4, 5, 6, 8, 10, 12};  // by the zoom index without its sign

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
    ViewMatrix inverse;                 // from the window to the picture: zoom and rotation; used only while rotated
    RealMatrix forward;                 // takes back exactly what `inverse` does, so that lines and pixels scroll alike
    ViewMatrix rotation;
    bool rotated = false;
};

// What lies around the picture in its window, 0x00RRGGBB.
extern uint32_t paper_color;

int get_zoom_factor(const PictureView& view);           // 1 to 12 times larger, or smaller if the index is below 0

// Lengths. What is reduced is rounded away from zero.
int picture_to_window_length(const PictureView& view, int length);
int window_to_picture_length(const PictureView& view, int length);
Fixed get_view_pixel_size(const PictureView& view);     // of a window pixel, in picture pixels
Fixed get_zoom_reduction(const PictureView& view);      // 1.0 to 12.0; 1.0 when the view is not reduced

// Points. Whole pixels are rounded down.
FixedPoint picture_to_window_fixed(const PictureView& view, FixedPoint point);
FixedPoint picture_point_to_window_fixed(const PictureView& view, Point point);     // for lines between whole pixels
Point picture_fixed_to_window_point(const PictureView& view, FixedPoint point);
Point picture_to_window_point(const PictureView& view, Point point);
FixedPoint window_fixed_to_picture_fixed(const PictureView& view, FixedPoint point);
FixedPoint window_point_to_picture_fixed(const PictureView& view, Point point);
Point window_point_to_picture_point(const PictureView& view, Point point);

// Rectangles. These map two corners, so in a rotated view the result is not a bounding box.
Rect picture_to_window_rect(const PictureView& view, const Rect& rect);
Rect window_rect_to_picture_rect(const PictureView& view, const Rect& rect);

// Top left, top right, bottom left, bottom right.
using Corners = std::array<FixedPoint, 4>;
Corners picture_rect_corners_to_window(const PictureView& view, const Rect& rect);
Corners window_rect_corners_to_picture(const PictureView& view, const Rect& rect);
Rect bounds_of_corners(const Corners& corners);         // of all pixels that they touch

// The window rectangle of a picture rectangle, the whole picture for null, clipped to the
// content area. False when nothing of it is seen.
bool picture_rect_to_window(const Picture& picture, const Rect* rect_or_null, Rect& out);
// The same, but rounded outwards, for changed pixels. In a reduced view picture_rect_to_window
// can return an empty rectangle for a small change. `reach`: so many window pixels more on all sides.
bool changed_rect_to_window(const Picture& picture, const Rect& rect, Rect& out, int reach = 0);

// Marks the rectangle for redrawing, in all windows that show it, and with it the frames and points of objects there. The
// whole picture includes what lies beside it. Plug-in floaters there, except `source`, are updated first.
void invalidate_picture_rect(Picture& picture, const Rect& rect, const Picture* source = nullptr);

// The scroll space: the picture as it is zoomed and rotated, in the middle of margins of
// four fifths of the content area. Scroll bars move the window over it. Whole window pixels.
struct ScrollPoint {
    int32_t v = 0, h = 0;
    bool operator==(const ScrollPoint&) const = default;
};
ScrollPoint picture_to_scroll_point(const Picture& picture, FixedPoint point);
FixedPoint scroll_point_to_picture(const Picture& picture, ScrollPoint point);
LongRect picture_rect_to_scroll_rect(const Picture& picture, const Rect& rect);

// To be called after every change of zoom, rotation, content area or picture size: recomputes
// the rest of the view and keeps it inside the scroll space.
void update_view(Picture& picture, bool invalidate);
inline void refresh_view_transform(Picture& picture) { update_view(picture, true); }
// Single steps of update_view, for setting up a window.
void compute_scroll_space(Picture& picture);
void compute_visible_picture_rect(Picture& picture);

// Paints the parts of the outermost tiles that lie beyond the picture. May evict.
void fill_tile_margins(Picture& picture);

}  // namespace canvora
