/*
 * Computes the pixels of a weave a row at a time. begin_weave_fill packs each treadle's row of the
 * tie-up into a bit mask and lays out the warp for the columns of the area. weave_fill_row then
 * finds the one weft thread of its row and lets weave_run combine it with the stored columns,
 * laying more of them when a row reaches outside. Weaves without sequences or colors never get as
 * far as thread_at, which divides by their lengths.
 */
#include "materials/weaves/weave_fill.h"

#include "platform/base/cpu.h"

#include <algorithm>

namespace canvora {

// Each channel is scaled by itself and the top byte is dropped: 0xFF8000 becomes 0xAA5500.
uint32_t darken_two_thirds(uint32_t color)
{
    return (color >> 16 & 0xFF) * 2 / 3 << 16 | (color >> 8 & 0xFF) * 2 / 3 << 8 | (color & 0xFF) * 2 / 3;
}

namespace {

// Where a pixel lies in its cell, in one direction.
enum Zone : uint32_t { on_thread, beside_thread, in_shadow, in_the_open };

struct ThreadPlace {
    size_t shaft;                       // or treadle
    uint32_t color;
    Zone zone;
};

int floor_mod(int a, int b) { return (a % b + b) % b; }

ThreadPlace thread_at(const WeaveThreads& threads, FiberType fiber, int pixel)
{
    const int size = threads.size, gap = threads.gap;
    // Rounding down keeps the pattern unbroken left of and above the origin. With a size of 2 and
    // a gap of 1, pixel -1 is place 2 of thread -1, which wraps to the end of the sequence.
    const int inside = floor_mod(pixel, size + gap), thread = (pixel - inside) / (size + gap);
    Zone zone = in_the_open;
    if (fiber == FiberType::flat || inside < size)
        zone = on_thread;
    else if (inside < size + std::min(gap / 3, size / 2))
        zone = beside_thread;
    else if (inside < size + std::min(2 * gap / 3, size))
        zone = in_shadow;
    return {threads.sequence[size_t(floor_mod(thread, int(threads.sequence.size())))],
            threads.colors[size_t(floor_mod(thread, int(threads.colors.size())))], zone};
}

bool has_threads(const Weave& weave)
{
    return !weave.warp.sequence.empty() && !weave.warp.colors.empty() && !weave.weft.sequence.empty() &&
        !weave.weft.colors.empty();
}

void lay_warp(WeaveFill& fill, int first, int end)
{
    fill.first_column = first;
    for (auto* column_values : {&fill.shaft_bits, &fill.colors, &fill.dark_colors, &fill.zones})
        column_values->clear();
    for (int x = first; x < end; ++x) {
        const ThreadPlace warp = thread_at(fill.weave.warp, fill.weave.fiber, x - fill.origin.h);
        // A shaft the weave doesn't have gets no bit, so its thread is never raised. The test also
        // keeps the shift below 32.
        fill.shaft_bits.push_back(warp.shaft < size_t(fill.weave.shafts) ? 1u << warp.shaft : 0);
        fill.colors.push_back(warp.color);
        fill.dark_colors.push_back(darken_two_thirds(warp.color));
        fill.zones.push_back(warp.zone);
    }
}

CANVORA_WIDE_LOOPS void weave_run(const WeaveFill& fill, size_t first, const ThreadPlace& weft, int count,
                                  uint32_t* __restrict out)
{
    const uint32_t* __restrict shaft_bits = &fill.shaft_bits[first];
    const uint32_t* __restrict zones = &fill.zones[first];
    const uint32_t* __restrict colors = &fill.colors[first];
    const uint32_t raised = weft.shaft < size_t(fill.weave.treadles) ? fill.raised[weft.shaft] : 0;
    if (weft.zone == on_thread) {
        const uint32_t color = weft.color, dark = darken_two_thirds(color);
        for (int i = 0; i < count; ++i) {
            const uint32_t warp = colors[i], beside = zones[i] == beside_thread ? dark : color;
            // Where the warp is raised, the weft still shows in the gap next to it, darkened right
            // beside the warp thread. Flat weaves have only on_thread columns and so choose
            // plainly between warp and weft.
            const uint32_t under_warp = zones[i] == on_thread ? warp : beside;
            out[i] = shaft_bits[i] & raised ? under_warp : color;
        }
        return;
    }
    const uint32_t* __restrict lowered_colors = weft.zone == beside_thread ? &fill.dark_colors[first] : colors;
    const uint32_t shadow = darken_two_thirds(fill.weave.background);
    // This row lies in the gap below a weft thread. The plain background shows only where both
    // directions are in the open; other gaps get the darkened one.
    const uint32_t open = weft.zone == in_the_open ? fill.weave.background & 0xFFFFFF : shadow;
    for (int i = 0; i < count; ++i) {
        const uint32_t up = colors[i], down = lowered_colors[i];
        const uint32_t warp = shaft_bits[i] & raised ? up : down, between = zones[i] == in_the_open ? open : shadow;
        out[i] = zones[i] == on_thread ? warp : between;
    }
}

}  // namespace

WeaveFill begin_weave_fill(const Weave& weave, const Rect& area)
{
    WeaveFill fill;
    fill.weave = weave;
    fill.origin = {area.top, area.left};
    for (size_t treadle = 0; treadle < max_shafts; ++treadle)
        for (size_t shaft = 0; shaft < max_shafts; ++shaft)
            fill.raised[treadle] |= uint32_t(weave.tieup[treadle][shaft] == 1) << shaft;
    if (has_threads(weave))
        lay_warp(fill, area.left, area.right);
    return fill;
}

void weave_fill_row(WeaveFill& fill, int y, int x, std::span<uint32_t> out)
{
    if (out.empty() || !has_threads(fill.weave))
        return std::fill(out.begin(), out.end(), fill.weave.background & 0xFFFFFF);
    const int end = x + int(out.size()), laid_end = fill.first_column + int(fill.colors.size());
    // The new range includes the old one, so rows that alternate between two spans don't lay the
    // warp each time. With columns 0 to 100 laid, a row from 90 to 120 extends them to 120.
    if (x < fill.first_column || end > laid_end)
        lay_warp(fill, std::min(x, fill.first_column), std::max(end, laid_end));
    const ThreadPlace weft = thread_at(fill.weave.weft, fill.weave.fiber, y - fill.origin.v);
    weave_run(fill, size_t(x - fill.first_column), weft, int(out.size()), out.data());
}

void render_weave_rect(const Weave& weave, Point corner, Pic& picture)
{
    // The empty area puts the origin at 0, 0 and lays no columns; the first row lays those it
    // needs. The corner thus picks a part of the cloth without shifting its pattern.
    WeaveFill fill = begin_weave_fill(weave, {});
    const size_t width = size_t(picture.bounds.right);
    for (int y = 0; y < picture.bounds.bottom; ++y)
        weave_fill_row(fill, corner.v + y, corner.h, std::span(picture.pixels).subspan(size_t(y) * width, width));
}

}  // namespace canvora
