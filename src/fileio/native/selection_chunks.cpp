/*
 * Moves outlines and selection state between a picture and its chunks. Canvas and floater share
 * one layout, but a floater takes only part of the state from it. For a canvas the chunks are not
 * the last word: settle_read_selection has to run after them, since it finds the bounds anew from
 * the image and makes up for outlines that could not be read.
 */
#include "fileio/native/selection_chunks.h"

#include "picture/document/picture.h"
#include "selection/outlines/contour_cells.h"
#include "selection/outlines/frisket_geometry.h"
#include "selection/outlines/packed_friskets.h"
#include "selection/state/selection_changes.h"

namespace canvora {

// What tells a floater from a canvas throughout this code is an empty masks.list, so a canvas
// needs its list filled before its chunks are read.
static bool is_floater(const Picture& picture) { return picture.masks.list.empty(); }

// How far the outlines of a floater stay from its edges.
static Fixed feather_margin_of(const Picture& floater)
{
    const auto [min, max] = union_frisket_bounds(floater.selection.friskets);
    // The smallest gap between outlines and edges, at most 1000 pixels, but never less than the
    // feather. With gaps of 10, 20, 10 and 10 the margin is 10; a feather of 15 makes it 15.
    // Outlines beyond an edge give a negative gap, and then the feather decides.
    const int64_t room = std::min<int64_t>({1000 * fixed_one, min.x, min.y, int64_t(floater.width) * fixed_one - max.x,
                                            int64_t(floater.height) * fixed_one - max.y});
    return Fixed(std::max<int64_t>(room, floater.selection.feather));
}

void adopt_document_friskets(Picture& owner, ByteReader& in)
{
    std::optional<FrisketList> friskets = unpack_frisket_list(in.rest, is_floater(owner));
    // Damaged outlines leave the owner's friskets as they were.
    in.failed = !friskets;
    if (!friskets)
        return;
    owner.selection.friskets = std::move(*friskets);
    if (is_floater(owner) && !owner.selection.friskets.empty())
        owner.selection.feather_margin = feather_margin_of(owner);
}

void write_outlines(const Picture& owner, ByteWriter& out)
{
    if (!owner.selection.friskets.empty())
        write_bytes(out, pack_frisket_list(owner.selection.friskets, 0, Polygons::keep));
}

void read_selection(Picture& owner, ByteReader& in)
{
    const bool marquee_shown = read_u8(in);
    const MaskMode mode = MaskMode(read_u8(in));
    const bool pixel_selection = read_u8(in), rectangle = read_u8(in);
    const Fixed feather = read_i32(in);
    // Values in braces are read from left to right, so the sides arrive in the order in which
    // write_selection puts them: top, left, bottom, right.
    const Rect bounds = {read_i16(in), read_i16(in), read_i16(in), read_i16(in)};
    // Nothing has touched the owner yet, so a chunk that is too short changes nothing.
    if (in.failed)
        return;
    SelectionState& state = owner.selection;
    state.pixel_selection = pixel_selection;
    state.outline_selection = !pixel_selection;
    state.feather = std::clamp(feather, 0, 1000 * fixed_one);
    state.feather_on = state.feather > 0;
    // Floaters keep the stored bounds, cut to their size. A canvas ignores them here.
    if (is_floater(owner)) {
        mtb_intersect_rect(bounds, whole_picture(owner), state.selection_bounds);
        return;
    }
    state.marquee_shown = marquee_shown;
    state.object_target = rectangle;
    // While the marquee was hidden, older files tell no side.
    state.mask_mode = mode == MaskMode::outside || (mode == MaskMode::off && marquee_shown) ? mode : MaskMode::inside;
}

void write_selection(const Picture& owner, ByteWriter& out)
{
    const SelectionState& state = owner.selection;
    if (state.friskets.empty() && !state.pixel_selection)
        return;
    const bool canvas = !is_floater(owner);
    // Fields that mean nothing for a floater are written as 0 or off, not left out, so that the
    // layout stays at 16 bytes.
    write_u8(out, canvas && state.marquee_shown);
    write_u8(out, uint8_t(canvas ? state.mask_mode : MaskMode::off));
    write_u8(out, state.pixel_selection);
    write_u8(out, canvas && state.object_target);
    write_i32(out, state.feather);
    const Rect& bounds = state.selection_bounds;
    for (const int16_t side : {bounds.top, bounds.left, bounds.bottom, bounds.right})
        write_i16(out, side);
}

void settle_read_selection(Picture& document)
{
    SelectionState& state = document.selection;
    if (!state.pixel_selection && !state.outline_selection)
        return;
    state.selection_bounds = find_selection_bounds(document.image, whole_picture(document));
    // An outline selection whose friskets were lost thus becomes a pixel selection. The next line
    // follows from this one, so that exactly one of the two flags is set.
    state.pixel_selection |= state.friskets.empty();        // the top bytes are all that is left
    state.outline_selection = !state.pixel_selection;
    state.object_target &= !mtb_empty_rect(state.selection_bounds);
    set_target_rect(document, state.selection_bounds);
    // Files don't tell which were selected. Widen and its sisters need some.
    for (Frisket& frisket : state.friskets)
        frisket.flags |= frisket_selected;
}

}  // namespace canvora
