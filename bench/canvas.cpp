/*
 * Times how fast a document with floaters is flattened, and how long its window takes to redraw,
 * plain or with grid, rulers, reduced or turned view. The prepare functions fill the one shared
 * document with noise and lay floaters on it; for redraws they also open its window. The runs then
 * composite it tile by tile or go through a window update. The finish functions close the window
 * while the document still exists, then free the document and empty the tile pool.
 */
#include "bench.h"

#include "palettes/rulers/grid.h"
#include "palettes/rulers/guide_lines.h"
#include "palettes/rulers/ruler_drawing.h"
#include "picture/compositing/compositing.h"
#include "picture/document/object_list.h"
#include "picture/document/picture.h"
#include "picture/feature_hooks.h"
#include "picture/pixels/color_math.h"
#include "picture/tiles/tile_ring.h"
#include "picture/view/canvas_overlays.h"
#include "picture/view/canvas_redraw.h"
#include "platform/base/memory.h"
#include "platform/host/host.h"
#include "platform/windows/windows.h"

#include <algorithm>
#include <cmath>
#include <vector>

// Documents with floaters: flattened, and drawn into a window.

namespace canvora::bench {

static constexpr int side = 4000;
static Owned<Picture> document;

// The seed is passed by value and runs on from row to row, so the same seed and size give the same
// noise each time. The noise fills the top byte too, which gives a floater a mask of random
// strength.
static void paint(Picture& picture, uint32_t seed)
{
    std::vector<uint32_t> row(size_t(picture.width));
    for (int y = 0; y < picture.height; ++y) {
        for (uint32_t& pixel : row)
            pixel = seed = seed * 1664525 + 1013904223;
        write_tiled_row(picture.image, y, 0, row);
    }
}

// Needs a document, as the floater is appended to it; callers chain this after make_document with
// && for that reason.
static bool add_floater(const Rect& bounds, int16_t method)
{
    Owned<Picture> floater = new_picture(rect_height(bounds), rect_width(bounds));
    if (!floater)
        return false;
    paint(*floater, 2);
    floater->bounds = bounds;
    floater->look.floater_mask_on = true;
    floater->look.method = method;
    floater->look.opacity = 0xC000;
    append_object(*document, std::move(floater));
    return true;
}

static bool make_document(int height = side, int width = side)
{
    init_noise_tables();
    memory_budget = {5000 * tile_bytes + 500'000, 0};
    document = init_tile_pool(false) ? new_picture(height, width) : nullptr;
    if (document)
        paint(*document, 1);
    return document != nullptr;
}

template <int16_t method>
static bool cover_document() { return make_document() && add_floater(whole_picture(*document), method); }

// As most floaters are: an opaque oval with a soft rim of 2 pixels, and clear around it.
static bool cover_with_oval()
{
    if (!cover_document<composite_normal>())
        return false;
    Picture& floater = *static_cast<Picture*>(document->objects.next);
    floater.look.opacity = 0xFFFF;
    constexpr double middle = side / 2.0;
    std::vector<uint32_t> row(side);
    for (int y = 0; y < side; ++y) {
        read_tiled_row(floater.image, y, 0, row);
        for (int x = 0; x < side; ++x) {
            // The top byte is 0 where the oval covers and 255 where it is clear. With a middle of
            // 2000, a pixel up to 1998 from the centre gets 0, one at 1999 gets 0.5 * 255 = 127,
            // and from 2000 on it stays 255.
            const double beyond = std::hypot(x - middle, y - middle) - (middle - 2);
            row[size_t(x)] = (row[size_t(x)] & 0xFFFFFF) | uint32_t(std::clamp(beyond / 2, 0.0, 1.0) * 255) << 24;
        }
        write_tiled_row(floater.image, y, 0, row);
    }
    return true;
}

// Ten strips that together cover it once. They don't keep to the tiles.
static bool scatter_floaters()
{
    bool complete = make_document();
    for (int top = 0; top < side; top += side / 10)
        complete = complete && add_floater(make_rect(top, 0, top + side / 10, side), composite_normal);
    return complete;
}

// The picture goes first; then tiles are taken from the pool and disposed of until its count is
// zero.
static void free_document()
{
    document.reset();
    while (tiles_in_pool > 0)
        dispose_tile(*take_tile(false));
}

// Tile by tile, as a window takes it.
static double flatten()
{
    // Each part overwrites the same buffer of one tile, so no time goes into writing out a whole
    // picture.
    alignas(64) static uint32_t pixels[tile_pixels];
    const double seconds = seconds_of([] {
        visit_tiles(whole_picture(*document), [](int, int, const Rect& part) {
            composite_picture_rect(*document, part, pixels, tile_side);
        });
    });
    return side * side / seconds / 1e6;
}

// A window of 1600 x 1000 as its update draws it, and a document that is larger at any zoom.
static constexpr int window_width = 1600, window_height = 1000;

void show_document(Picture& picture, int zoom_index, int degrees)
{
    host::Event size;                           // a frame without a display
    size.kind = host::Kind::resize;
    size.x = window_width + 100;
    size.y = window_height + 100;
    // The new size is injected and taken through the event call before the window is made in that
    // frame.
    host::inject(size);
    Event event;
    mtb_get_next_event(0, event);
    picture.window = mtb_new_window(make_rect(50, 0, 50 + window_height, window_width), "", true,
                                    document_proc, nullptr, true, nullptr);
    PictureView& view = picture.view;
    view.zoom_index = zoom_index;
    view.content = picture.window->port_rect;
    // Half the window and half the picture, in 16.16 fixed point: 1600 * 0x8000 is 800.0.
    view.window_origin = {window_width * 0x8000, window_height * 0x8000};
    view.scroll_origin = {picture.width * 0x8000, picture.height * 0x8000};
    const double angle = degrees * M_PI / 180;
    const Fixed c = Fixed(std::cos(angle) * fixed_one), s = Fixed(std::sin(angle) * fixed_one);
    view.rotated = degrees != 0;
    // At 0 degrees this is the identity; at 30, c is about 0.866 and s 0.5 of fixed_one.
    view.rotation = {c, s, -s, c};
    refresh_view_transform(picture);
}

template <int zoom_index, int degrees, bool fine = false> static bool open_document_file()
{
    // Set for either value, so a workload with fine tiles doesn't pass its setting on to the next.
    // At a third, 5200 x 4000 is still 1733 x 1333, larger than the window.
    full_tiles_in_reduced_views = fine;
    if (!make_document(4000, 5200) || !add_floater(whole_picture(*document), composite_normal))
        return false;
    show_document(*document, zoom_index, degrees);
    return true;
}

static void close_document()
{
    mtb_close_window(document->window);
    free_document();
}

static double redraw()
{
    Region undrawn;
    return 1000 * seconds_of([&] {
        invalidate_window(document->window);
        mtb_begin_update(document->window);
        draw_picture_rect(*document, nullptr, &undrawn);
        mtb_end_update(document->window);
    });
}

static bool open_with_grid()
{
    canvas_grid_shown = true;
    ruler_hooks.draw_grid = draw_layout_grid;
    return open_document_file<0, 0>();
}

static void close_with_grid()
{
    // The flag is global and outlives the document; left on, it would still be set for the redraws
    // that follow.
    canvas_grid_shown = false;
    close_document();
}

void show_rulers_and_guides(Picture& picture, int count)
{
    picture.rulers.shown = picture.guides.shown = true;
    for (int i = 0; i < count; ++i) {
        const Ruler ruler = both_rulers[i % 2];
        // Spread over 900 pixels: 50 guides lie 18 apart, from 450 before the middle to 432 after
        // it, in turn on one ruler and the other.
        add_guide(picture, ruler, {.position = (guide_limit(picture, ruler) / 2 - 450 + 900 * i / count) * fixed_one});
    }
    ruler_hooks.draw_rulers = draw_rulers;
    ruler_hooks.draw_guides = draw_guides;
}

static double redraw_rulers()
{
    // The port is set before the clock starts, and only the overlays are timed, not the picture.
    const PortScope port(document->window);
    return 1000 * seconds_of([] { draw_update_overlays(*document); });
}

static bool open_with_rulers()
{
    if (!open_document_file<0, 0>())
        return false;
    // The shown flags belong to the picture and go with it, so close_document is enough
    // afterwards.
    show_rulers_and_guides(*document, 50);
    return true;
}

std::span<const Workload> canvas_workloads()
{
    // Static, because the returned span only points at the rows.
    static constexpr Workload rows[] = {
        {"composite.normal", "Mpx/s", flatten, cover_document<composite_normal>, free_document},
        {"composite.solid", "Mpx/s", flatten, cover_with_oval, free_document},
        {"composite.multiply", "Mpx/s", flatten, cover_document<composite_multiply>, free_document},
        {"composite.screen", "Mpx/s", flatten, cover_document<composite_screen>, free_document},
        {"composite.overlay", "Mpx/s", flatten, cover_document<composite_overlay>, free_document},
        {"composite.tiles", "Mpx/s", flatten, scatter_floaters, free_document},
        {"redraw.full", "ms", redraw, open_document_file<0, 0>, close_document},
        {"redraw.grid", "ms", redraw, open_with_grid, close_with_grid},
        {"rulers.draw", "ms", redraw_rulers, open_with_rulers, close_document},
        {"redraw.third", "ms", redraw, open_document_file<-2, 0>, close_document},
        {"redraw.third.fine", "ms", redraw, open_document_file<-2, 0, true>, close_document},
        {"redraw.turned", "ms", redraw, open_document_file<0, 30>, close_document},
    };
    return rows;
}

}  // namespace canvora::bench
