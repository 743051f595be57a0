#include "color/tone/curve_graph.h"

#include "color/active_colors.h"
#include "platform/controls/look.h"
#include "platform/drawing/drawing.h"

#include <cstdlib>

namespace canvora {

constexpr uint32_t graph_ground = 0xA0A0A0;
constexpr int reach = 2;                // pixels

std::optional<int> hit_tone_curve(const ToneCurve& curve, GraphPoint point, bool handles)
{
    const int column = std::clamp(point.x, 0, 255);
    if (std::abs(point.x - column) > reach || point.y < 0 || point.y > 255 ||
        std::abs(point.y - curve.curve_level[size_t(column)]) > reach)
        return std::nullopt;
    if (!handles)
        return column;
    for (size_t i = 0; i < handle_levels.size(); ++i) {
        if (std::abs(column - handle_levels[i]) <= reach)
            return int(i);
    }
    return std::nullopt;
}

void draw_curve_graph(const Rect& frame, const ToneCurves& curves, int channel, bool handles)
{
    const int left = frame.left + 1, bottom = frame.bottom - 1;
    const auto box = [&](int x0, int y0, int x1, int y1) {
        return make_rect(bottom - 1 - std::min(y1, 255), left + std::max(x0, 0), bottom - std::max(y0, 0),
                         left + std::min(x1, 255) + 1);
    };
    fill_rect(frame, look::edge);
    fill_rect(box(0, 0, 255, 255), graph_ground);
    for (const int level : {63, 127, 191, 64, 128, 192}) {
        const uint32_t color = level % 2 ? look::black : look::white;
        fill_rect(box(level, 0, level, 255), color);
        fill_rect(box(0, level, 255, level), color);
    }
    const auto draw_curve = [&](const ColorLut& levels, uint32_t color) {
        set_fore_color(color);
        mtb_move_to(left, bottom - 1 - levels[0]);
        for (int i = 1; i < 256; ++i)
            mtb_line_to(left + i, bottom - 1 - levels[size_t(i)]);
    };
    draw_curve(identity_table(), look::black);
    for (size_t i = 0; i < curves.size(); ++i)
        draw_curve(curves[i].curve_level, curve_colors[i]);
    draw_curve(curves[size_t(channel)].curve_level, curve_colors[size_t(channel)]);     // the one that can be grabbed lies on top

    const auto mark = [&](size_t curve, int x) {
        const int y = curves[curve].curve_level[size_t(x)];
        set_fore_color(curve_colors[curve]);
        return box(x - reach, y - reach, x + reach, y + reach);
    };
    if (!handles) {
        for (size_t i = 0; i < 3; ++i)
            mtb_frame_rect(mark(i, current_color() >> (16 - 8 * i) & 255));
    } else if (channel != master_curve) {
        for (const int level : handle_levels)
            paint_round_rect(mark(size_t(channel), level), 3, 3);
    }
    set_fore_color(look::black);
}

}  // namespace canvora
