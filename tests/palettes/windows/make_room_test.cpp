/*
 * Moves palette windows about and checks that they keep clear of each other when a drawer opens, a
 * longer page is chosen or the frame shrinks. A test notes a position, causes the change, undoes
 * it and expects the noted position again. A move by the user in between must win over that
 * return.
 */
#include "palettes/windows/make_room.h"

#include "palettes/drawers/drawer.h"
#include "palettes/windows/palette_window.h"

#include "palettes/palette_hand.h"

using namespace canvora;

using MakingRoom = PaletteHand;

TEST_F(MakingRoom, AnOpenDrawerPushesThePaletteBelowAndLetsItBack)
{
    PaletteRecord& brushes = *find_palette(brushes_palette);
    Window* objects = find_palette(objects_palette)->window;
    // Measured anew at each call, so equal gaps mean the lower window moved by as much as the
    // upper frame grew.
    const auto gap = [&] { return window_frame(objects).top - window_frame(brushes.window).bottom; };
    const int first_gap = gap(), first_top = objects->origin.v;
    open_drawer(brushes, true);
    EXPECT_EQ(gap(), first_gap);
    close_open_drawer(brushes);
    EXPECT_EQ(objects->origin.v, first_top);

    open_drawer(brushes, true);
    toggle_palette(&brushes);
    EXPECT_EQ(objects->origin.v, first_top) << "the drawer went with its palette";
    toggle_palette(&brushes);
    EXPECT_EQ(gap(), first_gap);
    mtb_move_window(objects, 300, 300, false);
    close_open_drawer(brushes);
    EXPECT_EQ(objects->origin.v, 300) << "where the user put it meanwhile";
}

TEST_F(MakingRoom, APaletteRisesToShowItsWholePage)
{
    // At 930 the window must rise for page 2 until its bottom meets the screen's; going back to
    // page 0 returns it to 930.
    constexpr int floaters_page = 2, low = 930;
    PaletteRecord& objects = *find_palette(objects_palette);
    switch_palette_state(objects, 0, false);
    mtb_move_window(objects.window, 300, low, false);
    switch_palette_state(objects, floaters_page, false);
    EXPECT_EQ(window_frame(objects.window).bottom, screen_rect().bottom);
    switch_palette_state(objects, 0, false);
    EXPECT_EQ(objects.window->origin.v, low);
}

TEST_F(MakingRoom, InASmallFramePalettesStandBesideEachOther)
{
    const Point first = find_palette(objects_palette)->window->origin;
    const auto resize_frame = [](Point size) {
        host::inject(Desktop::input(host::Kind::resize, size.h, size.v));
        handle_events();
    };
    for (const Point size : {Point{800, 1280}, Point{640, 1000}, Point{600, 800}, Point{480, 640}}) {
        resize_frame(size);
        for (const PaletteRecord* palette : all_palettes()) {
            if (!palette->window->visible)
                continue;
            SCOPED_TRACE(palette->name + " at " + std::to_string(size.h));
            const Rect frame = window_frame(palette->window);
            // Asks which window lies at two points near the left edge. Another palette covering
            // either point would be returned instead.
            for (const int below : {5, 50}) {       // the title, the first controls
                Window* there = nullptr;
                mtb_find_window({int16_t(frame.top + below), int16_t(frame.left + 20)}, there);
                EXPECT_EQ(there, palette->window) << below;
            }
        }
    }
    // The drawer opens in the smallest frame and closes in the big one, so the return must outlast
    // a resize.
    open_drawer(*find_palette(brushes_palette), true);
    resize_frame({1000, 1600});
    close_open_drawer(*find_palette(brushes_palette));
    EXPECT_EQ(find_palette(objects_palette)->window->origin, first);
}
