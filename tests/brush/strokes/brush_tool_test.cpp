#include "brush/settings/variant_loading.h"
#include "brush/strokes/brush_tool.h"
#include "brush/strokes/line_directions.h"
#include "brush/strokes/point_blocks.h"
#include "brush/strokes/straight_lines.h"
#include "brush/strokes/stroke_tokens.h"
#include "foundation/basics/fixed_math.h"
#include "picture/feature_hooks.h"
#include "picture/tiles/tile_ring.h"
#include "picture/undo/undo.h"
#include "script/recorder/recording.h"
#include "shell/document_fixture.h"
#include "shell/documents/document_window.h"
#include "shell/tools/brush_draw_style.h"

#include <cmath>

using namespace canvora;

namespace {

using Points = std::vector<StrokePoint>;

struct BrushTool : DocumentTest {
    std::unique_ptr<Recording> recording = create_memory_recording();

    BrushTool()
    {
        static const ToolActions brush = [] {
            register_brush_tool();
            register_stroke_commands();
            return tool_actions[brush_tool];
        }();
        static const BrushHooks hooks = brush_hooks;
        tool_actions[brush_tool] = brush;
        brush_hooks = hooks;
        EXPECT_TRUE(load_brush_variant({}));
        recording->active = true;
        // Other tests have the real clock, and the pen's never runs backwards. Whoever waits gets on.
        set_tick_source(nullptr);
        Desktop::ms = std::max(Desktop::ms, mtb_tick_count() / 60 * 1000 + 60'000);
        set_tick_source([] { return Desktop::ms * 60 / 1000; }, [](uint32_t ticks) { Desktop::ms += ticks * 50 / 3; });
    }
    ~BrushTool() override { set_brush_draw_style(BrushDrawStyle::freehand); }
    // Other tests fill the pool anew.
    static void TearDownTestSuite()
    {
        while (tiles_in_pool > 0)
            dispose_tile(*take_tile(false));
    }

    static host::Event pen(host::Kind kind, double h, double v, double pressure)
    {
        const Point at = global(*current_picture, 0, 0);
        host::Event event = Desktop::input(kind, at.h + h, at.v + v);
        event.pressure = pressure;
        return event;
    }
    // What the program does between two reports when it keeps up.
    static void run_loop()
    {
        flush_mouse_events();
        Event event;
        mtb_get_next_event(0, event);
        if (WindowObject* object = window_object_of(current_picture->window); object->wants_idle)
            object->idle(object, event);
    }

    Points recorded()
    {
        Points points, some;
        const auto stream = open_memory_session(std::exchange(recording->tokens, {}));
        for (Token token; read_token(*stream, token) == TokenResult::good;)
            if (read_point_token(token, some))
                points.insert(points.end(), some.begin(), some.end());
        return points;
    }
    static Points from_start(Points points)
    {
        const int32_t start = points.empty() ? 0 : points[0].time;
        for (StrokePoint& point : points)
            point.time -= start;
        return points;
    }
};

}  // namespace

// Twelve seconds of a pen that turns and presses, with all that drivers do besides.
TEST_F(BrushTool, FollowsThePenWhateverTheProgramAndItsDriverDo)
{
    enum Disturbance { keeps_up, busy_program, press_claims_too_much, pressure_left_out, mouse_moves_too };
    open(600, 400);
    const auto draw = [&](Disturbance disturbance) {
        Desktop::ms = (Desktop::ms / 1000 + 5) * 1000;
        host::inject(pen(host::Kind::pen_move, 200, 150, 0));
        host::inject(pen(host::Kind::pen_down, 200, 150, disturbance == press_claims_too_much ? 1 : 0.25));
        for (int i = 1; i <= 600; ++i) {
            Desktop::ms += 20;
            const double turn = i / 40.0, pressure = 0.25 + (i / 10 % 50) / 100.0;
            const bool missing = disturbance == pressure_left_out && i % 10 == 5;
            host::inject(pen(host::Kind::pen_move, 200 + 100 * std::sin(turn), 150 + 80 * std::sin(1.3 * turn),
                             missing ? 0 : pressure));
            if (disturbance == mouse_moves_too && i % 7 == 0)
                host::inject(desktop.input(host::Kind::move, i, 0));
            if (disturbance == keeps_up && i > 2)       // the press waits for a report
                run_loop();
        }
        host::inject(pen(host::Kind::pen_up, 300, 300, 0));
        run_loop();
        return from_start(recorded());
    };
    const Points expected = draw(keeps_up);
    EXPECT_GT(expected.size(), 300u);
    EXPECT_EQ(expected[0].pressure, stored_pressure(fixed_pow(fixed_one / 4, 0x16B85)));
    EXPECT_EQ(draw(busy_program), expected);
    EXPECT_EQ(draw(press_claims_too_much), expected);
    EXPECT_EQ(draw(pressure_left_out), expected);
    EXPECT_EQ(draw(mouse_moves_too), expected);
}

TEST_F(BrushTool, TakesThePressureOfTapsFromReports)
{
    open(300, 300);
    host::inject(pen(host::Kind::pen_move, 50, 60, 0));
    host::inject(pen(host::Kind::pen_down, 50, 60, 1));
    host::inject(pen(host::Kind::pen_move, 50, 60, 0.5));
    host::inject(pen(host::Kind::pen_up, 50, 60, 0));
    run_loop();
    Points points = recorded();
    ASSERT_FALSE(points.empty());
    for (const StrokePoint& point : points)
        EXPECT_EQ(point.pressure, stored_pressure(fixed_pow(fixed_one / 2, 0x16B85)));

    Desktop::ms += 2000;
    host::inject(pen(host::Kind::pen_down, 50, 60, 1));
    flush_mouse_events();
    points = recorded();
    host::inject(pen(host::Kind::pen_up, 50, 60, 0));
    run_loop();
    EXPECT_EQ(current_picture->history.undo.size(), 2u) << "no report came, and the pen still painted";

    Desktop::ms += 2000;
    recorded();
    host::inject(pen(host::Kind::pen_down, 50, 60, 1));
    host::inject(pen(host::Kind::pen_up, 50, 60, 0));
    run_loop();
    points = recorded();
    ASSERT_FALSE(points.empty());
    EXPECT_EQ(points[0].pressure, 0) << "nothing but the press told a pressure";

    Desktop::ms += 2000;
    const Point at = global(*current_picture, 70, 80);
    Desktop::click(at.h, at.v);
    run_loop();
    points = recorded();
    ASSERT_FALSE(points.empty());
    EXPECT_EQ(points[0].pressure, fixed_one) << "the mouse";
}

TEST_F(BrushTool, PaintsUnderThePointerAtAnyZoomAndRotation)
{
    Picture& picture = open(500, 400);
    for (const auto& [zoom, degrees] : {std::pair{0, 0}, {3, 0}, {8, 0}, {-2, 0}, {0, 90}, {2, 33}, {-1, 200}}) {
        SCOPED_TRACE(testing::Message() << "zoom " << zoom << ", " << degrees << " degrees");
        PictureView& view = picture.view;
        view.zoom_index = zoom;
        view.angle = Fixed(degrees / 57.29578 * fixed_one);
        view.rotated = degrees != 0;
        const Fixed c = mtb_fraction_cos(view.angle) >> 14, s = mtb_fraction_sin(view.angle) >> 14;
        view.rotation = {c, -s, s, c};
        refresh_view_transform(picture);
        const FixedPoint wanted = {250 * fixed_one, 200 * fixed_one};
        const Point window = picture_fixed_to_window_point(view, wanted);
        const Point at = global(picture, window.h, window.v);
        Desktop::ms += 2000;
        Desktop::click(at.h, at.v);
        run_loop();
        const Points points = recorded();
        ASSERT_FALSE(points.empty());
        const Fixed pixel = 2 * get_view_pixel_size(view);
        EXPECT_NEAR(points[0].x, wanted.x, pixel);
        EXPECT_NEAR(points[0].y, wanted.y, pixel);
    }
}

TEST_F(BrushTool, LetsGoOfADocumentThatIsClosedUnderIt)
{
    open(300, 300);
    host::inject(pen(host::Kind::pen_down, 50, 60, 0.5));
    Desktop::ms += 20;
    host::inject(pen(host::Kind::pen_move, 90, 90, 0.5));
    Desktop::ms += 20;
    host::inject(pen(host::Kind::pen_move, 190, 190, 0.5));
    run_loop();
    EXPECT_TRUE(current_picture->changed);
    const host::Event lifted = pen(host::Kind::pen_up, 200, 200, 0);
    answer = 3;                         // the changes may go
    ASSERT_TRUE(close_document());
    EXPECT_FALSE(recorded().empty());
    open(300, 300);
    Desktop::ms += 20;
    host::inject(lifted);
    run_loop();
    EXPECT_TRUE(recorded().empty());
    EXPECT_FALSE(current_picture->changed);
}

TEST_F(BrushTool, DrawsStraightLinesFromClickToClick)
{
    Picture& picture = open(700, 300);
    set_brush_draw_style(BrushDrawStyle::straight_lines);
    click(picture, 20, 30);
    EXPECT_TRUE(recorded().empty()) << "the first one is the start";
    click(picture, 620, 30);
    Points points = recorded();
    ASSERT_FALSE(points.empty());
    EXPECT_EQ(points[0], (StrokePoint{20 * fixed_one, 30 * fixed_one, 1000, fixed_one}));
    EXPECT_EQ(points.back(), (StrokePoint{620 * fixed_one, 30 * fixed_one, 1601, fixed_one}));
    click(picture, 620, 30);
    EXPECT_TRUE(recorded().empty()) << "no way";
    click(picture, 600, 200);
    EXPECT_EQ(recorded()[0].x, 620 * fixed_one) << "from the end of the last one";
    perform_undo();
    recorded();
    click(picture, 500, 200);
    EXPECT_EQ(recorded()[0].y, 30 * fixed_one) << "from where the line began that was taken back";
    EXPECT_TRUE(end_brush_polyline());
    EXPECT_FALSE(end_brush_polyline());
    click(picture, 100, 100);
    EXPECT_TRUE(recorded().empty());

    perform_undo();
    recorded();
    click(picture, 200, 100);
    EXPECT_EQ(recorded()[0].x, 100 * fixed_one) << "from the mark, whatever was taken back since it was set";

    press(picture, 300, 100);
    open(300, 300);                     // a second start of the program hands over a file
    release(picture, 300, 100);
    EXPECT_TRUE(recorded().empty()) << "the line was not meant for that one";
}

TEST(LineDirections, AreMultiplesOf45Degrees)
{
    const struct { int dh, dv, h, v; } cases[] = {
        {100, 0, 100, 0}, {100, 7, 100, 0}, {-100, 30, -100, 0}, {9, -80, 0, -80}, {-9, 80, 0, 80},
        {100, 60, 80, 80}, {100, -60, 80, -80}, {-100, 60, -80, 80}, {-60, -101, -80, -80}, {50, 50, 50, 50},
    };
    for (const auto& c : cases) {
        const Point start{40, 30};
        const Point end{int16_t(start.v + c.dv), int16_t(start.h + c.dh)}, held = constrain_line_point(start, end);
        EXPECT_EQ(held.h - start.h, c.h) << c.dh << ", " << c.dv;
        EXPECT_EQ(held.v - start.v, c.v) << c.dh << ", " << c.dv;
    }

    constexpr int pixel = fixed_one;
    StraightStroke stroke{{10 * pixel, 10 * pixel}, {}};
    EXPECT_EQ(constrain_stroke_direction(stroke, stroke.start), stroke.start);
    EXPECT_EQ(constrain_stroke_direction(stroke, {20 * pixel, 12 * pixel}), (FixedPoint{20 * pixel, 10 * pixel}));
    EXPECT_EQ(constrain_stroke_direction(stroke, {-5 * pixel, 90 * pixel}), (FixedPoint{-5 * pixel, 10 * pixel}))
        << "the first way is kept";
}
