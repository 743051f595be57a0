#pragma once
#include <vector>

// The tree of a document's objects as the floater list shows and changes it, and the script
// commands that repeat those changes.

namespace canvora {

struct Cruiser;
struct ListLink;
struct Picture;

struct ObjectRow {
    Cruiser* object = nullptr;
    int indent = 0;                     // groups around it
};
std::vector<ObjectRow> object_rows(Picture& document);      // front to back, entering open groups

// Whether `object` fits beside `neighbor` with `added` more groups around it. Objects nested
// deeper than a walk reaches would vanish.
bool fits_in_depth(Picture& document, Cruiser& object, const Cruiser& neighbor, int added);
constexpr int groups_too_deep = 890;        // the message when it doesn't

// The object comes to lie just in front of its neighbor, in that one's group. With the document
// as neighbor it lies at the very back.
ListLink& link_of_neighbor(Picture& document, Cruiser& neighbor);
bool can_move_after(Picture& document, Cruiser& object, Cruiser& neighbor);      // not into itself
// One undo step, recorded. Returns false, after a message, if the object would lie too deep.
bool move_floater_after(Picture& document, Cruiser& object, Cruiser& neighbor);

struct ListAttributes {
    bool open = false;                  // only groups open
    bool visible = true;
    bool locked = false;                // ignores clicks in the document
};
ListAttributes list_attributes_of(Cruiser& object);
// The members of a group are shown, hidden and locked with it. Recorded.
void set_list_attributes(Picture& document, Cruiser& object, const ListAttributes& attributes);

void register_object_tree_commands();

}  // namespace canvora
