#include "brush/dabs/dab_shape.h"

#include "brush/dabs/bristles.h"
#include "foundation/basics/fixed_math.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>
#include <numeric>

namespace canvora {

static uint8_t to_byte(double fraction) { return uint8_t(std::clamp(int(fraction * 255 + 0.5), 0, 255)); }

// mtb_fixed_mul for the loops over pixels, without its call and its limits.
static int64_t times(int64_t a, int64_t b) { return (a * b + 0x8000) >> 16; }

// Distances and profiles in steps of 1/128 and 1/4,096 of the radius.
struct ProfileTables {
    static constexpr int steps = 128, profile_steps = 4096;
    std::array<std::array<int16_t, steps + 1>, steps + 1> distances;       // 0x4000 is the radius
    std::array<std::array<uint8_t, profile_steps + 1>, 4> profiles;

    ProfileTables()
    {
        for (int i = 0; i <= steps; ++i)
            for (int j = 0; j <= steps; ++j)
                distances[i][j] = int16_t(std::min(approx_distance(i, j) >> 9, INT16_MAX));
        for (int k = 0; k <= profile_steps; ++k) {
            const double t = double(k) / profile_steps;
            profiles[0][k] = uint8_t(255 * ((1 - t) * (1 - t)));
            profiles[1][k] = uint8_t(255 * ((2 * t - 3) * t * t + 1));
            profiles[2][k] = uint8_t(255 * (1 - t));
            profiles[3][k] = uint8_t(255 * (1 - t * t));
        }
    }
};

constexpr int rim = 0x4000;

static int between(int a, int b, int fraction) { return a + ((b - a) * fraction >> 9); }

// Of a point in 16.16 fractions of the radius.
static int radial_distance(const ProfileTables& tables, Fixed x, Fixed y)
{
    const uint32_t u = x < 0 ? 0u - uint32_t(x) : uint32_t(x), v = y < 0 ? 0u - uint32_t(y) : uint32_t(y);
    if ((u | v) > 0xFFFF)
        return rim;
    const auto& near = tables.distances[u >> 9];
    const auto& far = tables.distances[(u >> 9) + 1];
    const int row = int(v >> 9), fraction = int(v & 511);
    const int left = between(near[row], near[row + 1], fraction), right = between(far[row], far[row + 1], fraction);
    return between(left, right, int(u & 511));
}

// Coverage by the distance from the rim, for a dab of that size; both in pixels. Wet paint
// reads the lowest bit: 0 is the soft outer edge.
static uint8_t rim_profile_value(double inside, double size)
{
    constexpr double soft_edge = 1.3, pi = std::numbers::pi;
    constexpr uint8_t interior = 65;
    const double outer = std::min(size - 1, 4.0), inner = std::min(outer, 2.0);
    if (inside >= 0 && inside <= soft_edge)
        return to_byte((std::sin(inside / soft_edge * pi - pi / 2) + 1) / 2) & 0xFE;
    if (inside < 0)
        return interior;
    if (inside < inner)
        return 255;
    if (inside >= outer)
        return interior;
    const double way = std::pow((inside - inner) / (outer - inner), 0.6);
    return to_byte((std::sin(way * pi + pi / 2) + 1) * 0.375 + 0.25) | 1;
}

using RimProfile = std::array<uint8_t, 512>;        // in steps of 1/16 pixel

static const RimProfile& rim_profile(Fixed size)
{
    constexpr Fixed largest_of_its_own = 334'232;   // 5.1 pixels
    static RimProfile profile;
    static Fixed made_for = 0;
    const Fixed wanted = size > largest_of_its_own ? 6 * fixed_one : size;
    if (wanted != made_for) {
        made_for = wanted;
        for (size_t i = 0; i < profile.size(); ++i)
            profile[i] = rim_profile_value(double(i) / 16, fixed_to_real(wanted));
    }
    return profile;
}

static int profile_of(const BrushDabSettings& settings) { return std::clamp<int>(settings.tip_profile, 1, 6); }

// Coverage at the distances of a row of pixels.
template <class Distance>
static void cover_row(const BrushDabSettings& settings, const ProfileTables& tables, Fixed size, int width,
                      uint8_t* coverage, Distance&& distance)
{
    const int profile = profile_of(settings);
    if (profile <= 4) {
        const auto& table = tables.profiles[size_t(profile - 1)];
        for (int i = 0; i < width; ++i) {
            const int d = distance(i);
            coverage[i] = d >= rim ? 0 : table[d >> 2];
        }
    } else if (profile == 5) {
        const RimProfile& table = rim_profile(size);
        constexpr int64_t interior = 32 * fixed_one;
        for (int i = 0; i < width; ++i) {
            const int d = distance(i);
            const int64_t inside = size - times(d * 4, size);
            coverage[i] = d >= rim || inside < 0 ? 0 : inside >= interior ? 65 : table[inside >> 12];
        }
    } else {
        const Fixed edge = fixed_one - mtb_fixed_div(fixed_one, size);
        for (int i = 0; i < width; ++i) {
            const int d = distance(i);
            const int64_t beyond = times(std::max(int64_t(d) * 4 - edge, int64_t(0)), size);
            coverage[i] = d >= rim ? 0 : uint8_t(std::max<int64_t>(255 * (fixed_one - beyond) >> 16, 0));
        }
    }
}

// Keeps the lowest bit, for wet paint.
static void make_paler(std::span<uint8_t> coverage, int64_t strength)
{
    for (uint8_t& byte : coverage)
        byte = uint8_t(((byte * strength + 0xFFFF) >> 16 & 0xFE) | (byte & 1));
}

static void append_runs(DabMask& mask, int row, std::span<const uint8_t> coverage)
{
    mask.first_runs.push_back(uint32_t(mask.runs.size()));
    for (auto run = coverage.begin(); run != coverage.end();) {
        run = std::find_if(run, coverage.end(), [](uint8_t c) { return c != 0; });
        const auto end = std::find(run, coverage.end(), 0);
        if (run == end)
            break;
        mask.runs.push_back({int16_t(row), int16_t(run - coverage.begin()), int16_t(end - run),
                             uint32_t(mask.coverage.size())});
        mask.coverage.insert(mask.coverage.end(), run, end);
        run = end;
    }
}

static void end_runs(DabMask& mask)
{
    mask.first_runs.push_back(uint32_t(mask.runs.size()));
    mask.coverage.resize(mask.coverage.size() + run_slack);
}

static DabMask make_point_set_mask(const BrushDabSettings& settings, Fixed size, Fixed x_phase, Fixed y_phase)
{
    const double middle_size = std::sqrt(double(std::max(settings.min_size, 1)) * std::max(settings.max_size, 1));
    const CoverageGrid grid = point_set_grid(settings, size, x_phase, y_phase, size / middle_size);
    DabMask mask;
    mask.height = int16_t(grid.height);
    mask.width = int16_t(grid.width);
    mask.origin_row = int16_t(-grid.top);
    mask.origin_column = int16_t(-grid.left);
    for (int row = 0; row < grid.height; ++row)
        append_runs(mask, row, std::span(grid.bytes).subspan(size_t(row) * grid.width, size_t(grid.width)));
    end_runs(mask);
    return mask;
}

// Thinner dabs would slip between the middles of the pixels and leave gaps in the stroke. They are paler instead.
static constexpr Fixed thinnest = 0xA000;              // 0.625 pixels, from the center

static Fixed visible_squeeze(Fixed squeeze, Fixed size) { return std::max(squeeze, mtb_fixed_div(thinnest, size)); }

// Shrinks a picture across to a dab of that radius, and lays it on its side. Each pixel of the dab gets up to four places,
// and each is the mean of what is as wide as the pixel, so that fine lines stay wherever the dab lies.
static CapturedDab shrink_across(const CapturedDab& from, Fixed radius, Fixed& places_in_radius)
{
    const double pixel = from.columns * 0.5 * fixed_one / radius;       // of the dab, in the picture
    const int places = int(std::clamp(pixel, 1.0, 4.0)), middle = places * ((radius >> 16) + 2);
    places_in_radius = radius * places;
    CapturedDab shrunk{2 * middle, from.rows, std::vector<uint8_t>(size_t(2 * middle) * from.rows)};
    std::vector<std::pair<int, int>> spans;
    for (int i = 0; i < shrunk.rows; ++i) {
        const double center = from.columns * 0.5 + (i + 0.5 - middle) / places * pixel;
        const int start = int(std::lround(center - pixel / 2));
        spans.push_back({start, std::max(int(std::lround(center + pixel / 2)), start + 1)});
    }
    std::vector<uint32_t> sums(size_t(from.columns) + 1, 0);
    const auto sum_before = [&](int column) { return sums[size_t(std::clamp(column, 0, from.columns))]; };
    for (int row = 0; row < from.rows; ++row) {
        const uint8_t* coverage = &from.data[size_t(row) * from.columns];
        std::inclusive_scan(coverage, coverage + from.columns, sums.begin() + 1, std::plus<>(), uint32_t(0));
        uint8_t* place = &shrunk.data[size_t(row)];
        for (const auto& [start, end] : spans) {
            const int count = end - start;
            *place = uint8_t((sum_before(end) - sum_before(start) + count / 2) / count);
            place += shrunk.columns;
        }
    }
    return shrunk;
}

CapturedTip captured_tip(const BrushDabSettings& settings, Fixed size)
{
    size = std::max(size, thinnest);
    if (!(settings.flags & dab_is_captured) || int64_t(captured_dab.columns) * fixed_one < 6 * int64_t(size))
        return {};
    CapturedTip tip;
    const Fixed height = mtb_fixed_mul(size, std::min(visible_squeeze(settings.squeeze, size), fixed_one));
    tip.shrunk = shrink_across(shrink_across(captured_dab, size, tip.across), height, tip.down);
    return tip;
}

// The captured picture fills the square from -1.0 to 1.0.
static uint8_t captured_coverage(const CapturedTip& tip, int64_t u, int64_t w)
{
    if (!tip.shrunk.data.empty())
        return sample_captured_dab((int64_t(tip.shrunk.columns) << 15) + (u * tip.across >> 16),
                                   (int64_t(tip.shrunk.rows) << 15) + (w * tip.down >> 16), tip.shrunk);
    if (std::max(std::abs(u), std::abs(w)) > fixed_one)
        return 0;
    return sample_captured_dab(captured_dab.columns * (u + fixed_one) / 2, captured_dab.rows * (w + fixed_one) / 2);
}

static DabMask single_pixel()
{
    DabMask mask{.height = 1, .width = 1, .runs = {{0, 0, 1, 0}}, .first_runs = {0, 1}, .coverage = {255}};
    mask.coverage.resize(1 + run_slack);
    return mask;
}

DabAxes dab_axes(Fixed angle, Fixed squeeze)
{
    const Fixed cosine = mtb_fraction_cos(angle) >> 14, sine = mtb_fraction_sin(angle) >> 14;
    return {cosine, mtb_fixed_mul(sine, squeeze), -sine, mtb_fixed_mul(cosine, squeeze)};
}

DabMask render_dab_bitmap(const BrushDabSettings& settings, Fixed size, Fixed angle, Fixed x_phase, Fixed y_phase,
                          const CapturedTip& tip, int reach)
{
    if (settings.flags & dab_is_pixel)
        return single_pixel();
    if (settings.flags & dab_has_bristles)
        return make_point_set_mask(settings, size, x_phase, y_phase);
    const bool captured = settings.flags & dab_is_captured && !captured_dab.data.empty();
    static const ProfileTables tables;
    const auto part_left = [](Fixed radius) { return mtb_fixed_div(std::min(radius, thinnest), thinnest); };
    const Fixed strength = mtb_fixed_mul(part_left(size), part_left(mtb_fixed_mul(size, settings.squeeze)));
    size = std::max(size, thinnest);
    const int radius = std::min((size >> 16) + dab_margin, reach), side = 2 * radius;
    const auto in_radii = [&](int pixel, Fixed phase) {
        return mtb_fixed_div((pixel - radius) * fixed_one - phase, size);
    };
    std::vector<Fixed> across(size_t(side), 0);
    for (int column = 0; column < side; ++column)
        across[size_t(column)] = in_radii(column, x_phase);

    const Fixed squeeze = visible_squeeze(settings.squeeze, size);
    const Fixed cosine = mtb_fraction_cos(angle) >> 14, sine = mtb_fraction_sin(angle) >> 14;
    const Fixed wide_cosine = mtb_fixed_div(cosine, squeeze), wide_sine = mtb_fixed_div(sine, squeeze);
    DabMask mask;
    mask.height = mask.width = int16_t(side);
    mask.origin_row = mask.origin_column = int16_t(radius);
    mask.first_runs.reserve(size_t(side) + 1);
    mask.runs.reserve(size_t(side));
    mask.coverage.reserve(size_t(side) * side * 4 / 5 + run_slack);
    std::vector<uint8_t> coverage(size_t(side), 0);
    for (int row = 0; row < side; ++row) {
        const Fixed y = in_radii(row, y_phase);
        if (captured) {
            for (int column = 0; column < side; ++column) {
                const Fixed x = across[column];
                coverage[column] = squeeze == fixed_one ? captured_coverage(tip, x, y)
                                                        : captured_coverage(tip, times(cosine, x) + times(-sine, y),
                                                                            times(wide_sine, x) + times(wide_cosine, y));
            }
        } else if (squeeze == fixed_one) {
            cover_row(settings, tables, size, side, coverage.data(),
                      [&](int column) { return radial_distance(tables, across[column], y); });
        } else {
            // Turned back, and stretched until it is round again.
            const int64_t u_start = times(-sine, y);
            const int64_t w_start = angle == 0 ? mtb_fixed_div(y, squeeze) : times(wide_cosine, y);
            cover_row(settings, tables, size, side, coverage.data(), [&](int column) {
                const int64_t u = times(cosine, across[column]) + u_start;
                const int64_t w = times(wide_sine, across[column]) + w_start;
                const auto beyond = [](int64_t v) { return v > 0xFFFF || v < -0xFFFF; };
                return beyond(u) || beyond(w) ? rim : radial_distance(tables, Fixed(u), Fixed(w));
            });
        }
        if (strength < fixed_one)
            make_paler(coverage, std::max(strength, 1));
        append_runs(mask, row, coverage);
    }
    end_runs(mask);
    return mask;
}

}  // namespace canvora
