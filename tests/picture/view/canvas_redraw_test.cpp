/*
 * Draws a document and compares the whole window with a reference. The first two tests derive that
 * reference from the view, once by mapping picture pixels to the window and once by mapping window
 * pixels back. The next two take a clean redraw as the truth, ruin parts of the window and expect
 * drawing or updating to restore exactly the same pixels. The last one probes a very wide picture
 * at its ends and in its middle.
 */
#include "picture/document_window.h"
#include "picture/feature_hooks.h"

using namespace canvora;

namespace {

using CanvasRedraw = DocumentWindow;

TEST_F(CanvasRedraw, ShowsEachPixelWhereTheViewPutsIt)
{
    for (int zoom_index = -8; zoom_index <= 8; ++zoom_index) {
        SCOPED_TRACE(zoom_index);
        show_document(zoom_index);
        const PictureView& view = document->view;
        // The reduction is a fixed point number with 16 fraction bits. At a reduction by 4 the
        // step is 4, and of each row only the pixels 0, 4, 8 and so on are expected.
        const int step = get_zoom_reduction(view) >> 16, size = picture_to_window_length(view, 1);
        // This color is expected to remain wherever no pixel of the picture lands.
        Pixels expected(window_height * window_width, 0xFF00FF);
        for (int y = 0; y < height; y += step) {
            for (int x = 0; x < width; x += step) {
                const Point at = picture_to_window_point(view, {int16_t(y), int16_t(x)});
                const Rect pixel = make_rect(at.v, at.h, at.v + size, at.h + size);
                Rect seen;
                // Magnified pixels at the border reach beyond the visible part. Without the cut,
                // the fill below would run into the next row or out of the buffer.
                mtb_intersect_rect(pixel, view.visible_picture, seen);
                for (int v = seen.top; v < seen.bottom; ++v)
                    std::fill_n(&expected[size_t(v * window_width + seen.left)], rect_width(seen),
                                flat[size_t(y * width + x)] & 0xFFFFFF);
            }
        }
        ASSERT_TRUE(equal(clean_redraw(), expected));
    }
}

TEST_F(CanvasRedraw, ShowsWhatThePointerFindsThere)
{
    for (const double degrees : {0.0, 0.5, 30.0, 90.0, 180.0, 200.0, 270.0, 359.0}) {
        for (const int zoom_index : {-5, -1, 0, 3, 7}) {
            if (degrees == 0 && zoom_index < 0)
                continue;               // there the pointer finds pixels that are left out
            SCOPED_TRACE(testing::Message() << degrees << " degrees, zoom " << zoom_index);
            show_document(zoom_index, degrees);
            const PictureView& view = document->view;
            const int step = get_zoom_reduction(view) >> 16;
            const Pixels shown = clean_redraw();
            for (int v = view.visible_picture.top; v < view.visible_picture.bottom; ++v) {
                for (int h = view.visible_picture.left; h < view.visible_picture.right; ++h) {
                    const Point at = window_point_to_picture_point(view, {int16_t(v), int16_t(h)});
                    const bool inside = mtb_point_in_rect(at, whole_picture(*document));
                    // Reduced views show the first pixel of each block, so both coordinates are
                    // rounded down: with a step of 2, row 5 reads row 4. The index is formed only
                    // for points inside the picture, as others would reach outside flat.
                    ASSERT_EQ(shown[size_t(v * window_width + h)],
                              inside ? flat[size_t(at.v / step * step * width + at.h / step * step)] & 0xFFFFFF : paper_color)
                        << h << ", " << v;
                }
            }
        }
    }
}

TEST_F(CanvasRedraw, DrawsAnyPartLikeTheWhole)
{
    // The unturned view is listed twice and so gets two rounds of random rectangles.
    for (const double degrees : {0.0, 0.0, 25.0, 90.0}) {
        for (int zoom_index = -8; zoom_index <= 8; zoom_index += 2) {
            SCOPED_TRACE(testing::Message() << degrees << " degrees, zoom " << zoom_index);
            show_document(zoom_index, degrees);
            const Pixels whole = clean_redraw();
            for (int i = 0; i < 6; ++i) {
                // Changed pixels of the document, drawn later or at once.
                const Rect changed = random_rect(height, width);
                Rect there;
                changed_rect_to_window(*document, changed, there);
                mtb_intersect_rect(there, document->view.visible_picture, there);
                // Only the window area that belongs to the changed pixels is ruined. If the
                // mapping gave too small an area to the drawing code, or none, the comparison
                // would find leftovers.
                spoil(there);
                // Odd rounds mark the change and let the update draw it, even rounds draw without
                // an update.
                if (i % 2) {
                    invalidate_picture_rect(*document, changed);
                    update();
                } else {
                    draw_picture_rect(*document, &changed);
                }
                ASSERT_TRUE(equal(pixels(), whole));
                // Damaged parts of the window, in any shape.
                for (int part = 0; part < 3; ++part) {
                    // Up to three rectangles, which may overlap or lie apart, gather before a
                    // single update, so the invalid region is rarely a plain rectangle.
                    Rect damaged = random_rect(window_height, window_width);
                    if (!mtb_intersect_rect(damaged, document->view.visible_picture, damaged))
                        continue;
                    spoil(damaged);
                    PortScope port(window);
                    mtb_invalidate_rect(damaged);
                }
                update();
                ASSERT_TRUE(equal(pixels(), whole));
            }
        }
    }
}

TEST_F(CanvasRedraw, FinishesLaterWhatTheUserInterrupted)
{
    // Static, because the hook below is a lambda without captures and can reach no local variable.
    static int tiles_left;
    for (const double degrees : {0.0, 40.0}) {
        show_document(1, degrees);
        const Pixels whole = clean_redraw();
        // Each round lets the drawing get one tile further before a key arrives, until it finishes
        // undisturbed. With tiles = 2 the hook counts 2, 1, 0 and posts the key in its second
        // call.
        for (int tiles = 0;; ++tiles) {
            SCOPED_TRACE(testing::Message() << degrees << " degrees, after " << tiles << " tiles");
            spoil(document->view.visible_picture);
            invalidate_window(window);
            tiles_left = tiles;
            canvas_grid_shown = true;
            // The grid hook serves only as a counter of drawing steps. It paints nothing, so the
            // result can still equal the picture drawn without it.
            ruler_hooks.draw_grid = [](const Rect&, int, uint32_t*, int) {
                if (--tiles_left == 0)
                    Desktop::key(key_return, '\r');
            };
            Desktop::key(key_space, ' ');       // does not count
            // With 0 the counter goes straight to -1 and never posts the key, so the mouse button
            // is pressed before drawing starts.
            if (tiles == 0)
                Desktop::press(1, 1);
            const bool stopped = update(true);
            Desktop::release(1, 1);
            // Leftover events would interrupt the second update as well, which is expected to run
            // to its end.
            Desktop::take_all();
            if (!stopped) {
                // Rounds 0 to 3 at least must have been stopped, or the test would have proved
                // little about interruption.
                EXPECT_GT(tiles, 3);
                EXPECT_TRUE(equal(pixels(), whole));
                break;
            }
            // An interrupted update leaves part of the window ruined but still invalid, so the
            // next call completes it without a new invalidation.
            EXPECT_NE(pixels(), whole);
            EXPECT_FALSE(update(true));
            ASSERT_TRUE(equal(pixels(), whole));
        }
    }
    // The same space that was ignored above counts as an event while text is typed.
    typing_text = true;
    Desktop::key(key_space, ' ');
    EXPECT_TRUE(user_event_pending());
    typing_text = false;
}

TEST_F(CanvasRedraw, ShowsLargePicturesAtEveryPosition)
{
    document = painted_picture(60, 6000);
    for (const double degrees : {0.0, 10.0}) {
        for (const int x : {0, 3000, 6000}) {
            SCOPED_TRACE(x);
            show(8, degrees, {30, int16_t(x)});
            const Pixels shown = clean_redraw();
            Rect whole;
            ASSERT_TRUE(picture_rect_to_window(*document, nullptr, whole));
            // At 0 and 6000 the view is centered on an end of the picture, so the middle of the
            // returned rectangle is probed and not that of the window.
            const Point middle = {int16_t((whole.top + whole.bottom) / 2), int16_t((whole.left + whole.right) / 2)};
            const Point at = window_point_to_picture_point(document->view, middle);
            uint32_t pixel = 0;
            // Reads the single pixel straight from the tiles. Its top byte is masked off, since
            // the window's pixels are compared without it.
            read_tiled_row(document->image, at.v, at.h, {&pixel, 1});
            EXPECT_EQ(shown[size_t(middle.v * window_width + middle.h)], pixel & 0xFFFFFF);
        }
    }
}

}  // namespace
