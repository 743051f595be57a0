#include "floaters/geometry/selected_floaters.h"

#include "floaters/geometry/outline_dialog.h"
#include "floaters/geometry/planes.h"
#include "floaters/geometry/replacing.h"
#include "floaters/transforms/transformed_floater.h"
#include "foundation/dialogs/messages.h"
#include "picture/document/object_list.h"
#include "picture/document/object_selection.h"
#include "picture/document/picture.h"
#include "platform/windows/cursors.h"
#include "selection/floating/floating.h"
#include "selection/state/frisket_rendering.h"
#include "shapes/paths/shape_changes.h"
#include "shell/documents/committing.h"

namespace canvora {

bool prepare_floating_target(Picture& document)
{
    const Selection selection = query_selection(&document);         // whichever mask is current
    if (!selection)
        set_target_rect(document, whole_picture(document));
    if (!selection.floating && !float_selection_area(document, !selection || selection.unmasked, false))
        return false;
    Cruiser* object = document.current_cruiser;
    return object && (!has_pending_transform(*object) || confirm_commit_before_edit(*object));
}

static void for_each_member(Cruiser& object, const ObjectVisitor& visit)
{
    if (object.kind == ObjectKind::group || &object == current_picture)
        for_each_cruiser_in(static_cast<Group&>(object), visit);
    else
        visit(object);
}

std::vector<Picture*> images_in(Cruiser& object)
{
    std::vector<Picture*> images;
    for_each_member(object, [&](Cruiser& member) {
        if (Picture* image = image_of(&member))
            images.push_back(image);
    });
    return images;
}

std::vector<Picture*> selected_images()
{
    std::vector<Picture*> images;
    for_each_selected_object([&](Cruiser& object) {
        for (Picture* image : images_in(object))
            images.push_back(image);
    });
    return images;
}

Rect get_selected_floaters_bounds()
{
    Rect bounds;
    for_each_selected_object([&](Cruiser& object) { mtb_union_rect(bounds, object.bounds, bounds); });
    return bounds;
}

FixedPoint mean_center_of_shapes()
{
    RealPoint sum;
    int count = 0;
    const auto add = [&](double x, double y) {
        sum = {sum.x + x, sum.y + y};
        ++count;
    };
    for_each_selected_object([&](Cruiser& object) {
        if (const Shape* shape = shape_of(&object)) {
            const auto [min, max] = shape->fixed_bounds;
            add(double((int64_t(min.x) + max.x) / 2) / fixed_one, double((int64_t(min.y) + max.y) / 2) / fixed_one);
        } else if (group_of(&object)) {
            add((object.bounds.left + object.bounds.right) / 2.0, (object.bounds.top + object.bounds.bottom) / 2.0);
        }
    });
    return count > 0 ? to_fixed_point({sum.x / count, sum.y / count}) : FixedPoint{};
}

std::vector<Succession> make_successors(const std::vector<Picture*>& floaters, const SuccessorMaker& make)
{
    mtb_set_cursor(get_cursor(busy_cursor));
    std::vector<Succession> successions;
    for (Picture* floater : floaters) {
        Owned<Picture> successor;
        if (!has_pending_transform(*floater))
            successor = make(*floater);
        else if (const Owned<Picture> plain = new_committed_floater(*floater))
            successor = make(*plain);
        if (!successor) {
            user_abort = false;
            return {};
        }
        successions.push_back({floater, std::move(successor)});
    }
    return successions;
}

void replace_floaters(Picture& document, std::vector<Succession> successions, UndoRecord* record_or_null)
{
    for (Succession& succession : successions)
        replace_floater(document, *succession.old, std::move(succession.successor), record_or_null);
}

Owned<Picture> copy_floater(Picture& floater)
{
    Owned<Picture> copy = new_successor(floater, floater.bounds);
    const auto copy_plane = [](const Plane& from, const Plane& to) { return copy_plane_shifted(from, to, 0, 0, 0); };
    return copy && for_each_plane(floater, *copy, copy_plane) ? std::move(copy) : nullptr;
}

Owned<Picture> with_hiding_mask(Picture& floater, const SuccessorMaker& make)
{
    if (floater.look.floater_mask_on || !floater.selection.friskets.empty())
        return make(floater);
    const Owned<Picture> copy = copy_floater(floater);
    if (!copy)
        return nullptr;
    select_whole_picture_if_none(*copy, copy.get());        // as its own document: the real one must not change yet
    return make(*copy);
}

void map_shapes_in(Picture& document, Cruiser& object, const PointMap& map, UndoRecord* record_or_null)
{
    for_each_member(object, [&](Cruiser& member) {
        if (member.kind != ObjectKind::shape)
            return;
        redraw_floater(document, member);
        transform_shape_points(member, map, record_or_null);
        redraw_floater(document, member);
    });
}

void map_selected_shapes(Picture& document, const PointMap& map, UndoRecord* record_or_null)
{
    for_each_selected_object([&](Cruiser& object) { map_shapes_in(document, object, map, record_or_null); });
}

}  // namespace canvora
