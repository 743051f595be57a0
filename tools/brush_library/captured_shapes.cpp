/*
 * Computes coverage masks of 64 x 64 bytes from distance formulas. make_captured_shape picks the
 * formula by name, strew_discs repeats one for many random discs, and add_shape turns each into
 * bytes merged into the same dab.
 */
#include "captured_shapes.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <random>

using namespace canvora;

constexpr int side = 64;

// `depth` tells how far a point lies inside the shape. The dab reaches from -1 to 1.
template <class Depth> static void add_shape(CapturedDab& dab, Depth depth)
{
    for (int i = 0; i < side * side; ++i) {
        // Points are taken at pixel centers: column 0 gives 0.5 * 2 / 64 - 1 = -0.984. The factor
        // side / 2 turns the depth into pixels.
        const double pixels = depth((i % side + 0.5) * 2 / side - 1, (i / side + 0.5) * 2 / side - 1) * side / 2;
        // The edge is one pixel wide: depth 0 gives 127, half a pixel further in gives 255.
        // Keeping the larger value joins overlapping discs, where a plain store would let a later
        // one erase an earlier one.
        dab.data[size_t(i)] = std::max(dab.data[size_t(i)], uint8_t(255 * std::clamp(pixels + 0.5, 0.0, 1.0)));
    }
}

// The higher the `power`, the more of them are small.
static void strew_discs(CapturedDab& dab, int count, double largest, double power)
{
    constexpr double smallest = 0.03;
    // The fixed seed strews the same discs on every run.
    std::minstd_rand generator(12345);
    const auto random = [&] { return double(generator()) / std::minstd_rand::modulus; };
    for (int i = 0; i < count; ++i) {
        const double radius = smallest + (largest - smallest) * std::pow(random(), power);
        // The root spreads the centers evenly over the area instead of crowding them in the
        // middle, and 0.97 - radius keeps the whole disc inside the dab.
        const double distance = (0.97 - radius) * std::sqrt(random()), angle = 2 * std::numbers::pi * random();
        const double center_x = distance * std::cos(angle), center_y = distance * std::sin(angle);
        add_shape(dab, [&](double x, double y) { return radius - std::hypot(x - center_x, y - center_y); });
    }
}

CapturedDab make_captured_shape(std::string_view name)
{
    CapturedDab dab{side, side, std::vector<uint8_t>(side * side)};
    if (name == "sponge")
        strew_discs(dab, 140, 0.1, 1);
    else if (name == "drops")
        strew_discs(dab, 18, 0.22, 2.5);
    else if (name == "leaf")            // where two discs overlap
        add_shape(dab, [](double x, double y) { return 1.2 - std::hypot(x, std::abs(y) + 0.72); });
    else
        return {};
    return dab;
}
