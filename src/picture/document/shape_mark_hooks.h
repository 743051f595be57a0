#pragma once

// The marks on the points of shapes follow the selection of objects. The shapes fill these in at start-up.

namespace canvora {

struct Cruiser;
struct Picture;
struct Rect;

struct ShapeMarkHooks {
    // Widens the area by the anchors and handles of a shape, or of those in a group: they reach beyond its bounds.
    void (*add_points)(Cruiser& object, Rect& area) = [](Cruiser&, Rect&) {};
    void (*clear)(Picture& document) = [](Picture&) {};
};
extern ShapeMarkHooks shape_mark_hooks;

}  // namespace canvora
