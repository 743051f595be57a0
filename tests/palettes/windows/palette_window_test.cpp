/*
 * Drives palette windows through taps, drags and menu commands and checks pages, folding,
 * snapping, tearing off, cleaning up and tips. A page belongs to one window at a time: tearing it
 * off disables its tab in the home palette, and closing or redocking the torn-off window gives the
 * same page object back. Many expectations build on the state left by the step before, so the
 * order within a test matters.
 */
#include "palettes/windows/palette_window.h"

#include "brush/paper/paper_library.h"
#include "foundation/basics/rects.h"
#include "palettes/drawers/drawer.h"
#include "palettes/windows/palette_tips.h"
#include "palettes/windows/torn_off_pages.h"
#include "shell/events/event_loop.h"
#include "shell/preferences/preferences.h"

#include "palettes/palette_hand.h"

using namespace canvora;

using PaletteWindows = PaletteHand;

TEST_F(PaletteWindows, TabsSwitchPagesAndTheCurrentOneFolds)
{
    PaletteRecord& art = art_materials();
    tap(tab(paper_page));
    EXPECT_EQ(art.window->title, "Art Materials:Paper");
    EXPECT_TRUE(tab(paper_page).selected);
    EXPECT_FALSE(tab(1).selected);

    // A second tap on the selected tab folds the palette and takes the page name off the title.
    // The page is remembered, so unfolding brings paper_page back.
    tap(tab(paper_page));
    EXPECT_EQ(art.window->title, "Art Materials");
    EXPECT_EQ(rect_height(art.window->port_rect), art.height);
    toggle_palette_collapsed(art);
    EXPECT_EQ(art.current_state_number, paper_page);

    // The first tab stands for whichever color page the layout asks for, so with rgb a tap on tab
    // 1 ends at rgb_color_page. Changing pages also closes the open drawer.
    general_prefs.color_layout = ColorLayout::rgb;
    open_drawer(art, false);
    tap(tab(1));
    EXPECT_EQ(art.current_state_number, rgb_color_page);
    EXPECT_FALSE(shown_open_drawer(art));

    switch_palette_state(art, 77, true);
    EXPECT_EQ(art.current_state_number, rgb_color_page) << "there is no such page";
}

TEST_F(PaletteWindows, FoldToTheirCollapsedHeight)
{
    PaletteRecord& tools = *find_palette(tools_palette);
    toggle_palette_collapsed(tools);
    EXPECT_EQ(rect_height(tools.window->port_rect), tools.collapsed_height);
    EXPECT_FALSE(tools.window->zoomed);
    toggle_palette_collapsed(tools);
    EXPECT_EQ(rect_height(tools.window->port_rect), tools.height);
}

TEST_F(PaletteWindows, SnapToCornersWithinFifteenPixels)
{
    PaletteRecord &tools = *find_palette(tools_palette), &brushes = *find_palette(brushes_palette);
    mtb_move_window(tools.window, 600, 400, false);
    // The resting places beside tools, which stands at h 600, v 400: 16 past its height when
    // below, and 4 away at either side.
    const int below = 400 + tools.height + 16, right = 600 + tools.width + 4, left = 600 - brushes.width - 4;
    // Both axes must be less than 16 off for a snap. At 615 the window is 15 off both ways and
    // jumps to 600; at 616 it stays, though its vertical place is already exact. The side cases
    // are off by 3 and 5, and by 9 and 9.
    const struct { const char* what; int h, v, snapped_h, snapped_v; } cases[] = {
        {"below, 15 off", 615, below - 15, 600, below},
        {"below, 16 off", 616, below, 616, below},
        {"at the right",  right + 3, 395, right, 400},
        {"at the left",   left - 9, 409, left, 400},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        mtb_move_window(brushes.window, c.h, c.v, false);
        snap_palette_window(brushes);
        // Point takes the vertical value first, while the table lists the horizontal one first.
        EXPECT_EQ(brushes.window->origin, (Point{int16_t(c.snapped_v), int16_t(c.snapped_h)}));
    }
}

TEST_F(PaletteWindows, ATabDraggedOutTearsItsPageOffUntilThatIsClosed)
{
    PaletteRecord& art = art_materials();
    const PaletteState& page = *find_palette_state(art, paper_page);
    const PaletteObject& scale = *find_bound_slider("Paper Scale");
    const Rect place = scale.bounds;
    const int height = page.height;

    // Page 1 is the current page here, and dragging the current tab tears nothing off.
    drag_between(middle(tab(1)), {300, 700});
    EXPECT_FALSE(find_torn_off_page(art_materials_palette, 1)) << "the selected tab stays";
    drag_between(middle(tab(paper_page)), {300, 700});
    PaletteRecord* torn_off = find_torn_off_page(art_materials_palette, paper_page);
    ASSERT_TRUE(torn_off);
    EXPECT_TRUE(tab(paper_page).disabled);
    EXPECT_EQ(torn_off->window->title, "Art Materials:Paper");
    // Bounds count from the window's own top, so the slider moves up by art.height - 14 when its
    // page leaves the tabs behind. Closing the window must put this back exactly.
    EXPECT_EQ(place.top - scale.bounds.top, art.height - 14) << "its menu takes the place of the tabs";

    tap(bound("Paper Invert Grain", ControlKind::check_box));
    EXPECT_TRUE(paper_choice.inverted);
    // Choosing a page that is torn off leaves the home palette on page 1 and brings the torn-off
    // window to the front instead.
    switch_palette_state(art, paper_page, true);
    EXPECT_EQ(art.current_state_number, 1);
    EXPECT_EQ(mtb_front_window(), torn_off->window);

    open_drawer(*torn_off, false);
    // Read after the drawer opens, so that the tap still meets the close box if opening moved the
    // window. The box lies above the origin, hence v - 8.
    const Point origin = torn_off->window->origin;
    tap(Point{int16_t(origin.v - 8), int16_t(origin.h + 7)});       // the close box
    EXPECT_FALSE(find_torn_off_page(art_materials_palette, paper_page));
    EXPECT_EQ(scale.bounds, place);
    EXPECT_EQ(page.height, height);
    tap(tab(paper_page));
    EXPECT_EQ(art.current_state, &page);
}

TEST_F(PaletteWindows, ShowCommandsOpenOneWindowForAPage)
{
    // Three commands add two windows, because the second "Show Size Palette" brings the first
    // one's window forward.
    const size_t palettes = palette_ring.size();
    run("Show Size Palette");
    run("Show Spacing Palette");
    run("Show Size Palette");
    EXPECT_EQ(palette_ring.size(), palettes + 2);
    EXPECT_EQ(mtb_front_window()->title, "Brush Controls:Size");

    PaletteRecord& art = art_materials();
    tap(tab(paper_page));
    open_drawer(art, false);
    // Tears off the page that is showing, with a drawer open. The home palette is left with no
    // current page until the page is redocked and its tab tapped again.
    show_palette_page(art, art, paper_page);
    EXPECT_EQ(art.current_state, nullptr);
    redock_palette_state(*find_torn_off_page(art_materials_palette, paper_page));
    tap(tab(paper_page));
    EXPECT_EQ(art.current_state_number, paper_page);
    EXPECT_TRUE(tab(paper_page).selected);
}

TEST_F(PaletteWindows, ShowingOneWhileAllAreHiddenClosesTheOthers)
{
    run("Show Size Palette");
    run("Toggle Palettes");
    // Showing one palette while all are hidden must not bring the others back. The torn-off size
    // page goes home too, as the last line checks by finding page 1 in its palette again.
    run("Toggle Tools Palette");
    for (const PaletteRecord* palette : all_palettes())
        EXPECT_EQ(palette_visible(palette), palette->palette_id == tools_palette) << palette->name;
    EXPECT_TRUE(find_palette_state(*find_palette(brush_controls_palette), 1));
}

TEST_F(PaletteWindows, CleanUpFoldsThemIntoAColumn)
{
    PaletteRecord &tools = *find_palette(tools_palette), &brushes = *find_palette(brushes_palette);
    run("Show Size Palette");
    run("Toggle Tools Palette");
    open_drawer(brushes, true);
    run("Clean Up Palettes");
    EXPECT_FALSE(find_torn_off_page(brush_controls_palette, 1));
    EXPECT_TRUE(palette_visible(&tools));
    EXPECT_FALSE(palette_visible(find_palette(brush_controls_palette)));
    // Tools stands first, its right edge 4 short of the 1600 wide screen. Each following origin is
    // the one above plus that window's height plus 17; brushes counts with its collapsed height,
    // since it was folded.
    EXPECT_EQ(tools.window->origin, (Point{56, int16_t(1600 - tools.width - 4)}));
    EXPECT_EQ(brushes.window->origin.v, 56 + tools.height + 17);
    EXPECT_EQ(rect_height(brushes.window->port_rect), brushes.collapsed_height);
    EXPECT_EQ(art_materials().window->origin.v, brushes.window->origin.v + brushes.collapsed_height + 17);
    EXPECT_EQ(art_materials().current_state, nullptr);
    EXPECT_EQ(find_palette(controls_palette)->window->origin, (Point{1000 - 62 - 4, 4}));
}

TEST_F(PaletteWindows, NewPicturesOpenBetweenThem)
{
    const Rect frame = window_frame(new_document(3000, 2000).window);
    // With palettes showing, the new window keeps 84 free at the left, 90 at the bottom and 260 at
    // the right, giving the frame 26, 84, 910, 1340. With them hidden it takes the whole desktop.
    EXPECT_EQ(frame, make_rect(26, 84, 1000 - 90, 1600 - 260));
    run("Toggle Palettes");
    EXPECT_EQ(window_frame(new_document(3000, 2000).window), mtb_get_desktop_region().bounds);
}

TEST_F(PaletteWindows, ATipOpensAfterElevenTicksOfRest)
{
    // Starting on a full second makes the conversion between milliseconds and ticks come out the
    // same in every run.
    Desktop::ms = Desktop::ms / 1000 * 1000 + 1000;
    const uint32_t start = Desktop::ms;
    const auto look = [&](Point where, uint32_t ticks) {
        // Sixty ticks make a second, and the division rounds up so that the tick has really been
        // reached: 10 ticks give 167 ms, where 166 would still be tick 9.
        Desktop::ms = start + (ticks * 1000 + 59) / 60;
        Event event;
        event.where = where;
        adjust_cursor(event);
        return palette_tip_window() ? palette_tip_window()->title : std::string();
    };
    const Point brush = middle(*find_palette_object(*find_palette(tools_palette), 4));
    EXPECT_EQ(look(brush, 0), "");
    EXPECT_EQ(look(brush, 10), "");
    EXPECT_EQ(look(brush, 11), "Brush (B)");
    // Moving by a single pixel closes the tip at once, and the rest has to begin again.
    EXPECT_EQ(look({int16_t(brush.v + 1), brush.h}, 12), "");

    const DrawerItem& item = find_library_drawer("Brush")->items[4];    // at the edge of the screen
    look(middle(*item.slot_button), 20);
    // The first look brings the pointer to the button and the second, 20 ticks later, finds it
    // resting there. The tip must then be kept inside the right edge of the screen.
    ASSERT_EQ(look(middle(*item.slot_button), 40), item.name);
    EXPECT_LE(window_frame(palette_tip_window()).right, screen_rect().right);
    const Point tip = palette_tip_window()->origin;
    EXPECT_EQ(look({int16_t(tip.v + 3), int16_t(tip.h + 3)}, 41), "") << "the pointer jumped onto the tip";

    general_prefs.color_layout = ColorLayout::compact;
    run("Toggle Tooltips");
    look(brush, 50);
    EXPECT_EQ(look(brush, 100), "");
    // Loading the preferences again must undo neither the tips being off nor the layout changed
    // just before the command.
    load_general_prefs();
    EXPECT_FALSE(tips_enabled());
    EXPECT_EQ(general_prefs.color_layout, ColorLayout::compact);
}
