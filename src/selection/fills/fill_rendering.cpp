/*
 * Turns a source of colors and an opacity into row functions that alter a run of pixels in place.
 * The functions that return a TargetChange touch no picture themselves; its change function runs
 * later for pieces of rows, each at most tile_side pixels long. In the top byte, 0 means fully
 * selected and 255 not selected. Mixing is dithered, so place_noise is called before it to tie the
 * dither to the pixel's place.
 */
#include "selection/fills/fill_rendering.h"

#include "picture/document/picture.h"
#include "picture/pixels/color_math.h"
#include "picture/pixels/luminance.h"
#include "platform/base/cpu.h"

#include <algorithm>

namespace canvora {

namespace {

// One more than a uint16_t holds. A cast would turn it into 0, so full opacity is handled apart
// and never reaches mix_evenly.
constexpr int full_weight = 0x10000;

// Opacity 0.5 gives 32768; values outside 0 to 1 are clamped.
int weight_of(double opacity) { return int(std::clamp(opacity, 0.0, 1.0) * full_weight + 0.5); }

void mix_evenly(uint32_t* pixels, const uint32_t* to, int weight, int count)
{
    uint16_t weights[tile_side];
    std::fill_n(weights, count, uint16_t(weight));
    mix_run(pixels, to, weights, count);
}

// The top bytes of a run, joined by OR and by AND.
struct TopBytes {
    uint32_t any = 0, all = 255;
};

CANVORA_WIDE_LOOPS TopBytes join_top_bytes(const uint32_t* pixels, int count, uint32_t flip)
{
    // Whole pixels are joined and the shift waits until the end, which keeps the loop simple
    // enough to run wide. An empty run gives 0 and 255.
    uint32_t any = 0, all = ~0u;
    for (int i = 0; i < count; ++i) {
        any |= pixels[i] ^ flip;
        all &= pixels[i] ^ flip;
    }
    return {any >> 24, all >> 24};
}

// `flip` turns the top bytes so that 0 takes the source whole.
void lay_by_selection(uint32_t* pixels, const uint32_t* source, int count, uint32_t flip)
{
    // Multiplying by 257 stretches a byte to the full 16 bits: a top byte of 0 gives 65535, 128
    // gives 127 * 257 = 32639, and 255 gives 0, which leaves the pixel alone.
    uint16_t weights[tile_side];
    for (int i = 0; i < count; ++i)
        weights[i] = uint16_t((255 - ((pixels[i] ^ flip) >> 24)) * 257);
    mix_run(pixels, source, weights, count);
    for (int i = 0; i < count; ++i)     // the mix may fall one short
        pixels[i] = weights[i] == 0xFFFF ? (pixels[i] & 0xFF000000) | (source[i] & 0xFFFFFF) : pixels[i];
}

}  // namespace

// The two buffers must not overlap, as __restrict promises the compiler.
CANVORA_WIDE_LOOPS void copy_fill_colors(uint32_t* __restrict pixels, const uint32_t* __restrict source, int count)
{
    for (int i = 0; i < count; ++i)
        pixels[i] = (pixels[i] & 0xFF000000) | (source[i] & 0xFFFFFF);
}

TargetChange fill_rect_from_source(const Fill& fill)
{
    const int weight = weight_of(fill.opacity);
    return {fill.rect, fill.undo_name, [rows = fill.source, weight](int row, int column, std::span<uint32_t> pixels) {
        uint32_t source[tile_side];
        rows(row, column, {source, pixels.size()});
        // Full opacity needs no mixing and so no noise; the colors arrive exactly.
        if (weight == full_weight)
            return copy_fill_colors(pixels.data(), source, int(pixels.size()));
        place_noise(row, column);
        mix_evenly(pixels.data(), source, weight, int(pixels.size()));
    }};
}

TargetChange fill_outside_rect(const Fill& fill, const Rect& spared)
{
    TargetChange outside = fill_rect_from_source(fill);
    outside.change = [all = outside.change, spared](int row, int column, std::span<uint32_t> pixels) {
        if (row < spared.top || row >= spared.bottom)
            return all(row, column, pixels);
        const int count = int(pixels.size());
        // Both are offsets into the run, and the pixels between them are spared. For 64 pixels
        // from column 64 and a spared rectangle from 80 to 100, they are 16 and 36. Clamping makes
        // `after` 0 when the rectangle ends left of the run, and both equal `count` when it starts
        // right of it.
        const int before = std::clamp(spared.left - column, 0, count), after = std::clamp(spared.right - column, before, count);
        if (before > 0)
            all(row, column, pixels.first(size_t(before)));
        if (after < count)
            all(row, column + after, pixels.subspan(size_t(after)));
    };
    outside.touches = [spared](const Rect& part) {
        Rect shared;
        // A part wholly inside the spared rectangle can be skipped, so its tile needn't be saved
        // for undo.
        return !mtb_intersect_rect(part, spared, shared) || shared != part;
    };
    return outside;
}

TargetChange fill_selected_from_source(const Picture& picture, const Fill& fill, bool inverted)
{
    const int weight = weight_of(fill.opacity);
    const uint32_t flip = inverted ? 0xFF000000 : 0;
    const auto change = [rows = fill.source, weight, flip](int row, int column, std::span<uint32_t> pixels) {
        const int count = int(pixels.size());
        // Judged before the source is asked for its colors, so runs with nothing selected cost
        // little.
        const TopBytes selection = join_top_bytes(pixels.data(), count, flip);
        if (selection.all == 255 || weight == 0)
            return;
        uint32_t source[tile_side];
        rows(row, column, {source, pixels.size()});
        // Opacity is applied first, by mixing the old colors into the source. At 0.75 the old
        // pixels get a weight of 16384 of 65536. The selection then mixes a second time, and the
        // noise of the next row keeps the two dithers from coinciding.
        if (weight < full_weight) {
            place_noise(row + 1, column);
            mix_evenly(source, pixels.data(), full_weight - weight, count);
        }
        if (selection.any == 0)
            return copy_fill_colors(pixels.data(), source, count);
        place_noise(row, column);
        lay_by_selection(pixels.data(), source, count, flip);
    };
    // Holds the picture by reference, so the picture must outlive the returned change. The scan
    // stops after the first row with a pixel that is at least partly selected.
    const auto touches = [&picture, flip](const Rect& part) {
        bool selected = false;
        for (int y = part.top; y < part.bottom && !selected; ++y) {
            visit_row(picture.image, y, part.left, rect_width(part), [&](const uint32_t* pixels, int, int count) {
                selected = join_top_bytes(pixels, count, flip).all != 255;
            });
        }
        return selected;
    };
    return {fill.rect, fill.undo_name, change, touches};
}

TargetChange fill_rect_mask_from_source(const FillTarget& target, const Fill& fill)
{
    const int weight = weight_of(fill.opacity);
    // A floater whose own mask is in use never shows more than before.
    const bool limited = !target.plane && target.picture != current_picture && target.picture->look.floater_mask_on;
    const bool inverted = target.picture->look.floater_mask_inverted;
    return {fill.rect, fill.undo_name, [=, rows = fill.source](int row, int column, std::span<uint32_t> pixels) {
        uint32_t source[tile_side];
        rows(row, column, {source, pixels.size()});
        place_noise(row, column);
        for (size_t i = 0; i < pixels.size(); ++i) {
            const uint32_t gray = luminance_of(source[i]), old = pixels[i] >> 24;
            // With gray 100 and an old value of 200, a plain fill gives 100, a limited one 255 -
            // 155 * 55 / 255 = 222, and a limited inverted one 100 * 200 / 255 = 78. So the
            // limited value can't fall below the old one, or, when inverted, rise above it.
            uint32_t value = !limited ? gray : inverted ? gray * old / 255 : 255 - (255 - gray) * (255 - old) / 255;
            if (weight < full_weight)
                value = mix_pixels_with_alpha(old << 24, value << 24, uint16_t(weight)) >> 24;
            pixels[i] = value << 24 | (pixels[i] & 0xFFFFFF);
        }
    }};
}

}  // namespace canvora
