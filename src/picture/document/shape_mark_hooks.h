#pragma once

// The marks on the points of shapes follow the selection of objects. The shapes fill these in at start-up.

namespace canvora {

struct Cruiser;
struct Picture;

struct ShapeMarkHooks {
    // Asks for a redraw of the anchors and handles of a shape, or of those in a group: they reach beyond its bounds.
    void (*invalidate)(Picture& document, Cruiser& object) = [](Picture&, Cruiser&) {};
    void (*clear)(Picture& document) = [](Picture&) {};
};
extern ShapeMarkHooks shape_mark_hooks;

}  // namespace canvora
