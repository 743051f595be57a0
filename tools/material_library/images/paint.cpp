/*
 * Paints shapes by way of a plane of depths, the signed distance of each pixel from the edge.
 * paint_shape measures and frays them, paint_ground makes up a plane without edges, and both hand
 * over to paint_depths, which casts the shadow, works out tone, light and opacity, and lays the
 * colors on the canvas. Paint that isn't `inside` leaves its coverage in last_shape, which masks
 * later `inside` paint, so the order of calls matters.
 */
#include "paint.h"

namespace {

struct Direction {
    float x, y, z;
};
constexpr Direction to_light = {-0.48f, -0.6f, 0.64f};
constexpr Direction mirrors_light = {-0.265f, -0.331f, 0.906f};     // halfway from there to the eye
constexpr uint32_t shadow_color = 0x140E16;

float unit(float value) { return std::clamp(value, 0.f, 1.f); }
float eased(float part) { return part * part * (3 - 2 * part); }

float sum_of(const std::vector<Field>& fields, Vec pixel)
{
    float sum = 0;
    for (const Field& field : fields)
        sum += field.amount * field.value(pixel);
    return sum;
}

// Needs at least one color. Three colors and a tone of 0.75 give place 1.5, halfway between the
// second and the third; at tone 1 `above` stays on the last color.
Rgba ramp_color(const std::vector<Rgba>& ramp, float tone)
{
    const float place = unit(tone) * float(ramp.size() - 1);
    const size_t below = size_t(place), above = std::min(below + 1, ramp.size() - 1);
    const float part = place - float(below);
    return (1 - part) * ramp[below] + part * ramp[above];
}

// Fields belong to the unbent figure, so the pixel's center is bent by the opposite amounts before
// a field is asked.
Vec unbent(int x, int y, const std::vector<Bend>& bends)
{
    Vec pixel = {float(x) + 0.5f, float(y) + 0.5f};
    for (const Bend& bend : bends)
        pixel = bent(bend.frame, -bend.amount, pixel);
    return pixel;
}

template <class Visit> void visit_pixels(Plane& plane, Visit visit)
{
    for (int y = plane.top; y < plane.top + plane.height; ++y)
        for (int x = plane.left; x < plane.left + plane.width; ++x)
            visit(x, y, plane.at(x, y));
}

// The shoulder is a quarter of a circle. Blurring takes out the ridges where two shoulders meet.
Plane heights_of(const Plane& depths, const Paint& paint, const std::vector<Bend>& bends)
{
    Plane heights = depths;
    const float width = paint.relief.width;
    // With a width of 8, depth 4 gives a height of about 6.9, and depths from 8 on give 8, so the
    // middle is flat.
    for (float& value : heights.values)
        value = std::sqrt(std::clamp(value, 0.f, width) * (2 * width - std::clamp(value, 0.f, width)));
    blur_plane(heights, int(width / 6 + 0.6f));
    if (!paint.bumps.empty())
        visit_pixels(heights, [&](int x, int y, float& height) { height += sum_of(paint.bumps, unbent(x, y, bends)); });
    return heights;
}

// A negative relief is a hollow.
Direction normal_at(const Plane& heights, int x, int y, float relief)
{
    // A neighbor beyond the plane counts as level with this pixel, so the border makes no slope of
    // its own.
    const float here = heights.at_or(x, y, 0), sign = std::copysign(0.5f, relief);
    const Vec slope = sign * Vec{heights.at_or(x - 1, y, here) - heights.at_or(x + 1, y, here),
                                 heights.at_or(x, y - 1, here) - heights.at_or(x, y + 1, here)};
    const float z = 1 / std::sqrt(dot(slope, slope) + 1);
    return {slope.x * z, slope.y * z, z};
}

float facing(Direction a, Direction b) { return a.x * b.x + a.y * b.y + a.z * b.z; }

void lay_pixel(Easel& easel, const Paint& paint, int x, int y, Rgba color)
{
    if (paint.cropped && (y < 0 || y >= easel.canvas.height))
        return;
    if (Rgba* pixel = pixel_at(easel.canvas, x, y))
        *pixel = over(paint.inside ? easel.last_shape.at_or(x, y, 0) * color : color, *pixel);
}

void cast_shadow(Easel& easel, Plane& depths, const Paint& paint)
{
    const int across = int(std::lround(0.7f * paint.shadow.distance)), down = int(std::lround(paint.shadow.distance));
    const Rgba color = rgba_of(shadow_color, paint.shadow.opacity * paint.opacity);
    visit_pixels(depths, [&](int x, int y, float depth) {
        // With a blur of 4 the shadow begins 4 pixels outside the edge and is full 4 pixels
        // inside. The lower limit of 1 also avoids dividing by zero.
        if (const float part = unit(0.5f + depth / std::max(2 * paint.shadow.blur, 1.f)); part > 0)
            lay_pixel(easel, paint, x + across, y + down, eased(part) * color);
    });
}

void paint_depths(Easel& easel, Plane depths, const Paint& paint, const std::vector<Bend>& bends)
{
    // The shadow lies beneath the shape and needs the depths, which the loop below overwrites with
    // coverage.
    if (paint.shadow.opacity > 0)
        cast_shadow(easel, depths, paint);
    const bool lit = paint.relief.amount != 0;
    const Plane heights = lit ? heights_of(depths, paint, bends) : Plane{};
    visit_pixels(depths, [&](int x, int y, float& value) {
        const float depth = value;
        // Depth 0 covers half a pixel. With a softness of 4, coverage runs from 0 at depth -2 to 1
        // at depth 2.
        value = paint.softness > 1 ? eased(unit(0.5f + depth / paint.softness)) : unit(0.5f + depth);
        if (value == 0)
            return;
        const Vec pixel = unbent(x, y, bends);
        float tone = paint.tone + sum_of(paint.shades, pixel), shine = 0;
        const auto nearness = [depth](float width) { return unit(1 - depth / width) * unit(1 - depth / width); };
        if (paint.rim.width > 0)
            tone += paint.rim.amount * nearness(paint.rim.width);
        // Fades and hollow thin the paint but not the coverage kept in `value`, so later `inside`
        // paint is masked by the full shape.
        const float opacity = paint.opacity * unit(1 - sum_of(paint.fades, pixel)) *
                              (paint.hollow > 0 ? nearness(paint.hollow) : 1);
        if (lit) {
            const Direction normal = normal_at(heights, x, y, paint.relief.amount);
            // Subtracting to_light.z leaves the tone of a level surface unchanged.
            tone += std::abs(paint.relief.amount) * (facing(normal, to_light) - to_light.z);
            shine = paint.gloss > 0 ? unit(paint.gloss * std::pow(unit(facing(normal, mirrors_light)), 40.f)) : 0;
        }
        const Rgba color = over({shine, shine, shine, shine}, ramp_color(paint.ramp, tone));
        lay_pixel(easel, paint, x, y, value * opacity * color);
    });
    if (!paint.inside)
        easel.last_shape = std::move(depths);
}

}  // namespace

void paint_shape(Easel& easel, const Shape& shape, const Paint& paint, const std::vector<Bend>& bends)
{
    float most_fray = 0;
    for (const Field& field : paint.frays)
        most_fray += 2 * std::abs(field.amount);
    const float outward = std::max({paint.softness / 2, paint.shadow.blur, 1.f}) + most_fray;
    Plane depths = depths_in(shape, std::max({paint.rim.width, paint.relief.width, paint.hollow}) + most_fray, outward);
    if (most_fray > 0)
        visit_pixels(depths, [&](int x, int y, float& depth) {
            // Even the whole fray couldn't lift a pixel at -outward into the edge or the shadow,
            // so the surroundings are left alone.
            if (depth > -outward)
                depth += std::clamp(sum_of(paint.frays, unbent(x, y, bends)), -most_fray, most_fray);
        });
    paint_depths(easel, std::move(depths), paint, bends);
}

// A depth of 1000 gives full coverage, and rims narrower than that add nothing. Unless the paint
// is `inside`, last_shape then covers the whole canvas.
void paint_ground(Easel& easel, const Paint& paint)
{
    constexpr float far_from_edges = 1000;
    const Canvas& canvas = easel.canvas;
    paint_depths(easel, {0, 0, canvas.width, canvas.height, std::vector(canvas.pixels.size(), far_from_edges)}, paint, {});
}
