#pragma once
#include "picture/document/frisket.h"

#include <optional>
#include <vector>

// The stroke of a shape as polygons that are filled by the nonzero rule: one around an open path,
// two rings along a closed one. Sub-paths are stroked with the attributes of the shape.

namespace canvora {

struct Shape;

using Polygon = std::vector<FixedPoint>;        // the last point is joined to the first

constexpr Fixed painting_flatness = fixed_one / 4;

// `flatness` is how far, in pixels, curves and arcs may depart from the true ones.
std::vector<Polygon> outline_stroke(const Shape& shape, Fixed flatness);

bool stroke_contains_point(FixedPoint point, const Shape& shape);
std::optional<Frisket> stroke_to_frisket(const Shape& shape);       // none when the stroke covers nothing

}  // namespace canvora
