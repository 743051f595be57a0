/*
 * Makes pixel floaters from shapes and keeps the mark that tells which objects are drawn as
 * pixels. mark_shape_render_caches sets or clears this mark on the objects of a picture, and
 * render_shape_caches then renders the marked shapes or, if asked, all visible ones that draw
 * something. With only_marked the marks must therefore be up to date first. The renders belong to
 * their shape and are dropped before new ones are made.
 */
#include "foundation/basics/rects.h"
#include "foundation/dialogs/messages.h"
#include "picture/compositing/object_drawing.h"
#include "picture/compositing/object_layers.h"
#include "picture/document/object_list.h"
#include "picture/feature_hooks.h"

#include <algorithm>

// Shapes as floaters: made once for a whole series of rows, and where a shape blends with
// what lies behind it.

namespace canvora {

static void drop_renders(DrawnShape& shape)
{
    shape.fill_render.reset();
    shape.stroke_render.reset();
}

static bool render(DrawnShape& shape)
{
    // Dropped first, so old and new renders don't take up memory together and a failure leaves no
    // outdated ones.
    drop_renders(shape);
    return shape_hooks.render(shape, shape.fill_render, shape.stroke_render);
}

bool render_missing_parts(DrawnShape& shape)
{
    if (!draws_anything(shape))
        return false;
    // A part that the shape doesn't draw is not missing. If one drawn part is, both are made
    // again, since render() drops both.
    const bool complete = (!(shape.flags & shape_filled) || shape.fill_render) && (!has_stroke(shape) || shape.stroke_render);
    return complete || render(shape);
}

// A floater that covers like a shape: an outline filled with pixels.
static bool is_plain_cutout(const Picture& floater)
{
    return floater.look.opacity == 0xFFFF && floater.look.method == composite_normal && floater.selection.feather == 0 &&
           std::ranges::any_of(floater.selection.friskets, [](const Frisket& frisket) {
               return frisket.flags & frisket_active && !frisket.path.empty();
           });
}

static bool overlaps_pixels_behind(const Picture& picture, const DrawnShape& shape)
{
    ObjectWalk walk = begin_object_walk(picture.objects);
    // Only what lies behind counts, so the walk ends at the shape itself, which must therefore be
    // among the picture's objects. Images count whatever their mark, other shapes only when
    // marked.
    for (const Cruiser* behind = next_object_in_walk(walk); behind != &shape; behind = next_object_in_walk(walk)) {
        const bool pixels = behind->kind == ObjectKind::image ||
                            (behind->kind == ObjectKind::shape && behind->flags & drawn_as_pixels);
        if (pixels && rects_intersect(behind->bounds, shape.bounds))
            return true;
    }
    return false;
}

int mark_shape_render_caches(Picture& picture, bool dispose)
{
    int unmarked = 0;
    // From the back, so that the marks behind a shape are already right.
    ObjectWalk walk = begin_object_walk(picture.objects);
    while (Cruiser* object = next_object_in_walk(walk)) {
        bool mark = false;
        if (object->kind == ObjectKind::image) {
            mark = !is_plain_cutout(static_cast<const Picture&>(*object));
        } else if (object->kind == ObjectKind::shape && !(object->flags & object_hidden)) {
            auto& shape = static_cast<DrawnShape&>(*object);
            if (dispose)
                drop_renders(shape);
            // Marks pass upward: a shape over an image is marked, and so is the next shape that
            // overlaps only the first one.
            mark = cruiser_needs_blending(shape) || overlaps_pixels_behind(picture, shape);
        }
        object->flags = mark ? object->flags | drawn_as_pixels : object->flags & ~drawn_as_pixels;
        unmarked += !mark;
    }
    return unmarked;
}

int render_shape_caches(Picture& picture, bool only_marked)
{
    int rendered = 0;
    bool told = false;
    ObjectWalk walk = begin_object_walk(picture.objects);
    while (Cruiser* object = next_object_in_walk(walk)) {
        if (object->kind != ObjectKind::shape)
            continue;
        auto& shape = static_cast<DrawnShape&>(*object);
        keep_memory_reserve();
        if ((only_marked && !(shape.flags & drawn_as_pixels)) || shape.flags & object_hidden || !draws_anything(shape))
            continue;
        if (!render(shape)) {
            if (!told)
                show_message(not_enough_memory);
            told = true;
            // A shape that fails is neither marked nor counted, and the others still get their
            // turn. The user is told just once for the whole walk.
            continue;
        }
        if (!only_marked)
            shape.flags |= drawn_as_pixels;
        ++rendered;
    }
    return rendered;
}

}  // namespace canvora
