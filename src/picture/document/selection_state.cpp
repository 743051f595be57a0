#include "picture/document/selection_state.h"

#include "foundation/dialogs/adjust_menus.h"
#include "picture/document/picture.h"

namespace canvora {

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
    if (document_or_null->current_cruiser) {
        const Picture* floater = image_of(document_or_null->current_cruiser);
        return {.exists = true, .unmasked = !floater || floater->selection.friskets.empty(), .floating = true};
    }
    if (!marquee_is_seen(state) || (!state.object_target && mtb_empty_rect(state.selection_bounds)))
        return {};
    return {.exists = true, .unmasked = state.object_target};
}

MaskMode frisket_draw_mode_value(const Picture* document_or_null)
{
    if (!document_or_null || document_or_null->current_cruiser)
        return MaskMode::off;
    const SelectionState& state = document_or_null->selection;
    // A target rectangle may have no pixels of its own.
    return state.marquee_shown && !mtb_empty_rect(state.selection_bounds) ? state.mask_mode : MaskMode::off;
}

EffectTarget get_effect_target(Picture& document)
{
    const Mask* mask = get_current_mask(&document);
    const MaskKind kind = mask ? mask->kind : MaskKind::image_selection;
    const Selection selection = kind == MaskKind::stored ? Selection{} : query_selection(&document);
    EffectTarget target{.rect = whole_picture(document)};
    if (selection.floating) {
        target = {selection.unmasked || kind == MaskKind::floater_stored, true, document.current_cruiser->bounds};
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
