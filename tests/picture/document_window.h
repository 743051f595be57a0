/*
 * Puts the painted document into a window and reads the drawn pixels back, so that tests can
 * compare ways of drawing. A test calls `show_document` first, which makes and flattens the
 * document once and points its view at the window; later calls change only the view. Then `update`
 * draws what is invalid and `pixels` copies the result. `clean_redraw` gives a reference, the
 * window drawn anew from nothing.
 */
#pragma once
#include "picture/feature_hooks.h"
#include "picture/painted_document.h"
#include "picture/compositing/compositing.h"
#include "picture/view/canvas_overlays.h"
#include "picture/view/canvas_redraw.h"
#include "platform/desktop.h"

#include <algorithm>
#include <cmath>
#include <optional>

namespace canvora {

// A painted document in a window, without a display.
struct DocumentWindow : PaintedDocument {
    static constexpr int height = 250, width = 300, window_height = 310, window_width = 420;
    std::optional<Desktop> desktop;
    Window* window = nullptr;
    std::vector<uint32_t> flat;         // the document, flattened

    void SetUp() override
    {
        PaintedDocument::SetUp();
        // The pixels alone need 420 * 310 * 4 = 520,800 bytes, and the limit has to be raised
        // before the window is made.
        memory_budget.limit += 2'000'000;       // for the pixels of the window
        desktop.emplace();
        window = mtb_new_window(make_rect(40, 20, 40 + window_height, 20 + window_width), "", true, document_proc, nullptr,
                                true, nullptr);
    }
    void TearDown() override
    {
        // The grid switch and the ruler hooks are global, so a test that sets them would otherwise
        // change the next one.
        canvas_grid_shown = false;
        ruler_hooks = {};
        desktop.reset();
        PaintedDocument::TearDown();
    }

    void show(int zoom_index, double degrees, Point center)
    {
        PictureView& view = document->view;
        document->window = window;
        view.zoom_index = zoom_index;
        view.content = make_rect(0, 0, window_height - 15, window_width - 15);
        // Multiplying by 0x8000 gives half the length in fixed point: a content width of 405 puts
        // the origin at 202.5.
        view.window_origin = {rect_width(view.content) * 0x8000, rect_height(view.content) * 0x8000};
        view.scroll_origin = {center.h * fixed_one, center.v * fixed_one};
        view.angle = Fixed(std::lround(degrees * M_PI / 180 * fixed_one));
        view.rotated = degrees != 0;
        const Fixed c = Fixed(std::lround(std::cos(degrees * M_PI / 180) * fixed_one));
        const Fixed s = Fixed(std::lround(std::sin(degrees * M_PI / 180) * fixed_one));
        view.rotation = {c, s, -s, c};
        // Has to come last, since it works from the zoom, origins and rotation set above.
        refresh_view_transform(*document);
    }
    void show_document(int zoom_index, double degrees = 0)
    {
        // `flat` is filled here only, so it doesn't follow changes that a test makes to the
        // document later.
        if (!document) {
            make_document(height, width);
            flat.resize(size_t(height * width));
            composite_picture_rect(*document, whole_picture(*document), flat.data(), width);
        }
        show(zoom_index, degrees, {height / 2 + 3, width / 2 - 5});
    }

    using Pixels = std::vector<uint32_t>;
    static testing::AssertionResult equal(const Pixels& shown, const Pixels& expected)
    {
        const auto difference = std::ranges::mismatch(shown, expected);
        if (difference.in1 == shown.end())
            return testing::AssertionSuccess();
        // Turns the index into a place in the window: 421 is column 1, row 1.
        const ptrdiff_t place = difference.in1 - shown.begin();
        return testing::AssertionFailure() << std::hex << *difference.in1 << " instead of " << *difference.in2 << std::dec
                                           << " at " << place % window_width << ", " << place / window_width;
    }
    Pixels pixels() const
    {
        Pixels all;
        for (int v = 0; v < window_height; ++v) {
            const auto* row = reinterpret_cast<const uint32_t*>(window->content.pixels + v * window->content.row_bytes);
            // Drops the top byte, so only colors are compared. Rows are found by `row_bytes`,
            // which may be larger than the visible width.
            for (int h = 0; h < window_width; ++h)
                all.push_back(row[h] & 0xFFFFFF);
        }
        return all;
    }

    // As the program does it.
    bool update(bool interruptible = false)
    {
        Region undrawn;
        mtb_begin_update(window);
        const bool stopped = draw_picture_rect(*document, nullptr, interruptible ? &undrawn : nullptr);
        mtb_end_update(window);
        PortScope port(window);
        // What an interrupted drawing left out is made invalid again after the update has ended,
        // so that the next `update` draws it. A test can repeat the call until it returns false.
        for (const Rect& rect : undrawn.rects)
            mtb_invalidate_rect(rect);
        return stopped;
    }
    void spoil(const Rect& area)
    {
        PortScope port(window);
        // The clip is opened to the whole window first, or an earlier one could keep part of the
        // area unspoiled.
        mtb_clip_rect(window->port_rect);
        fill_rect(area, 0xFF00FF);
    }
    Pixels clean_redraw()
    {
        spoil(window->port_rect);
        invalidate_window(window);
        update();
        return pixels();
    }
    Rect random_rect(int rows, int columns)
    {
        const int top = random_below(rows), left = random_below(columns);
        // Never empty and never outside: with 10 rows and top 9, `random_below(1)` is 0 and the
        // height 1. Both arguments must be at least 1.
        return make_rect(top, left, top + 1 + random_below(rows - top), left + 1 + random_below(columns - left));
    }
};

}  // namespace canvora
