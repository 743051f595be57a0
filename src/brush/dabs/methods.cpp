#include "brush/dabs/methods.h"

#include "brush/dabs/dab.h"
#include "brush/dabs/dab_writers.h"
#include "brush/dabs/nozzle.h"
#include "foundation/dialogs/messages.h"
#include "picture/document/masks.h"
#include "picture/document/picture.h"

#include <array>

namespace canvora {

BrushMethodProcs method_procs;
bool wet_brush_active = false;

// By the number of the method. Empty rows can't paint: 11 to 14 and 18 clone, and 28 to 33
// paint only into masks.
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
    {}, {}, {}, {},
    {write_dab_image, drive_rows_image, span_cover_paper},              // 15
    {write_dab_image, drive_rows_image, span_cover_ramp_top, true},
    {write_dab_direct},
    {},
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

static bool paints_image()
{
    const Mask* mask = get_current_mask(current_picture);
    return !mask || mask->kind == MaskKind::image_selection;
}

void set_brush_method_procs()
{
    const int method = current_brush.method.method;
    wet_brush_active = is_wet_method(method);
    const bool known = method >= 0 && method < int(image_methods.size()) && paints_image();
    method_procs = known ? image_methods[size_t(method)] : BrushMethodProcs{};
    if (method_procs.has_ramp)
        build_color_ramp();
}

// Multi strokes and rakes can't.
static bool stroke_type_paints()
{
    const StrokeType type = current_brush.method.stroke_type;
    return type == single_stroke || (type == nozzle_stroke && draw_nozzle_element);
}

bool brush_can_paint() { return method_procs.write_dab && stroke_type_paints(); }

bool brush_is_refused()
{
    constexpr int brush_cannot_paint = 611;
    if (brush_can_paint())
        return false;
    show_message(brush_cannot_paint);
    return true;
}

}  // namespace canvora
