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
    constexpr int floaters_page = 2, low = 930;
    PaletteRecord& objects = *find_palette(objects_palette);
    switch_palette_state(objects, 0, false);
    mtb_move_window(objects.window, 300, low, false);
    switch_palette_state(objects, floaters_page, false);
    EXPECT_EQ(window_frame(objects.window).bottom, screen_rect().bottom);
    switch_palette_state(objects, 0, false);
    EXPECT_EQ(objects.window->origin.v, low);
}
