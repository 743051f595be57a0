#pragma once
#include "foundation/basics/identity.h"
#include "foundation/basics/list.h"
#include "platform/base/geometry.h"

#include <cstdint>
#include <memory>
#include <string>

// What floats above the canvas of a document: images, groups, shapes and plug-in floaters.
// Each begins with a Cruiser and lies in the object list of the document or of a group. The
// lists run from back to front: the last object lies on top.
//
// An object in a list belongs to that list. An object that was unlinked belongs to the code
// that unlinked it, usually to an undo record.

namespace canvora {

enum class ObjectKind : uint8_t { image, group, shape, plugin_floater };

enum ObjectFlag : uint32_t {
    object_hidden = 0x40,
    object_locked = 0x40000,        // ignores clicks in the document
};

constexpr int max_object_name = 31, max_object_note = 255;      // bytes

struct Cruiser : ListLink {
    explicit Cruiser(ObjectKind k) : kind(k) {}

    ObjectKind kind;
    Identity identity;          // for those who remember an object that may be gone by now
    int depth = 0;              // written by object walks: 1 in the document's own list
    bool selected = false;
    Rect bounds;                // in document pixels
    uint32_t flags = 0;         // ObjectFlag, plus flags specific to the kind
    std::string name;           // at most max_object_name
    std::string note;           // at most max_object_note
};

// A document is a Group too, so walks and searches accept both.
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

// Frees an unlinked object of any kind; null is allowed.
void dispose_cruiser(Cruiser* object);

struct DisposeCruiser {
    void operator()(Cruiser* object) const { dispose_cruiser(object); }
};
// For objects that are in no list: `list_insert_after(*list.prev, *owned.release())`.
template <class Object>
using Owned = std::unique_ptr<Object, DisposeCruiser>;

// The operations that differ by kind. The features that own shapes and plug-in floaters
// fill their rows at start-up.
struct ObjectOperations {
    void (*dispose)(Cruiser* object) = nullptr;
    Owned<Cruiser> (*copy)(const Cruiser& object) = nullptr;        // null when there is no room, or on a cancel
    void (*refresh_bounds)(Cruiser& object) = nullptr;              // null if the bounds are always up to date
    void (*offset)(Cruiser& object, int dh, int dv) = nullptr;      // moves the contents along with the bounds
};
extern ObjectOperations object_operations[4];                       // by kind

}  // namespace canvora
