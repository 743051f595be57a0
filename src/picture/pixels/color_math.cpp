/*
 * Mixes single pixels and runs, keeps the noise rings for dithering, converts between color models
 * and holds the density tables of the dye method. Until init_noise_tables has run, the rings hold
 * constants that round to nearest. Mixing moves the place in a ring, and noise_place with
 * set_noise_place lets a caller return to an earlier one and get the same dither again. The
 * density tables are all zero until they are set, which turns every dyed color black.
 */
#include "picture/pixels/color_math.h"

#include "foundation/basics/random.h"
#include "foundation/dialogs/messages.h"
#include "picture/pixels/color_models.h"
#include "picture/pixels/mix_lanes.h"
#include "platform/base/bytes.h"
#include "platform/files/resources.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>

namespace canvora {

bool fast_blending = false;

static void set_noise(int index, uint16_t offset)
{
    // The first max_noise_run entries are written a second time behind the ring, so a run that
    // starts near its end can read straight on.
    for (int i = index; i < noise_ring_size + max_noise_run; i += noise_ring_size) {
        scalar_noise.values[i] = offset;
        // Offsets run from 5,461 to 27,306, so the lane value reaches at most 54,611 and fits 16
        // bits. The four-lane noise, for a shift of 6, runs from 10 to 53.
        scalar_noise.lanes[i] = both_lanes(2 * offset - 1);
        four_lane_noise.values[i] = offset >> 9;
        four_lane_noise.lanes[i] = both_lanes(offset >> 9);
    }
}

static NoiseRing rounding_to_nearest(uint16_t half, uint16_t half_lane)
{
    NoiseRing ring;
    ring.values.fill(half);
    ring.lanes.fill(both_lanes(half_lane));
    return ring;
}

NoiseRing scalar_noise = rounding_to_nearest(0x4000, 2 * 0x4000 - 1);
NoiseRing four_lane_noise = rounding_to_nearest(32, 32);

void init_noise_tables()
{
    // The fixed seed makes the noise the same each time, and restoring the state afterwards keeps
    // this from disturbing the random sequence of others.
    const int32_t state = random_seed();
    set_random_state(1);
    for (int i = 0; i < noise_ring_size; ++i) {
        int offset;
        // Draws again rather than taking a remainder, so all offsets stay equally likely.
        do
            offset = random_u16() & 0x7FFF;
        while (offset > 21845);
        set_noise(i, uint16_t(offset + 5461));
    }
    set_random_state(state);
    set_noise_place({});
}

NoisePlace noise_place() { return {scalar_noise.used, four_lane_noise.used}; }

void set_noise_place(NoisePlace place)
{
    // A remainder may be negative, so abs brings any stored number into the ring.
    scalar_noise.used = std::abs(place.scalar % noise_ring_size);
    four_lane_noise.used = std::abs(place.four_lane % noise_ring_size);
}

// `count` may be at most max_noise_run, since no more is repeated behind the ring.
const uint16_t* take_noise(int count) { return &scalar_noise.values[scalar_noise.take(count)]; }
const uint16_t* take_lane_noise(int count) { return &four_lane_noise.values[four_lane_noise.take(count)]; }

static int channel(uint32_t pixel, int shift) { return pixel >> shift & 0xFF; }

// Mixes the channels below bit `bits` and leaves the rest 0.
static uint32_t mix_channels(uint32_t from, uint32_t to, uint16_t weight, int bits)
{
    const int w = weight >> 1;
    uint32_t mixed = 0;
    if (fast_blending) {
        // One noise value serves all channels of the pixel.
        const int noise = *take_lane_noise(1);
        for (int shift = 0; shift < bits; shift += 8) {
            const int a = channel(from, shift);
            // From 0 to 255 at full weight this is 255 * 128 * 32,767 >> 16 = 16,319. With the
            // smallest noise, 10, the shift by 6 gives 255, so the target is reached exactly.
            const int way = (channel(to, shift) - a) * 128 * w >> 16;
            mixed |= uint32_t(a + ((way + noise) >> 6)) << shift;
        }
    } else {
        const int noise = *take_noise(1);
        for (int shift = 0; shift < bits; shift += 8) {
            const int a = channel(from, shift);
            mixed |= uint32_t(a + (((channel(to, shift) - a) * w + noise) >> 15)) << shift;
        }
    }
    return mixed;
}

uint32_t mix_pixels(uint32_t from, uint32_t to, uint16_t weight) { return mix_channels(from, to, weight, 24); }
uint32_t mix_pixels_with_alpha(uint32_t from, uint32_t to, uint16_t weight)
{
    return mix_channels(from, to, weight, 32);
}

uint32_t extrapolate_pixel(uint32_t from, uint32_t away_from, uint16_t weight)
{
    uint32_t moved = 0;
    for (int shift = 0; shift < 24; shift += 8) {
        const int a = channel(from, shift);
        // From 100 away from 60 at full weight: -40 * 32,767 >> 15 rounds down to -40, giving 140.
        // No noise is taken.
        const int way = (channel(away_from, shift) - a) * (weight >> 1) >> 15;
        moved |= uint32_t(std::clamp(a - way, 0, 255)) << shift;
    }
    return moved;
}

void mix_run(uint32_t* pixels, const uint32_t* to, const uint16_t* weights, int count)
{
    LaneRun lanes;
    for (int done = 0; done < count; done += max_noise_run) {
        const int run = std::min(count - done, max_noise_run);
        for (int i = 0; i < run; ++i)
            lanes[i] = both_lanes(weights[done + i] >> 1);
        mix_dithered<SourceItself>(pixels + done, pixels + done, to + done, lanes.data(), run);
    }
}

uint32_t rgb_to_hls(uint32_t pixel) { return pixel_to_hls(pixel); }
uint32_t hls_to_rgb(uint32_t hls) { return hls_to_pixel(hls); }
uint32_t rgb_to_hsv(uint32_t pixel) { return pixel_to_hsv(pixel); }
uint32_t hsv_to_rgb(uint32_t hsv) { return hsv_to_pixel(hsv); }

HLS12 rgb_to_hls12(uint32_t pixel)
{
    int32_t hue, saturation, lightness;
    pixel_to_hls12(pixel, hue, saturation, lightness);
    return {int16_t(hue), int16_t(saturation), int16_t(lightness)};
}

uint32_t hls12_to_rgb(const HLS12& color) { return hls12_to_pixel(color.hue, color.saturation, color.lightness); }

std::array<int32_t, 256> density_table;
std::array<uint8_t, density_count> level_table;

static uint32_t add_dye(uint32_t pixel, uint32_t dye, uint32_t strength, int shift)
{
    uint32_t result = 0;
    for (int at = 0; at < 24; at += 8) {
        const uint32_t added = density_table[channel(dye, at)] * strength >> shift;
        result |= uint32_t(level_table[added + density_table[channel(pixel, at)]]) << at;
    }
    return result;
}

uint32_t mix_pixels_dye(uint32_t pixel, uint32_t dye, uint16_t strength) { return add_dye(pixel, dye, strength, 16); }
// Shifting by 13 instead of 16 adds eight times the density for the same strength.
uint32_t dye_pixel(uint32_t pixel, uint32_t dye, uint16_t strength) { return add_dye(pixel, dye, strength, 13); }

bool set_density_tables(std::span<const uint8_t> densities, std::span<const uint8_t> levels)
{
    // Checked in a copy first, so a refused call leaves both tables as they were.
    std::array<int16_t, 256> table;
    if (densities.size() < sizeof table || levels.empty())
        return false;
    std::memcpy(table.data(), densities.data(), sizeof table);
    // Densities serve as indexes into level_table, so one out of range would read outside it.
    if (std::any_of(table.begin(), table.end(), [](int d) { return d < 0 || d > largest_density; }))
        return false;
    std::copy(table.begin(), table.end(), density_table.begin());
    // Levels may be fewer than the table holds; the rest stay 0, and surplus ones are ignored.
    level_table.fill(0);
    std::copy_n(levels.begin(), std::min(levels.size(), level_table.size()), level_table.begin());
    return true;
}

bool load_density_tables()
{
    const Resource* densities = mtb_get_resource_any(type_code("DTAB"), 1);
    const Resource* levels = mtb_get_resource_any(type_code("DTAB"), 2);
    if (densities && levels && set_density_tables(densities->data, levels->data))
        return true;
    show_message(not_enough_memory);
    return false;
}

}  // namespace canvora
