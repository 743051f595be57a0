#pragma once
#include "foundation/basics/list.h"
#include "platform/base/geometry.h"

#include <cstdint>
#include <memory>
#include <string>

// What floats above the canvas of a document: images, groups, shapes and plug-in floaters.
// Each begins with a Cruiser and lies in the object list of the document or of a group. The
// lists run from back to front: the last object lies on top.
//
// An object in a list belongs to that list. One that was taken out belongs to whoever did
// so, mostly to an undo record.

namespace canvora {

enum class ObjectKind : uint8_t { image, group, shape, plugin_floater };

enum ObjectFlag : uint32_t {
    object_hidden = 0x40,
    object_locked = 0x40000,        // clicks in the document pass it by
};

constexpr int max_object_name = 31, max_object_note = 255;      // bytes

struct Cruiser : ListLink {
    explicit Cruiser(ObjectKind k) : kind(k) {}

    ObjectKind kind;
    int depth = 0;              // written by object walks: 1 in the document's own list
    bool selected = false;
    Rect bounds;                // in document pixels
    uint32_t flags = 0;         // ObjectFlag, and more of each kind
    std::string name;           // at most max_object_name
    std::string note;           // at most max_object_note
};

// A document starts like a group too, so walks and searches take either.
struct Group : Cruiser {
    explicit Group(ObjectKind k = ObjectKind::group) : Cruiser(k) {}
    ~Group();                   // disposes of its objects

    ListLink objects;
    bool open = false;          // its members are selected one by one; else a click on one selects all
};

// The object as a group, or null if it is something else; see also image_of.
inline Group* group_of(Cruiser* object)
{
    return object && object->kind == ObjectKind::group ? static_cast<Group*>(object) : nullptr;
}

// By kind. Null is fine. An object must be out of its list; an image that others share lives on.
void dispose_cruiser(Cruiser* object);

struct DisposeCruiser {
    void operator()(Cruiser* object) const { dispose_cruiser(object); }
};
// For objects that are in no list: `list_insert_after(*list.prev, *owned.release())`.
template <class Object>
using Owned = std::unique_ptr<Object, DisposeCruiser>;

// What each kind does in its own way. The features that own shapes and plug-in floaters
// fill their rows at start-up; until then there are none.
struct ObjectOperations {
    void (*dispose)(Cruiser* object) = nullptr;
    Owned<Cruiser> (*copy)(const Cruiser& object) = nullptr;        // null when there is no room, or on a cancel
    void (*refresh_bounds)(Cruiser& object) = nullptr;              // null: they always hold
    void (*offset)(Cruiser& object, int dh, int dv) = nullptr;      // what moves with the bounds
};
extern ObjectOperations object_operations[4];                       // by kind

}  // namespace canvora
