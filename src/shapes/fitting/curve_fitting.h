#pragma once
#include "picture/document/frisket.h"

#include <span>
#include <vector>

// Turns many points into a few cubic segments. Anchors go where the line changes its sense of
// turning, and where it runs level or upright. All points are 16.16 picture pixels.

namespace canvora {

// Removes points that lie within 1/16 pixel of the next one, or in line with their neighbors.
void thin_points(std::vector<FixedPoint>& points);

// A smooth path through the thinned points of a freehand line, which it follows within 5 pixels also at corners. A closed
// one doesn't repeat its first point. An open path ends in an anchor without a segment. Empty for fewer than two points.
std::vector<PathPoint> fit_curve(std::span<const FixedPoint> points, bool closed);

// Gives an outline and its children paths that follow their polygons, with corners and straight
// sides where those have them. The polygons are thinned. One that is a single point gets no path.
void fit_frisket_path(Frisket& frisket);

}  // namespace canvora
