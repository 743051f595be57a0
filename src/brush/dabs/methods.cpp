/*
 * Chooses the writer, row driver and span function for the current brush and keeps them in
 * stroke.procs for the dabs that follow. Image methods come from a table by number; painting into
 * a mask goes through mask_procs, which maps many methods onto fewer byte spans. The choice
 * depends on stroke.mask, the brush and the colors in dab_params, so these must be set first.
 */
#include "brush/dabs/methods.h"

#include "brush/cloning/clone_dabs.h"
#include "brush/dabs/dab_walk.h"

#include <array>

namespace canvora {

// By the number of the method. 28 to 33 paint only into masks.
static constexpr std::array<BrushMethodProcs, 35> image_methods = {{
    {},
    {write_dab_image, drive_rows_image, span_cover_flat},
    {write_dab_image, drive_rows_image, span_cover_soft},
    {write_dab_image, drive_rows_image, span_buildup_soft},
    {write_dab_image, drive_rows_image_grain, span_cover_grain_weighted},
    {write_dab_image, drive_rows_image_grain, span_cover_soaked},       // 5
    {write_dab_image, drive_rows_image_grain, span_buildup_soaked},
    {write_dab_image, drive_rows_image_grain, span_cover_threshold},
    {write_dab_image, drive_rows_image_grain, span_cover_grainy},
    {write_dab_image, drive_rows_image_grain, span_buildup_grainy},
    {write_dab_image, drive_rows_image, span_buildup_steep},            // 10
    {write_dab_from_source, drive_rows_clone, span_clone_soft},
    {write_dab_from_source, drive_rows_clone_grain, span_clone_soaked},
    {write_dab_from_source, drive_rows_clone, span_clone_flat},
    {write_dab_from_source, drive_rows_clone_grain, span_clone_grainy},
    {write_dab_image, drive_rows_image, span_cover_paper},              // 15
    {write_dab_image, drive_rows_image, span_cover_ramp_top, true},
    {write_dab_direct},
    {write_dab_from_source, drive_rows_none},
    {write_dab_image, drive_rows_image, span_bleach},
    {write_dab_image, drive_rows_image, span_darken},                   // 20
    {write_dab_image, drive_rows_image_grain, span_buildup_threshold},
    {write_dab_wet, drive_rows_wet, span_wet_paint},
    {write_dab_wet, drive_rows_wet, span_wet_bleach},
    {write_dab_wet, drive_rows_wet, span_wet_buildup},
    {write_dab_direct},                                                 // 25
    {write_dab_direct},
    {write_dab_direct},
    {}, {}, {}, {}, {}, {},
    {write_dab_image, drive_rows_image_grain, span_cover_ramp_grain, true},
}};

// Guards the index into the table. The empty entries 28 to 33 count as known, since mask_procs
// serves them.
static bool is_known_method(int method) { return method > no_method && method < int(image_methods.size()); }

// All of these share write_dab_channel, whose row drivers pass no clone source: in a mask the
// cloning methods lay the luminance of the paint color.
static BrushMethodProcs mask_procs(int method)
{
    const auto plain = [](SpanFunction* span) { return BrushMethodProcs{write_dab_channel, drive_rows_channel, span}; };
    const auto grainy = [](SpanFunction* span) { return BrushMethodProcs{write_dab_channel, drive_rows_channel_grain, span}; };
    switch (method) {
    case cover_flat_method: case clone_flat_method: case mask_flat_method:
        return plain(span8_cover_flat);
    case cover_light_grain_method: case cover_soaked_method: case mask_soaked_method:
        return grainy(span8_cover_soaked);
    case cover_hard_grain_method: case mask_hard_grain_method:
        return grainy(span8_threshold);
    case cover_grainy_method: case clone_soaked_method: case clone_grainy_method: case mask_grainy_method:
        return grainy(span8_cover_grainy);
    case buildup_soft_method: return plain(span8_buildup_soft);
    case buildup_soaked_method: return grainy(span8_buildup_soaked);
    case buildup_grainy_method: return grainy(span8_buildup_grainy);
    case buildup_steep_method: return plain(span8_buildup_steep);
    case buildup_hard_grain_method: return grainy(span8_buildup_threshold);
    case mask_raise_method: return plain(span8_max);
    // Takes in the methods without a byte span of their own, among them those that smear or use a
    // ramp. has_ramp stays false here, so no ramp is built for a mask.
    default: return plain(span8_cover_soft);
    }
}

// The mode is the same for all dabs between two points.
static SelectionMode selection_mode()
{
    // Indexed by the frisket's draw mode, which must be 0, 1 or 2 in this order.
    constexpr SelectionMode modes[] = {SelectionMode::everywhere, SelectionMode::outside, SelectionMode::inside};
    return modes[int(frisket_draw_mode_value(current_picture))];
}

void set_brush_method_procs()
{
    dab_params.selection_mode = selection_mode();
    const int method = current_brush.method.method;
    // A wet method keeps its own writer even when a mask is the target, and that writer then
    // returns without painting. A mask method gets the channel writer even without a mask, which
    // likewise does nothing.
    const bool into_mask = is_mask_method(method) || (paints_a_mask() && !is_wet_method(method));
    stroke.paints_wet = brush_paints_wet();
    // An unknown number clears all three pointers, so nothing is left over from the stroke before.
    if (!is_known_method(method))
        stroke.procs = {};
    else
        stroke.procs = into_mask ? mask_procs(method) : image_methods[size_t(method)];
    // The ramp is mixed from the colors in dab_params as they are now; if they change later, it
    // has to be built again.
    if (stroke.procs.has_ramp)
        build_color_ramp();
}

bool brush_can_paint()
{
    const StrokeType type = current_brush.method.stroke_type;
    // The range relies on the order of the stroke types. The method is judged by its number alone,
    // so one that paints only into masks passes even when there is no mask.
    return is_known_method(current_brush.method.method) && type >= single_stroke && type <= nozzle_stroke;
}

bool brush_paints_wet()
{
    // Says nothing of whether the picture has a wet layer or a mask is the target: write_dab_wet
    // checks both for each dab.
    return is_wet_method(current_brush.method.method) && current_brush.method.stroke_type != nozzle_stroke;
}

}  // namespace canvora
