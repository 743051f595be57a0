/*
 * Works the color page of the art materials palette with a simulated mouse and checks the outcome
 * in the active color, in the drawn pixels and in the recorded script text. A test looks a control
 * up by name, queues press, move and release, and lets handle_events run the tracking. Reading a
 * pixel runs the events again, so that pending drawing is done first. Tests that check recorded
 * text empty it with take_recorded just before the step that counts.
 */
#include "color/active_colors.h"
#include "color/color_commands.h"
#include "foundation/basics/random.h"
#include "foundation/sliders/slider.h"
#include "palettes/controls/control_drawing.h"
#include "palettes/kit/bindings.h"
#include "palettes/kit/control_procs.h"
#include "palettes/windows/palette_window.h"
#include "picture/pixels/color_math.h"

#include "support/whole_program.h"

using namespace canvora;

namespace {

struct ColorPageTest : WholeProgram {
    PaletteRecord& palette = *find_palette(art_materials_palette);

    // Searches the current state's objects only, so the answer depends on the layout that is
    // showing. Look controls up again after a layout switch.
    PaletteObject& control(std::string_view name)
    {
        for (const auto& object : palette.current_state->objects) {
            if (object->content_name == name || object->click_name == name || object->command == name)
                return *object;
        }
        throw std::runtime_error("no control " + std::string(name));
    }

    // Points count from the control's top left. The release is there before tracking begins.
    void drag_on(const Rect& bounds, At from, At to)
    {
        const int left = palette.window->origin.h + bounds.left, top = palette.window->origin.v + bounds.top;
        // A second passes before each press, so that two drags in a row are not taken for a double
        // click.
        Desktop::ms += 1000;
        Desktop::press(left + from.x, top + from.y);
        Desktop::move(left + to.x, top + to.y);
        Desktop::release(left + to.x, top + to.y);
        handle_events();
    }
    void tap(std::string_view name, At point) { drag_on(control(name).bounds, point, point); }

    uint32_t shown(const Rect& bounds, int x, int y)
    {
        handle_events();
        return Desktop::pixel(palette.window->origin.h + bounds.left + x, palette.window->origin.v + bounds.top + y) & 0xFFFFFF;
    }
    static int hue() { return int(active_color().hls >> 24); }
};

}  // namespace

TEST_F(ColorPageTest, RingThenTriangleChoosesAColorFromBlack)
{
    // Black has lightness 0, so a new hue leaves the RGB value at 0. The hue must therefore be
    // kept in the hls value, from which the triangle takes its tip color.
    set_active_color(0);
    take_recorded();
    tap("Color Hue Ring", {21, 49});                // red lies at ten o'clock
    EXPECT_EQ(current_color(), 0u);
    EXPECT_NEAR(hue(), 85, 1);
    const uint32_t tip = shown(control("Color Triangle").bounds, 92, 53);
    EXPECT_GT(tip >> 16, 240u);
    EXPECT_LT(tip >> 8 & 255, 20u);

    take_recorded();
    // The release lies beyond the right tip and is held to it: saturation 0xFF, lightness 0x80.
    // The whole drag may record one line, not one for each move.
    drag_on(control("Color Triangle").bounds, {10, 50}, {150, 54});
    EXPECT_EQ(active_color().hls >> 8 & 0xFFFF, 0xFF80u);
    EXPECT_EQ(current_color() >> 16, 255u);
    EXPECT_EQ(shown(control("Current Color").bounds, 10, 10), current_color());
    const std::string recorded = take_recorded();
    EXPECT_EQ(std::ranges::count(recorded, '\n'), 1) << recorded;
}

TEST_F(ColorPageTest, TheRingShowsTheHueThatItChooses)
{
    const Rect ring = control("Color Hue Ring").bounds;
    // Hue runs clockwise from the bottom, 256 steps to a turn, around the middle at {88, 88}. Once
    // the press is on the ring, only the direction counts, so {88, -40} outside it still gives
    // 128.
    const struct { At to; int hue; } cases[] = {{{88, 170}, 0}, {{5, 88}, 64}, {{88, -40}, 128}, {{170, 88}, 192}};
    for (const auto& c : cases) {
        drag_on(ring, {30, 35}, c.to);
        EXPECT_EQ(hue(), c.hue);
    }
    EXPECT_EQ(control("Color Hue Ring").marker_bounds.left, ring.left + 88 - 1 + 73 - 5);
    for (const At point : {At{88, 10}, At{140, 30}, At{30, 140}}) {
        // The pixel is read before the tap, because the tap moves the marker to that part of the
        // ring.
        const uint32_t seen = shown(ring, int(point.x), int(point.y));
        tap("Color Hue Ring", point);
        EXPECT_NEAR(hue(), int(rgb_to_hls(seen) >> 24), 2);
    }
    const int before = hue();
    tap("Color Hue Ring", {3, 3});                  // transparent there
    EXPECT_EQ(hue(), before);
}

TEST_F(ColorPageTest, TheTriangleHoldsDragsToItsEdges)
{
    // White is the top left corner, black the bottom left one and the full hue the right tip. A
    // point outside goes to the nearest point of the edge: {61, 4} lands about half way from white
    // to the tip, so lightness is 255 * 3 / 4 = 191.
    const struct { const char* what; At to; int saturation, lightness; } cases[] = {
        {"beyond white", {-9, -9}, 0, 255},
        {"beyond black", {-9, 140}, 0, 0},
        {"left of the middle", {-9, 54}, 0, 128},
        {"half way to the hue", {47, 54}, 126, 128},
        {"above the upper edge", {61, 4}, 255, 191},
        {"below the lower edge", {61, 104}, 255, 64},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        drag_on(control("Color Triangle").bounds, {20, 50}, c.to);
        EXPECT_NEAR(int(active_color().hls >> 16 & 255), c.saturation, 1);
        EXPECT_NEAR(int(active_color().hls >> 8 & 255), c.lightness, 1);
    }
}

TEST_F(ColorPageTest, TheTrianglePictureFollowsItsFormula)
{
    set_active_color(0x2080C0);
    handle_events();
    const Pic& picture = *control("Color Triangle").pictures[main_picture];
    for (int row = 0; row < 107; ++row) {
        // Last column inside the triangle: 0 in rows 0 and 106, 93 in row 53. Where it is 0 the
        // saturation is taken as 0, which avoids a division by zero.
        const int last = std::min(row, 106 - row) * 93 / 53;
        for (int column = 0; column <= last; ++column) {
            const uint32_t hls = uint32_t(hue()) << 24 | uint32_t(last ? column * 255 / last : 0) << 16 |
                                 uint32_t((106 - row) * 255 / 106) << 8;
            ASSERT_EQ(picture.pixels[size_t(row * 94 + column)], hls_to_rgb(hls)) << row << ' ' << column;
        }
    }
    // The right end of row 0 lies outside the triangle, which a top byte of 255 marks.
    EXPECT_EQ(picture.pixels[93] >> 24, 255u);
}

TEST_F(ColorPageTest, SwatchesChooseWhichColorIsChanged)
{
    set_active_color(0x336699);
    const Rect current = control("Current Color").bounds, background = control("Background Color").bounds;
    // Column 1 belongs to the swatch's frame, which is black on the chosen swatch and has the
    // swatch's own color on the other.
    EXPECT_EQ(shown(current, 1, 10), 0u);
    EXPECT_EQ(shown(background, 1, 10), background_color());

    tap("Background Color", {10, 10});
    EXPECT_EQ(shown(current, 1, 10), 0x336699u);
    EXPECT_EQ(shown(background, 1, 10), 0u);
    take_recorded();
    drag_on(control("Color Triangle").bounds, {20, 50}, {-9, 140});
    EXPECT_EQ(take_recorded(), "background_color red 0 green 0 blue 0\n");

    tap("Swap Colors", {10, 10});
    EXPECT_EQ(current_color(), 0u);
    EXPECT_EQ(background_color(), 0x336699u);
}

TEST_F(ColorPageTest, VariedSwatchesLeaveTheRandomNumbersOfStrokesAlone)
{
    set_active_color(0xC04020);
    set_random_state(4711);
    set_color_variability(Variability::hue, fixed_one / 4);
    const Rect swatch = control("Current Color").bounds;
    EXPECT_NE(shown(swatch, 10, 10), shown(swatch, 11, 10));
    // Neighboring pixels of the swatch differ, yet drawing them must not advance the seed that was
    // set above.
    EXPECT_EQ(random_seed(), 4711);
}

TEST_F(ColorPageTest, TheOtherLayoutsHaveAStripAndSliders)
{
    run("Compact Colors");
    ASSERT_EQ(palette.current_state_number, compact_color_page);
    drag_on(control("Horizontal Hue Picker").bounds, {50, 5}, {400, 5});
    EXPECT_EQ(hue(), 255);

    run("RGB Colors");
    ASSERT_EQ(palette.current_state_number, rgb_color_page);
    set_active_color(0x102030);
    drag_on(control("Set Green").slider->track, {40, 2}, {300, 2});
    EXPECT_EQ(current_color(), 0x10FF30u);

    switch_palette_state(palette, 2, false);
    run("Standard Colors");
    EXPECT_EQ(palette.current_state_number, 2);
}
