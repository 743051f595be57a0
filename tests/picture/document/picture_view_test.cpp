/*
 * Checks the conversion between picture and window coordinates for points, lengths and rectangles,
 * in enlarged, reduced and turned views. `view_at` ties one picture point to the middle of the
 * window, so an expected value is the scaled distance from that point, added to the middle.
 * `turned_view` puts a quarter turn on top. `Point` takes the vertical coordinate first, the
 * fixed-point origins the horizontal one.
 */
#include "picture/document/picture_view.h"

#include <gtest/gtest.h>

using namespace canvora;

// A window of 500 x 400 that shows picture point (300, 200) in its middle.
static PictureView view_at(int zoom_index)
{
    PictureView view;
    view.zoom_index = zoom_index;
    view.content = make_rect(0, 0, 400, 500);
    view.window_origin = {250 * fixed_one, 200 * fixed_one};
    view.scroll_origin = {300 * fixed_one, 200 * fixed_one};
    return view;
}

static PictureView turned_view(int quarter_turns)
{
    static constexpr ViewMatrix turns[] = {
        {}, {0, fixed_one, -fixed_one, 0}, {-fixed_one, 0, 0, -fixed_one}, {0, -fixed_one, fixed_one, 0}};
    PictureView view = view_at(0);
    const ViewMatrix& m = turns[quarter_turns];
    view.rotated = true;
    view.rotation = m;
    view.forward = {double(m.xx) / fixed_one, double(m.xy) / fixed_one, double(m.yx) / fixed_one, double(m.yy) / fixed_one};
    // The inverse of a rotation is its transpose, so xy and yx change places.
    view.inverse = {m.xx, m.yx, m.xy, m.yy};
    return view;
}

TEST(PictureView, MapsPointsAtEveryZoom)
{
    // Index 0 is actual size, -1 halves, 2 enlarges three times. The steps grow toward the ends:
    // at -8 twelve picture pixels make one window pixel, and at 8 one becomes twelve, so 199 lands
    // at 200 - 12 = 188.
    const struct { int zoom_index; Point picture, window; } cases[] = {
        {0, {7, 11}, {7, -39}},
        {-1, {100, 301}, {150, 250}},           // half a pixel is rounded down
        {-8, {200 + 12, 300 - 12}, {201, 249}},
        {2, {201, 300}, {203, 250}},
        {8, {199, 301}, {188, 262}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.zoom_index);
        EXPECT_EQ(picture_to_window_point(view_at(c.zoom_index), c.picture), c.window);
    }
    for (int zoom_index = 0; zoom_index <= max_zoom_index; ++zoom_index) {
        const PictureView view = view_at(zoom_index);
        for (int16_t x = 250; x < 350; ++x)     // there and back is exact unless the view is reduced
            EXPECT_EQ(window_point_to_picture_point(view, picture_to_window_point(view, {x, x})), (Point{x, x}));
    }
}

TEST(PictureView, RoundsWholePixelsDownButForgivesDivisions)
{
    PictureView view;
    view.zoom_index = 0;
    // The result is as if 15 of 65536 parts were added before rounding down: 0xFFF0 stays below 1
    // and -1 becomes 0, while 0xFFF1 reaches 1 and -16 still falls to -1.
    EXPECT_EQ(picture_fixed_to_window_point(view, {0xFFF0, -1}), (Point{0, 0}));
    EXPECT_EQ(picture_fixed_to_window_point(view, {0xFFF1, -16}), (Point{-1, 1}));
}

TEST(PictureView, RoundsReducedLengthsUp)
{
    // Three to one: 7 / 3 is rounded up to 3, and a negative length goes away from zero likewise.
    EXPECT_EQ(picture_to_window_length(view_at(-2), 7), 3);
    EXPECT_EQ(picture_to_window_length(view_at(-2), -7), -3);
    EXPECT_EQ(window_to_picture_length(view_at(-2), 7), 21);
    EXPECT_EQ(window_to_picture_length(view_at(2), 7), 3);
    // 5000 * 12 = 60000 is held at the largest 16-bit value.
    EXPECT_EQ(picture_to_window_length(view_at(8), 5000), 32767);
    EXPECT_EQ(get_view_pixel_size(view_at(-2)), 3 * fixed_one);
    EXPECT_EQ(get_view_pixel_size(view_at(3)), fixed_one / 4);
    EXPECT_EQ(get_zoom_reduction(view_at(3)), fixed_one);
}

TEST(PictureView, KeepsFarEdgesOnTheirSide)
{
    PictureView view = view_at(8);
    view.scroll_origin = {3000 * fixed_one, 200 * fixed_one};
    // The left edge would be -3000 * 12 + 250 = -35750 and the right one 36250. Cut to 16 bits
    // they would change sign and swap sides, so they are held at the limits.
    EXPECT_EQ(picture_to_window_rect(view, make_rect(0, 0, 400, 6000)), make_rect(-2200, -32767, 2600, 32767));
    const Corners corners = picture_rect_corners_to_window(view, make_rect(0, 0, 400, 6000));
    EXPECT_LT(corners[0].x, 0);
    EXPECT_GT(corners[1].x, 0);
}

TEST(PictureView, TurnsAboutTheScrollOrigin)
{
    for (int turns = 0; turns < 4; ++turns) {
        SCOPED_TRACE(turns);
        const PictureView view = turned_view(turns);
        EXPECT_EQ(picture_to_window_point(view, {200, 300}), (Point{200, 250}));
        const Point to_the_right = picture_to_window_point(view, {200, 310});
        // The point 10 to the right goes up after one quarter turn, left after two and down after
        // three.
        EXPECT_EQ(to_the_right, (Point{int16_t(turns == 1 ? 190 : turns == 3 ? 210 : 200),
                                       int16_t(turns == 0 ? 260 : turns == 2 ? 240 : 250)}));
        EXPECT_EQ(window_point_to_picture_point(view, to_the_right), (Point{200, 310}));
        // The bounds hold every pixel that the turned rectangle touches.
        const Rect bounds = bounds_of_corners(picture_rect_corners_to_window(view, make_rect(200, 300, 220, 310)));
        // The bounds come out one pixel longer than the side itself, 10 or 20, and an odd number
        // of turns swaps the sides.
        EXPECT_EQ(rect_width(bounds) - 1, turns % 2 ? 20 : 10);
        EXPECT_EQ(rect_height(bounds) - 1, turns % 2 ? 10 : 20);
    }
}
