#include "picture/document/object_list.h"
#include "picture/undo/undo.h"
#include "platform/windows/events.h"
#include "shapes/paths/shape_changes.h"
#include "shapes/points/curve_solver.h"
#include "shapes/points/point_hits.h"
#include "shell/documents/document_window.h"
#include "shell/documents/documents.h"
#include "shell/documents/zoom.h"
#include "shell/tools/tools.h"
#include "support/document_view.h"
#include "support/whole_program.h"

#include <random>

using namespace canvora;

namespace {

constexpr FixedPoint at(double x, double y) { return {Fixed(x * fixed_one), Fixed(y * fixed_one)}; }

const std::string square = "make_shape type 101 top 20 left 20 bottom 120 right 120 flags 0\n";
const std::string hole = "make_shape type 101 top 50 left 50 bottom 90 right 90 flags 0\n";
const std::string compound = square + hole + "item_selection_path size 8\n  string_data  (0,1#)~~\nmake_compound_path\n";

constexpr Point view_center = {70, 70};

struct Points : WholeProgram {
    static Shape& shape(size_t index = 0) { return *editable_shapes().at(index); }
    static void press(char32_t character) { key(0, character); }
    static void draw_polyline(const std::vector<At>& corners)
    {
        select_tool(pen_tool);
        for (const At corner : corners)
            click(corner);
        click({280, 240}, host::control);
    }

    // "(10,20 30,40*)" is a closed path whose second anchor is selected; an open one stands in < >, and
    // sub-paths follow in [ ]. `exact` adds the handles and flags.
    static std::string describe(const Shape& path, bool exact)
    {
        const auto text_of = [&](FixedPoint p) {
            const auto number = [&](Fixed value) { return std::to_string(exact ? value : (value + 0x8000) >> 16); };
            return number(p.x) + ',' + number(p.y);
        };
        std::string text;
        for (const ControlPoint& point : path.points) {
            text += (text.empty() ? "" : " ") + text_of(point.anchor);
            if (exact)
                text += ' ' + text_of(point.control1) + ' ' + text_of(point.control2) + (point.flags & corner_point ? "c" : "");
            else if (point.flags & point_selected)
                text += '*';
            EXPECT_EQ(has_segment(point), !is_open(path) || &point != &path.points.back());
        }
        text = is_open(path) ? '<' + text + '>' : '(' + text + ')';
        if (exact)
            text += std::to_string(path.flags) + ' ' + text_of({path.bounds.left, path.bounds.bottom});
        for (const Shape& sub_path : list_items<Shape>(path.sub_paths))
            text += '[' + describe(sub_path, exact) + ']';
        return text;
    }
    static std::string paths(bool exact = false)
    {
        std::string text;
        for_each_shape_in(*current_picture, [&](Shape& each) { text += describe(each, exact); });
        return text;
    }

    // It is one undo step and marks the document changed. Undo and Redo are exact.
    static void expect_step(const std::function<void()>& change)
    {
        const std::string before = paths(true);
        current_picture->changed = false;
        change();
        const std::string after = paths(true);
        EXPECT_NE(after, before);
        EXPECT_TRUE(current_picture->changed);
        run("Undo");
        EXPECT_EQ(paths(true), before);
        run("Redo");
        EXPECT_EQ(paths(true), after);
    }

    // All that was recorded since begin(), played in another document and at another zoom.
    static void begin(int zoom_index = 0, bool turned = false)
    {
        new_document(300, 300);
        set_view(zoom_index, turned, view_center);
        select_tool(brush_tool);
        take_recorded();
    }
    static void expect_same_replay(bool as_text = true)
    {
        const std::string wanted = paths(true) + paths(), script = as_text ? take_recorded() : "";
        const std::vector<uint8_t> tokens = take_recorded_tokens();
        begin(current_picture->view.zoom_index == 0 ? -2 : 0);
        ASSERT_TRUE(as_text ? play(script) : play_tokens(tokens)) << script;
        EXPECT_EQ(paths(true) + paths(), wanted) << script;
    }
};

}  // namespace

TEST(CurveSolver, ThePointUnderThePointerFollowsAndHandlesKeepTheirLines)
{
    const CurveSegment curves[] = {
        {at(0, 0), at(0, 50), at(50, 100), at(100, 100)},
        {at(0, 0), at(0, 0), at(50, 100), at(100, 100)},
        {at(0, 0), at(0, 50), at(100, 100), at(100, 100)},
        {at(-9000, 0), at(-9000, 5000), at(0, 9000), at(9000, 9000)},       // its products leave 32 bits
    };
    for (const CurveSegment& curve : curves) {
        const auto along = [](const CurveSegment& c, double t, Fixed FixedPoint::*axis) {
            const double s = 1 - t;
            return (s * s * s * (c.start.*axis) + 3 * s * s * t * (c.control1.*axis) + 3 * s * t * t * (c.control2.*axis) +
                    t * t * t * (c.end.*axis)) / fixed_one;
        };
        const auto bent = solve_curve_drag(curve, fixed_one / 2, at(-6, 4));
        ASSERT_TRUE(bent);
        double nearest = 1e9;
        for (double t = 0; t <= 1; t += 1.0 / 4096)
            nearest = std::min(nearest, std::hypot(along(*bent, t, &FixedPoint::x) - along(curve, 0.5, &FixedPoint::x) + 6,
                                                   along(*bent, t, &FixedPoint::y) - along(curve, 0.5, &FixedPoint::y) - 4));
        EXPECT_LT(nearest, 0.05);
        EXPECT_EQ(bent->control1.x, curve.start.x);
        EXPECT_EQ(bent->control2.y, curve.end.y);
    }
    const auto wave = solve_curve_drag({at(0, 0), at(40, 0), at(60, 100), at(100, 100)}, fixed_one / 2, at(3, 4));
    EXPECT_EQ(wave->control1, at(45, 0));       // parallel handles change by the distance
    EXPECT_EQ(wave->control2, at(65, 100));
    EXPECT_FALSE(solve_curve_drag({at(0, 0), at(0, 0), at(50, 0), at(100, 0)}, fixed_one / 2, at(0, 9)));
    const RealRoots roots = solve_cubic(2, -3, 0, 0.5);
    EXPECT_EQ(roots.count, 3);
    EXPECT_NEAR(roots.x[2], 0.5, 1e-9);
}

TEST_F(Points, HitsFollowTheZoomAndSkipLockedShapes)
{
    begin();
    ASSERT_TRUE(play(compound));
    EXPECT_TRUE(find_anchor_at(at(24.99, 20)));
    EXPECT_FALSE(find_anchor_at(at(25, 20)));
    for (const FixedPoint point : {at(70, 20), at(120, 70), at(70, 120.9), at(20, 70), at(70, 50)})
        EXPECT_NEAR(find_segment_at(point).value().t, fixed_one / 2, 2);
    EXPECT_NE(find_segment_at_by_fill_rule(at(70, 50)).value().path, &shape());
    EXPECT_FALSE(find_segment_at(at(70, 123)));
    EXPECT_FALSE(find_filled_shape_at(at(70, 70)));
    current_picture->view.zoom_index = -3;      // a quarter
    EXPECT_TRUE(find_segment_at(at(70, 123)));
    EXPECT_TRUE(find_anchor_at(at(1, 20)));
    shape().flags |= object_locked;
    EXPECT_FALSE(find_anchor_at(at(20, 20)) || find_segment_at(at(70, 20)) || find_filled_shape_at(at(30, 30)));
}

TEST_F(Points, ThePenDrawsTakesBackContinuesAndCloses)
{
    begin();
    select_tool(pen_tool);
    expect_step([] { click({20, 20}); });
    expect_step([] { drag({{100, 20}, {110, 50}, {120, 40}}); });
    EXPECT_EQ(shape().points[0].control2, at(80, 0));
    EXPECT_EQ(shape().points[1].control1, at(120, 40));
    expect_step([] { drag({{100, 20}, {100, 60}}); });
    EXPECT_EQ(shape().points[0].control2, at(80, 0));
    click({100, 100});
    expect_step([] { press(char_backspace); });
    EXPECT_EQ(paths(), "<20,20 100,20*>");
    EXPECT_EQ(shape().flags & (shape_filled | shape_stroked), shape_stroked);

    click({200, 200}, host::control);
    expect_step([] { click({21, 21}); });       // turns the path round
    click({20, 120});
    EXPECT_EQ(paths(), "<100,20 20,20 20,120*>");
    expect_step([] { click({102, 22}); });
    EXPECT_EQ(paths(), "(100,20* 20,20 20,120)");
    EXPECT_EQ(shape().flags & (shape_filled | shape_stroked), shape_filled);

    click({200, 200});
    click({200, 200});
    EXPECT_EQ(paths(), "(100,20 20,20 20,120)<200,200*>");
    expect_step([] { run("Clear"); });
    EXPECT_EQ(paths(), "(100,20 20,20 20,120)");
    expect_same_replay();
}

TEST_F(Points, HandlesTurnMirrorAndPart)
{
    begin();
    select_tool(pen_tool);
    click({20, 100});
    drag({{100, 100}, {130, 100}});
    click({200, 100});
    select_tool(point_selection_tool);
    const size_t steps = current_picture->history.undo.size();
    click({100, 100});
    click({130, 100});
    EXPECT_EQ(current_picture->history.undo.size(), steps);
    const auto incoming = [] { return shape().points[0].control2; };
    expect_step([] { drag({{130, 100}, {100, 160}}); });
    EXPECT_EQ(incoming(), at(100, 70));
    expect_step([] { drag({{100, 160}, {100, 150}}, host::shift); });
    EXPECT_EQ(incoming(), at(100, 50));
    expect_step([] { drag({{100, 150}, {140, 140}}, host::super); });
    EXPECT_EQ(incoming(), at(100, 50));
    select_tool(reshape_segment_tool);
    expect_step([] { drag({{140, 140}, {150, 120}}); });        // smooth again
    EXPECT_EQ(incoming(), at(50, 80));
    expect_step([] { drag({{100, 100}, {120, 130}, {102, 102}}); });
    EXPECT_EQ(incoming(), at(100, 100));
    expect_same_replay();
}

TEST_F(Points, EveryEditOfASquare)
{
    const auto with = [](Tool tool, At point) {
        return [=] {
            select_tool(tool);
            click(point);
        };
    };
    const auto deleting = [](std::vector<At> anchors) {
        return [=] {
            for (const At anchor : anchors)
                click(anchor, host::shift);
            press(char_delete);
        };
    };
    const struct { const char* what; std::string script; std::function<void()> edit; const char* result; } cases[] = {
        {"anchor", square, [] { drag({{21, 21}, {30, 10}}); }, "(30,10* 20,120 120,120 120,20)"},
        {"straight segment", square, [] { drag({{120, 70}, {130, 75}}); }, "(20,20 20,120 130,125 130,25)"},
        {"inside", square, [] { drag({{70, 70}, {80, 70}}); }, "(30,20* 30,120* 130,120* 130,20*)"},
        {"marquee and arrow", square, [] { drag({{150, 5}, {100, 150}}), press(char_down); }, "(20,20 20,120 120,121* 120,21*)"},
        {"marquee across an edge", square, [] { drag({{150, 60}, {110, 80}}, host::control), press(char_up); },
         "(20,19* 20,119* 120,119* 120,19*)"},
        {"keys", square, [] { click({20, 20}), press(char_end), press(char_page_down), press(char_page_up), press(char_left); },
         "(20,20 20,120 119,120* 120,20)"},
        {"add", square, with(add_point_tool, {120, 45}), "(20,20 20,120 120,120 120,45* 120,20)"},
        {"delete and join", square, with(delete_point_tool, {20, 20}), "(20,120 120,120 120,20)"},
        {"delete one", square, deleting({{120, 20}}), "<20,20 20,120 120,120>"},
        {"delete two", square, deleting({{20, 20}, {120, 120}}), "<120,20><20,120>"},
        {"delete all", square, [] { run("Select All Floaters"), run("Clear"); }, ""},
        {"delete beside a hole", compound, deleting({{120, 20}}), "<20,20 20,120 120,120>(90,50 90,90 50,90 50,50)"},
        {"cut at an anchor", square, with(scissors_tool, {120, 20}), "<120,20 20,20 20,120 120,120 120,20>"},
        {"cut a hole", compound, with(scissors_tool, {70, 50}),
         "(20,20 20,120 120,120 120,20)<70,50 90,50 90,90 50,90 50,50 70,50>"},
        {"release", compound, [] { click({20, 20}), run("Release Compound"); },
         "(20,20* 20,120 120,120 120,20)(90,50 90,90 50,90 50,50)"},
        {"compound", square + hole, [] { run("Select All Floaters"), run("Make Compound"); },
         "(20,20* 20,120* 120,120* 120,20*)[(90,50* 90,90* 50,90* 50,50*)]"},
        {"average", square, [] { drag({{150, 5}, {100, 150}}), answer_dialog(4), answer_dialog(1), run("Average Points"); },
         "(20,20 20,120 120,70* 120,70*)"},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        begin();
        ASSERT_TRUE(play(c.script));
        select_tool(point_selection_tool);
        expect_step(c.edit);
        EXPECT_EQ(paths(), c.result);
        expect_same_replay();
    }
}

TEST_F(Points, OpenPathsAreCutJoinedAndClosed)
{
    begin();
    draw_polyline({{20, 20}, {120, 20}, {120, 120}});
    draw_polyline({{20, 200}, {20, 120}});
    select_tool(scissors_tool);
    click({20, 20});
    expect_step([] { click({120, 70}); });
    EXPECT_EQ(paths(), "<20,20 120,20 120,70><120,70 120,120><20,200 20,120>");

    select_tool(point_selection_tool);
    click({120, 70});
    EXPECT_FALSE(is_enabled("Join Endpoints") || is_enabled("Average Points"));
    click({120, 70}, host::shift);
    EXPECT_TRUE(is_enabled("Join Endpoints") && is_enabled("Average Points"));
    EXPECT_FALSE(is_enabled("Make Compound"));
    expect_step([] { run("Join Endpoints"); });
    click({20, 20});
    click({20, 120}, host::shift);
    expect_step([] { run("Join Endpoints"); });
    EXPECT_EQ(paths(), "<120,120 120,70 120,20 20,20* 20,120* 20,200>");
    click({20, 200});
    expect_step([] { run("Close Selection"); });
    EXPECT_EQ(pixel(60, 100), 0u);
    expect_same_replay();
}

TEST_F(Points, ScriptLinesAreRecordedAsTheyWerePlayed)
{
    const std::string lines = R"(pen_point p1x 20.00000 p1y 100.00000 p2x 20.00000 p2y 50.00000 view_pixel  1.00000
pen_point p1x 120.00000 p1y 20.00000 p2x 170.00000 p2y 20.00000 view_pixel  1.00000
control_point_move delta_x  0.50000 delta_y  0.00000
control_point_wing_change delta_x  0.00000 delta_y 10.00000 corner 0 preserve 1 size 8
  string_data  /0;0.2~~
curve_move fromx 51.50000 fromy 45.00000 tox 35.00000 toy 40.00000 view_pixel  1.00000
corner_click start_x 20.00000 start_y 100.00000 end_x 20.00000 end_y 100.00000 view_pixel  1.00000
control_point_add x 35.00000 y 40.00000 view_pixel  1.00000
control_point_scan
control_point_sub x 35.00000 y 40.00000 view_pixel  1.00000
average_points x 1 y 0
delete_control_points sever 0
)";
    begin();
    ASSERT_TRUE(play(lines));
    const std::string recorded = take_recorded();
    EXPECT_NE(recorded.find(lines), std::string::npos) << recorded;
    EXPECT_EQ(paths(), "<20,100 121,20>");
}

TEST_F(Points, AReplayAtAnotherZoomHitsWhatTheUserHit)
{
    for (const int zoom : {3, -1}) {
        SCOPED_TRACE(zoom);
        begin(zoom);
        const double step = zoom > 0 ? 3 : 20;          // apart in the window, not in the picture
        const auto near = [&](double across, double down) { return At{70 + across * step, 70 + down * step}; };
        draw_polyline({near(0, 0), near(1, 0), near(1, 1), near(0, 1), near(0, 0)});
        EXPECT_EQ(shape().points.size(), 4u);
        select_tool(add_point_tool);
        click(near(0.5, 0));
        select_tool(delete_point_tool);
        click(near(1, 1));
        select_tool(reshape_segment_tool);
        drag({near(0, 1), near(0.5, 1.2)});
        select_tool(scissors_tool);
        click(near(1, 0));
        select_tool(quick_curve_tool);
        drag({near(2, 0), near(2.5, 0.5), near(2.2, 1), near(1.6, 0.8)});
        drag({near(1.6, 0.8), near(1, 2), near(0, 2)});
        expect_same_replay();
    }
}

TEST_F(Points, EditsStopAtTheMostPointsThatAPathHolds)
{
    begin();
    draw_polyline({{20, 20}, {120, 20}, {120, 120}});
    std::vector<ControlPoint>& points = shape().points;
    points.insert(points.begin(), max_shape_points - points.size(), ControlPoint(points.front()));
    shape_changed(*current_picture, shape());
    const size_t steps = current_picture->history.undo.size();
    points.back().flags |= point_selected;
    ASSERT_TRUE(play("pen_point p1x 200 p1y 200 p2x 200 p2y 200\ncontrol_point_add x 70 y 20\nscissors_click x 70 y 20"));
    EXPECT_EQ(points.size(), max_shape_points);
    EXPECT_EQ(current_picture->history.undo.size(), steps);
}

TEST_F(Points, GroupingDeselectsThePoints)
{
    begin();
    ASSERT_TRUE(play(square + hole));
    run("Select All Floaters");
    ASSERT_EQ(collect_selected_points().count, 8u);
    run("Group Floaters");
    EXPECT_EQ(collect_selected_points().count, 0u);
}

TEST_F(Points, AnUndoInTheMiddleOfADragEndsIt)
{
    begin();
    Event event;
    event.where = picture_to_window_point(current_picture->view, {50, 50});
    ASSERT_TRUE(tool_actions[pen_tool].press(event));
    run("Undo");
    ASSERT_TRUE(play(square));      // frees the path, which waited for Redo
    event.where.h += 30;
    tool_actions[pen_tool].release(event);
    EXPECT_EQ(paths(), "(20,20 20,120 120,120 120,20)");
    EXPECT_EQ(take_recorded().find("pen_point"), std::string::npos);
}

TEST_F(Points, AHandleThatDoesNotExistGetsAMessage)
{
    begin();
    draw_polyline({{20, 20}, {120, 20}});
    const std::string before = paths(true);
    for (const std::string reference : {"/0;2.2~~", "/0;0.1~~", "/0;1.3~~", "/1;0.2~~"}) {
        EXPECT_FALSE(play("control_point_wing_change delta_x 5 delta_y 5 corner 1 preserve 1 size 8\n"
                          "  string_data  " + reference));
        EXPECT_FALSE(take_messages().empty()) << reference;
        EXPECT_EQ(paths(true), before);
    }
}

TEST_F(Points, TheAdjusterPicksABarePathWithAllItsPoints)
{
    begin();
    draw_polyline({{20, 20}, {120, 20}});
    set_shape_flag(shape(), shape_stroked, false);
    compute_shape_bounds(shape());
    select_tool(floater_adjuster_tool);
    click({70, 20});
    EXPECT_EQ(paths(), "<20,20* 120,20*>");
    click({70, 100});
    EXPECT_EQ(paths(), "<20,20 120,20>");
}

// Presses land on a coarse grid, so that they often meet anchors, handles and segments.
TEST_F(Points, RandomEditsReplayAndLeaveNoTraceOnTheScreen)
{
    constexpr Tool tools[] = {point_selection_tool, point_selection_tool, pen_tool, pen_tool, scissors_tool, add_point_tool,
                              delete_point_tool, reshape_segment_tool, floater_adjuster_tool};
    constexpr const char* commands[] = {"Undo", "Undo", "Redo", "Join Endpoints", "Close Selection", "Make Compound",
                                        "Release Compound", "Select All Floaters", "Deselect All Floaters", "Group Floaters"};
    constexpr char32_t keys[] = {char_delete, char_left, char_end, char_page_up};
    constexpr uint8_t modifiers[] = {0, 0, 0, host::shift, host::control, host::super};
    for (unsigned seed = 0; seed < 4 && !HasFailure(); ++seed) {
        SCOPED_TRACE(seed);
        std::mt19937 random(seed);
        const auto any = [&](const auto& choices) { return choices[random() % std::size(choices)]; };
        const auto place = [&] { return At{20 + 10.0 * double(random() % 11), 20 + 50.0 * double(random() % 3)}; };
        begin(int(seed % 3) - 1, seed % 2);
        current_picture->undo_off = seed % 4 == 3;
        ASSERT_TRUE(play(compound + "make_shape type 102 top 20 left 40 bottom 120 right 100 flags 0"));
        select_tool(point_selection_tool);
        for (int step = 0; step < 60; ++step) {
            const auto kind = random() % 10;
            if (kind < 2)
                select_tool(any(tools));
            else if (kind < 4)
                run(any(commands));
            else if (kind == 4)
                press(any(keys));
            else
                drag(kind < 7 ? std::vector{place()} : std::vector{place(), place(), place()}, any(modifiers));
            const std::vector<uint32_t> shown = shown_in_window();
            invalidate_window(current_picture->window);
            ASSERT_TRUE(shown == shown_in_window()) << step << take_recorded();
        }
        if (!current_picture->undo_off)
            expect_same_replay(false);
        while (current_picture) {
            current_picture->changed = false;
            close_document();
        }
    }
}
