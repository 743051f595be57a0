/*
 * Applies a row function to a picture or a mask plane, tile by tile, with undo, progress and
 * cancelling. change_target clips the area, opens an undo record and passes the parts to
 * change_tile_part, which saves a tile before it writes to it. Plane bytes are widened to the top
 * bytes of pixels, so the same row functions serve both kinds of target. A fill that fails or is
 * cancelled is undone as a whole if there is a record.
 */
#include "selection/fills/fill_target.h"

#include "foundation/dialogs/adjust_menus.h"
#include "foundation/dialogs/messages.h"
#include "picture/document/picture.h"
#include "picture/pixels/color_math.h"
#include "picture/undo/undo.h"
#include "platform/files/resources.h"
#include "platform/windows/cursors.h"

namespace canvora {

constexpr int filling_title = 47;

FillTarget current_plane_target()
{
    const Mask* mask = get_current_mask(current_picture);
    if (!mask || !mask->plane)
        return {};
    // A plane that belongs to no floater is the document's own.
    return {mask->floater ? mask->floater : current_picture, mask->plane};
}

void place_noise(int row, int column)
{
    // Depends on the place alone, so the order of tiles doesn't matter. Row 2, column 5 gives 151.
    const int place = row * 73 + column;
    set_noise_place({place, place});
}

void read_target_row(const FillTarget& target, int row, int column, std::span<uint32_t> out)
{
    if (target.plane)
        read_plane_row_to_alpha(target.plane->plane, row, column, out);
    else
        read_tiled_row(target.picture->image, row, column, out);
}

bool change_tile_part(UndoRecord* record_or_null, const FillTarget& target, const Rect& part, const RowChange& change)
{
    // A plane holds one byte for a pixel, so its tiles cover more columns than those of an image.
    // `part` must lie within a single tile.
    const int tile_width = target.plane ? tile_row_bytes : tile_side;
    Tile* tile = save_tile_before_write(record_or_null, target.plane ? target.plane->plane : target.picture->image,
                                        part.left / tile_width, part.top / tile_side);
    if (!tile)
        return false;
    // The row function may read other tiles from its source and cause evictions. The pin keeps
    // this one in memory while `row` points into it.
    const TilePin pin(tile);
    const size_t count = size_t(rect_width(part));
    for (int y = part.top; y < part.bottom; ++y) {
        uint32_t* row = tile->pixels + y % tile_side * tile_side;
        if (!target.plane) {
            change(y, part.left, {row + part.left % tile_side, count});
            continue;
        }
        uint8_t* bytes = reinterpret_cast<uint8_t*>(row) + part.left % tile_width;
        // Holds tile_side pixels, so a part of a plane may be no wider than that, although the
        // plane's tile is.
        uint32_t pixels[tile_side];
        for (size_t i = 0; i < count; ++i)
            pixels[i] = uint32_t(bytes[i]) << 24;
        change(y, part.left, {pixels, count});
        for (size_t i = 0; i < count; ++i)
            bytes[i] = uint8_t(pixels[i] >> 24);
    }
    return true;
}

bool change_target(const FillTarget& target, const TargetChange& change)
{
    Picture& document = *current_picture;
    Rect rect;
    // An area wholly outside the picture counts as done: no undo record is made, and the caller
    // goes on as after a fill.
    if (!mtb_intersect_rect(change.rect, whole_picture(*target.picture), rect))
        return true;
    const bool in_floater = target.picture != &document;
    UndoRecord* record = in_floater ? new_floater_undo_record(document, target.picture, target.plane, change.undo_name)
                                    : new_image_undo_record(document, target.plane, change.undo_name);
    // The row functions move the noise place, so it is put back afterwards for whoever draws next.
    const NoisePlace noise = noise_place();
    bool failed = false, cancelled = false;
    begin_progress(mtb_get_indexed_string(general_strings, change.progress_title ? change.progress_title : filling_title));
    visit_tiles(rect, [&](int, int, const Rect& part) {
        // Without a record there is no way back, so the fill goes on to its end.
        if (part.left == rect.left && record && !cancelled)
            cancelled = update_progress(int(int64_t(part.top - rect.top) * 0x10000 / rect_height(rect)));
        if (!failed && !cancelled && (!change.touches || change.touches(part)))
            failed = !change_tile_part(record, target, part, change.change);
    });
    end_progress();
    set_noise_place(noise);
    // Cleared so that a cancelled fill doesn't leave the flag set for the next operation.
    user_abort = false;

    const bool done = !failed && !cancelled;
    // Without a record nothing can be taken back, so tiles already filled stay and the document
    // counts as changed.
    if (!done && record)
        perform_undo(true);
    else
        document.changed = true;
    // The area was in the floater's own pixels, while redrawing needs the document's.
    if (in_floater)
        offset_rect(rect, target.picture->bounds.left, target.picture->bounds.top);
    invalidate_picture_rect(document, rect);
    adjust_menus();
    mtb_init_cursor();
    if (failed)
        show_message(not_enough_memory);
    return done;
}

}  // namespace canvora
