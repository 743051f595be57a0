#include "floaters/transforms/transform_math.h"

#include "floaters/geometry/replacing.h"
#include "foundation/basics/fixed_math.h"
#include "platform/base/bytes.h"

#include <cmath>

namespace canvora {

constexpr Fixed quarter_turn = 102944;

// Rounded as 16.16 products are. The distance has at most 32 bits, so 64 are enough.
static int64_t times(Fixed factor, int64_t distance) { return (factor * distance + 0x8000) >> 16; }

static FixedPoint map_point(const TransformMatrix& matrix, FixedPoint from, FixedPoint to, FixedPoint point)
{
    const int64_t x = int64_t(point.x) - from.x, y = int64_t(point.y) - from.y;
    return {fixed_add(to.x, times(matrix.xx, x) + times(matrix.xy, y)),
            fixed_add(to.y, times(matrix.yx, x) + times(matrix.yy, y))};
}

FixedPoint transform_point(const FloaterTransform& transform, FixedPoint point)
{
    return map_point(transform.forwards, transform.source, transform.dest, point);
}

FixedPoint inverse_transform_point(const FloaterTransform& transform, FixedPoint point)
{
    return map_point(transform.backwards, transform.dest, transform.source, point);
}

FixedPoint turn_point(FixedPoint point, FixedPoint center, Fraction cosine, Fraction sine)
{
    const Fixed x = fixed_add(point.x, -int64_t(center.x)), y = fixed_add(point.y, -int64_t(center.y));
    return {fixed_add(center.x, int64_t(mtb_fraction_mul(x, cosine)) - mtb_fraction_mul(y, sine)),
            fixed_add(center.y, int64_t(mtb_fraction_mul(x, sine)) + mtb_fraction_mul(y, cosine))};
}

std::array<FixedPoint, 4> transformed_corners(int height, int width, const FloaterTransform& transform)
{
    const Fixed right = width * fixed_one, bottom = height * fixed_one;
    return {transform_point(transform, {0, 0}), transform_point(transform, {right, 0}),
            transform_point(transform, {right, bottom}), transform_point(transform, {0, bottom})};
}

Rect transformed_bounds(int height, int width, const FloaterTransform& transform)
{
    FixedRect around;
    for (const FixedPoint corner : transformed_corners(height, width, transform))
        fixed_rect_add_point(corner, around);
    const int top = around.min.y >> 16, left = around.min.x >> 16;
    const int bottom = int((around.max.y + int64_t(0xFFFF)) >> 16), right = int((around.max.x + int64_t(0xFFFF)) >> 16);
    return side_fits(top, bottom) && side_fits(left, right) ? make_rect(top, left, bottom, right) : Rect{};
}

bool update_backwards(FloaterTransform& transform)
{
    // With all 32 bits of its fraction: in 16.16 it would be 7 % off at a scale of 1 %.
    const auto [xx, xy, yx, yy] = transform.forwards;
    const double determinant = double(int64_t(xx) * yy) - double(int64_t(xy) * yx);
    const double largest = std::max({std::abs(double(xx)), std::abs(double(xy)), std::abs(double(yx)), std::abs(double(yy))});
    if (determinant == 0 || largest * 0x1p32 / std::abs(determinant) >= INT32_MAX)
        return false;
    const auto divided = [&](Fixed value) { return Fixed(std::llround(value * 0x1p32 / determinant)); };
    transform.backwards = {divided(yy), -divided(xy), -divided(yx), divided(xx)};
    return true;
}

bool is_invertible(FloaterTransform transform) { return update_backwards(transform); }

TransformParts decompose_transform(const FloaterTransform& transform)
{
    const auto [xx, xy, yx, yy] = transform.forwards;
    TransformParts parts;
    parts.x_scale = fixed_hypot(xx, yx);
    parts.rotation = -mtb_fixed_atan2(xx, yx);
    const Fraction sine = mtb_fraction_div(yx, parts.x_scale), cosine = mtb_fraction_div(xx, parts.x_scale);
    parts.y_scale = fixed_add(mtb_fraction_mul(yy, cosine), -int64_t(mtb_fraction_mul(xy, sine)));
    // Half a turn more or less of skew composes to the same matrix.
    parts.skew = Fixed(std::remainder(mtb_fixed_atan2(xy, yy) + parts.rotation - quarter_turn, 2 * quarter_turn));
    return parts;
}

bool compose_transform(const TransformParts& parts, FloaterTransform& transform)
{
    const Fixed angle = fixed_add(0, -int64_t(parts.rotation)), upright = fixed_add(angle, int64_t(parts.skew) + quarter_turn);
    const Fraction lean = mtb_fraction_cos(parts.skew);
    transform.forwards = {mtb_fraction_mul(parts.x_scale, mtb_fraction_cos(angle)),
                          mtb_fraction_div(mtb_fraction_mul(parts.y_scale, mtb_fraction_cos(upright)), lean),
                          mtb_fraction_mul(parts.x_scale, mtb_fraction_sin(angle)),
                          mtb_fraction_div(mtb_fraction_mul(parts.y_scale, mtb_fraction_sin(upright)), lean)};
    return update_backwards(transform);
}

std::array<Fixed*, 12> values_of(FloaterTransform& t)
{
    return {&t.source.x,     &t.source.y,     &t.forwards.xx,  &t.forwards.xy,  &t.forwards.yx, &t.forwards.yy,
            &t.backwards.xx, &t.backwards.xy, &t.backwards.yx, &t.backwards.yy, &t.dest.x,      &t.dest.y};
}

FloaterTransform read_transform(ByteReader& in)
{
    FloaterTransform transform;
    for (Fixed* value : values_of(transform))
        *value = read_i32(in);
    return transform;
}

void write_transform(ByteWriter& out, FloaterTransform transform)
{
    for (const Fixed* value : values_of(transform))
        write_i32(out, *value);
}

}  // namespace canvora
