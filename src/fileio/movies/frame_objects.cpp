#include "fileio/movies/frame_objects.h"

#include "picture/document/object_list.h"
#include "picture/document/object_selection.h"
#include "picture/document/picture.h"

#include <algorithm>
#include <utility>

namespace canvora {

// Null if it is new.
static const KnownObject* find_known(const KnownObjects& known, const Cruiser& object)
{
    const auto found = std::ranges::find(known, object.identity.number, &KnownObject::number);
    return found == known.end() ? nullptr : &*found;
}

KnownObjects objects_above(Picture& document)
{
    KnownObjects objects;
    for_each_cruiser_and_group_in(document, [&](Cruiser& object) {
        objects.push_back({object.identity.number, object.selected, (object.flags & object_hidden) != 0});
    });
    return objects;
}

// Returns whether anything has changed.
static bool keep_known_members(Group& group, const KnownObjects& known)
{
    bool changed = false;
    for (ListLink* link = group.objects.next; link != &group.objects;) {
        auto& object = static_cast<Cruiser&>(*link);
        Group* inner = group_of(&object);
        if (inner)
            changed |= keep_known_members(*inner, known);
        link = link->next;
        if (const KnownObject* old = find_known(known, object)) {
            changed |= std::exchange(object.selected, old->selected) != old->selected;
            object.flags &= ~uint32_t(object_hidden);
            object.flags |= old->hidden * object_hidden;
            continue;
        }
        while (inner && !list_is_empty(inner->objects)) {
            ListLink& member = *inner->objects.next;
            list_unlink(member);
            list_insert_after(*object.prev, member);
        }
        list_unlink(object);
        dispose_cruiser(&object);
        changed = true;
    }
    return changed;
}

void keep_known_objects(Picture& document, const KnownObjects& known)
{
    const bool changed = keep_known_members(document, known);
    if (changed) {
        compute_group_bounds(document);
        document.current_cruiser = nullptr;
    }
    if (&document == current_picture)
        changed ? make_first_selected_current() : load_object_settings();       // what was hidden may have marks again
}

HiddenObjects::HiddenObjects(Picture& document, const KnownObjects& known)
{
    for_each_cruiser_and_group_in(document, [&](Cruiser& object) {
        if (!(object.flags & object_hidden) && find_known(known, object)) {
            object.flags |= object_hidden;
            hidden.push_back(&object);
        }
    });
}

HiddenObjects::~HiddenObjects()
{
    for (Cruiser* object : hidden)
        object->flags &= ~uint32_t(object_hidden);
}

}  // namespace canvora
