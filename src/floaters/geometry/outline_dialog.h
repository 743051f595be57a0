#pragma once
#include "foundation/basics/rects.h"

#include <array>
#include <functional>

// Dialogs that show an outline in the current document, where the user can drag it while they are open.

namespace canvora {

struct Event;

// The events have positions in the document's window.
struct OutlineTracker {
    // Returns true to begin a drag. It may set `item` to end the wait instead.
    std::function<bool(const Event& event, int& item)> press = {};
    std::function<void(const Event& event)> drag = {};          // the last time for the release
    std::function<void()> release = {};
    std::function<void(const Event& event, bool over_picture)> hover = {};
    std::function<void(const Event& event)> key = {};           // the dialog gets it too
};
constexpr int near_the_top = 10;        // for open_dialog_at; in the middle a dialog would cover the outline

// Like next_dialog_hit.
int next_hit_with_outline(const OutlineTracker& tracker);

// Outlines in picture pixels.
struct RealPoint {
    double x = 0, y = 0;
};
using Quad = std::array<RealPoint, 4>;          // top left, top right, bottom right, bottom left

Quad rect_to_rotation_outline(const Rect& rect);        // through its outermost pixels
RealPoint center_of(const Quad& quad);
Quad rotate_outline(Quad quad, double radians, RealPoint center);       // clockwise on the screen
double angle_around(RealPoint center, RealPoint point);

FixedPoint to_fixed_point(RealPoint point);
RealPoint picture_point_of(const Event& event);
bool hit_outline_corner(RealPoint corner, Point window_point);
// Takes the place of the outline shown before; erase_rubber_band removes it. Corners and `marks` get a square.
void draw_marked_outline(const Quad& quad, const Quad* marks_or_null = nullptr);

}  // namespace canvora
