/*
 * Makes Pics, lends out one that is kept for short use, and copies, mixes, fills and resizes them.
 * Most operations on rectangles hand a function for one row to for_each_row, which checks the
 * rectangles before anything is written and then walks down the rows. Mixing works channel by
 * channel through for_each_channel, in whole numbers. Pixels are found at row * bounds.right +
 * column, so bounds must start at 0 and match the vector's size. The lent Pic and its flag are
 * shared by the whole program and have no lock.
 */
#include "picture/pixels/pic.h"

#include "foundation/basics/memory_room.h"
#include "foundation/dialogs/messages.h"
#include "picture/pixels/resample.h"
#include "picture/tiles/tile_pool.h"
#include "platform/base/cpu.h"

#include <algorithm>

namespace canvora {

constexpr int quick_pic_pixels = 78'744;
// The complement of this selects the top byte, which tinting and patterns keep.
constexpr uint32_t color_bits = 0x00FFFFFF;

template <typename Pixel>
static std::unique_ptr<PicOf<Pixel>> make_pic(int height, int width)
{
    // In 64 bits, because the product of two ints may not fit an int. The signs are tested
    // separately below, as two negative sizes would have a positive product.
    const int64_t count = int64_t(height) * width;
    if (height < 0 || width < 0 || !make_room_for(count * int64_t(sizeof(Pixel))))
        return nullptr;
    auto pic = std::make_unique<PicOf<Pixel>>();
    pic->bounds = make_rect(0, 0, height, width);
    // New elements are set to 0, which is the clearing that callers count on.
    pic->pixels.resize(count);
    keep_memory_reserve();
    return pic;
}

std::unique_ptr<Pic> new_pic(int height, int width) { return make_pic<uint32_t>(height, width); }
std::unique_ptr<GrayPic> new_gray_pic(int height, int width) { return make_pic<uint8_t>(height, width); }

// Set by get_quick_pic and cleared by return_quick_pic.
static bool quick_pic_is_lent = false;

// The refusals come before the flag is set, so a caller that got null has nothing to return.
// Calling return_quick_pic then would end the loan of whoever holds the Pic.
Pic* get_quick_pic(int height, int width)
{
    static Pic pic;
    if (height < 0 || width < 0 || int64_t(height) * width > quick_pic_pixels)
        return nullptr;
    if (quick_pic_is_lent) {
        debug_message("recursive quick pic usage implied");
        return nullptr;
    }
    quick_pic_is_lent = true;
    // Reserving the largest size at once means that later loans resize within the same memory.
    // Resizing clears only pixels that it adds, so the others still hold what the last user drew.
    pic.pixels.reserve(quick_pic_pixels);
    pic.pixels.resize(size_t(height) * width);
    pic.bounds = make_rect(0, 0, height, width);
    return &pic;
}

void return_quick_pic() { quick_pic_is_lent = false; }

// Takes the top and left of `bounds` to be 0 without looking at them.
static bool lies_inside(const Rect& rect, const Rect& bounds)
{
    return rect.top >= 0 && rect.left >= 0 && rect.bottom <= bounds.bottom && rect.right <= bounds.right;
}

// Calls `change(source pixels, target pixels, count)` for each row, if both rectangles are right.
template <typename From, typename To, typename Change>
static void for_each_row(const PicOf<From>& source, const Rect& from, PicOf<To>& target, const Rect& to,
                         Change&& change)
{
    if (!lies_inside(from, source.bounds)) {
        debug_message("Clobber source");
    } else if (!lies_inside(to, target.bounds)) {
        debug_message("Clobber dest");
    } else if (rect_width(from) != rect_width(to) || rect_height(from) != rect_height(to)) {
        debug_message("Clobber mismatch");
    } else if (!mtb_empty_rect(to)) {
        // Reached only when the rectangle isn't empty: an empty one at the lower edge would pass
        // the checks, yet its first pixel would lie past the end of the vector.
        const From* source_row = &source.pixels[size_t(from.top) * source.bounds.right + from.left];
        To* target_row = &target.pixels[size_t(to.top) * target.bounds.right + to.left];
        for (int row = 0; row < rect_height(to); ++row) {
            change(source_row, target_row, rect_width(to));
            // bounds.right is the full width of the Pic, not of the rectangle, and so the step
            // from one row to the next.
            source_row += source.bounds.right;
            target_row += target.bounds.right;
        }
    }
}

template <typename Change>
static void for_each_row(Pic& pic, const Rect& rect, Change&& change)
{
    if (!lies_inside(rect, pic.bounds)) {
        debug_message("Clobber dest");
    } else if (!mtb_empty_rect(rect)) {
        for (int row = rect.top; row < rect.bottom; ++row)
            change(&pic.pixels[size_t(row) * pic.bounds.right + rect.left], rect_width(rect));
    }
}

void copy_pic_rect(const Pic& source, const Rect& from, Pic& target, const Rect& to)
{
    // Whole words are copied, top bytes included, unlike in the mixing functions below.
    for_each_row(source, from, target, to, [](auto* in, auto* out, int count) { std::copy_n(in, count, out); });
}

void copy_gray_pic_rect(const GrayPic& source, const Rect& from, GrayPic& target, const Rect& to)
{
    for_each_row(source, from, target, to, [](auto* in, auto* out, int count) { std::copy_n(in, count, out); });
}

// Each channel becomes change(below, above); the top byte 0.
template <typename Change>
static inline uint32_t for_each_channel(uint32_t below, uint32_t above, Change&& change)
{
    uint32_t result = 0;
    // The results of `change` aren't masked, so they have to stay within 0 to 255 or they would
    // run into the next channel.
    for (const int shift : {0, 8, 16})
        result |= uint32_t(change(int32_t(below >> shift & 255), int32_t(above >> shift & 255))) << shift;
    return result;
}

// `weight` in 1/32,768 for `above`.
static inline uint32_t mix(uint32_t below, uint32_t above, int32_t weight)
{
    // 16,384 is one half, for rounding. A weight of 32,767 still goes all the way: for a
    // difference of 255, (255 * 32767 + 16384) >> 15 is 255.
    return for_each_channel(below, above, [weight](int32_t d, int32_t s) { return d + (((s - d) * weight + 16384) >> 15); });
}

// 257 stretches 0 to 255 over 0 to 65,535, so that transparency 0 gives 32,767, 128 gives 16,319
// and 255 gives 0.
static inline int32_t weight_of(uint32_t transparency) { return (65535 - 257 * int32_t(transparency)) / 2; }

// `in` and `out` are promised not to overlap, here and in the row functions below, so a Pic can't
// be mixed onto the same pixels of itself.
CANVORA_WIDE_LOOPS static void blend_row(const uint32_t* __restrict in, uint32_t* __restrict out, int count,
                                         int32_t weight)
{
    for (int i = 0; i < count; ++i)
        out[i] = mix(out[i], in[i], weight);
}

CANVORA_WIDE_LOOPS static void composite_row(const uint32_t* __restrict in, uint32_t* __restrict out, int count)
{
    for (int i = 0; i < count; ++i) {
        // Both results are computed and then chosen between, which suits a loop over many lanes.
        // An opaque pixel is taken as it is, its top byte being 0 already; under a fully
        // transparent one the target keeps its top byte too.
        const uint32_t transparency = in[i] >> 24;
        const uint32_t mixed = mix(out[i], in[i], weight_of(transparency));
        const uint32_t covered = transparency == 0 ? in[i] : mixed;
        out[i] = transparency == 255 ? out[i] : covered;
    }
}

CANVORA_WIDE_LOOPS static void composite_row_faded(const uint32_t* __restrict in, uint32_t* __restrict out, int count,
                                                   uint32_t opacity)
{
    for (int i = 0; i < count; ++i) {
        const uint32_t transparency = in[i] >> 24;
        // The product is at most 65,536 * 32,767, which fits 32 bits. Half opacity turns the
        // weight of an opaque pixel, 32,767, into 16,383, so opaque pixels can't be copied
        // straight here.
        const uint32_t mixed = mix(out[i], in[i], int32_t(opacity * uint32_t(weight_of(transparency)) >> 16));
        // Weight 0 would leave the color alone but clear the top byte, hence the choice.
        out[i] = transparency == 255 ? out[i] : mixed;
    }
}

CANVORA_WIDE_LOOPS static void darken_row(const uint8_t* __restrict in, uint32_t* __restrict out, int count,
                                          uint32_t strength)
{
    for (int i = 0; i < count; ++i) {
        // The gray level counts like a transparency: 255 leaves the pixel as it is, and 0 at full
        // strength makes it black. Level 128 at full strength leaves 32,767 - 16,319 = 16,448 of
        // the light, and a channel of 200 becomes 100.
        const int32_t light = 32767 - int32_t(strength * uint32_t(weight_of(in[i])) >> 16);
        const uint32_t darkened =
            for_each_channel(out[i], 0, [light](int32_t d, int32_t) { return (d * light + 16384) >> 15; });
        out[i] = in[i] == 255 ? out[i] : darkened;
    }
}

// Halving `amount` turns 65,536 into 32,768, the weight at which mix gives exactly the source
// color. The source's transparency plays no part.
void blend_pic_rect(const Pic& source, const Rect& from, Pic& target, const Rect& to, int32_t amount)
{
    for_each_row(source, from, target, to,
                 [&](auto* in, auto* out, int count) { blend_row(in, out, count, amount / 2); });
}

void composite_pic_rect(const Pic& source, const Rect& from, Pic& target, const Rect& to)
{
    for_each_row(source, from, target, to, composite_row);
}

void composite_pic_rect_faded(const Pic& source, const Rect& from, Pic& target, const Rect& to, int32_t opacity)
{
    // `opacity` becomes unsigned on the way, so it must not be negative.
    for_each_row(source, from, target, to,
                 [&](auto* in, auto* out, int count) { composite_row_faded(in, out, count, opacity); });
}

void darken_pic_by_gray_pic(const GrayPic& source, const Rect& from, Pic& target, const Rect& to, int32_t strength)
{
    for_each_row(source, from, target, to,
                 [&](auto* in, auto* out, int count) { darken_row(in, out, count, strength); });
}

void fill_pic_rect(Pic& pic, const Rect& rect, uint32_t value)
{
    // Replaces the top byte as well as the color.
    for_each_row(pic, rect, [&](uint32_t* out, int count) { std::fill_n(out, count, value); });
}

void tint_pic_rect(Pic& pic, const Rect& rect, uint32_t color, int32_t amount)
{
    for_each_row(pic, rect, [&](uint32_t* out, int count) {
        for (int i = 0; i < count; ++i) {
            // The shift rounds down instead of to the nearest: at 32,768, a channel of 0 tinted
            // with 255 and one of 255 tinted with 0 both give 127. At 65,536 the color is reached
            // exactly.
            const uint32_t tinted = for_each_channel(
                out[i], color, [amount](int32_t d, int32_t c) { return d + (amount * (c - d) >> 16); });
            // `tinted` has 0 on top, so the pixel's own top byte can be put back with an OR.
            out[i] = (out[i] & ~color_bits) | tinted;
        }
    });
}

// % keeps the sign of the dividend, so a negative offset needs the addition: -1 with size 8 gives
// 7. `size` must not be 0.
static int floor_modulo(int64_t value, int size) { return int((value % size + size) % size); }

template <typename Pixel, typename ToColor>
static void fill_with_pattern(Pic& pic, int x_offset, int y_offset, const PicOf<Pixel>& pattern, ToColor&& to_color)
{
    const int width = pattern.bounds.right, height = pattern.bounds.bottom;
    // An empty pattern changes nothing; going on would divide by 0.
    if (width == 0 || height == 0)
        return;
    auto out = pic.pixels.begin();
    for (int y = 0; y < pic.bounds.bottom; ++y) {
        // The sum is taken in 64 bits because a large offset could overflow an int.
        const Pixel* row = &pattern.pixels[size_t(floor_modulo(int64_t(y) + y_offset, height)) * width];
        // Rows begin at the same column, and stepping with a wrap saves a division per pixel. With
        // width 8 and offset -3 the columns are 5, 6, 7, 0 and so on.
        int column = floor_modulo(x_offset, width);
        for (int x = 0; x < pic.bounds.right; ++x, ++out) {
            *out = (*out & ~color_bits) | to_color(row[column]);
            column = column + 1 == width ? 0 : column + 1;
        }
    }
}

void fill_pic_with_gray_pattern(Pic& pic, int x_offset, int y_offset, const GrayPic& pattern)
{
    // The product repeats the gray in three bytes, 0x40 becoming 0x404040, and leaves the top byte
    // 0 as the OR requires.
    fill_with_pattern(pic, x_offset, y_offset, pattern, [](uint8_t gray) { return gray * 0x010101u; });
}

void fill_pic_with_pattern(Pic& pic, int x_offset, int y_offset, const Pic& pattern)
{
    // Without the mask the pattern's top byte would be merged into the one that the Pic keeps.
    fill_with_pattern(pic, x_offset, y_offset, pattern, [](uint32_t pixel) { return pixel & color_bits; });
}

std::unique_ptr<Pic> resize_pic(const Pic& pic, int height, int width)
{
    std::unique_ptr<Pic> result = new_pic(height, width);
    if (!result)
        return nullptr;
    // Both positions only move forward, by the length of the row just handled. This counts on
    // resample_rows asking for source rows and delivering finished ones from top to bottom, at the
    // full width of each Pic.
    auto in = pic.pixels.begin();
    auto out = result->pixels.begin();
    const auto next_row = [&](std::span<uint32_t> row) {
        std::copy_n(in, row.size(), row.begin());
        in += row.size();
    };
    const auto take_row = [&](std::span<const uint32_t> row) {
        out = std::copy(row.begin(), row.end(), out);
        return false;
    };
    resample_rows(false, {pic.bounds.bottom, pic.bounds.right}, {height, width}, next_row, take_row, false);
    return result;
}

}  // namespace canvora
