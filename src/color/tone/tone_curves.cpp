/*
 * Shapes the tone curves and joins them into lookup tables. A curve is held twice, as fixed-point
 * fractions for further shaping and as bytes for the tables, and each function that changes one
 * form updates the other. Sliders and handles recompute a whole curve from their stored settings,
 * while drags, points and lines change the columns they cover.
 */
#include "color/tone/tone_curves.h"

#include "foundation/basics/fixed_math.h"

#include <cmath>

namespace canvora {

ToneCurve::ToneCurve()
{
    for (int i = 0; i < 256; ++i)
        set_tone_curve_point(*this, i, i);
}

ColorLookupTables tone_curves_to_luts(const ToneCurves& curves)
{
    const ColorLut& master = curves[master_curve].curve_level;
    ColorLookupTables tables = same_tables(master);
    for (size_t i = 0; i < 256; ++i) {
        // The channel's curve comes first and the master reads its result: if red sends 100 to 120
        // and the master sends 120 to 90, the table holds 90 at 100. The mask table stays the
        // plain master.
        tables.red[i] = master[curves[0].curve_level[i]];
        tables.green[i] = master[curves[1].curve_level[i]];
        tables.blue[i] = master[curves[2].curve_level[i]];
    }
    return tables;
}

static void set_output(ToneCurve& curve, size_t level, double y)
{
    y = std::clamp(y, 0.0, 1.0);
    curve.curve_fraction[level] = real_to_fixed(y);
    curve.curve_level[level] = uint8_t(255 * y + 0.5);
}

void build_slider_tone_curve(ToneCurve& curve)
{
    constexpr double per_step = 0.02772;        // 50 steps give a factor of 4
    // The sliders rest at 50, where both exponents are 1 and the curve is the diagonal.
    const double steepness = std::exp((curve.contrast_value - 50) * per_step);
    const double gamma = std::exp(-(curve.brightness_value - 50) * per_step);
    double x = 0;
    for (size_t i = 0; i < 256; ++i, x += 1.0 / 255) {
        // Adding 1/255 repeatedly may carry x slightly past 1. Without the limit, 1 - p could turn
        // negative and pow would give no number.
        const double p = std::min(std::pow(x, gamma), 1.0);
        set_output(curve, i, p < 0.5 ? std::pow(2 * p, steepness) / 2 : 1 - std::pow(2 * (1 - p), steepness) / 2);
    }
}

using Knots = std::array<double, 5>;
constexpr double knot_distance = 0.25;

// They are 0 at both ends.
static Knots spline_second_derivatives(const Knots& y)
{
    Knots second = {}, right_side = {};
    // Solves the three inner equations by elimination. Until the loop below runs, `second` holds
    // the elimination factors, not derivatives. Knots on a straight line have no bend, so all
    // results are 0.
    for (size_t i = 1; i < 4; ++i) {
        const double pivot = second[i - 1] / 2 + 2;
        const double bend = (y[i + 1] - y[i]) / knot_distance - (y[i] - y[i - 1]) / knot_distance;
        second[i] = -0.5 / pivot;
        right_side[i] = (6 * bend / (2 * knot_distance) - right_side[i - 1] / 2) / pivot;
    }
    for (size_t i = 3; i > 0; --i)
        second[i] = second[i] * second[i + 1] + right_side[i];
    return second;
}

static double spline_value(const Knots& y, const Knots& second, double x)
{
    // At x = 1 the quotient is 4, and the limit keeps the last segment, with b = 1, instead of
    // reading past the knots.
    const size_t low = std::min<size_t>(size_t(x / knot_distance), 3);
    const double b = x / knot_distance - double(low), a = 1 - b;
    return a * y[low] + b * y[low + 1] +
           ((a * a * a - a) * second[low] + (b * b * b - b) * second[low + 1]) * knot_distance * knot_distance / 6;
}

void rebuild_point_curve(ToneCurve& curve)
{
    Knots y;
    // An offset counts hundredths of the full height, so 10 at the middle handle puts that knot at
    // 0.6. The spline may swing beyond 0 or 1 between knots, and set_output cuts that off.
    for (size_t i = 0; i < y.size(); ++i)
        y[i] = knot_distance * double(i) + 0.01 * curve.point_offsets[i];
    const Knots second = spline_second_derivatives(y);
    for (size_t i = 0; i < 256; ++i)
        set_output(curve, i, spline_value(y, second, double(i) * (1.0 / 255)));
}

void drag_tone_curve(ToneCurve& curve, const ToneCurve& before, int column, int radius, int levels)
{
    const Fixed offset = mtb_fixed_ratio(levels, 255);
    for (int i = std::max(column - radius, 0); i <= std::min(column + radius, 255); ++i) {
        // The weight is 1 at the column, 0.5 halfway and 0 at the radius: a drag by 20 levels with
        // radius 10 moves a column 5 away by 10. The radius must be at least 1.
        const double t = std::abs(i - column) / double(radius), weight = 2 * t * t * t - 3 * t * t + 1;
        // Starts from `before`, so repeated calls during one drag do not add up. The fraction
        // stays unclamped, so a part pushed past the edge keeps its shape for a later drag.
        const Fixed fraction = fixed_add(before.curve_fraction[size_t(i)], int(weight * offset + 0.5));
        curve.curve_fraction[size_t(i)] = fraction;
        curve.curve_level[size_t(i)] = uint8_t(std::clamp(fixed_mul(fraction, 255), 0, 255));
    }
}

void set_tone_curve_point(ToneCurve& curve, int x, int y)
{
    curve.curve_level[size_t(x)] = uint8_t(y);
    curve.curve_fraction[size_t(x)] = mtb_fixed_ratio(y, 255);
}

void set_tone_curve_line(ToneCurve& curve, int x0, int y0, int x1, int y1)
{
    if (x0 == x1)
        return;
    if (x0 > x1)
        return set_tone_curve_line(curve, x1, y1, x0, y0);
    // The level runs in 16.16 fixed point and is rounded for the byte: a slope of 0.5 from 0 gives
    // 1 in the first column after the start.
    const Fixed slope = mtb_fixed_ratio(y1 - y0, x1 - x0);
    for (int x = x0; x <= x1; ++x) {
        const Fixed level = y0 * fixed_one + (x - x0) * slope;
        curve.curve_level[size_t(x)] = uint8_t((level + 0x8000) >> 16);
        curve.curve_fraction[size_t(x)] = mtb_fixed_div(level, 255 * fixed_one);
    }
}

void apply_color_points(ToneCurves& curves, uint32_t shadow, uint32_t highlight)
{
    for (size_t channel = 0; channel < 3; ++channel) {
        const int dark = shadow >> (16 - 8 * channel) & 255, light = highlight >> (16 - 8 * channel) & 255;
        // Each later line overwrites the column it shares with the one before. With dark 20 and
        // light 220, level 60 becomes 40 * 255 / 200 = 51. If dark lies above light, the last line
        // leaves a step at light.
        set_tone_curve_line(curves[channel], 0, 0, dark, 0);
        set_tone_curve_line(curves[channel], dark, 0, light, 255);
        set_tone_curve_line(curves[channel], light, 255, 255, 255);
    }
}

}  // namespace canvora
