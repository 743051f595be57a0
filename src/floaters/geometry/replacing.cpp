#include "floaters/geometry/replacing.h"

#include "foundation/basics/fixed_math.h"
#include "foundation/dialogs/messages.h"
#include "picture/document/object_list.h"
#include "picture/document/object_selection.h"
#include "picture/document/picture.h"
#include "picture/undo/undo.h"
#include "selection/floating/floating.h"
#include "selection/outlines/frisket_geometry.h"

namespace canvora {

std::optional<Rect> checked_bounds(double top, double left, double bottom, double right)
{
    if (side_fits(top, bottom) && side_fits(left, right))
        return make_rect(int(top), int(left), int(bottom), int(right));
    show_message(impossible_size);
    return std::nullopt;
}

static bool add_planes_like(const Picture& old, Picture& successor)
{
    for (const MaskPlane& mask : old.masks.planes) {
        successor.masks.planes.push_back({{}, mask.name, mask.shown, mask.opacity, mask.color, mask.made_by_wand});
        if (!new_tiled_buffer(successor.masks.planes.back().plane, (successor.width + 3) / 4, successor.height))
            return false;
    }
    return true;
}

Owned<Picture> new_successor(const Picture& old, const Rect& bounds)
{
    Owned<Picture> successor = new_picture(rect_height(bounds), rect_width(bounds));
    if (!successor || !add_planes_like(old, *successor)) {
        report_no_room_for_undo();
        return nullptr;
    }
    successor->bounds = bounds;
    successor->flags = old.flags;
    successor->name = old.name;
    successor->note = old.note;
    successor->look = old.look;
    successor->selection = old.selection;
    successor->selection.selection_bounds = whole_picture(*successor);
    successor->masks.next_number = old.masks.next_number;
    successor->masks.image_hidden = old.masks.image_hidden;
    successor->masks.floater_shown = old.masks.floater_shown;
    successor->annotations = old.annotations;
    successor->stored_chunks = old.stored_chunks;
    successor->paper_color = old.paper_color;
    return successor;
}

void map_picture_points(Picture& picture, const std::function<void(FixedPoint&)>& map)
{
    for (Frisket& frisket : picture.selection.friskets)
        for_each_frisket_point(frisket, map);
    for (Annotation& annotation : picture.annotations) {
        for (Point* point : {&annotation.source, &annotation.destination}) {
            FixedPoint center = {point->h * fixed_one + fixed_one / 2, point->v * fixed_one + fixed_one / 2};
            map(center);
            *point = {int16_t(center.y >> 16), int16_t(center.x >> 16)};
        }
    }
}

static void scale_feathers_of(FrisketList& friskets, Fixed scale)
{
    for (Frisket& frisket : friskets) {
        frisket.feather = mtb_fixed_mul(frisket.feather, scale);
        scale_feathers_of(frisket.children, scale);
    }
}

void scale_feathers(Picture& picture, double scale)
{
    SelectionState& selection = picture.selection;
    scale_feathers_of(selection.friskets, real_to_fixed(scale));
    selection.feather = mtb_fixed_mul(selection.feather, real_to_fixed(scale));
    selection.feather_margin = feather_margin_in(whole_picture(picture), selection);
}

void keep_current_mask(Picture& document, const std::function<void()>& change)
{
    std::list<Mask>& list = document.masks.list;
    const auto current = std::ranges::find_if(list, [&](const Mask& mask) { return &mask == document.masks.current; });
    const size_t row = size_t(std::distance(list.begin(), current)), rows = list.size();
    change();
    load_object_settings();
    if (row < rows && list.size() == rows)
        document.masks.current = &*std::next(list.begin(), long(row));
}

Picture& replace_floater(Picture& document, Picture& old, Owned<Picture> successor, UndoRecord* record_or_null)
{
    Picture& floater = *successor;
    Owned<Cruiser> unrecorded;      // the mask list names it until it is rebuilt
    redraw_floater(document, old);
    keep_current_mask(document, [&] {
        floater.selected = old.selected;
        list_insert_after(old, *successor.release());
        note_cruiser_added(record_or_null, floater);
        unrecorded = note_cruiser_removed(record_or_null, old);
        target_object(document, document.current_cruiser == &old ? &floater : document.current_cruiser);
    });
    redraw_floater(document, floater);
    return floater;
}

}  // namespace canvora
