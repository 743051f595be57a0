/*
 * Converts single pixels to hue, saturation and lightness or value, and back. The way there starts
 * from the largest channel and the spread in channel_range and finds the hue from the differences
 * between channels. The way back computes a lowest, a middle and a highest channel, and the sixth
 * of the turn in which the hue lies decides which of them is red, green and blue. The limits of
 * these sixths appear both where the middle channel is computed and where the channels are placed,
 * and must agree. No state is kept between calls.
 */
#pragma once
#include <algorithm>
#include <cstdint>

// The color models behind color_math.h, written without branches so that loops over
// pixels vectorise. Words are packed as described there.

namespace canvora {

// Rounds towards zero. Exact, because a quotient of such small numbers can't come closer
// to the next whole number than a float can tell; and unlike integers, floats divide in
// lanes.
inline int32_t small_quotient(int32_t a, int32_t b) { return int32_t(float(a) / float(b)); }

// A chain of ?: becomes branches, which keep a loop from being vectorised; this doesn't.
inline int32_t choose(bool condition, int32_t yes, int32_t no) { return no ^ ((yes ^ no) & -int32_t(condition)); }

// The arguments must lie in 0 to 255. Nothing is masked here, so a larger or negative one would
// spill into the bytes above it.
inline uint32_t pack_bytes(uint32_t top, uint32_t a, uint32_t b, uint32_t c)
{
    return top << 24 | a << 16 | b << 8 | c;
}

struct ChannelRange {
    int32_t red, green, blue;
    int32_t largest, spread;    // largest - smallest
    int32_t divisor;            // 6 spread, but never 0: grays have numerator 0
};

inline ChannelRange channel_range(uint32_t pixel)
{
    ChannelRange c;
    c.red = pixel >> 16 & 0xFF;
    c.green = pixel >> 8 & 0xFF;
    c.blue = pixel & 0xFF;
    c.largest = std::max(std::max(c.red, c.green), c.blue);
    c.spread = c.largest - std::min(std::min(c.red, c.green), c.blue);
    c.divisor = std::max(6 * c.spread, 1);
    return c;
}

// The color at `hue` whose largest and smallest channels are `high` and `low`, and the
// third `between`.
inline uint32_t place_by_hue(int32_t hue, int32_t low, int32_t between, int32_t high, uint32_t top)
{
    // From 0 upwards the hue runs from blue through magenta, red, yellow, green and cyan back to
    // blue. Hue 100 lies between red and yellow: red gets `high`, green `between` and blue `low`.
    const int32_t red = choose(hue <= 42, between, choose(hue <= 127, high, choose(hue <= 170, between, low)));
    const int32_t green = choose(hue <= 84, low, choose(hue <= 127, between, choose(hue <= 212, high, between)));
    const int32_t blue = choose(hue <= 42, high,
                         choose(hue <= 84, between,
                         choose(hue <= 170, low,
                         choose(hue <= 212, between, high))));
    return pack_bytes(top, red, green, blue);
}

inline uint32_t pixel_to_hls(uint32_t pixel)
{
    const ChannelRange c = channel_range(pixel);
    const int32_t sum = 2 * c.largest - c.spread;
    const int32_t lightness = (sum + 1) >> 1;
    // Black has sum 0, hence the lower bound of 1. Pure red has sum 255 and lightness 128, and its
    // 255 * 256 / 255 = 256 is cut to 255 below.
    const int32_t room = std::max(lightness <= 128 ? sum : 511 - sum, 1);
    const int32_t saturation = std::min(small_quotient(c.spread * 256, room), 255);
    // A sixth of a turn counts as one `spread`, with red at 2 and green at 4. Between blue and
    // green the turn is negative and the mask wraps the hue: 0x0080FF has turn -128, quotient -21
    // and hue 235.
    const int32_t turn = choose(c.red == c.largest, 2 * c.spread + c.green - c.blue,
                                choose(c.green == c.largest, 4 * c.spread + c.blue - c.red, c.red - c.green));
    const int32_t hue = small_quotient(turn * 256, c.divisor) & 0xFF;
    return pack_bytes(hue, saturation, lightness, pixel >> 24);
}

inline uint32_t hls_to_pixel(uint32_t hls)
{
    const int32_t hue = hls >> 24, saturation = hls >> 16 & 0xFF, lightness = hls >> 8 & 0xFF;
    const int32_t high = choose(lightness <= 128, (saturation + 256) * lightness >> 8,
                                saturation + lightness - (lightness * saturation >> 8));
    const int32_t low = 2 * lightness - high;
    const int32_t spread = high - low;
    // Dividing by 255 instead of 256 makes hue 170 exactly 4 spreads and hue 255 exactly 6.
    // `above` is then 0, and they come out as pure green and pure blue.
    const int32_t way = hue * 6 * spread / 255;
    const int32_t above = choose(hue <= 42, way,
                          choose(hue <= 84, 2 * spread - way,
                          choose(hue <= 127, (hue - 85) * 6 * spread >> 8,
                          choose(hue <= 170, 4 * spread - way,
                          choose(hue <= 212, way - 4 * spread, 6 * spread - way)))));
    // Rounding can lift `high` past a byte: lightness 129 with saturation 255 gives 255 + 129 -
    // 128 = 256.
    return place_by_hue(hue, std::min(low, 255), std::min(low + above, 255), std::min(high, 255), hls & 0xFF);
}

inline uint32_t pixel_to_hsv(uint32_t pixel)
{
    const ChannelRange c = channel_range(pixel);
    const int32_t saturation = small_quotient(c.spread * 255, std::max(c.largest, 1));
    const bool red = c.red == c.largest, green = c.green == c.largest;
    const int32_t turn = choose(red, c.green - c.blue, choose(green, c.blue - c.red, c.red - c.green));
    // In a gray the three channels tie and red would win with 85, so a spread of 0 has to be asked
    // for first.
    const int32_t start = choose(c.spread == 0, 0, choose(red, 85, choose(green, 171, 0)));
    const int32_t hue = (small_quotient(turn * 256, c.divisor) + start) & 0xFF;
    return pack_bytes(hue, saturation, c.largest, pixel >> 24);
}

inline uint32_t hsv_to_pixel(uint32_t hsv)
{
    const int32_t hue = hsv >> 24, saturation = hsv >> 16 & 0xFF, value = hsv >> 8 & 0xFF;
    const int32_t spread = saturation * value / 255;
    const int32_t low = value - spread;
    // The distance from the nearest pure blue, red or green. It is at most 42, and 42 * 6 is below
    // 256, so the middle channel can't pass `value` and needs no clipping. 0xFF8000 has hue 106
    // and so distance 21: its green comes back as 21 * 6 * 255 >> 8 = 125 instead of 128.
    const int32_t way = choose(hue <= 42, hue,
                        choose(hue <= 84, 85 - hue,
                        choose(hue <= 127, hue - 85,
                        choose(hue <= 170, 170 - hue,
                        choose(hue <= 212, hue - 171, 255 - hue)))));
    return place_by_hue(hue, low, low + (way * 6 * spread >> 8), value, hsv & 0xFF);
}

inline void pixel_to_hls12(uint32_t pixel, int32_t& hue, int32_t& saturation, int32_t& lightness)
{
    const ChannelRange c = channel_range(pixel);
    const int32_t sum = 2 * c.largest - c.spread;
    // Adding 255, half the divisor, rounds to the nearest step: sum 255 gives 2,048.
    lightness = small_quotient(sum * 4095 + 255, 510);
    saturation = std::min(small_quotient(c.spread * 4096, std::max(std::min(sum, 510 - sum), 1)), 4095);
    const bool red = c.red == c.largest, green = c.green == c.largest;
    const int32_t turn = choose(red, c.green - c.blue, choose(green, c.blue - c.red, c.red - c.green));
    // Green's -1,365 becomes 2,731 under the mask below.
    const int32_t start = choose(c.spread == 0, 0, choose(red, 1365, choose(green, -1365, 0)));
    hue = (small_quotient(turn * 4096, c.divisor) + start) & 0xFFF;
}

inline uint32_t hls12_to_pixel(int32_t hue, int32_t saturation, int32_t lightness)
{
    const int32_t product = saturation * lightness >> 12;
    // Pure red arrives as 1,365, 4,095 and 2,048: product 2,047, top 4,095 and bottom 1, which end
    // as levels 255 and 0.
    const int32_t top = lightness + choose(lightness <= 2048, product, saturation - product);
    const int32_t bottom = 2 * lightness - top;
    const int32_t way = choose(hue <= 682, hue,
                        choose(hue <= 2047, std::max(1365 - hue, hue - 1365),
                        choose(hue <= 3412, std::max(2731 - hue, hue - 2731), 4095 - hue)));
    // The way up can end one step above white.
    const auto level = [](int32_t value) { return std::min(std::max(value >> 4, 0), 255); };
    // Lightness and saturation of 4,095 give top 4,096, which is 256 after the shift and is cut to
    // 255.
    const int32_t high = level(top), low = level(bottom);
    const int32_t between = level(std::min(bottom, 4095) + (way * 6 * (top - bottom) >> 12));
    const int32_t red = choose(hue <= 682, between, choose(hue <= 2047, high, choose(hue <= 2730, between, low)));
    const int32_t green = choose(hue <= 1364, low, choose(hue <= 2047, between, choose(hue <= 3412, high, between)));
    const int32_t blue = choose(hue <= 682, high,
                         choose(hue <= 1364, between,
                         choose(hue <= 2730, low,
                         choose(hue <= 3412, between, high))));
    return pack_bytes(0, red, green, blue);
}

}  // namespace canvora
