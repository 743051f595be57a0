/*
 * Stores the editing state of a picture as bytes and puts it back. The pass functions walk the
 * fields and hand each one to a functor, Writing or Reading, so the walk itself is the format:
 * objects, selection, masks, view, later fields. No counts or tags are stored. Reading therefore
 * needs a document that already has the same objects, points, friskets and masks in the same
 * order, or the fields after a difference shift.
 */
#include "fileio/recovery/document_state.h"

#include "picture/document/object_list.h"
#include "picture/document/object_selection.h"
#include "picture/document/picture.h"
#include "shapes/paths/path_walk.h"
#include "shapes/paths/shape.h"
#include "shell/documents/document_edits.h"

#include <algorithm>

namespace canvora {

namespace {

// Both ways go through the same lists of fields below.
struct Writing {
    ByteWriter& out;
    // The width comes from the field's own type, not from the cast: an int16_t takes two bytes, an
    // int32_t four. No field may be wider than that.
    void operator()(auto value) const { write_big_endian(out, uint32_t(value), sizeof value); }
};

struct Reading {
    ByteReader& in;
    // The cast gives a number its sign back: 0xFFFE read into an int16_t is -2.
    template <class Value> void operator()(Value& value) const { value = Value(read_big_endian(in, sizeof value)); }
};

void pass_rect(const auto& pass, Rect& rect)
{
    for (int16_t* side : {&rect.top, &rect.left, &rect.bottom, &rect.right})
        pass(*side);
}

void pass_frisket_flags(const auto& pass, FrisketList& friskets)
{
    for (Frisket& frisket : friskets) {
        pass(frisket.flags);
        pass_frisket_flags(pass, frisket.children);
    }
}

void pass_objects(const auto& pass, Picture& document)
{
    for_each_cruiser_and_group_in(document, [&](Cruiser& object) {
        pass(object.selected);
        if (Group* group = group_of(&object))
            pass(group->open);
        if (Shape* shape = shape_of(&object))       // the pen goes on at a marked point
            walk_shape(*shape, [&](Shape& path) {
                for (ControlPoint& point : path.points)
                    pass(point.flags);
            });
    });
    NameCounters& counters = document.counters;
    for (int* counter : {&counters.groups, &counters.shapes, &counters.floaters, &counters.blends})
        pass(*counter);
}

void pass_selection(const auto& pass, Picture& document)
{
    SelectionState& selection = document.selection;
    for (bool* flag : {&selection.object_target, &selection.marquee_shown, &selection.outline_selection,
                       &selection.pixel_selection, &selection.feather_on})
        pass(*flag);
    for (Fixed* length : {&selection.feather, &selection.feather_margin})
        pass(*length);
    pass(selection.mask_mode);
    pass_rect(pass, selection.target_rect);
    pass_rect(pass, selection.selection_bounds);
    pass_frisket_flags(pass, selection.friskets);
    CompositeLook& look = document.look;
    pass(look.method);
    pass(look.opacity);
    for (bool* flag : {&look.floater_mask_on, &look.floater_mask_inverted, &look.mask_on, &look.mask_inverted, &look.show_mask})
        pass(*flag);
}

void pass_masks(const auto& pass, Picture& document)
{
    PictureMasks& masks = document.masks;
    for (MaskPlane& plane : masks.planes)
        pass(plane.made_by_wand);
    for (bool* flag : {&masks.image_hidden, &masks.overlay})
        pass(*flag);
    pass(masks.next_number);
    // A pointer can't be stored, so the place in the list stands for it: with three masks, the
    // second gives 1, and no current mask gives 3.
    const auto place = std::ranges::find_if(masks.list, [&](const Mask& mask) { return &mask == masks.current; });
    int current = int(std::distance(masks.list.begin(), place));        // the length of the list: none
    pass(current);
    // Counting down from 3 over three masks never meets 0, so the pointer stays null. When
    // writing, the count is the one just taken, and the loop sets the pointer back to what it was.
    masks.current = nullptr;
    for (Mask& mask : masks.list) {
        if (current-- == 0)
            masks.current = &mask;
    }
}

void pass_view(const auto& pass, Picture& document)
{
    PictureView& view = document.view;
    for (int32_t* value : {&view.zoom_index, &view.scroll_origin.x, &view.scroll_origin.y, &view.angle, &view.rotation.xx,
                           &view.rotation.xy, &view.rotation.yx, &view.rotation.yy})
        pass(*value);
    pass(view.rotated);
    for (int16_t* unit : {&document.width_unit, &document.height_unit})
        pass(*unit);
}

// A layer that was chosen dries in a step of its own when the picture is resized, even if it is empty. Where it was turned off,
// the brush that came back before may have brought one along.
void pass_wet_paint(const auto& pass, Picture& document)
{
    // When writing, these are the document's own present values, also for the call below; when
    // reading, pass replaces both first.
    bool chosen = wet_paint_is_chosen(document), on = document.wet.plane.table != nullptr;
    pass(chosen);
    pass(on);
    if (chosen)
        give_back_wet_paint(document, on);
}

// The states of older versions end before these, which are then 0.
void pass_later_fields(const auto& pass, Picture& document)
{
    pass(document.selection.ants_hidden);
    pass_wet_paint(pass, document);
}

}  // namespace

void write_document_state(ByteWriter& out, Picture& document)
{
    const Writing pass{out};
    pass_objects(pass, document);
    pass_selection(pass, document);
    pass_masks(pass, document);
    pass_view(pass, document);
    pass_later_fields(pass, document);
}

void read_document_state(ByteReader& in, Picture& document)
{
    const Reading pass{in};
    pass_objects(pass, document);
    // Needs the selected flags that were just read. The selection fields are read after it, so the
    // stored values have the last word.
    make_first_selected_current(document.current_cruiser);
    pass_selection(pass, document);
    pass_masks(pass, document);
    pass_view(pass, document);
    pass_later_fields(pass, document);
    // Reading accepts any 32-bit number, so the zoom is brought into range before the transform is
    // refreshed.
    document.view.zoom_index = std::clamp(document.view.zoom_index, -max_zoom_index, max_zoom_index);
    refresh_view_transform(document);
}

}  // namespace canvora
