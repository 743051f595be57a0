#pragma once
#include <algorithm>
#include <cstdint>

// Points and rectangles of the screen, of windows and of pictures. Right and bottom
// edges lie outside. Stored records keep the same order: vertical first, top then left.

namespace canvora {

struct Point {
    int16_t v = 0, h = 0;
    bool operator==(const Point&) const = default;
};

struct Rect {
    int16_t top = 0, left = 0, bottom = 0, right = 0;
    bool operator==(const Rect&) const = default;
};

constexpr int rect_width(const Rect& r) { return r.right - r.left; }
constexpr int rect_height(const Rect& r) { return r.bottom - r.top; }

// Coordinates that leave 16 bits stop at the edge instead of coming back at the other side.
constexpr int16_t to_coordinate(int64_t value)
{
    return int16_t(std::clamp<int64_t>(value, -32767, 32767));
}

constexpr Rect make_rect(int64_t top, int64_t left, int64_t bottom, int64_t right)
{
    return {to_coordinate(top), to_coordinate(left), to_coordinate(bottom), to_coordinate(right)};
}

constexpr bool mtb_empty_rect(const Rect& r) { return r.top >= r.bottom || r.left >= r.right; }
constexpr bool mtb_point_in_rect(Point p, const Rect& r)
{
    return p.v >= r.top && p.v < r.bottom && p.h >= r.left && p.h < r.right;
}

constexpr void mtb_set_rect(Rect& r, int left, int top, int right, int bottom)      // x first, unlike the fields
{
    r = make_rect(top, left, bottom, right);
}

constexpr void mtb_inset_rect(Rect& r, int dh, int dv)
{
    r = make_rect(r.top + dv, r.left + dh, r.bottom - dv, r.right - dh);
}

// An empty rectangle adds nothing. `out` may be `a` or `b`.
constexpr void mtb_union_rect(const Rect& a, const Rect& b, Rect& out)
{
    if (mtb_empty_rect(a)) {
        out = b;
    } else if (mtb_empty_rect(b)) {
        out = a;
    } else {
        out = {std::min(a.top, b.top), std::min(a.left, b.left), std::max(a.bottom, b.bottom),
               std::max(a.right, b.right)};
    }
}

// Whether they share a pixel; if not, `out` becomes all zeros.
constexpr bool mtb_intersect_rect(const Rect& a, const Rect& b, Rect& out)
{
    out = {std::max(a.top, b.top), std::max(a.left, b.left), std::min(a.bottom, b.bottom),
           std::min(a.right, b.right)};
    if (!mtb_empty_rect(out))
        return true;
    out = {};
    return false;
}

}  // namespace canvora
