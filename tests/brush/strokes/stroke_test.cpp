#include "brush/canvas.h"
#include "brush/strokes/stroke.h"
#include "brush/strokes/stroke_tokens.h"
#include "foundation/basics/random.h"
#include "picture/document/object_selection.h"
#include "picture/undo/undo_record.h"
#include "script/play_lines.h"
#include "script/recorder/playback.h"
#include "script/recorder/recording.h"

#include <algorithm>

using namespace canvora;

namespace {

struct Strokes : Canvas {
    std::unique_ptr<Recording> recording;

    static void SetUpTestSuite() { register_stroke_commands(); }

    void open_white(int height, int width)
    {
        open(height, width);
        fill_picture_rect(*picture, whole_picture(*picture), 0xFFFFFFFF, true, false);
        set_paint_color(0x203040);
    }

    static StrokePoint at(double x, double y, int time, double pressure = 1)
    {
        return {fixed(x), fixed(y), time, fixed(pressure)};
    }
    static void paint(const std::vector<StrokePoint>& points)
    {
        begin_stroke(points[0]);
        for (const StrokePoint& point : std::span(points).subspan(1))
            continue_stroke(point);
        end_stroke();
    }

    // A wild one, with all that a pen can tell.
    std::vector<StrokePoint> scribble(int count)
    {
        std::vector<StrokePoint> points;
        const auto any = [&](int below) { return int(random() % unsigned(below)); };
        for (int i = 0, time = 5000; i < count; ++i, time += any(100) == 0 ? 400 : any(6))
            points.push_back({any(picture->width << 16), any(picture->height << 16), time, any(0x10001),
                              any(0x10000), any(0x10000)});
        return points;
    }

    std::vector<uint8_t> record(const std::vector<StrokePoint>& points)
    {
        recording = create_memory_recording();
        recording->active = true;
        paint(points);
        return std::exchange(recording, nullptr)->tokens;
    }
};

}  // namespace

// Where dabs of one row land, from the rectangles that they changed. A dab of radius 10 begins
// 12 pixels before its center.
TEST_F(Strokes, LayDabsAtEvenStepsHoweverFarThePointsAre)
{
    static std::vector<int> places;
    const struct { const char* what; double spacing, min_spacing; std::vector<double> points; std::vector<int> dabs; } cases[] = {
        {"a fifth of the radius", 0.5, 0.5, {50, 62}, {50, 55, 60}},
        {"what is left of one segment counts in the next", 0.5, 0.5, {50, 53, 56, 59, 62, 66}, {50, 55, 60, 65}},
        {"a point at the place of the last one", 0.5, 0.5, {50, 53, 53, 53, 57}, {50, 55}},
        {"the least spacing", 0.1, 4, {50, 62}, {50, 54, 58, 62}},
        {"none at all", 0, 0, {50, 50.25}, {50, 50, 50}},
        {"no way", 0.5, 0.5, {50, 50}, {50}},
    };
    open_white(60, 200);
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        use_brush(2, 10);
        current_brush.method.spacing = fixed(c.spacing);
        current_brush.method.min_spacing = fixed(c.min_spacing);
        begin_stroke(at(c.points[0], 30, 0));
        places.clear();
        stroke.painted = [](const Rect& rect, int) { places.push_back(rect.left + 12); };
        for (size_t i = 1; i < c.points.size(); ++i)
            continue_stroke(at(c.points[i], 30, int(i)));
        end_stroke();
        places.insert(places.begin(), int(c.points[0]));
        EXPECT_EQ(places, c.dabs);
    }
}

TEST_F(Strokes, ReplayToTheSamePixelsAndAreUndoneInOneStep)
{
    for (const bool wraps : {false, true}) {
        open_white(200, 300);
        picture->tiling.on = wraps;
        use_brush(2, 8);
        current_brush.dab.min_size = fixed(2);
        ASSERT_TRUE(build_dab_set(current_brush.dab));
        current_brush.method.jitter = fixed(0.5);
        current_brush.method.hue_variability = fixed(0.2);
        current_brush.method.opacity_expression = ExpressionSource::velocity;
        const Pixels before = pixels();

        set_random_state(77);
        const std::vector<uint8_t> tokens = record(scribble(47));
        const Pixels painted_live = pixels();
        EXPECT_NE(painted_live, before);
        EXPECT_EQ(picture->history.undo.size(), 1u);
        perform_undo();
        EXPECT_EQ(pixels(), before);

        for (int i = 0; i < 2; ++i) {
            set_random_state(77);
            EXPECT_TRUE(play_now(open_memory_session(tokens), SessionKind::script));
            EXPECT_EQ(pixels(), painted_live);
            perform_undo();
        }
        perform_redo();
        EXPECT_EQ(pixels(), painted_live);
    }
}

// Only scripts can do this to a stroke.
TEST_F(Strokes, CanBeUndoneWhateverCameBetweenTheirPoints)
{
    const struct { const char* what; void (*between)(); size_t steps; } cases[] = {
        {"another color", [] { set_paint_color(0xFF0000); }, 1},
        {"undo", [] { perform_undo(); }, 1},
        {"its record is gone", [] { perform_undo(true); }, 1},
        {"another step", [] { save_undo_rect(*current_picture, whole_picture(*current_picture), 1); }, 3},
        {"a wet brush", [] { current_brush.method.method = 22; }, 2},
        {"another stroke", [] { begin_stroke(at(100, 50, 20)); }, 2},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        open_white(200, 300);
        ASSERT_TRUE(new_tiled_buffer(picture->wet.plane, 300, 200));
        use_brush(2, 8);
        const Pixels before = pixels();
        begin_stroke(at(20, 20, 0));
        continue_stroke(at(100, 50, 10));
        c.between();
        continue_stroke(at(280, 180, 30));
        end_stroke();
        EXPECT_EQ(picture->history.undo.size(), c.steps);
        while (!picture->history.undo.empty())
            perform_undo();
        EXPECT_TRUE(pixels() == before);
        EXPECT_FALSE(picture->wet.holds_paint);
    }
}

TEST_F(Strokes, EndWithTheScriptThatPlaysThem)
{
    open_white(100, 300);
    use_brush(2, 8);
    std::string begun = "stroke_start\n";
    for (int i = 0; i < 20; ++i)
        begun += "pnt x  " + std::to_string(100 + i) + ".00 y   20.00 time " + std::to_string(i) + "\n";
    EXPECT_EQ(play_lines(begun), begun + "stroke_end\n");
    EXPECT_EQ(play_lines(begun + begun + "stroke_end"), begun + "stroke_end\n" + begun + "stroke_end\n");
    EXPECT_EQ(play_lines("pnt x 1 y 2 time 3\nstroke_end"), "");
}

// Rolled to another place on the tiles, or over the edges of a picture that tiles, a stroke
// looks the same. Hard dabs aren't dithered.
TEST_F(Strokes, DontShowTilesAndEdges)
{
    constexpr int height = 260, width = 280;
    const std::vector<StrokePoint> shape = {at(0, 0, 0), at(40, 13, 5), at(70, 60, 9), at(20, 80, 14)};
    const auto paint_at = [&](int x, int y, bool wraps) {
        open_white(height, width);
        picture->tiling.on = wraps;
        use_brush(1, 9);
        std::vector<StrokePoint> points = shape;
        for (StrokePoint& point : points) {
            point.x += x * fixed_one;
            point.y += y * fixed_one;
        }
        paint(points);
        return pixels();
    };
    const auto rolled = [&](const Pixels& from, int dx, int dy) {
        Pixels to(from.size());
        for (int y = 0; y < height; ++y)
            for (int x = 0; x < width; ++x)
                to[size_t((y + dy + height) % height * width + (x + dx + width) % width)] = from[size_t(y * width + x)];
        return to;
    };
    const Pixels inside = paint_at(20, 20, false);
    EXPECT_EQ(paint_at(90, 95, false), rolled(inside, 70, 75)) << "across four tiles";
    EXPECT_EQ(paint_at(-30, -40, true), rolled(inside, -50, -60)) << "over two edges";
    EXPECT_EQ(paint_at(250, 230, true), rolled(inside, 230, 210));

    Pixels cut = rolled(inside, -50, -60);
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x)
            if (x >= width - 50 || y >= height - 60)
                cut[size_t(y * width + x)] = 0xFFFFFFFF;
    EXPECT_EQ(paint_at(-30, -40, false), cut) << "beyond the edges there is nothing";
}

TEST_F(Strokes, PaintIntoTheCurrentFloaterAtItsOwnPlace)
{
    open_white(200, 200);
    use_brush(1, 5);
    paint({at(30, 40, 0), at(60, 70, 10)});
    const uint32_t painted_pixel = pixels()[size_t(55 * 200 + 45)];
    perform_undo();
    const Pixels white = pixels();

    Owned<Picture> floater = new_picture(100, 100);
    fill_picture_rect(*floater, whole_picture(*floater), 0xFFFFFF, true, false);
    floater->bounds = make_rect(20, 10, 120, 110);
    floater->selected = true;
    list_insert_after(picture->objects, *floater);
    target_object(*picture, floater.get());
    Picture& target = *floater.release();
    const std::vector<uint8_t> tokens = record({at(30, 40, 0), at(60, 70, 10)});
    EXPECT_EQ(pixels(), white);
    const Pixels painted_floater = [&] {
        Pixels row(100);
        read_tiled_row(target.image, 35, 0, row);
        return row;
    }();
    EXPECT_EQ(painted_floater[35] & 0xFFFFFF, painted_pixel & 0xFFFFFF);

    perform_undo();
    offset_rect(target.bounds, 7, 9);
    EXPECT_TRUE(play_now(open_memory_session(tokens), SessionKind::script)) << "wherever it lies now";
    Pixels row(100);
    read_tiled_row(target.image, 35, 0, row);
    EXPECT_EQ(row, painted_floater);
}
