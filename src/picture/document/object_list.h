#pragma once
#include "picture/document/cruiser.h"

#include <functional>
#include <string_view>
#include <vector>

// Walks through the objects of a document, and operations on whole objects. For the
// user's selection among them see object_selection.h.

namespace canvora {

struct Picture;
struct UndoRecord;

constexpr int max_walk_levels = 16;     // groups nested deeper are not walked

// A place in a tree of objects. A copy continues independently. The object that a walk
// has just returned may be unlinked, but its neighbors must stay.
struct ObjectWalk {
    int level = 0;
    bool with_groups = false;           // returns groups too, each before its members
    struct Level {
        const ListLink* head = nullptr;
        ListLink* cursor = nullptr;     // visited next
    } levels[max_walk_levels];
};

// From back to front. The members of a group come in its place.
ObjectWalk begin_object_walk(const ListLink& objects, bool with_groups = false);
Cruiser* next_object_in_walk(ObjectWalk& walk);                 // null at the end

// From front to back.
ObjectWalk begin_object_walk_backward(const ListLink& objects, bool with_groups = false);
Cruiser* prev_object_in_walk(ObjectWalk& walk);
Picture* prev_image_floater_in_walk(ObjectWalk& walk);
// Both take the object that the backward walk has just returned. The first returns the outermost
// closed group around it, which a click selects, the second its top-level group; without such a group, the object itself.
Cruiser* find_closed_group_on_walk(const ObjectWalk& walk, Cruiser* object);
Cruiser* top_level_of_walk(const ObjectWalk& walk, Cruiser* object);

// Null when the object is not in the tree.
Cruiser* find_top_level_cruiser(const Picture& picture, const Cruiser* object);
Group* containing_group_of(Picture& picture, const Cruiser* object);    // the picture itself at the top level

using ObjectVisitor = std::function<void(Cruiser& object)>;     // may take the object out of its list
// What the user selected, back to front. A selected group stands for all that is in it. Whether the rows of groups
// in the list are open or closed makes no difference.
void for_each_selected_object(Group& document, const ObjectVisitor& visit);
void for_each_selected_object(const ObjectVisitor& visit);                      // of the current document
void for_each_cruiser_in(Group& group, const ObjectVisitor& visit);             // all but groups
void for_each_cruiser_and_group_in(Group& group, const ObjectVisitor& visit);   // a group before its members
// What becomes pixels when an object does, from back to front: the object itself, or the members of a group that are
// seen; all of them if none is.
std::vector<Cruiser*> seen_parts(Cruiser& object);
// What leaves the list with these parts: the object, or only they, so that hidden members stay in their group.
std::vector<Cruiser*> parts_that_leave(Cruiser& object);

// Also true for one shape, or one image floater. An empty group is neither, and doesn't count as a member.
bool group_is_all_shapes(const Cruiser& object);
bool group_is_all_images(const Cruiser& object);

Rect get_object_bounds(Cruiser& object);        // refreshed; for a floater, only the part inside its outlines
// Recomputes the bounds of the group and of all groups in it. Documents and empty groups keep theirs,
// but those of an empty group don't widen the group around it.
void compute_group_bounds(Group& group);
void move_cruiser_by(Cruiser& object, int dh, int dv);          // only the bounds, for a place that is tried out

inline void append_object(Group& group, Owned<Cruiser> object)      // on top
{
    list_insert_after(*group.objects.prev, *object.release());
}

void exchange_objects(Group& a, Group& b);      // all of the one for all of the other

// A deep copy with its own pixels. Null when there is no room or the user cancelled.
Owned<Cruiser> duplicate_cruiser(const Cruiser& object);
// Copies the selected objects of another document, at the same place and on top, as one undo step. Returns false, and
// changes nothing, after a message or a cancel.
bool copy_selected_cruisers_to_picture(Group& source, Picture& target);

// An empty, transparent floater on top of all others, selected. Null when there is no room.
Picture* new_image_floater(Picture& picture, int x, int y, int width, int height);
void set_floater_name(Cruiser& floater, std::string_view name);     // empty: the default name

// By positions in the lists, as scripts name objects: "/2,3" or, inside a group, "/1/2". 1 is
// the front-most object, 0 the one at the back. Returns false, usually after a message, if
// there is no such object.
bool select_floater_by_path(std::string_view path);

bool group_selected_floaters();                 // false when nothing is selected
void ungroup_selected_floaters();
// Groups that lose their last member go with it. Without a record the object is freed. The caller ends with
// finish_object_change.
void remove_floater(Picture& document, Cruiser& object, UndoRecord* record_or_null);
void remove_selected_objects(Picture& document, int step_name);     // one undo step

}  // namespace canvora
