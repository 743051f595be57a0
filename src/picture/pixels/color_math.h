#pragma once
#include <algorithm>
#include <array>
#include <cstdint>
#include <span>

// Arithmetic on 32-bit pixels: red, green and blue from bit 16 down, and a control byte
// on top (selection, transparency or dye, as the plane has it). Results have 0 there
// unless said otherwise. Weights are fractions of 65,536. Main thread only: mixing is
// dithered from shared noise.

namespace canvora {

// Two arithmetics mix pixels, and may differ by one in a channel: the scalar one, and
// the four-lane one while this is on. Set from general_prefs.fast_blending.
extern bool fast_blending;

// From `from` at weight 0 to `to` at 65,535.
uint32_t mix_pixels(uint32_t from, uint32_t to, uint16_t weight);
uint32_t mix_pixels_with_alpha(uint32_t from, uint32_t to, uint16_t weight);    // all four bytes
uint32_t extrapolate_pixel(uint32_t from, uint32_t away_from, uint16_t weight);

// mix_pixels for a run, each pixel with its own weight; `pixels` keep their control bytes.
void mix_run(uint32_t* pixels, const uint32_t* to, const uint16_t* weights, int count);

// Packed words: hue, saturation, lightness or value, and lowest the pixel's control byte,
// which comes back on top. A full turn of hue is 256: blue 0, red 85, green 170 (HSV: 171).
// There and back is lossy.
uint32_t rgb_to_hls(uint32_t pixel);
uint32_t hls_to_rgb(uint32_t hls);
uint32_t rgb_to_hsv(uint32_t pixel);            // for single colors; see color_models.h for rows
uint32_t hsv_to_rgb(uint32_t hsv);

// Each 0 to 4,095; blue has hue 0, red 1,365, green 2,731.
struct HLS12 {
    int16_t hue = 0, saturation = 0, lightness = 0;
    bool operator==(const HLS12&) const = default;
};

HLS12 rgb_to_hls12(uint32_t pixel);
uint32_t hls12_to_rgb(const HLS12& color);

// Dye lets light through: densities of colors laid over each other add up. The second
// table goes on, with 0, to the largest sum that a factor of 8.8 bits can make.
constexpr int largest_density = 1137;
constexpr int density_count = 257 * largest_density;
extern std::array<int32_t, 256> density_table;          // of a channel's level; 0 for 255, growing downwards
extern std::array<uint8_t, density_count> level_table;  // the inverse
inline uint8_t level_of_density(int density) { return level_table[std::clamp(density, 0, density_count - 1)]; }

uint32_t mix_pixels_dye(uint32_t pixel, uint32_t dye, uint16_t strength);  // strength in 1/65,536
uint32_t dye_pixel(uint32_t pixel, uint32_t dye, uint16_t strength);       // in 1/8,192: up to 8 times

// Takes the data of resources 'DTAB' 1, 256 densities in the machine's byte order, and
// 'DTAB' 2, levels. False, and nothing changes, when they can't be such tables.
[[nodiscard]] bool set_density_tables(std::span<const uint8_t> densities, std::span<const uint8_t> levels);
[[nodiscard]] bool load_density_tables();           // from the open resource files; false after a message

// The noise that dithers mixing: a ring of random rounding offsets for each arithmetic,
// and how far each has been used. Before init_noise_tables every offset is one half. It is
// the same in every run of the program: a replay is to give the same pixels.
void init_noise_tables();

// How far the rings have been used. A stroke saves and restores its own place, so that
// mixing done between its dabs doesn't change its pixels.
struct NoisePlace {
    int scalar = 0, four_lane = 0;
};
NoisePlace noise_place();
void set_noise_place(NoisePlace place);         // accepts any values

constexpr int noise_ring_size = 191;
constexpr int max_noise_run = 256;

// The next `count` offsets, at most max_noise_run, in one line.
const uint16_t* take_noise(int count);              // 5,461 to 27,306, of 32,768
const uint16_t* take_lane_noise(int count);         // 10 to 53, of 64

}  // namespace canvora
