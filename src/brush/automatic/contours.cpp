#include "brush/automatic/contours.h"

#include "brush/cloning/clone_rows.h"
#include "picture/pixels/luminance.h"
#include "platform/base/cpu.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>
#include <optional>

namespace canvora {

BrightnessPlane clone_source_brightness(const Rect& rect)
{
    BrightnessPlane plane = {rect_height(rect), rect_width(rect), {}};
    plane.values.resize(size_t(plane.height) * plane.width);
    std::vector<uint32_t> row(size_t(plane.width));
    for (int y = 0; y < plane.height; ++y) {
        read_clone_source_pixels(rect.top + y, rect.left, row);
        std::ranges::transform(row, &plane.values[size_t(y) * plane.width], [](uint32_t pixel) {
            return uint8_t(luminance_of(pixel));
        });
    }
    return plane;
}

constexpr int blur_radius = 4, disc_rows = 2 * blur_radius + 1, disc_pixels = 49;
constexpr int disc_half_widths[disc_rows] = {0, 2, 3, 3, 4, 3, 3, 2, 0};

// Entry i is the sum of the row's values before column i - blur_radius. It may wrap: differences don't.
static void sum_up_row(const BrightnessPlane& plane, int y, uint16_t* sums)
{
    const uint8_t* row = &plane.values[size_t(std::clamp(y, 0, plane.height - 1)) * plane.width];
    uint16_t sum = *sums++ = 0;
    for (int x = -blur_radius; x < plane.width + blur_radius; ++x)
        *sums++ = sum += row[std::clamp(x, 0, plane.width - 1)];
}

CANVORA_WIDE_LOOPS static void average_discs(uint8_t* __restrict out, int count, std::array<const uint16_t*, disc_rows> sums)
{
    for (int x = 0; x < count; ++x) {
        uint16_t total = disc_pixels / 2;
#pragma GCC unroll 9
        for (size_t row = 0; row < disc_rows; ++row)
            total += sums[row][x + blur_radius + disc_half_widths[row] + 1] - sums[row][x + blur_radius - disc_half_widths[row]];
        out[x] = uint8_t(total / disc_pixels);
    }
}

// A ring keeps the sums of the rows around the one that is written, so the plane can change in place.
void blur_brightness(BrightnessPlane& plane)
{
    const size_t length = size_t(plane.width + disc_rows);
    std::vector<uint16_t> ring(disc_rows * length);
    const auto sums_of = [&](int y) { return &ring[size_t((y + disc_rows) % disc_rows) * length]; };
    for (int y = -blur_radius; y < blur_radius; ++y)
        sum_up_row(plane, y, sums_of(y));
    for (int y = 0; y < plane.height; ++y) {
        sum_up_row(plane, y + blur_radius, sums_of(y + blur_radius));
        std::array<const uint16_t*, disc_rows> sums;
        for (int row = 0; row < disc_rows; ++row)
            sums[size_t(row)] = sums_of(y - blur_radius + row);
        average_discs(&plane.values[size_t(y) * plane.width], plane.width, sums);
    }
}

struct ContourDirection {
    int x, y;
};

// The gradient over that distance, turned by a quarter; nothing if it is too weak to tell.
static std::optional<ContourDirection> brightness_gradient(const BrightnessPlane& plane, int x, int y, int distance)
{
    constexpr int weakest = 15;
    const auto at = [&](int column, int row) { return int(plane.values[size_t(row) * plane.width + column]); };
    const ContourDirection along = {y < distance ? 0 : at(x, y - distance) - at(x, y),
                                    at(x, y) - at(std::min(x + distance, plane.width - 1), y)};
    return std::abs(along.x) + std::abs(along.y) >= weakest ? std::optional(along) : std::nullopt;
}

Fixed contour_angle(const BrightnessPlane& plane, int x, int y)
{
    constexpr int farthest = 119;
    for (int distance = 2; distance < std::min(plane.width / 2, farthest); ++distance) {
        if (const auto along = brightness_gradient(plane, x, y, distance))
            return Fixed(std::lround(std::atan2(along->y, along->x) / std::numbers::pi * fixed_one) & 0xFFFF);
    }
    return 0;
}

}  // namespace canvora
