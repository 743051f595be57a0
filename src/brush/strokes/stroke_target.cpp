#include "brush/strokes/stroke_target.h"

#include "brush/dabs/stroke_state.h"
#include "brush/nozzles/nozzle.h"
#include "picture/document/masks.h"
#include "picture/document/picture.h"
#include "picture/undo/undo.h"
#include "picture/view/canvas_overlays.h"

namespace canvora {

// Wet paint and the masks of the document lie there.
bool paints_below_objects()
{
    const Mask* mask = get_current_mask(current_picture);
    return (mask && mask->kind == MaskKind::stored) || brush_paints_wet();
}

Cruiser* get_stroke_target()
{
    Cruiser* object = current_picture ? current_picture->current_cruiser : nullptr;
    return object && !paints_below_objects() ? object : current_picture;
}

FixedPoint stroke_target_origin()
{
    const Cruiser* target = get_stroke_target();
    if (target == current_picture)
        return {};
    return {target->bounds.left * fixed_one, target->bounds.top * fixed_one};
}

void begin_stroke_target()
{
    stroke.document = current_picture;
    stroke.target = image_of(get_stroke_target());
    stroke.origin = stroke_target_origin();
    stroke.mask = get_current_mask(current_picture);
    stroke.undo = nullptr;
    stroke.undo_step = undo_step_serial;
    set_brush_method_procs();
}

bool stroke_target_has_changed()
{
    return stroke.paints_wet != brush_paints_wet() || stroke.target != image_of(get_stroke_target()) ||
           stroke.mask != get_current_mask(current_picture);
}

bool stroke_paints_selection()
{
    const BrushMethodSettings& method = current_brush.method;
    const MaskKind kind = stroke.mask ? stroke.mask->kind : MaskKind::image_selection;
    if (stroke.document == brush_look_preview || stroke.paints_wet)
        return false;
    if (kind != MaskKind::image_selection)
        return kind == MaskKind::floater;
    if (method.stroke_type == nozzle_stroke)
        return nozzle_add_to_mask;
    return is_clone_method(method.method) && method.clone_options & clone_copies_selection;
}

void prepare_stroke_undo(int name_index)
{
    const bool stored_mask = stroke.mask && stroke.mask->plane;
    if (!stroke.target)
        return;
    stroke.undo = stroke.target == stroke.document
                      ? new_image_undo_record(*stroke.document, stored_mask, name_index)
                      : new_floater_undo_record(*stroke.document, stroke.target, stored_mask, name_index);
    if (stroke_paints_selection())
        keep_selection_in_undo(stroke.undo);
    stroke.undo_step = undo_step_serial;
}

}  // namespace canvora
