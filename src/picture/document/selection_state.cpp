#include "picture/document/selection_state.h"

#include "foundation/dialogs/adjust_menus.h"
#include "picture/document/picture.h"

namespace canvora {

SelectionTools selection_tools;

void set_target_rect(Picture& document, const Rect& rect)
{
    document.selection.target_rect = rect;
    if (has_view(document))
        picture_rect_to_window(document, &rect, document.selection.target_window_rect);
}

Selection query_selection(const Picture* document_or_null)
{
    if (!document_or_null)
        return {};
    const SelectionState& state = document_or_null->selection;
    if (state.object_target && state.floating) {
        const Picture* floater = image_of(document_or_null->current_cruiser);
        return {.exists = true, .unmasked = !floater || floater->selection.friskets.empty(), .floating = true};
    }
    const bool masked = state.pixel_selection || has_active_frisket(state.friskets);
    if (!state.marquee_shown || (!state.object_target && !masked))
        return {};
    return {.exists = true, .unmasked = state.object_target};
}

EffectTarget get_effect_target(Picture& document)
{
    const Mask* mask = get_current_mask(&document);
    const MaskKind kind = mask ? mask->kind : MaskKind::image_selection;
    const Selection selection = kind == MaskKind::stored ? Selection{} : query_selection(&document);
    EffectTarget target{.rect = whole_picture(document)};
    if (selection.floating) {
        const Cruiser* object = document.current_cruiser;
        target = {selection.unmasked || kind == MaskKind::floater_stored, true,
                  object ? object->bounds : document.selection.target_rect};
    } else if (selection) {
        const SelectionState& state = document.selection;
        target.unmasked = selection.unmasked;
        mtb_intersect_rect(selection.unmasked ? state.target_rect : state.selection_bounds, target.rect, target.rect);
    }
    set_target_rect(document, target.rect);
    return target;
}

void set_floater_target()
{
    current_picture->selection.object_target = true;
    adjust_menus();
}

void clear_floater_target(Picture& document)
{
    document.selection.object_target = false;
    adjust_menus();
}

}  // namespace canvora
