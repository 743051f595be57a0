#include "picture/view/canvas_redraw.h"

#include "picture/document/picture.h"
#include "picture/feature_hooks.h"
#include "picture/view/canvas_overlays.h"
#include "picture/view/redraw_steps.h"
#include "platform/windows/windows.h"

#include <algorithm>
#include <utility>

namespace canvora {

bool typing_text = false;
bool full_tiles_in_reduced_views = false;

bool user_event_pending()
{
    return std::ranges::any_of(mtb_get_event_queue(), [](const Event& event) {
        return event.kind == mouse_down || (event.kind == key_down && (event_character(event) != ' ' || typing_text));
    });
}

bool leave_piece(Redraw& redraw, const Region& piece)
{
    if (!redraw.undrawn)
        return false;
    redraw.stopped = redraw.stopped || user_event_pending();
    if (redraw.stopped)
        mtb_union_region(*redraw.undrawn, piece, *redraw.undrawn);
    return redraw.stopped;
}

Rect picture_area(const Picture& picture)
{
    constexpr int ruler_width = 15;
    Rect area = picture.view.content;
    if (picture.rulers.shown) {
        area.top += ruler_width;
        area.left += ruler_width;
    }
    return area;
}

Rect visible_picture_rect(const Picture& picture)
{
    const Rect& seen = picture.view.visible_picture;
    if (mtb_empty_rect(seen))
        return {};
    const Point near = window_point_to_picture_point(picture.view, {seen.top, seen.left});
    const Point far = window_point_to_picture_point(picture.view, {int16_t(seen.bottom - 1), int16_t(seen.right - 1)});
    return make_rect(near.v, near.h, far.v + 1, far.h + 1);
}

namespace {

// A view that isn't turned lays whole pixels on whole pixels. This is one of its axes.
struct Axis {
    int picture = 0, window = 0;            // a place in both, in the picture the start of a block
    int larger = 1, smaller = 1;            // magnified, or reduced to one pixel for each block

    int to_window(int position) const { return window + (position - picture) * larger / smaller; }
    int block_shown_at(int position) const
    {
        const int distance = position - window;
        return picture + (distance - (distance < 0 ? larger - 1 : 0)) / larger * smaller;
    }
};

struct Axes {
    Axis down, across;

    Rect to_window(const Rect& r) const
    {
        return make_rect(down.to_window(r.top), across.to_window(r.left), down.to_window(r.bottom),
                         across.to_window(r.right));
    }
    Rect blocks_shown_in(const Rect& r) const
    {
        return make_rect(down.block_shown_at(r.top), across.block_shown_at(r.left),
                         down.block_shown_at(r.bottom - 1) + down.smaller,
                         across.block_shown_at(r.right - 1) + across.smaller);
    }
};

}  // namespace

static Axes axes_of(const PictureView& view)
{
    const int larger = view.zoom_index > 0 ? get_zoom_factor(view) : 1;
    const int smaller = get_zoom_reduction(view) >> 16;
    // Near the middle of the window, where nothing leaves 16 bits.
    const auto block = [&](Fixed position) { return int16_t((position >> 16) / smaller * smaller); };
    const Point picture = {block(view.scroll_origin.y), block(view.scroll_origin.x)};
    const Point window = picture_to_window_point(view, picture);
    return {{picture.v, window.v, larger, smaller}, {picture.h, window.h, larger, smaller}};
}

static void show_tile(const ComposedTile& tile, int step, const Rect& part, const Rect& where)
{
    PixMap map;
    map.pixels = reinterpret_cast<uint8_t*>(const_cast<uint32_t*>(tile.pixels));
    map.row_bytes = tile.row_width * 4;
    map.bounds = make_rect(0, 0, tile_side / step, tile_side / step);
    const int top = part.top % tile_side / step, left = part.left % tile_side / step;
    copy_bits_to_port(map, make_rect(top, left, top + rect_height(part) / step, left + rect_width(part) / step), where);
}

void draw_straight_view(Redraw& redraw)
{
    const Axes axes = axes_of(redraw.picture.view);
    const int block = axes.down.smaller;
    visit_tiles(axes.blocks_shown_in(redraw.wanted.bounds), [&](int column, int row, const Rect& part) {
        Region piece;
        mtb_rect_region(piece, axes.to_window(part));
        mtb_intersect_region(piece, redraw.wanted, piece);
        if (mtb_empty_region(piece) || leave_piece(redraw, piece))
            return;
        Rect needed;
        mtb_intersect_rect(part, axes.blocks_shown_in(piece.bounds), needed);
        ComposedTile tile = compose_canvas_tile(redraw.plan, column, row, needed);
        if (redraw.plan.step < block)
            tile = average_blocks(tile, needed, block, whole_picture(redraw.picture));
        show_tile(tile, block, needed, axes.to_window(needed));
    });
}

// What has to be drawn for a rectangle of the document.
static Region wanted_region(const Picture& picture, const Rect* rect_or_null)
{
    Region region;
    Rect area, changed;
    if (!mtb_intersect_rect(picture.view.visible_picture, picture_area(picture), area) ||
        (rect_or_null && !(changed_rect_to_window(picture, *rect_or_null, changed) && mtb_intersect_rect(area, changed, area))))
        return region;
    mtb_rect_region(region, area);
    if (picture.window->updating)
        mtb_intersect_region(region, picture.window->update_clip, region);
    return region;
}

bool draw_picture_rect(Picture& picture, const Rect* rect_or_null, Region* undrawn)
{
    if (!picture.window || !has_view(picture))
        return false;
    if (!rect_or_null)
        flush_tiled_buffer(picture.image);
    PortScope port(picture.window);
    mtb_clip_rect(picture.window->port_rect);

    Rect area = rect_or_null ? *rect_or_null : whole_picture(picture);
    plugin_hooks.render_floaters(picture, area);
    const bool reduced_tiles = !full_tiles_in_reduced_views || picture.view.rotated;
    const int step = reduced_tiles ? get_zoom_reduction(picture.view) >> 16 : 1;
    Redraw redraw = {picture, plan_canvas(picture, step), wanted_region(picture, &area), undrawn};
    if (!mtb_empty_region(redraw.wanted)) {
        mtb_set_clip(redraw.wanted);
        if (picture.view.rotated)
            draw_rotated_picture(redraw);
        else
            draw_straight_view(redraw);
        mtb_clip_rect(picture.window->port_rect);
    }

    brush_hooks.draw_clone_points(picture, area);
    return redraw.stopped;
}

// What lies over the canvas, always in this order. The marquee needs long if it is rough.
static void draw_marks(Picture& document, bool with_marquee)
{
    const bool current = &document == current_picture;
    if (current && (with_marquee || query_selection(&document).floating))
        window_hooks.draw_selection(document);
    floater_hooks.draw_annotations(document);
    if (current) {
        shape_hooks.draw_outlines(document);
        selection_hooks.draw_outlines(document);
    }
    if (document.guides.shown && &document != brush_look_preview)
        ruler_hooks.draw_guides(document, document.window->update_clip.bounds);
}

void draw_changed_rect(Picture& document, const Rect& rect)
{
    invalidate_tracing_windows(document, rect);
    if (!document.window)
        return;
    // Nothing clears the desk here, so marks that reach onto it must not be drawn there once more.
    Region seen = wanted_region(document, &rect);
    if (mtb_empty_region(seen))
        return;
    // An update of this part alone. What waits for the next one goes on waiting.
    Window& window = *document.window;
    const PortScope port(&window);
    Region waiting = std::exchange(window.update_region, std::move(seen));
    mtb_begin_update(&window);
    draw_picture_rect(document, &rect);
    draw_marks(document, false);
    mtb_end_update(&window);
    window.update_region = std::move(waiting);
}

void draw_update_overlays(Picture& document)
{
    draw_marks(document, true);
    if (document.rulers.shown)
        ruler_hooks.draw_rulers(document);
    brush_hooks.place_clone_source_mark(document);
    if (&document == current_picture)
        shape_hooks.place_caret();
}

}  // namespace canvora
