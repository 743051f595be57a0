/*
 * Finds what an effect changes, reads it as it was before, and guards the change with saved tiles.
 * find_effect_target picks the document, a floater or a mask. An EffectStep then hands out tiles
 * through change_tile, which saves each before it is written, while its Source prefers those saved
 * tiles to the live ones. The work calls goes_on as it proceeds and finish at its end; a step that
 * goes away unfinished swaps the old tiles back.
 */
#include "color/effects/effect_target.h"

#include "foundation/dialogs/adjust_menus.h"
#include "foundation/dialogs/messages.h"
#include "picture/document/picture.h"
#include "picture/pixels/color_math.h"
#include "picture/undo/undo.h"
#include "platform/base/time.h"
#include "selection/masks/mask_steps.h"
#include "shell/documents/committing.h"

#include <utility>

namespace canvora {

// Null both without a mask and for a mask that is a floater's transparency, which lives in the
// image's top bytes.
static MaskPlane* plane_of(const Target& target) { return target.mask ? target.mask->plane : nullptr; }

std::optional<Target> find_effect_target(bool acts_on_masks, bool ask_before_commit)
{
    Picture& document = *current_picture;
    const EffectTarget found = get_effect_target(document);
    const Mask* mask = get_current_mask(&document);
    Target target{&document, &document, found.rect, !found.unmasked};
    // A selected mask that belongs to a floater leads to the floater even if the target found is
    // not floating. Groups and objects without an image give an empty target, unlike a refused
    // commit, which gives nullopt.
    if (found.floating || (mask && mask->floater)) {
        Cruiser* object = document.current_cruiser;
        if (!object || group_of(object))
            return Target{};
        if (!(ask_before_commit ? confirm_commit_before_edit(*object) : commit_to_image_floater(*object)))
            return std::nullopt;
        // Read anew from the document, as the commit may have replaced the object.
        Picture* floater = image_of(document.current_cruiser);
        if (!floater)
            return Target{};
        target = {&document, floater, whole_picture(*floater)};
        mask = get_current_mask(&document);         // a commit rebuilds the list
    }
    if (acts_on_masks && mask && mask->kind != MaskKind::image_selection)
        target.mask = mask;
    return mtb_empty_rect(target.rect) ? Target{} : target;
}

void show_changed_target(const Target& target, const Rect& rect)
{
    if (target.mask)
        return finish_mask_step(*target.document, *target.mask);
    // `rect` is in the floater's own pixels, so for a floater its bounds in the document are
    // redrawn whole.
    invalidate_picture_rect(*target.document, target.picture == target.document ? rect : target.picture->bounds);
    target.document->changed = true;
    adjust_menus();
}

const TiledBuffer& Source::buffer_of_tile(int column, int row) const
{
    if (seen)
        return *seen;
    if (saved && tile_entry(*saved, column, row).has_content)
        return *saved;
    return plane_of(target) ? plane_of(target)->plane : target.picture->image;
}

// The run must lie inside the picture.
static void read_inside(const Source& source, int row, int column, std::span<uint32_t> out)
{
    // Planes and images have tiles of different widths, and neighboring tiles may come from
    // different buffers, so the run is cut at tile borders.
    const bool bytes = plane_of(source.target) != nullptr;
    const int tile_width = bytes ? tile_width_of<uint8_t> : tile_side;
    while (!out.empty()) {
        const std::span<uint32_t> piece = out.first(std::min<size_t>(size_t(tile_width - column % tile_width), out.size()));
        const TiledBuffer& buffer = source.buffer_of_tile(column / tile_width, row / tile_side);
        if (bytes)
            read_plane_row_to_alpha(buffer, row, column, piece);
        else
            read_tiled_row(buffer, row, column, piece);
        if (source.target.mask) {
            for (uint32_t& pixel : piece)
                pixel = (pixel >> 24) * 0x010101;
        }
        out = out.subspan(piece.size());
        column += int(piece.size());
    }
}

void Source::read_row(int row, int column, std::span<uint32_t> out, bool wrap_columns) const
{
    const int width = target.picture->width;
    row = std::clamp(row, 0, target.picture->height - 1);
    while (!out.empty()) {
        size_t count = out.size();
        if (wrap_columns || (column >= 0 && column < width)) {
            // The second remainder handles negative columns: at width 500, column -3 becomes 497,
            // and the piece ends after 3 pixels.
            const int inside = (column % width + width) % width;
            count = std::min(count, size_t(width - inside));
            read_inside(*this, row, inside, out.first(count));
        } else {
            if (column < 0)
                count = std::min(count, size_t(-column));
            // Reads one edge pixel and repeats it, up to column 0 on the left or to the end of the
            // run on the right.
            read_inside(*this, row, column < 0 ? 0 : width - 1, out.first(1));
            std::fill_n(out.begin() + 1, count - 1, out[0]);
        }
        out = out.subspan(count);
        column += int(count);
    }
}

void place_noise(const Target& target, int row, int column)
{
    // Counts pixels row by row within the target: with a rectangle 100 wide at left 10, top 20,
    // row 22 and column 15 give 205. The place must lie inside, or the count could be negative.
    const int64_t pixels_before = int64_t(row - target.rect.top) * rect_width(target.rect) + column - target.rect.left;
    const int place = int(pixels_before % noise_ring_size);
    set_noise_place({place, place});
}

EffectStep::EffectStep(const Target& changing, int undo_name, std::string_view progress_title)
    : target(changing), tile_failures(tile_failure_count)
{
    Picture &document = *target.document, &picture = *target.picture;
    MaskPlane* mask_plane = plane_of(target);
    record = mask_plane              ? new_plane_undo_record(document, picture, *mask_plane, undo_name)
             : &picture == &document ? new_image_undo_record(document, false, undo_name)
                                     : new_floater_undo_record(document, &picture, false, undo_name);
    if (target.mask && !mask_plane)
        keep_selection_in_undo(record);
    // Without an undo record the old tiles go to `scratch`; if that fails too, `record` stays null
    // and nothing can be put back.
    if (!record && new_tiled_buffer(scratch.saved_tiles, plane().columns * tile_side, picture.height))
        record = &scratch;
    begin_progress(progress_title);
}

EffectStep::~EffectStep()
{
    if (finished)
        return;
    end_progress();
    // Cleared so that this cancel does not stop the next step as well, since goes_on looks at it.
    user_abort = false;
    if (!record) {
        show_changed_target(target, whole_picture(*target.picture));
        return;
    }
    // Must come before the record is dropped, as the record holds the old tiles.
    exchange_undo_tiles(plane(), record->saved_tiles, 0, plane_of(target) != nullptr);
    if (record != &scratch)
        drop_undo_record(*record);
    invalidate_picture_rect(*target.document, whole_picture(*target.document));
}

TiledBuffer& EffectStep::plane() const { return plane_of(target) ? plane_of(target)->plane : target.picture->image; }

Tile* EffectStep::change_tile(int column, int row)
{
    Tile* tile = save_tile_before_write(record, plane(), column, row);
    // A tile that could not be saved must not change.
    stopped |= !tile || tile_failure_count != tile_failures;
    return stopped ? nullptr : tile;
}

bool EffectStep::goes_on(int64_t done, int64_t total)
{
    // Looking for the stop key takes as long as a row of pixels, so it is done once in a tick.
    const int64_t now = mtb_tick_count();
    // The exchange stands first so that the tick is stored on each call. With total 0 the divisor
    // below becomes 1.
    const bool looks = std::exchange(last_look, now) != now || user_abort || done == total;
    stopped = stopped || tile_failure_count != tile_failures ||
              (looks && update_progress(int(done * 0xFFFF / std::max<int64_t>(total, 1))));
    return !stopped;
}

bool EffectStep::finish(const Rect& changed)
{
    // Equal arguments force a last look, so a late cancel still counts and the destructor restores
    // the tiles.
    if (!goes_on(1, 1))
        return false;
    finished = true;
    end_progress();
    finish_undo_step();
    show_changed_target(target, changed);
    return true;
}

}  // namespace canvora
