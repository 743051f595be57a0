/*
 * Draws a dab of bristles into a grid of coverage bytes. Both public functions choose the grid's
 * rectangle and pass it to point_set_generate, which repeats the loaded pattern across it and has
 * draw_hair stamp a disc for each mark copy inside the dab's radius. The marks and their mean
 * radius are loaded at first use and shared by later dabs.
 */
#include "brush/dabs/bristles.h"

#include "brush/dabs/point_sets.h"
#include "foundation/basics/fixed_math.h"
#include "foundation/files/program_files.h"
#include "platform/files/resources.h"

#include <algorithm>
#include <cmath>

namespace canvora {

static std::vector<SetPoint> marks;
// Set together with the marks; multiplied by the period it becomes pixels.
static double mean_mark_radius = 0;     // in sides of the pattern

bool load_point_set_marks()
{
    // Adds up the mean only once. While the pattern is missing, each call tries again.
    if (marks.empty()) {
        const ResFileScope scope(app_res_file);
        marks = load_point_set(mtb_get_named_resource(point_set_type, "Mark25"));
        for (const SetPoint& mark : marks)
            mean_mark_radius += std::sqrt(mark.area) / double(marks.size());
    }
    return !marks.empty();
}

// Hairs have a generator of their own: building a brush must not change what a recording paints.
static double next_unit_random(int64_t& state)
{
    constexpr int64_t modulus = 0x7FFFFFFF;
    // The product stays below 2^46, far within 64 bits. The modulus is prime, so a state that
    // starts between 1 and modulus - 1 never becomes 0.
    state = state * 16807 % modulus;
    return double(state) / modulus;
}

// A solid disc with a soft rim of one pixel. A thinner hair is paler instead of smaller.
static void draw_hair(CoverageGrid& grid, double x, double y, double radius)
{
    // A radius of 0.4 gives a disc of radius 1 with a strength of 102; a radius of 0 leaves no
    // mark.
    const double strength = 255 * std::min(radius, 1.0);
    radius = std::max(radius, 1.0);
    const int top = std::max(int(std::ceil(y - radius)), grid.top), left = std::max(int(std::ceil(x - radius)), grid.left);
    const int bottom = std::min(int(std::floor(y + radius)) + 1, grid.top + grid.height);
    const int right = std::min(int(std::floor(x + radius)) + 1, grid.left + grid.width);
    for (int row = top; row < bottom; ++row) {
        for (int column = left; column < right; ++column) {
            const double inside = radius - std::sqrt((column - x) * (column - x) + (row - y) * (row - y));
            uint8_t& byte = grid.bytes[size_t(row - grid.top) * grid.width + (column - grid.left)];
            // The larger value wins, so overlapping hairs don't add up and their order doesn't
            // matter.
            byte = std::max(byte, uint8_t(std::clamp(inside, 0.0, 1.0) * strength));
        }
    }
}

static double part(Fixed value) { return std::clamp(fixed_to_real(value), 0.0, 1.0); }

static void point_set_generate(CoverageGrid& grid, const BrushDabSettings& settings, double radius, double x_phase,
                               double y_phase, double relative_size)
{
    // Cleared before the pattern is looked for: without it the grid still has its full size, with
    // no coverage.
    grid.bytes.assign(size_t(grid.height) * grid.width, 0);
    if (!load_point_set_marks())
        return;
    // A damaged variant may hold anything.
    const double hair_scale = std::clamp(fixed_to_real(settings.bristle_hair_scale), 1.0, 100.0);
    // An exponent of 0 keeps the spacing at every size; 1 scales it with the brush. At a scale of
    // 4 and a relative size of 0.25, an exponent of 0.5 gives 2 pixels. The lower limit keeps the
    // period above 0 and the number of copies bounded.
    const double between_hairs = std::max(hair_scale * std::pow(relative_size, part(settings.bristle_scale_size)), 0.25);
    // Gives each mark a square of side `between_hairs` on average: 100 marks 4 pixels apart repeat
    // every 40 pixels.
    const double period = between_hairs * std::sqrt(double(marks.size()));
    const double hair_radius = part(settings.bristle_thickness) * mean_mark_radius * period;
    // Clumpiness enlarges a hair by at most half, and draw_hair widens thin ones to 1 pixel. Hairs
    // centered this far outside the grid can still touch it.
    const double clumpiness = part(settings.bristle_clumpiness), reach = 1.5 * hair_radius + 1;
    const auto first_copy = [&](double place, int edge) { return int(std::ceil((edge - reach - place) / period)); };
    // The same start for each dab, so equal arguments give equal hairs.
    int64_t random_state = 19'088'743;
    double full_hair = 0;                           // how near the fullest one comes to its whole size
    for (const SetPoint& mark : marks) {
        const double mark_x = (mark.x - 0.5) * period + x_phase, mark_y = (mark.y - 0.5) * period + y_phase;
        for (int j = first_copy(mark_y, grid.top); mark_y + j * period < grid.top + grid.height + reach; ++j) {
            for (int k = first_copy(mark_x, grid.left); mark_x + k * period < grid.left + grid.width + reach; ++k) {
                const double x = mark_x + k * period, y = mark_y + j * period, distance = std::sqrt(x * x + y * y);
                // Also skips everything when the radius is 0, which keeps the division below
                // defined.
                if (distance >= radius)
                    continue;
                // Full size up to 80% of the radius, then shrinking to 0 at the rim: at a radius
                // of 10, a hair at distance 9 gets 0.5.
                const double edge_weight = std::min(5 * (1 - distance / radius), 1.0);
                full_hair = std::max(full_hair, edge_weight);
                draw_hair(grid, x, y, (1 + (next_unit_random(random_state) - 0.5) * clumpiness) * hair_radius * edge_weight);
            }
        }
    }
    // A dab may be too small for any hair of the pattern. One in the middle then paints in their place.
    draw_hair(grid, x_phase, y_phase, (1 - full_hair) * std::min(hair_radius, radius));
}

CoverageGrid point_set_grid(const BrushDabSettings& settings, Fixed size, Fixed x_phase, Fixed y_phase, double relative_size)
{
    const double radius = fixed_to_real(size), x = fixed_to_real(x_phase), y = fixed_to_real(y_phase);
    // Rounded outward with a pixel to spare. Size 10 without phase gives a top of -11 and a height
    // of 22, so rows -11 to 10.
    CoverageGrid grid{int(std::floor(-y - radius)) - 1, int(std::floor(-x - radius)) - 1};
    grid.height = int(std::ceil(radius - y)) + 1 - grid.top;
    grid.width = int(std::ceil(radius - x)) + 1 - grid.left;
    point_set_generate(grid, settings, radius, x, y, relative_size);
    return grid;
}

CoverageGrid draw_point_set_preview(const BrushDabSettings& settings, Fixed size, int height, int width)
{
    CoverageGrid grid{-(height / 2), -(width / 2), height, width};
    // The loops are bounded by the grid, so a huge size costs no more. With a relative size of 1,
    // bristle_scale_size has no effect.
    point_set_generate(grid, settings, fixed_to_real(size), 0, 0, 1);
    return grid;
}

}  // namespace canvora
