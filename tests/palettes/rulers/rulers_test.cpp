/*
 * Tests the layout grid, rulers, guides and snapping, from single rendered grid rows up to whole
 * mouse drags in a document window. The Rulers fixture opens a 400 by 300 document, and its
 * helpers turn picture points into window points through the document's view. That view's
 * transform must be refreshed after a change of zoom or rotation, which zoom() does. Snapping is
 * judged by where strokes, selections and shapes end up, compared with the exact positions of
 * guides and grid lines.
 */
#include "foundation/dialogs/units.h"
#include "palettes/rulers/grid.h"
#include "palettes/rulers/guide_lines.h"
#include "palettes/rulers/snapping.h"
#include "picture/document/object_list.h"
#include "picture/undo/undo.h"
#include "picture/view/canvas_overlays.h"
#include "platform/controls/look.h"
#include "platform/host/host.h"
#include "selection/tools/rectangle_selection.h"
#include "shapes/paths/shape.h"
#include "shell/commands/command_menus.h"
#include "shell/commands/command_table.h"
#include "shell/documents/document_window.h"
#include "shell/preferences/preferences.h"
#include "shell/tools/brush_draw_style.h"
#include "shell/tools/tools.h"
#include "support/whole_program.h"

#include <cmath>
#include <set>

using namespace canvora;

namespace {

// One row of the grid: # on a line, . background, - untouched.
std::string grid_row(const GridSettings& grid, int y, int left, int count, int step = 1)
{
    // The filling value 1 is neither of the grid's colors, so pixels that the renderer skips show
    // up as '-'.
    std::vector<uint32_t> pixels(size_t(count), 1);
    render_grid(grid, make_rect(y, left, y + step, left + count * step), step, pixels.data(), count);
    std::string row;
    for (const uint32_t pixel : pixels)
        row += pixel == grid.line_color ? '#' : pixel == grid.background_color ? '.' : '-';
    return row;
}

TEST(Grid, LinesLieWhereTheirNumbersPutThem)
{
    // With the default spacing of 12, a line of thickness 1 takes the pixel before each multiple:
    // 11, 23 and so on. Thickness 2 takes 11 and 12. Spacing 2.5 from 1000 on puts lines at 1002,
    // 1004, 1007 and 1009. In the reduced case an output pixel covers three picture pixels and is
    // a line if one of them is: the fourth covers 129 to 131, and 131 is 12 * 11 - 1.
    const struct { const char* what; GridSettings grid; int y, left, step; std::string row; } cases[] = {
        {"default", {}, 5, 0, 1, "...........#...........#."},
        {"on a row", {}, 23, 0, 1, "#####"},
        {"thick", {.thickness = 2}, 5, 0, 1, "#..........##..........##"},
        {"fractional spacing", {.spacing_x = 2.5f}, 5, 1000, 1, "..#.#..#.#"},
        {"blocks", {.thickness = 3, .kind = grid_blocks}, 12, 0, 1, "#.........###."},
        {"between blocks", {.thickness = 3, .kind = grid_blocks}, 13, 0, 1, ".............."},
        {"transparent", {.kind = grid_vertical, .transparent = true}, 11, 9, 1, "--#-"},
        {"no kind", {.kind = 7}, 11, 9, 1, "...."},
        {"no spacing", {.spacing_x = 0}, 5, 0, 1, "####"},
        {"a far offset", {.offset_x = 0x1p100f, .spacing_x = 4}, 5, 0, 1, "#...#...#"},
        {"lines that overlap", {.spacing_x = 3, .thickness = 9000}, 5, 0, 1, "####"},
        {"reduced, at a tile's edge", {}, 3, 120, 3, "...#...#"},
    };
    for (const auto& c : cases)
        EXPECT_EQ(grid_row(c.grid, c.y, c.left, int(c.row.size()), c.step), c.row) << c.what;
}

struct Rulers : WholeProgram {
    Picture& document = new_document(400, 300);
    std::vector<Guide>& vertical = document.guides.vertical_guides;

    // The index alone changes nothing in the conversions between picture and window. They need the
    // refreshed transform.
    void zoom(int index)
    {
        document.view.zoom_index = index;
        refresh_view_transform(document);
        handle_events();
    }
    // The picture point under the middle of the top ruler.
    At in_top_ruler(double x) const { return {x, window_point_to_picture_fixed(document.view, {7, 0}).y / 65536.0}; }
    uint32_t shown(int x, int y)
    {
        handle_events();
        const Point at = picture_to_window_point(document.view, {int16_t(y), int16_t(x)});
        return Desktop::pixel(document.window->origin.h + at.h, document.window->origin.v + at.v) & 0xFFFFFF;
    }
    // A guide from the top ruler is vertical and holds an x, one from the left ruler is horizontal
    // and holds a y. Both commands are toggles, so call this once in a test and add further guides
    // with add_guide.
    void snap_to_guides_at(int x, int y)
    {
        add_guide(document, Ruler::top, {.position = x * fixed_one});
        add_guide(document, Ruler::left, {.position = y * fixed_one});
        run("Toggle Guides");
        run("Toggle Snap To Guides");
    }
};

TEST_F(Rulers, IntervalsFollowUnitZoomAndResolution)
{
    // Major intervals grow as the view shrinks or the resolution falls, which keeps ticks some
    // pixels apart. At zoom index -2, a third, 150 pixels take 50 on the screen, and five
    // subdivisions leave 10 for each. The last row checks that a resolution which is not a number
    // still gives a scale.
    const struct { int16_t units; int zoom; float resolution; double major; int subdivisions; } cases[] = {
        {unit_inches, 0, 72, 1, 16}, {unit_inches, -1, 72, 1, 8}, {unit_points, 0, 72, 36, 6}, {unit_pixels, -2, 72, 150, 5},
        {unit_cm, 0, 72, 2, 10},     {unit_inches, 0, 10, 4, 8},  {unit_picas, 0, NAN, 6, 12},
    };
    for (const auto& c : cases) {
        document.rulers.units = c.units;
        document.resolution = c.resolution;
        document.view.zoom_index = c.zoom;
        const RulerScale scale = ruler_scale(document);
        EXPECT_EQ(std::pair(scale.major_units, scale.subdivisions), std::pair(c.major, c.subdivisions)) << &c - cases;
    }
}

TEST_F(Rulers, NumbersOfTheLeftRulerLeaveRoomForTicksAndForEachOther)
{
    run("Toggle Rulers");
    const struct { int units, zoom, origin; std::vector<int> labelled; } cases[] = {    // rows from the first one on
        {unit_pixels, 0, 0, {50, 100}}, {unit_pixels, -1, -1000, {50, 100}}, {unit_picas, 0, -200, {71, 143}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(&c - cases);
        document.rulers.units = int16_t(c.units);
        document.rulers.origin_y = c.origin * fixed_one;
        zoom(c.zoom);
        // Units and origin are written straight into the document, so the window has to be told to
        // draw its rulers again.
        invalidate_window(document.window);
        handle_events();
        const Rect strip = ruler_rect(document, Ruler::left);
        const auto seen = [&](int y, int column) {
            return Desktop::pixel(document.window->origin.h + strip.left + column, document.window->origin.v + y) & 0xFFFFFF;
        };
        std::vector<int> crossing;
        for (int y = strip.top; y < strip.bottom; ++y) {
            // A tick that has a number crosses the whole strip, so an edge color in column 0 finds
            // the labelled rows.
            if (seen(y, 0) == look::edge)
                crossing.push_back(y);
            EXPECT_TRUE(seen(y, 9) == look::raised || seen(y, 9) == look::edge) << y;       // a tick may be there, but no digit
        }
        ASSERT_GE(crossing.size(), 3u);
        EXPECT_EQ(std::vector({crossing[1] - crossing[0], crossing[2] - crossing[0]}), c.labelled);
    }
}

TEST_F(Rulers, GuidesArePulledMovedLockedAndDroppedOutside)
{
    run("Toggle Rulers");
    click(in_top_ruler(200));
    drag({in_top_ruler(60), in_top_ruler(250)});
    ASSERT_EQ(vertical.size(), 2u);
    // The newest guide comes first in the list, so index 0 is the one dropped at 250 and index 1
    // the one clicked at 200.
    EXPECT_TRUE(document.guides.shown && vertical[0].position == 250 * fixed_one);
    EXPECT_TRUE(shown(250, 150) == 0 && shown(60, 150) == 0xFFFFFF);
    drag({{230, 100}, {270, 100}});         // a stroke doesn't wipe it out
    EXPECT_EQ(shown(250, 100), 0u);

    vertical[1].locked = true;
    // The press at 202 takes hold of the locked guide at 200, which must stay, and no new guide
    // may appear at 100.
    drag({in_top_ruler(202), in_top_ruler(100)});
    document.changed = false;
    // Column 402 lies beyond the picture's width of 400, so the guide is removed. That alone must
    // mark the document as changed, which is why the flag was cleared just before.
    drag({in_top_ruler(248), in_top_ruler(402)});
    ASSERT_EQ(vertical.size(), 1u);
    EXPECT_TRUE(vertical[0].position == 200 * fixed_one && document.changed);

    document.rulers = {true, unit_pixels, 3 * fixed_one, 3 * fixed_one, true};
    // With the origin at 3 and ticks 10 apart, ticks lie at -7, 3, 13 and 23. The axes are
    // expected to differ: x is cut toward the origin, so 22 gives 13 and -16 gives -7, while y
    // goes to the nearest tick, so 22 gives 23.
    EXPECT_EQ(snap_to_ruler_ticks({22 * fixed_one, 22 * fixed_one}), (FixedPoint{13 * fixed_one, 23 * fixed_one}));
    EXPECT_EQ(snap_to_ruler_ticks({-16 * fixed_one, -12 * fixed_one}), (FixedPoint{-7 * fixed_one, -7 * fixed_one}));
}

TEST_F(Rulers, ADoubleClickInTheCornerPutsTheOriginBackToBeSaved)
{
    run("Toggle Rulers");
    document.rulers.origin_x = 50 * fixed_one;
    document.changed = false;
    EXPECT_FALSE(is_enabled("Save File"));
    // Both clicks are queued without moving the clock, so that they count as a double click.
    for (int i = 0; i < 2; ++i)
        Desktop::click(document.window->origin.h + 7, document.window->origin.v + 7);
    handle_events();
    EXPECT_EQ(document.rulers.origin_x, 0);
    const MenuChoice save = find_bound_menu_item(command_number("Save File"));
    // Looks at the menu item itself, which must have been enabled again after the change.
    EXPECT_TRUE(mtb_is_menu_item_enabled(mtb_get_menu_handle(save.menu), save.item));
}

TEST_F(Rulers, DialogsChangeOnlyWhatTheUserChanged)
{
    answer_dialog([](Dialog* dialog) {
        EXPECT_EQ(dialog_item_value(dialog, 3), unit_inches);
        set_dialog_item_value(dialog, 3, unit_cm);
        // The returned number is the item that ends the dialog. Here 2 cancels, so the centimeters
        // are dropped, while 1 below accepts.
        return 2;
    });
    run("Ruler Options");
    EXPECT_EQ(document.rulers.units, unit_inches);

    general_prefs.size_unit = unit_inches;
    answer_dialog([](Dialog* dialog) {
        mtb_set_dialog_item_text(dialog, 5, "0.5");
        set_dialog_item_value(dialog, 12, true);
        return 1;
    });
    run("Grid Options");
    // Half an inch at 72 to the inch is 36. The untouched spacing must stay exactly 12: a sixth of
    // an inch has no exact decimal, so reading it back from its text could shift it.
    EXPECT_TRUE(layout_grid.spacing_x == 12 && layout_grid.spacing_y == 36 && layout_grid.thickness == 1);
    run("Toggle Grid");
    EXPECT_EQ(shown(119, 100), 0x8080FFu);
}

TEST_F(Rulers, TheGridsBackgroundVeilsThePicture)
{
    fill_picture_rect(document, whole_picture(document), 0x204061, true, false);
    run("Toggle Grid");
    // Line and background colors are each mixed half and half with the picture. On the line at
    // 119, red is (0x20 + 0x80) / 2 = 0x50. Beside it, with white, it is (0x20 + 0xFF) / 2,
    // rounded to 0x90.
    EXPECT_EQ(shown(119, 100), 0x5060B0u);
    EXPECT_EQ(shown(120, 100), 0x90A0B0u);
}

TEST_F(Rulers, LinesMeetTheGridOrTheGuidesExactlyInAReducedView)
{
    zoom(-4);
    snap_to_guides_at(101, 152);
    add_guide(document, Ruler::top, {.position = 117 * fixed_one});
    brush_draw_style = BrushDrawStyle::straight_lines;
    click({115, 140});
    // Both vertical guides are in reach of 115, and the one at 101 is expected although 117 is
    // nearer. The point must be the guide's own position, not one computed back from coarser
    // screen pixels.
    EXPECT_EQ(last_stroke_point, (FixedPoint{101 * fixed_one, 152 * fixed_one}));
    run("Toggle Grid");
    click({250, 200});
    // Snapping goes to the multiples of the spacing, 12 * 21 and 12 * 17, not to the pixels before
    // them where the lines are drawn.
    EXPECT_EQ(last_stroke_point, (FixedPoint{252 * fixed_one, 204 * fixed_one}));
}

TEST_F(Rulers, GuidesStillSnapInATurnedView)
{
    snap_to_guides_at(201, 152);
    document.view.rotated = true;
    // A turn made from a 3-4-5 triangle: the squares of 4/5 and 3/5 add up to 1, so the view is
    // rotated without being scaled. It takes effect through the zoom() call after it.
    document.view.rotation = {fixed_one * 4 / 5, -fixed_one * 3 / 5, fixed_one * 3 / 5, fixed_one * 4 / 5};
    zoom(0);
    brush_draw_style = BrushDrawStyle::straight_lines;
    click({204, 149});
    EXPECT_EQ(last_stroke_point, (FixedPoint{201 * fixed_one, 152 * fixed_one}));
}

TEST_F(Rulers, SelectionsShapesAndHandlesMeetTheGuidesExactlyInAReducedView)
{
    zoom(-3);
    snap_to_guides_at(101, 53);
    const auto corner = [](const Rect& rect) { return Point{rect.top, rect.left}; };
    select_tool(rectangle_selection_tool);
    drag({{110, 45}, {150, 100}, {200, 160}});
    EXPECT_EQ(corner(document.selection.selection_bounds), (Point{53, 101}));

    select_tool(rectangle_shape_tool);
    drag({{110, 45}, {150, 100}, {200, 160}});
    // This refers to the live shape, so the checks after the second drag see the points as the
    // adjuster has left them.
    const auto& points = static_cast<Shape&>(*document.current_cruiser).points;
    EXPECT_EQ(points[0].anchor, (FixedPoint{101 * fixed_one, 53 * fixed_one}));

    add_guide(document, Ruler::top, {.position = 303 * fixed_one});
    add_guide(document, Ruler::left, {.position = 251 * fixed_one});
    select_tool(floater_adjuster_tool);
    drag({{204, 164}, {250, 200}, {296, 244}});
    // Dragging the corner rescales the shape, so fixed point rounding is allowed for here, unlike
    // at the first anchor.
    EXPECT_NEAR(points[2].anchor.x / 65536.0, 303, 0.01);
    EXPECT_NEAR(points[2].anchor.y / 65536.0, 251, 0.01);
}

TEST_F(Rulers, WhatIsMovedSnapsByItsEdges)
{
    finish_rectangle_selection(make_rect(50, 50, 100, 110), CombineMode::replace);
    snap_to_guides_at(200, 180);
    select_tool(path_adjuster_tool);
    drag({{80, 75}, {150, 100}, {233, 152}});
    // The drag moves by 153 and 77, which would put the left edge at 203 and the bottom at 177.
    // Each is 3 from a guide, so the whole rectangle shifts to 200 and 180 and keeps its size.
    EXPECT_EQ(document.selection.selection_bounds, make_rect(130, 200, 180, 260));
    select_tool(floater_adjuster_tool);
    drag({{230, 150}, {200, 170}, {173, 203}});
    ASSERT_TRUE(document.current_cruiser);
    // Now the opposite edges snap: moved by -57 and 53, the right edge goes from 203 to 200 and
    // the top from 183 to 180.
    EXPECT_EQ(get_object_bounds(*document.current_cruiser), make_rect(180, 140, 230, 200));
}

TEST_F(Rulers, GridPaperKeepsToTheSelectionAndIsRecordedInTwoLines)
{
    const std::string first = "grid_paper kind 1 offset x    2.000 y    0.000 spacing x   10.000 y   20.000 thickness    1.000 "
                              "units x 1 y 1 thickness 1 transparent\n";
    const std::string script = first + "grid_paper2 color red 255 green 0 blue 0 background_color red 0 green 0 blue 255\n";
    finish_oval_selection(make_rect(0, 0, 200, 200), CombineMode::replace);
    take_recorded();
    ASSERT_TRUE(play(script));
    EXPECT_NE(take_recorded().find(script), std::string::npos);
    // Offset 2 and spacing 10 put a vertical line at 2 + 100 - 1 = 101, and spacing 20 puts a
    // horizontal one at 99. Column 1 is on a line too, but {1, 1} is outside the oval and stays
    // white.
    EXPECT_TRUE(pixel(101, 100) == 0xFF0000 && pixel(100, 99) == 0xFF0000 && pixel(100, 100) == 0xFFFFFF &&
                pixel(1, 1) == 0xFFFFFF);

    std::set<uint32_t> along_line;          // which crosses the oval's soft edge
    for (int x = 0; x < 100; ++x)
        along_line.insert(pixel(x, 19));
    // Row 19 holds a horizontal line. White outside and red inside make two colors, so a third one
    // proves blending at the edge.
    EXPECT_GT(along_line.size(), 2u);

    answer_dialog(1);                       // from the menu it always has a background
    run("Grid Paper");
    EXPECT_EQ(pixel(100, 100), 0x0000FFu);
    run("Undo");
    EXPECT_EQ(pixel(100, 100), 0xFFFFFFu);
    // The first line is incomplete without grid_paper2, so another command after it must stop the
    // script with one message.
    EXPECT_FALSE(play(first + "undo\n"));
    EXPECT_EQ(take_messages().size(), 1u);
}

}  // namespace
