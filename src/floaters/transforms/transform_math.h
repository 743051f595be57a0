#pragma once
#include "picture/document/floater_transform.h"

#include <array>

// The arithmetic of free transforms, in 16.16. Results that don't fit stop at the largest value.

namespace canvora {

struct ByteReader;
struct ByteWriter;

constexpr double radians_per_degree = 0.017453292519943295;

FixedPoint transform_point(const FloaterTransform& transform, FixedPoint point);           // source to document
FixedPoint inverse_transform_point(const FloaterTransform& transform, FixedPoint point);
FixedPoint turn_point(FixedPoint point, FixedPoint center, Fraction cosine, Fraction sine);    // clockwise on the screen

// Of a source of that size, clockwise from its top left.
std::array<FixedPoint, 4> transformed_corners(int height, int width, const FloaterTransform& transform);
// The whole pixels around them. Empty when a picture can't have such bounds.
Rect transformed_bounds(int height, int width, const FloaterTransform& transform);

// Computes the backward matrix from the forward one. False, and no change, when there is none.
bool update_backwards(FloaterTransform& transform);
bool is_invertible(FloaterTransform transform);

struct TransformParts {
    Fixed x_scale = fixed_one, y_scale = fixed_one;     // y is negative for a mirror
    Fixed rotation = 0, skew = 0;                       // radians
};
TransformParts decompose_transform(const FloaterTransform& transform);
bool compose_transform(const TransformParts& parts, FloaterTransform& transform);      // returns as update_backwards

std::array<Fixed*, 12> values_of(FloaterTransform& transform);      // in their stored order
FloaterTransform read_transform(ByteReader& in);
void write_transform(ByteWriter& out, FloaterTransform transform);

}  // namespace canvora
