#pragma once
#include "geometry.h"

#include <vector>

// Outlines and lines as chains of short straight pieces, and how deep each pixel lies in them.

struct Knot {
    Vec place;
    bool corner = false;
};

// A smooth curve through the knots. A closed one ends at its first point.
std::vector<Vec> curve_through(const std::vector<Knot>& knots, bool closed);
// The same way in pieces of equal length.
std::vector<Vec> in_equal_pieces(const std::vector<Vec>& points, int pieces);
// Saw teeth that lean towards the end and stand out to the right of the way.
std::vector<Vec> with_teeth(const std::vector<Vec>& points, int count, float height);

struct Shape {
    std::vector<Vec> points;            // in pixels
    std::vector<float> radii;           // of a line, one for each point; an outline has none
};

// One number for each pixel of a box.
struct Plane {
    int left = 0, top = 0, width = 0, height = 0;
    std::vector<float> values;

    float& at(int x, int y) { return values[size_t((y - top) * width + x - left)]; }
    float at_or(int x, int y, float beyond) const
    {
        return x < left || y < top || x >= left + width || y >= top + height ? beyond
                                                                             : values[size_t((y - top) * width + x - left)];
    }
};

// The distance from the edge, positive inside. It is measured up to `inward` pixels inside and `outward` outside.
Plane depths_in(const Shape& shape, float inward, float outward);

void blur_plane(Plane& plane, int radius);
