/*
 * Composes the lower layers of controls in a picture that holds just the clip area. Callers give
 * rectangles in the coordinates of to.clip; find_part cuts them to it and shifts them so that the
 * clip's top left is pixel 0, 0. Fills, frames, textures, pictures and shadows go through this
 * step, so a rectangle outside the clip draws nothing. Shadows and tints work on the pixels
 * already there, so the order of calls matters.
 */
#include "palettes/controls/offscreen.h"

#include "foundation/basics/fixed_math.h"
#include "foundation/basics/rects.h"
#include "palettes/appearance.h"

#include <array>

namespace canvora {

constexpr uint32_t outline_shadow = 0x555555, outline_light = 0xE0E0E0;

// The part of `rect` that is composed, in the picture's coordinates. False if there is none.
static bool find_part(const Offscreen& to, const Rect& rect, Rect& part)
{
    if (!mtb_intersect_rect(rect, to.clip, part))
        return false;
    // With a clip from 100 on, a rectangle from 90 to 130 is first cut to 100 to 130 and then
    // becomes 0 to 30.
    offset_rect(part, -to.clip.left, -to.clip.top);
    return true;
}

// Takes bounds.right as the row length, so the picture must start at 0 and have no gaps between
// rows. The row is not checked; callers get it from find_part.
static uint32_t* row_of(Offscreen& to, int row) { return &to.picture.pixels[size_t(row) * size_t(to.picture.bounds.right)]; }

void fill_offscreen(Offscreen& to, const Rect& rect, uint32_t color)
{
    if (Rect part; find_part(to, rect, part))
        fill_pic_rect(to.picture, part, color);
}

void tint_offscreen(Offscreen& to, const Rect& rect, uint32_t color, int32_t amount)
{
    if (Rect part; find_part(to, rect, part))
        tint_pic_rect(to.picture, part, color, amount);
}

// Top and left are filled last, so the top right and bottom left corners take their color. Each
// side is clipped on its own, which keeps a partly visible frame right.
static void frame_in_two_colors(Offscreen& to, const Rect& r, int width, uint32_t top_left, uint32_t bottom_right)
{
    fill_offscreen(to, make_rect(r.bottom - width, r.left, r.bottom, r.right), bottom_right);
    fill_offscreen(to, make_rect(r.top, r.right - width, r.bottom, r.right), bottom_right);
    fill_offscreen(to, make_rect(r.top, r.left, r.top + width, r.right), top_left);
    fill_offscreen(to, make_rect(r.top, r.left, r.bottom, r.left + width), top_left);
}

void frame_offscreen(Offscreen& to, const Rect& rect, int width, uint32_t color)
{
    frame_in_two_colors(to, rect, width, color, color);
}

static Rect grown(Rect rect, int by)
{
    mtb_inset_rect(rect, -by, -by);
    return rect;
}

void draw_sunken_outline(Offscreen& to, const Rect& bounds, int distance)
{
    // The line is one pixel wide: distance 1 puts it directly around the bounds, distance 3 leaves
    // 2 pixels between.
    frame_in_two_colors(to, grown(bounds, distance), 1, outline_shadow, outline_light);
}

void draw_raised_outline(Offscreen& to, const Rect& bounds, int width)
{
    // Growing by the same width as the frame keeps the frame wholly outside the bounds.
    frame_in_two_colors(to, grown(bounds, width), width, outline_light, outline_shadow);
}

void tile_offscreen(Offscreen& to, const Rect& rect, const Texture& texture)
{
    if (texture.pixels.empty())
        return fill_offscreen(to, rect, 0xFFFFFF);
    Rect part;
    if (!find_part(to, rect, part))
        return;
    // The remainder of a negative value is negative in C++: for size 64, -3 becomes 61.
    const auto wrapped = [](int value, int size) { return (value % size + size) % size; };
    for (int y = part.top; y < part.bottom; ++y) {
        // The texture is anchored to the coordinates' origin, not to `rect`, so that neighboring
        // areas and separately composed parts join without a seam.
        const uint32_t* source = &texture.pixels[size_t(wrapped(y + to.clip.top, texture.height)) * size_t(texture.width)];
        for (int x = part.left; x < part.right;) {
            const int column = wrapped(x + to.clip.left, texture.width);
            // Copies up to the texture's right edge or the end of the part. From column 60 of 64
            // the first run has 4 pixels, and the next starts at column 0.
            const int count = std::min(texture.width - column, part.right - x);
            std::copy_n(source + column, count, row_of(to, y) + x);
            x += count;
        }
    }
}

// Pictures

// What is seen of a picture of size `source` in the middle of `rect`, and where it goes.
static bool find_parts(const Offscreen& to, const Rect& rect, const Rect& source, Rect& from, Rect& part)
{
    // A picture 40 wide in a rectangle of 100 starts 30 in. One 120 wide starts at -10, so 10
    // pixels are lost on each side. The source is taken to start at 0, 0.
    const int top = rect.top + (rect_height(rect) - source.bottom) / 2, left = rect.left + (rect_width(rect) - source.right) / 2;
    Rect seen;
    if (!mtb_intersect_rect(make_rect(top, left, top + source.bottom, left + source.right), rect, seen)
        || !find_part(to, seen, part))
        return false;
    from = part;
    // Adding the clip's origin undoes find_part's shift, and subtracting the picture's place gives
    // its own coordinates. `from` and `part` keep the same size, so nothing is scaled.
    offset_rect(from, to.clip.left - left, to.clip.top - top);
    return true;
}

void copy_to_offscreen(Offscreen& to, const Rect& rect, const Pic& picture, int32_t amount)
{
    Rect from, part;
    if (!find_parts(to, rect, picture.bounds, from, part))
        return;
    // At full strength nothing of the ground remains, so a plain copy will do.
    if (amount == full_strength)
        copy_pic_rect(picture, from, to.picture, part);
    else
        blend_pic_rect(picture, from, to.picture, part, amount);
}

void composite_offscreen(Offscreen& to, const Rect& rect, const Pic& picture, int32_t opacity)
{
    Rect from, part;
    if (!find_parts(to, rect, picture.bounds, from, part))
        return;
    if (opacity == full_strength)
        composite_pic_rect(picture, from, to.picture, part);
    else
        composite_pic_rect_faded(picture, from, to.picture, part, opacity);
}

void darken_offscreen(Offscreen& to, const Rect& rect, const GrayPic& shade, int32_t strength)
{
    if (Rect from, part; find_parts(to, rect, shade.bounds, from, part))
        darken_pic_by_gray_pic(shade, from, to.picture, part, strength);
}

// Soft shading

constexpr int ramp_size = 512, full_weight = 4096;

// Falls from 4,096 to 0 as 1 - 3 x^2 + 2 x^3.
static constexpr std::array<int16_t, ramp_size> shade_ramp = [] {
    std::array<int16_t, ramp_size> ramp = {};
    for (int i = 0; i < ramp_size; ++i)
        ramp[size_t(i)] = int16_t((fixed_mul(fixed_mul(i * 256 - 0x30000, i * 128), i * 128) + fixed_one) >> 4);
    return ramp;
}();

// The weight of pixel `step` of a band in which a shadow fades out; full before the band.
static int fading_weight(int step, int width)
{
    if (step < 0)
        return full_weight;
    constexpr int whole_ramp = ramp_size << 16;
    // Reads the ramp at the middle of each of `width` equal pieces: for width 4 at 64, 192, 320
    // and 448. `step` must be below `width`, or the index would leave the table.
    return shade_ramp[size_t((whole_ramp / (2 * width) + step * (whole_ramp / width)) >> 16)];
}

// `weight_at` takes a row and a column counted from the rectangle's top left.
template <class Weight> static void darken(Offscreen& to, const Rect& rect, int32_t strength, Weight weight_at)
{
    Rect part;
    if (!find_part(to, rect, part))
        return;
    for (int y = part.top; y < part.bottom; ++y) {
        uint32_t* row = row_of(to, y);
        for (int x = part.left; x < part.right; ++x) {
            const int weight = weight_at(y + to.clip.top - rect.top, x + to.clip.left - rect.left);
            // Strength is a 16.16 fraction from 0 to 65,536; more would make the unsigned light
            // wrap round. Half strength at full weight gives 2,048, which turns a channel of 200
            // into 100.
            const uint32_t light = uint32_t(full_weight - ((strength * weight + 0x8000) >> 16));
            // Shifting down before shifting back drops the fraction, which would otherwise spill
            // into the channel below.
            const auto channel = [&](int shift) { return (row[x] >> shift & 255) * light >> 12 << shift; };
            row[x] = channel(16) | channel(8) | channel(0);
        }
    }
}

void draw_soft_shadow(Offscreen& to, const Rect& bounds, int dx, int dy, int width, int32_t strength)
{
    width = std::max(width, 0);
    // Half of the fading band lies outside the bounds and half inside, before the shadow is moved.
    Rect shadow = grown(bounds, width / 2);
    offset_rect(shadow, dx, dy);
    // Counts from the nearer edge: with width 4 the outermost pixel has step 3, and from the fifth
    // on the step is negative, which means full weight. Width 0 gives only negative steps, so
    // fading_weight never divides by it.
    const auto weight = [&](int at, int size) { return fading_weight(width - 1 - std::min(at, size - 1 - at), width); };
    // The product of both weights rounds the corners: half by half leaves a quarter.
    darken(to, shadow, strength,
           [&](int y, int x) { return weight(y, rect_height(shadow)) * weight(x, rect_width(shadow)) >> 12; });
}

void shade_top_edge(Offscreen& to, const Rect& bounds, int32_t strength)
{
    // The fade takes the whole height of `bounds`, darkest at the top, so callers set its length
    // by the rectangle they pass.
    darken(to, bounds, strength, [&](int y, int) { return fading_weight(y, rect_height(bounds)); });
}

void shade_left_edge(Offscreen& to, const Rect& bounds, int32_t strength)
{
    darken(to, bounds, strength, [&](int, int x) { return fading_weight(x, rect_width(bounds)); });
}

void draw_soft_inset(Offscreen& to, const Rect& bounds, int width, int32_t strength)
{
    const auto [top, left, bottom, right] = bounds;
    // In bounds smaller than `width` the band is cut and its fade shortened to match. Where the
    // two bands cross at the top left, the pixels are darkened twice.
    shade_top_edge(to, make_rect(top, left, std::min<int>(top + width, bottom), right), strength);
    shade_left_edge(to, make_rect(top, left, bottom, std::min<int>(left + width, right)), strength);
}

}  // namespace canvora
