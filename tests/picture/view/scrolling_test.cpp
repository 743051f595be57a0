/*
 * Scrolls a document in its window and checks pixels, position and the update region. Scrolling
 * moves what is already drawn and leaves the rest to the next update, so the main test compares
 * the scrolled window with a clean redraw at the same position. Other tests look at the region
 * directly, at the limits of the scroll space, at the hand tool's click and at helpers that
 * measure or clip a picture.
 */
#include "picture/view/scrolling.h"

#include "picture/document_window.h"

using namespace canvora;

namespace {

struct Scrolling : DocumentWindow {
    void SetUp() override
    {
        DocumentWindow::SetUp();
        show_document(1);
        // The grabber functions are given no picture, so the document has to be the current one.
        current_picture = document.get();
        clean_redraw();
    }
    void TearDown() override
    {
        current_picture = nullptr;
        DocumentWindow::TearDown();
    }
    // Only the picture: what surrounds it is painted by the window's update.
    Pixels picture_pixels() const
    {
        Pixels all = pixels();
        for (int i = 0; i < window_height * window_width; ++i) {
            if (!mtb_point_in_rect({int16_t(i / window_width), int16_t(i % window_width)}, document->view.visible_picture))
                all[size_t(i)] = 0;
        }
        return all;
    }
    ScrollPoint position() const
    {
        // Vertical comes first here, whereas scroll_picture_by takes the horizontal distance
        // first.
        return {document->view.visible_scroll_rect.top, document->view.visible_scroll_rect.left};
    }
};

TEST_F(Scrolling, MovesPixelsAndWhatIsStillInvalid)
{
    for (const int zoom_index : {-3, 0, 1, 4}) {
        show_document(zoom_index);
        clean_redraw();
        for (int i = 0; i < 30; ++i) {
            SCOPED_TRACE(testing::Message() << "zoom " << zoom_index << ", step " << i);
            // Three steps form a round. The first damages, scrolls and compares, the second only
            // scrolls, and the third scrolls over parts still invalid from the second before it
            // compares.
            if (i % 3 == 0) {
                Rect damaged;
                mtb_intersect_rect(random_rect(window_height, window_width), document->view.visible_picture, damaged);
                // The ruined pixels travel with the scroll. If the invalid area stayed behind, the
                // update would miss them and they would remain in view.
                spoil(damaged);
                PortScope port(window);
                mtb_invalidate_rect(damaged);
            }
            // Both distances run from -100 to 99, so moves go in all directions, diagonals
            // included.
            scroll_picture_by(*document, random_below(200) - 100, random_below(200) - 100);
            if (i % 3 == 1)
                continue;               // two moves before the window is drawn again
            update();
            const Pixels scrolled = picture_pixels();
            // Redraws the same position from scratch as the reference for what scrolling and
            // updating produced.
            clean_redraw();
            ASSERT_TRUE(equal(scrolled, picture_pixels()));
        }
    }
}

TEST_F(Scrolling, KeepsWhatIsInvalidOutsideThePicture)
{
    const Rect scroll_bar = make_rect(0, window_width - 15, window_height, window_width);
    PortScope port(window);
    window->update_region = {};
    mtb_invalidate_rect(scroll_bar);
    scroll_picture_by(*document, 10, 20);
    Region missing;
    mtb_rect_region(missing, scroll_bar);
    // Takes the update region away from the strip. What is left would be the part that the scroll
    // had wrongly dropped, so it must be empty.
    mtb_difference_region(missing, window->update_region, missing);
    EXPECT_TRUE(mtb_empty_region(missing));
}

TEST_F(Scrolling, RulersTakeRoomAndMove)
{
    // Vertical comes first: row 100, column 5, near the left edge.
    constexpr Point in_ruler = {100, 5};
    const auto shown = [&](const Pixels& all) { return all[in_ruler.v * window_width + in_ruler.h]; };
    show_document(4);                           // the picture fills the window
    EXPECT_NE(shown(clean_redraw()), 0xFF00FFu);

    document->rulers.shown = true;
    // The redraw no longer paints the picture at this point, so the background color shows there.
    EXPECT_EQ(shown(clean_redraw()), 0xFF00FFu);
    // Moves by 10 vertically, so the ruler at the left edge has to be drawn again.
    scroll_picture_by(*document, 0, 10);
    EXPECT_TRUE(mtb_point_in_region(in_ruler, window->update_region));
}

TEST_F(Scrolling, StopsAtTheEdgeOfTheScrollSpace)
{
    show_document(0);
    const PictureView& view = document->view;
    // The margin is four fifths of the window's width without the 15 columns at its right. It lies
    // on both sides of the picture, hence twice in the scroll space.
    EXPECT_EQ(view.horizontal_margin, (window_width - 15) * 4 / 5);
    EXPECT_EQ(view.scroll_space, (LongRect{0, 0, height + 2 * view.vertical_margin, width + 2 * view.horizontal_margin}));
    scroll_picture_by(*document, -5000, -5000);
    EXPECT_EQ(position(), ScrollPoint{});
    // Emptied so that the next check sees only what the following call adds. At the edge a further
    // step of -1 must invalidate nothing.
    window->update_region = {};
    scroll_picture_by(*document, -1, 0);
    EXPECT_TRUE(mtb_empty_region(window->update_region));
    scroll_picture_by(*document, 5000, 7);
    // The vertical 7 is taken as it is, while the horizontal 5000 is cut so that the content ends
    // exactly at the right edge of the space.
    EXPECT_EQ(position(), (ScrollPoint{7, view.scroll_space.right - rect_width(view.content)}));
    // A jump beyond the window moves no pixels.
    EXPECT_EQ(window->update_region.bounds, view.content);
}

TEST_F(Scrolling, AQuickClickOfTheHandCentersThePicture)
{
    // Centering needs both a short time and a short way: 480 ms and 2 pixels still count, 500 ms
    // or 3 pixels do not.
    const struct { const char* what; int distance; uint32_t ms; bool centers; } cases[] = {
        {"a quick click", 2, 480, true},
        {"a click held", 2, 500, false},
        {"a short drag", 3, 480, false},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        show_document(0);
        // Moves the view off the center first, as a centered picture would make the check at the
        // end meaningless.
        scroll_picture_by(*document, 30, 40);
        const ScrollPoint before = position();
        Event press;
        press.where = {100, 100};
        begin_grabber_scroll(press);
        // Only c.distance is expected as scroll, so 20 and 40 are just the offset between these
        // coordinates and those of the press.
        Desktop::move(20 + 100 + c.distance, 40 + 100);
        track_grabber_scroll();
        EXPECT_EQ(position().h, before.h - c.distance);     // the picture follows the hand
        // The clock moves on before the release, so the whole time counts as holding the button.
        Desktop::ms += c.ms;
        end_grabber_scroll();
        const PictureView& view = document->view;
        // The division comes before the scaling, so the center is a whole pixel: a width of 301
        // gives 150.
        const bool is_centered = view.scroll_origin == FixedPoint{width / 2 * fixed_one, height / 2 * fixed_one};
        EXPECT_EQ(is_centered, c.centers);
    }
}

TEST_F(Scrolling, MeasuresPictures)
{
    const Rect one = make_rect(0, 0, 1, 1), two_tiles = make_rect(0, 119, 1, 121);
    // The counts fit one extra tile each way: a single tile gives 2 * 2 = 4. Columns 119 and 120
    // lie in different tiles, which gives 2 * 3 = 6.
    EXPECT_EQ(count_tiles_in_rect(*document, &one), 4);
    EXPECT_EQ(count_tiles_in_rect(*document, &two_tiles), 6);
    EXPECT_EQ(count_tiles_in_rect(*document, nullptr), 4 * 4);
    // Sticks out at the top, right and bottom. Only those sides are cut, and the left side stays
    // at 10.
    document->wet.active_rect = make_rect(-5, 10, 400, 400);
    clip_update_rect_to_picture(*document);
    EXPECT_EQ(document->wet.active_rect, make_rect(0, 10, height, width));

    // Read before the margins are filled, to show that the filling leaves the last column of the
    // picture alone.
    const uint32_t last = get_picture_pixel(*document, width - 1, 0);
    fill_tile_margins(*document);
    uint32_t beyond[2];
    // Two pixels are read across the right edge: the last of the picture and the first of the
    // margin, which must be opaque paper.
    read_tiled_row(document->image, 0, width - 1, beyond);
    EXPECT_EQ(beyond[0], last);
    EXPECT_EQ(beyond[1], paper_color | 0xFF000000);
    read_tiled_row(document->image, height, 0, beyond);
    EXPECT_EQ(beyond[0], paper_color | 0xFF000000);
}

}  // namespace
