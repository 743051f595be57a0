#pragma once
#include "color/tone/tone_tables.h"

// The curves of Correct Colors, and the four ways to shape them.

namespace canvora {

constexpr std::array<int, 5> handle_levels = {0, 64, 128, 192, 255};

struct ToneCurve {
    ToneCurve();                        // the identity

    int brightness_value = 50, contrast_value = 50;     // 0 to 100
    std::array<int, 5> point_offsets = {};              // from the diagonal at the handles, -100 to 100
    std::array<Fixed, 256> curve_fraction;              // a drag may leave it outside 0 to 1.0
    ColorLut curve_level;
};

// Red, green, blue, and the master curve, which acts after each of them and alone on masks.
using ToneCurves = std::array<ToneCurve, 4>;
constexpr int master_curve = 3;

ColorLookupTables tone_curves_to_luts(const ToneCurves& curves);

void build_slider_tone_curve(ToneCurve& curve);     // from brightness and contrast
void rebuild_point_curve(ToneCurve& curve);         // a natural spline through the handles
// Moves the curve as it was `before` by `levels` at a column, and less and less up to `radius` columns away.
void drag_tone_curve(ToneCurve& curve, const ToneCurve& before, int column, int radius, int levels);
void set_tone_curve_point(ToneCurve& curve, int x, int y);
void set_tone_curve_line(ToneCurve& curve, int x0, int y0, int x1, int y1);     // nothing within one column
// Shapes red, green and blue so that one color becomes black and the other white.
void apply_color_points(ToneCurves& curves, uint32_t shadow, uint32_t highlight);

}  // namespace canvora
