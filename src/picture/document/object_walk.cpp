#include "picture/document/object_list.h"

#include "picture/document/picture.h"

namespace canvora {

static ObjectWalk begin_walk(const ListLink& objects, ListLink* first, bool with_groups)
{
    ObjectWalk walk;
    walk.with_groups = with_groups;
    walk.levels[0] = {&objects, first};
    return walk;
}

ObjectWalk begin_object_walk(const ListLink& objects, bool with_groups)
{
    return begin_walk(objects, objects.next, with_groups);
}

ObjectWalk begin_object_walk_backward(const ListLink& objects, bool with_groups)
{
    return begin_walk(objects, objects.prev, with_groups);
}

static Cruiser* step(ObjectWalk& walk, ListLink* ListLink::*onward)
{
    for (;;) {
        ObjectWalk::Level& level = walk.levels[walk.level];
        if (level.cursor == level.head) {
            if (walk.level == 0)
                return nullptr;
            --walk.level;
            continue;
        }
        auto* object = static_cast<Cruiser*>(level.cursor);
        level.cursor = level.cursor->*onward;
        object->depth = walk.level + 1;
        Group* group = group_of(object);
        if (!group)
            return object;
        if (walk.level == max_walk_levels - 1)
            return nullptr;
        walk.levels[++walk.level] = {&group->objects, group->objects.*onward};
        if (walk.with_groups)
            return group;
    }
}

Cruiser* next_object_in_walk(ObjectWalk& walk) { return step(walk, &ListLink::next); }
Cruiser* prev_object_in_walk(ObjectWalk& walk) { return step(walk, &ListLink::prev); }

Picture* prev_image_floater_in_walk(ObjectWalk& walk)
{
    while (Cruiser* object = prev_object_in_walk(walk)) {
        if (Picture* image = image_of(object))
            return image;
    }
    return nullptr;
}

// The group that a backward walk entered from this level: its cursor has moved on to the one behind.
static Group* entered_group(const ObjectWalk& walk, int level)
{
    return static_cast<Group*>(walk.levels[level].cursor->next);
}

Cruiser* find_closed_group_on_walk(const ObjectWalk& walk, Cruiser* object)
{
    for (int level = 0; level < walk.level; ++level) {
        if (Group* group = entered_group(walk, level); !group->open)
            return group;
    }
    return object;
}

Cruiser* top_level_of_walk(const ObjectWalk& walk, Cruiser* object)
{
    return walk.level == 0 ? object : entered_group(walk, 0);
}

static Group* find_parent(Group& group, const Cruiser* object)
{
    for (Cruiser& member : list_items<Cruiser>(group.objects)) {
        if (&member == object)
            return &group;
        if (Group* inner = group_of(&member)) {
            if (Group* parent = find_parent(*inner, object))
                return parent;
        }
    }
    return nullptr;
}

Group* containing_group_of(Picture& picture, const Cruiser* object) { return find_parent(picture, object); }

Cruiser* find_top_level_cruiser(const Picture& picture, const Cruiser* object)
{
    for (Cruiser& top : list_items<Cruiser>(picture.objects)) {
        if (&top == object || (group_of(&top) && find_parent(*group_of(&top), object)))
            return &top;
    }
    return nullptr;
}

void for_each_selected_object(Group& document, const ObjectVisitor& visit)
{
    for (ListLink *link = document.objects.next, *next; link != &document.objects; link = next) {
        next = link->next;
        auto& object = static_cast<Cruiser&>(*link);
        if (object.selected)
            visit(object);
        else if (Group* group = group_of(&object))
            for_each_selected_object(*group, visit);
    }
}

void for_each_selected_object(const ObjectVisitor& visit)
{
    if (current_picture)
        for_each_selected_object(*current_picture, visit);
}

static void visit_all(Group& group, const ObjectVisitor& visit, bool with_groups)
{
    for (ListLink *link = group.objects.next, *next; link != &group.objects; link = next) {
        next = link->next;
        auto& object = static_cast<Cruiser&>(*link);
        Group* inner = group_of(&object);
        if (!inner || with_groups)
            visit(object);
        if (inner)
            visit_all(*inner, visit, with_groups);
    }
}

void for_each_cruiser_in(Group& group, const ObjectVisitor& visit) { visit_all(group, visit, false); }
void for_each_cruiser_and_group_in(Group& group, const ObjectVisitor& visit) { visit_all(group, visit, true); }

std::vector<Cruiser*> seen_parts(Cruiser& object)
{
    Group* group = group_of(&object);
    if (!group)
        return {&object};
    std::vector<Cruiser*> all, seen;
    for_each_cruiser_in(*group, [&](Cruiser& part) {
        all.push_back(&part);
        if (!(part.flags & object_hidden))
            seen.push_back(&part);
    });
    return seen.empty() ? all : seen;
}

std::vector<Cruiser*> parts_that_leave(Cruiser& object)
{
    std::vector<Cruiser*> seen = seen_parts(object);
    size_t members = 0;
    if (Group* group = group_of(&object))
        for_each_cruiser_in(*group, [&](Cruiser&) { ++members; });
    return seen.size() < members ? std::move(seen) : std::vector{&object};
}

}  // namespace canvora
