/*
 * Copies, frees, measures and moves the objects that float above a document. What differs by kind
 * goes through object_operations, indexed by the object's kind; the group entries call back into
 * the general functions for each member, so nested groups are handled by recursion. Copies are
 * held by Owned until they are complete, so a failure or cancel frees whatever was built so far.
 * Bounds of groups are derived from their members and have to be refreshed before they are relied
 * on.
 */
#include "picture/document/cruiser.h"

#include "foundation/dialogs/messages.h"
#include "picture/document/object_list.h"
#include "picture/document/object_selection.h"
#include "picture/document/picture.h"
#include "platform/files/resources.h"

#include <algorithm>
#include <cstring>
#include <utility>

namespace canvora {

constexpr int copying_floater_title = 230;

Group::~Group()
{
    // Each object is unlinked before it is freed, so the list never leads to freed memory. An
    // inner group empties itself in the same way.
    while (!list_is_empty(objects)) {
        auto* object = static_cast<Cruiser*>(objects.next);
        list_unlink(*object);
        dispose_cruiser(object);
    }
}

// Cruiser has no virtual destructor, so an object must be deleted as the type it really is.
static void dispose_image(Cruiser* object) { delete static_cast<Picture*>(object); }
static void dispose_group(Cruiser* object) { delete static_cast<Group*>(object); }

static void compute_bounds_of_group(Cruiser& object) { compute_group_bounds(static_cast<Group&>(object)); }

static void offset_members(Cruiser& object, int dh, int dv)
{
    for (Cruiser& member : list_items<Cruiser>(static_cast<Group&>(object).objects))
        offset_floater(member, dh, dv);
}

// Tile by tile: what was never painted stays without content.
static bool copy_plane(const TiledBuffer& from, TiledBuffer& to, int& row_of_all, int rows_of_all)
{
    // row_of_all is the caller's counter and runs on through the second plane, so that both share
    // one progress bar. Row 5 of 20 reports 0x4000.
    for (int row = 0; row < from.rows; ++row, ++row_of_all) {
        if (update_progress(row_of_all * 0x10000 / rows_of_all))
            return false;
        for (int column = 0; column < from.columns; ++column) {
            if (!tile_entry(from, column, row).has_content)
                continue;
            const Tile* source = load_tile(from, column, row);
            // The source is pinned before the target is loaded, since loading a tile may evict
            // others.
            TilePin pin(source);
            // Without a source no target is loaded, so the one test below catches both failures.
            Tile* target = source ? load_tile_to_fill(to, column, row) : nullptr;
            if (!target)
                return false;
            std::memcpy(target->pixels, source->pixels, tile_pixel_bytes);
        }
    }
    return true;
}

static bool copy_pixels(const Picture& from, Picture& to)
{
    const bool with_work_plane = from.work_plane.table != nullptr;
    if (with_work_plane && !new_tiled_buffer(to.work_plane, to.width, to.height))
        return false;
    begin_progress(mtb_get_indexed_string(general_strings, copying_floater_title));
    int row = 0;
    const int rows = (from.image.rows + from.work_plane.rows);
    // The work plane is copied only after the image succeeded. The result is kept in a variable so
    // that the progress ends after a failure or cancel too.
    const bool complete = copy_plane(from.image, to.image, row, rows) &&
                          (!with_work_plane || copy_plane(from.work_plane, to.work_plane, row, rows));
    end_progress();
    return complete;
}

static Owned<Cruiser> copy_image(const Cruiser& object)
{
    const auto& image = static_cast<const Picture&>(object);
    // Height comes before width here.
    Owned<Picture> copy = new_picture(image.height, image.width);
    if (!copy || !copy_pixels(image, *copy))
        return nullptr;
    copy->look = image.look;
    copy->look.show_mask = false;       // no mask of the copy is shown, so nothing could hide it again
    copy->selection = image.selection;
    copy->paper_color = image.paper_color;
    // The copy shares the transform's source through its shared_ptr. That is possible because the
    // source's pixels never change.
    copy->pending = image.pending;
    copy->annotations = image.annotations;
    copy->stored_chunks = image.stored_chunks;
    return copy;
}

static Owned<Cruiser> copy_cruiser(const Cruiser& object)
{
    // A kind without a copy function gives null, just like a copy that failed. Flags and the
    // selected state are not taken over here; the callers decide about the flags.
    const auto copy_object = object_operations[int(object.kind)].copy;
    Owned<Cruiser> copy = copy_object ? copy_object(object) : nullptr;
    if (copy) {
        copy->bounds = object.bounds;
        copy->name = object.name;
        copy->note = object.note;
    }
    return copy;
}

static Owned<Cruiser> copy_group(const Cruiser& object)
{
    const auto& group = static_cast<const Group&>(object);
    Owned<Group> copy(new Group);
    copy->open = group.open;
    // Members are appended from back to front, which keeps their order. One that can't be copied
    // makes the whole copy fail.
    for (const Cruiser& member : list_items<Cruiser>(group.objects)) {
        Owned<Cruiser> member_copy = copy_cruiser(member);
        if (!member_copy)
            return nullptr;
        // Added to the flags instead of replacing them, so what the member's copy function has set
        // stays.
        member_copy->flags |= member.flags & (object_hidden | object_locked);
        append_object(*copy, std::move(member_copy));
    }
    return copy;
}

// The rows must follow the order of ObjectKind.
ObjectOperations object_operations[4] = {
    {.dispose = dispose_image, .copy = copy_image},
    {.dispose = dispose_group, .copy = copy_group, .refresh_bounds = compute_bounds_of_group, .offset = offset_members},
};

void dispose_cruiser(Cruiser* object)
{
    if (!object)
        return;
    // An object whose row has no dispose function is reported and not freed.
    if (const auto dispose = object_operations[int(object->kind)].dispose)
        dispose(object);
    else
        debug_message(" dispose_cruiser: unknown type field");
}

Owned<Cruiser> duplicate_cruiser(const Cruiser& object)
{
    Owned<Cruiser> copy = copy_cruiser(object);
    // What hid or locked the whole group lies on all its members; the copy begins without.
    const uint32_t of_group = object.flags & (object_hidden | object_locked);
    // In the copy of a hidden group, a member that was hidden and locked stays locked but is no
    // longer hidden.
    if (Group* group = group_of(copy.get()); group && of_group)
        for_each_cruiser_and_group_in(*group, [=](Cruiser& member) { member.flags &= ~of_group; });
    return copy;
}

// The outlines of a floater hide the rest of it, unless its own pixels say what is seen.
static void shrink_to_outlines(Picture& image, Rect& bounds)
{
    // In these cases, and when an excluded outline turns up or none is active, the bounds stay as
    // they came.
    if (image.selection.friskets.empty() || image.selection.pixel_selection)
        return;
    FixedRect shown;
    for (Frisket& frisket : image.selection.friskets) {
        if (frisket.flags & frisket_excluded)
            return;
        // Brings the outline's own bounds up to date as well; a true result means that it has no
        // points.
        if (frisket.flags & frisket_active && !update_frisket_bounds(frisket))
            fixed_rect_union_into(frisket.bounds, shown);
    }
    if (shown == FixedRect{})
        return;
    // 64 bits leave room to add the feather to coordinates near the end of the Fixed range.
    const int64_t feather = image.selection.feather;
    const auto down = [](int64_t value) { return value >> 16; };
    const auto up = [](int64_t value) { return (value + 0xFFFF) >> 16; };
    // Outlines count from the image's top left, so all four edges start from top or left. Edges
    // round outwards: with a feather of 2, x from 10.5 to 20.25 becomes 8 to 23.
    bounds = make_rect(bounds.top + down(shown.min.y - feather), bounds.left + down(shown.min.x - feather),
                       bounds.top + up(shown.max.y + feather), bounds.left + up(shown.max.x + feather));
}

Rect get_object_bounds(Cruiser& object)
{
    // The stored bounds of a group may be stale, so they are renewed first. The shrunken rectangle
    // of an image is only returned, never stored.
    if (const auto refresh = object_operations[int(object.kind)].refresh_bounds)
        refresh(object);
    Rect bounds = object.bounds;
    if (Picture* image = image_of(&object))
        shrink_to_outlines(*image, bounds);
    return bounds;
}

// Returns true for a group without members, or with none but such groups.
static bool is_hollow(const Cruiser& object)
{
    if (object.kind != ObjectKind::group)
        return false;
    for (const Cruiser& member : list_items<Cruiser>(static_cast<const Group&>(object).objects)) {
        if (!is_hollow(member))
            return false;
    }
    return true;
}

void compute_group_bounds(Group& group)
{
    // A group without members keeps the bounds it had.
    if (list_is_empty(group.objects))
        return;
    Rect bounds;
    for (Cruiser& member : list_items<Cruiser>(group.objects)) {
        // A hollow group has no extent of its own, and its old rectangle would stretch the result.
        if (is_hollow(member))
            continue;
        if (Group* inner = group_of(&member))
            compute_group_bounds(*inner);
        mtb_union_rect(bounds, member.bounds, bounds);
    }
    // A document can be passed too. Its inner groups are refreshed, but its own bounds are not
    // made from its objects.
    if (group.kind == ObjectKind::group)
        group.bounds = bounds;
}

void exchange_objects(Group& a, Group& b)
{
    ListLink objects_of_a;
    const auto move_all = [](ListLink& from, ListLink& to) {
        while (!list_is_empty(from)) {
            ListLink& object = *from.next;
            list_unlink(object);
            // Inserting after the last link appends, so the order from back to front survives. The
            // objects themselves stay where they are in memory, and pointers to them remain valid.
            list_insert_after(*to.prev, object);
        }
    };
    move_all(a.objects, objects_of_a);
    move_all(b.objects, a.objects);
    move_all(objects_of_a, b.objects);
}

static bool holds_only(const Cruiser& object, ObjectKind kind)
{
    if (object.kind != ObjectKind::group)
        return object.kind == kind;
    for (const Cruiser& member : list_items<Cruiser>(static_cast<const Group&>(object).objects)) {
        if (!is_hollow(member) && !holds_only(member, kind))
            return false;
    }
    // Hollow members are ignored above, but a group of nothing else holds no kind at all.
    return !is_hollow(object);
}

bool group_is_all_shapes(const Cruiser& object) { return holds_only(object, ObjectKind::shape); }
bool group_is_all_images(const Cruiser& object) { return holds_only(object, ObjectKind::image); }

// Shortens a move so that the bounds stay within -32767 to 32767: with the right edge at 32000, a
// dh of 1000 becomes 767. The bounds may be at most 65534 wide and high, or the limits of clamp
// would cross.
void limit_offset(const Cruiser& object, int& dh, int& dv)
{
    constexpr int end = 32767;
    const Rect& bounds = object.bounds;
    dh = std::clamp(dh, -end - bounds.left, end - bounds.right);
    dv = std::clamp(dv, -end - bounds.top, end - bounds.bottom);
}

// Moves the bounds alone, through all levels of a group; offset_floater also calls the kind's
// offset function.
void move_cruiser_by(Cruiser& object, int dh, int dv)
{
    limit_offset(object, dh, dv);
    offset_rect(object.bounds, dh, dv);
    if (Group* group = group_of(&object)) {
        for (Cruiser& member : list_items<Cruiser>(group->objects))
            move_cruiser_by(member, dh, dv);
    }
}

void offset_floater(Cruiser& object, int dh, int dv)
{
    // Limited first, so that the contents move exactly as far as the bounds.
    limit_offset(object, dh, dv);
    offset_rect(object.bounds, dh, dv);
    if (const auto offset = object_operations[int(object.kind)].offset)
        offset(object, dh, dv);
}

}  // namespace canvora
