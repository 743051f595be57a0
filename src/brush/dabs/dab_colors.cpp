#include "brush/dabs/dab_colors.h"

#include "brush/cloning/clone_dabs.h"
#include "brush/cloning/clone_mapping.h"
#include "brush/dabs/dab.h"
#include "brush/dabs/expressions.h"
#include "brush/settings/brush_controls.h"
#include "floaters/transforms/final_pixels.h"
#include "foundation/basics/random.h"
#include "picture/compositing/sampling.h"
#include "picture/compositing/visible_colors.h"
#include "picture/document/picture.h"
#include "picture/pixels/color_math.h"
#include "picture/pixels/luminance.h"

#include <algorithm>
#include <optional>

namespace canvora {

static DabPlace whole_pixel(FixedPoint point) { return {point.y >> 16, point.x >> 16}; }

uint32_t clone_source_color(FixedPoint point)
{
    const DabPlace place = map_clone_point(place_for_cloning(whole_pixel(point)));
    const FinalPixels final_pixels = final_clone_source();
    return average_composite_pixels(*clone_source_picture, place.column, place.row, stroke.dab_size,
                                    clone_source_picture == stroke.target);
}

Fixed clone_source_luminance(FixedPoint point)
{
    if (!clone_source_picture)
        return fixed_one;
    return Fixed(luminance_of(clone_source_color(point)) * 257);
}

static PaintedPlane painted_plane()
{
    return {*stroke.target, stroke.mask ? stroke.mask->plane : nullptr, stroke.paints_wet};
}

// Clear pixels of a floater lend no color.
static bool lends_color(const PaintedPlane& plane, uint32_t pixel)
{
    return plane.mask || plane.wet_layer || !is_hidden(plane.picture, pixel);
}

uint32_t color_dipped_at(DabPlace place, uint32_t color)
{
    const uint16_t taken_up = current_brush.method.resaturation_complement;
    if (taken_up == 0)
        return color;
    const PaintedPlane plane = painted_plane();
    const uint32_t pixel = get_painted_pixel(plane, place.column, place.row), beneath = pixel & 0xFFFFFF;
    if (!lends_color(plane, pixel))
        return taken_up == 0xFFFF && !brush_clones() ? no_color_yet : color;
    return taken_up == 0xFFFF ? beneath : mix_pixels(color, beneath, taken_up);
}

uint32_t sample_clone_color(FixedPoint point)
{
    if (stroke.copy)
        return color_dipped_at(whole_pixel(point), stroke.copy->color.value_or(dab_params.paint_color));
    if (!current_brush.method.use_clone_color || !clone_source_picture)
        return color_dipped_at(whole_pixel(point), dab_params.paint_color);
    const DabPlace place = map_clone_point(place_for_cloning(whole_pixel(point)));
    const FinalPixels final_pixels = final_clone_source();
    return get_composite_pixel(*clone_source_picture, place.column, place.row) & 0xFFFFFF;
}

// From -1.0 to 1.0, times the amount. More than 1.0 is that of a damaged variant.
static Fixed random_change(Fixed amount)
{
    return mtb_fixed_mul(2 * Fixed(random_u16()) - fixed_one, std::min(amount, fixed_one));
}

static uint32_t vary_hls(uint32_t hls, const BrushMethodSettings& method)
{
    const auto fraction = [&](int shift) { return mtb_fixed_ratio(int(hls >> shift & 255), 255); };
    const auto to_byte = [](Fixed value) { return uint32_t((value * 255 + 0x8000) >> 16); };
    Fixed hue = fraction(24), saturation = fraction(16), lightness = fraction(8);
    if (method.hue_variability > 0) {
        hue += random_change(method.hue_variability);
        hue = hue < 0 ? hue + fixed_one : hue > fixed_one ? hue - fixed_one : hue;
    }
    if (method.saturation_variability > 0)
        saturation = std::clamp(saturation + random_change(method.saturation_variability), 0, fixed_one);
    if (method.value_variability > 0)
        lightness = std::clamp(lightness + random_change(method.value_variability), 0, fixed_one);
    return (uint32_t(hue * 256 + 0x8000) >> 16) << 24 | to_byte(saturation) << 16 | to_byte(lightness) << 8;
}

static uint32_t mix_by_expression(uint32_t color, uint32_t second, Fixed amount)
{
    uint32_t mixed = 0;
    for (int shift = 0; shift < 24; shift += 8) {
        const int from = second >> shift & 255, way = int(color >> shift & 255) - from;
        mixed |= uint32_t(std::clamp(from + ((way * amount + 0x8000) >> 16), 0, 255)) << shift;
    }
    return mixed;
}

static bool color_varies()
{
    const BrushMethodSettings& method = current_brush.method;
    return method.hue_variability > 0 || method.saturation_variability > 0 || method.value_variability > 0;
}

uint32_t varied_color(uint32_t color)
{
    return color_varies() ? hls_to_rgb(vary_hls(rgb_to_hls(color), current_brush.method)) & 0xFFFFFF : color;
}

bool vary_dab_color()
{
    set_paint_color(varied_color(dab_params.paint_color));
    return color_varies();
}

void mix_expression_color(const DabState& dab)
{
    const ExpressionSource source = current_brush.method.color_expression;
    if (source == ExpressionSource::none)
        return;
    const Fixed amount = evaluate_expression(source, ExpressionUse::magnitude, dab);
    set_paint_color(mix_by_expression(dab_params.paint_color, dab_params.second_color, amount));
}

static std::optional<uint32_t> color_beneath;       // none where all is clear

// The mean under a dab, of the pixels that are seen. Beside a floater, the dab may reach it with its rim alone.
static std::optional<uint32_t> mean_color_beneath(DabPlace place)
{
    const PaintedPlane plane = painted_plane();
    for (const Fixed radius : {stroke.dab_size, 2 * stroke.dab_size}) {
        const int reach = radius < 0x18000 ? 0 : (radius / 2 + 0x8000) >> 16;       // as the mean has it
        const auto is_seen = [&](int across, int down) {
            return lends_color(plane, get_painted_pixel(plane, place.column + across, place.row + down));
        };
        if (is_seen(0, 0) || is_seen(-reach, 0) || is_seen(reach, 0) || is_seen(0, -reach) || is_seen(0, reach))
            return average_picture_pixels_dye(plane, place.column, place.row, radius);
    }
    return {};
}

void apply_color_expressions(const DabState& dab, DabPlace place)
{
    const BrushMethodSettings& method = current_brush.method;
    if (method.bleed != 0 || stroke.mix_color == no_color_yet)
        color_beneath = mean_color_beneath(place);
    if (stroke.mix_color == no_color_yet)
        stroke.mix_color = color_beneath.value_or(no_color_yet);
    if (stroke.mix_color == no_color_yet) {
        dab_params.opacity = scaled_level(0);
        return;
    }
    if (stroke.resaturation_complement != 0) {
        const Fixed fresh = evaluate_expression(method.resaturation_expression, ExpressionUse::magnitude, dab);
        const Fixed carried = 0xFFFF - mtb_fixed_mul(fresh, 0xFFFF - stroke.resaturation_complement);
        set_paint_color(mix_pixels(dab_params.paint_color, stroke.mix_color, uint16_t(std::clamp(carried, 0, 0xFFFF))));
    }
}

void mix_color_toward_source(const DabState& dab)
{
    const BrushMethodSettings& method = current_brush.method;
    if (stroke.mix_color == no_color_yet)
        return;
    if (method.bleed != 0) {
        const Fixed value = evaluate_expression(method.bleed_expression, ExpressionUse::magnitude, dab);
        const Fixed amount = std::min(mtb_fixed_mul(value, method.bleed), 0xFFFF);
        set_paint_color(mix_pixels(dab_params.paint_color, color_beneath.value_or(dab_params.paint_color), uint16_t(amount)));
    }
    stroke.mix_color = dab_params.paint_color;
}

}  // namespace canvora
