#include "brush/automatic/contours.h"
#include "brush/automatic/thick_segments.h"
#include "brush/dabs/dab.h"
#include "foundation/basics/random.h"
#include "picture/undo/undo.h"
#include "platform/base/time.h"
#include "platform/windows/events.h"

#include "brush/brush_in_hand.h"
#include "picture/tiles/tile_ring.h"
#include "platform/windows/input.h"

#include <random>

using namespace canvora;
using AutoPainting = BrushInHand;

TEST_F(AutoPainting, AutoCloneIsPacedEndsAtAClickAndReplays)
{
    new_source(200, 200);
    Picture& document = new_document(200, 200);
    use_brush(clone_flat_method, 4);
    static uint32_t now = 0;
    set_tick_source([] { return now; }, [](uint32_t ticks) {
        if ((now += ticks) == 60)
            mtb_post_event(mouse_down, 0);
    });
    set_random_state(9);
    take_recorded();
    run("Auto Clone");
    const std::string script = take_recorded();
    // One second: half of the 796 dabs that cover the picture.
    EXPECT_EQ(script, "auto_clone 398\n");
    EXPECT_TRUE(mtb_get_event_queue().empty());
    EXPECT_TRUE(document.changed);
    const Pixels live = pixels();
    for (int i = 0; i < 200 * 200; ++i)
        ASSERT_TRUE(live[size_t(i)] == 0xFFFFFF || live[size_t(i)] == at(i % 200, i / 200));

    run("Undo");
    ASSERT_TRUE(play("auto_clone 0"));
    EXPECT_TRUE(pixels() == Pixels(live.size(), 0xFFFFFF));
    ASSERT_TRUE(play("start_random 9\n" + script));
    EXPECT_TRUE(pixels() == live);
}

TEST_F(AutoPainting, AutoCloneInCellsReplaysWhereverItWasStopped)
{
    new_document(900, 700);
    use_brush(cover_soft_method, 9);
    tile_pool_limit = 30;
    ASSERT_TRUE(open_swap_file());
    release_tiles_for_bytes((tiles_in_pool - tile_pool_limit) * tile_bytes);
    static uint32_t now = 0, stop = 0;
    set_tick_source([] { return now; }, [](uint32_t ticks) {
        if ((now += ticks) == stop)
            host::inject(Desktop::input(host::Kind::focus));        // the user turns to another program
    });
    for (const uint32_t ticks : {20, 90}) {
        stop = now + ticks;
        set_random_state(9);
        take_recorded();
        run("Auto Clone");
        input.app_events.clear();
        const std::string script = take_recorded();
        EXPECT_TRUE(script.starts_with("auto_clone -")) << script;
        const Pixels live = pixels();
        run("Undo");
        ASSERT_TRUE(play("start_random 9\n" + script));
        EXPECT_TRUE(pixels() == live) << ticks;
        run("Undo");
    }
    take_recorded();
    ASSERT_TRUE(play("auto_clone 1"));
    EXPECT_EQ(take_recorded(), "auto_clone 0\n") << "too few for one in each cell";
}

TEST_F(AutoPainting, ACancelledAutoSwirlenLeavesNoTrace)
{
    new_source(200, 200);
    Picture& document = new_document(200, 200);
    use_brush(cover_soft_method, 2);
    const Pixels before = pixels();
    const int32_t seed = random_seed();
    take_recorded();
    static uint32_t now = 0;
    static bool pressed = false;
    set_tick_source([] {
        if (current_picture->changed && !std::exchange(pressed, true))
            Desktop::key(47, '.', host::control);
        return ++now;
    });
    run("Auto Swirlen");
    EXPECT_TRUE(pressed);
    EXPECT_TRUE(pixels() == before);
    EXPECT_FALSE(document.changed || is_enabled("Undo") || is_enabled("Redo"));
    EXPECT_EQ(random_seed(), seed);
    EXPECT_EQ(take_recorded(), "");
}

TEST_F(AutoPainting, AutoSwirlenLaysItsDabsAlongTheEdges)
{
    fill(new_source(200, 200), [](int x, int) { return x / 20 % 2 ? 0xFF303030 : 0xFFC0C0C0; });
    new_document(200, 200);
    ASSERT_TRUE(play("variant \"Canvora Brushes\" \"Cloners\" \"Short Strokes\"\nauto_swirlen"));
    int across = 0, down = 0, bare = 0;
    for (int y = 1; y < 200; ++y) {
        for (int x = 1; x < 200; ++x) {
            across += std::abs(int(pixel(x, y) & 255) - int(pixel(x - 1, y) & 255));
            down += std::abs(int(pixel(x, y) & 255) - int(pixel(x, y - 1) & 255));
            bare += pixel(x, y) == 0xFFFFFF;
        }
    }
    EXPECT_GT(across, 2 * down);
    EXPECT_LT(bare, 800);
    run("Undo");
    EXPECT_EQ(pixel(100, 100), 0xFFFFFFu);
}

TEST_F(AutoPainting, WhatCannotBeDoneIsToldAndNotRecorded)
{
    Picture& document = new_document(50, 50);
    clone_source_picture = nullptr;     // as without a library of patterns
    take_recorded();
    run("Auto Swirlen");
    use_brush(clone_soft_method, 4);
    run("Auto Clone");
    use_brush(wet_paint_method, 4);
    run("Auto Clone");
    clone_source_picture = &document;
    run("Auto Swirlen");
    EXPECT_EQ(take_messages().size(), 4u);
    EXPECT_EQ(take_recorded(), "");
    EXPECT_FALSE(document.changed);
}

TEST(Contours, RunAlongEdges)
{
    const struct { bool (*bright)(int x, int y); Fixed angle; } cases[] = {
        {[](int, int) { return false; }, 0},
        {[](int, int y) { return y < 15; }, 0},
        {[](int x, int) { return x > 25; }, 0x8000},
        {[](int x, int y) { return x - y > 5; }, 0xC000},      // falls to the right
    };
    for (const auto& c : cases) {
        BrightnessPlane plane = {40, 40, {}};
        for (int i = 0; i < 1600; ++i)
            plane.values.push_back(c.bright(i % 40, i / 40) ? 200 : 0);
        EXPECT_EQ(contour_angle(plane, 20, 20), c.angle);
    }
}

TEST(Contours, AreBlurredByADisc)
{
    std::mt19937 random(1);
    BrightnessPlane plane = {12, 700, std::vector<uint8_t>(12 * 700)};
    std::ranges::generate(plane.values, [&] { return uint8_t(random()); });
    const auto before = plane.values;
    blur_brightness(plane);
    for (int i = 0; i < 12 * 700; ++i) {
        int sum = 0, count = 0;
        for (int dy = -4; dy <= 4; ++dy)
            for (int dx = -4; dx <= 4; ++dx)
                if (dx * dx + dy * dy <= 16 && ++count)
                    sum += before[size_t(std::clamp(i / 700 + dy, 0, 11) * 700 + std::clamp(i % 700 + dx, 0, 699))];
        ASSERT_EQ(plane.values[size_t(i)], (sum + count / 2) / count) << i;
    }
}

static ThickSegment segment(int x0, int y0, int x1, int y1, int radius)
{
    return {{x0 * fixed_one, y0 * fixed_one}, {x1 * fixed_one, y1 * fixed_one}, radius * fixed_one, radius * fixed_one};
}

TEST_F(AutoPainting, AThickLineCoversByTheDistanceAndDoesNotBuildUp)
{
    Picture& document = new_document(200, 200);
    use_brush(cover_soft_method, 4);
    current_brush.dab.tip_profile = 3;
    set_paint_color(0);
    EXPECT_FALSE(begin_segment_renderer(document, nullptr, true, true));
    auto renderer = begin_segment_renderer(document, new_image_undo_record(document, false, 1), true, true);
    EXPECT_TRUE(mtb_empty_rect(paint_thick_segment(*renderer, segment(5, 5, 5, 5, 10), {})));
    for (const ThickSegment& part : {segment(40, 115, 150, 115, 10), segment(150, 115, 150, 170, 10),
                                     segment(150, 170, 150, 130, 10)})
        paint_thick_segment(*renderer, part, {});
    finish_thick_stroke(*renderer, {});
    for (int y = 90; y < 200; ++y) {
        for (int x = 0; x < 200; ++x) {
            const double distance = std::min(std::hypot(x - std::clamp(x, 40, 150), y - 115),
                                             std::hypot(x - 150, y - std::clamp(y, 115, 170)));
            ASSERT_NEAR(pixel(x, y) & 255, 255 * std::min(distance / 10, 1.0), 1.5) << x << ' ' << y;
        }
    }
    run("Undo");
    EXPECT_EQ(get_picture_pixel(document, 100, 115), 0xFFFFFFFF);
}

TEST_F(AutoPainting, AHardThickLineHasOneSoftPixelAtItsRim)
{
    Pixels buffer(40 * 40);
    set_paint_color(0x102030);
    SegmentRenderer renderer = begin_plain_segment_buffer(buffer, 40, 40);
    ThickSegment line = segment(-20, 20, 90, 20, 5);
    line.start_radius = line.end_radius += fixed_one / 2;
    paint_thick_segment(renderer, line, {.hard_edge = true});
    EXPECT_EQ(finish_thick_stroke(renderer, {.hard_edge = true}), make_rect(15, 0, 26, 40));
    EXPECT_EQ((Pixels{buffer[24 * 40], buffer[25 * 40] >> 24, buffer[26 * 40]}), (Pixels{0xFF102030, 128, 0xFFFFFF}));
}
