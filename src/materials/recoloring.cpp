/*
 * Recolors the effect target by handing `change_target` a rectangle and a function for runs of
 * pixels. That function recolors a run directly, or changes a copy and blends it in by alpha if
 * the target is masked.
 */
#include "materials/recoloring.h"

#include "foundation/dialogs/messages.h"
#include "picture/document/picture.h"
#include "picture/undo/blend_by_alpha.h"
#include "selection/fills/fill_target.h"
#include "shell/documents/committing.h"

namespace canvora {

bool recolor_effect_target(int undo_name, int progress_title, const std::function<void(std::span<uint32_t>)>& recolor)
{
    // A pending abort is cleared here, so it stops this call and not the next.
    if (!current_picture || std::exchange(user_abort, false))
        return false;
    Picture& document = *current_picture;
    const EffectTarget target = get_effect_target(document);
    Picture* picture = &document;
    if (target.floating) {
        Cruiser* object = document.current_cruiser;
        if (!object || group_of(object) || (needs_commit(*object) && !confirm_commit_before_edit(*object)))
            return false;
        // The current object is read again, since a commit may have replaced it.
        picture = image_of(document.current_cruiser);
        if (!picture)
            return false;
    }
    const auto change = [&](int row, int column, std::span<uint32_t> pixels) {
        if (target.unmasked || target.floating)
            return recolor(pixels);
        // The copy has room for one tile row, so a run must not be longer than that.
        uint32_t changed[tile_side];
        std::ranges::copy(pixels, changed);
        recolor({changed, pixels.size()});
        place_noise(row, column);
        blend_row_by_alpha(pixels.data(), changed, int(pixels.size()), AlphaOf::destination);
    };
    const Rect rect = target.floating ? whole_picture(*picture) : target.rect;
    return change_target({picture}, {.rect = rect, .undo_name = undo_name, .change = change, .progress_title = progress_title});
}

}  // namespace canvora
