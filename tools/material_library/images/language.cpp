/*
 * Carries out the lines that draw an image. A line is read word by word: settings change the pen
 * of its Step, and the first action takes the rest of the line and paints, draws a figure or
 * repeats what follows. A line of settings alone passes its pen on to the lines after it, while
 * settings before an action end with their line. Figures and repetitions come back to the same
 * reading with copies of the pen, but all steps share one Drawing, so paint and random numbers
 * depend on the order of reading.
 */
#include "language.h"

#include "values.h"

namespace {

bool carry_out(Step& step);

// Shapes

Vec placed(const Pen& pen, Vec point)
{
    Vec pixel = to_image(pen.frame, point);
    // The latest bend comes first, since its frame was set within the bends before it.
    for (auto bend = pen.bends.rbegin(); bend != pen.bends.rend(); ++bend)
        pixel = bent(bend->frame, bend->amount, pixel);
    return pixel;
}

// To the end of the line, or to a semicolon.
std::vector<Knot> read_knots(Step& step)
{
    const bool straight = take_word(step.words, "straight");
    std::vector<Knot> knots;
    while (!at_end(step.words) && !take_word(step.words, ";")) {
        // The ! is taken first, so that it may also stand in a straight curve.
        const bool corner = take_word(step.words, "!") || straight;
        const Vec place = point(step);
        // With a jitter of 3, a random 0.5 leaves a point in its place and 1 moves it by 3. The
        // numbers are used up even when the jitter is 0.
        knots.push_back({place + 2 * step.pen.jitter * Vec{any(step) - 0.5f, any(step) - 0.5f}, corner});
    }
    if (knots.size() < 2)
        fail(step.words.line, "a curve has at least two points");
    return knots;
}

std::vector<Vec> edge_through(const Pen& pen, const std::vector<Knot>& knots, bool closed)
{
    const std::vector<Vec> points = curve_through(knots, closed);
    return pen.teeth > 0 ? with_teeth(points, pen.teeth, pen.tooth_height) : points;
}

void paint_points(Step& step, std::vector<Vec> points, std::vector<float> radii = {})
{
    expect_end(step.words);
    // No radii means an outline, which is closed by repeating its first point. Radii are in pixels
    // already, so the points alone go through placed.
    if (radii.empty())
        points.push_back(points.front());
    for (Vec& point : points)
        point = placed(step.pen, point);
    paint_shape(step.drawing.easel, {std::move(points), std::move(radii)}, step.pen.paint, step.pen.bends);
}

// Each half is read by itself, so that ranges and jitter make them differ.
void paint_halves(Step& step)
{
    // The copy still has the words that step is about to read, but shares its random numbers, so
    // the second reading goes on where the first left them. The second half is added from its end,
    // with x reversed, so that the outline runs down one side and up the other.
    Step again = step;
    std::vector<Vec> points = edge_through(step.pen, read_knots(step), false);
    const std::vector<Vec> other = edge_through(step.pen, read_knots(again), false);
    for (auto point = other.rbegin(); point != other.rend(); ++point)
        points.push_back({-point->x, point->y});
    paint_points(step, std::move(points));
}

void paint_disc(Step& step)
{
    const float radius = number(step);
    // One and a half corners for each pixel of the radius: 20 pixels take 30 corners, and from 43
    // pixels on it stays at 64.
    const int corners = std::clamp(int(radius * pixels_per_unit(step.pen.frame) * 1.5f), 10, 64);
    std::vector<Vec> points;
    for (int i = 0; i < corners; ++i)
        points.push_back(radius * heading(full_turn * float(i) / float(corners)));
    paint_points(step, std::move(points));
}

void paint_line(Step& step)
{
    const float widths[] = {pixels(step), pixels(step), pixels(step)};
    const std::vector<Vec> curve = curve_through(read_knots(step), false);
    std::vector<Vec> points = in_equal_pieces(curve, int(curve.size()));
    std::vector<float> radii;
    for (size_t i = 0; i < points.size(); ++i) {
        const float t = float(i) / float(points.size() - 1);       // on a parabola through the three widths
        // Gives exactly the three widths at t 0, 0.5 and 1. Widths of 2, 6 and 2 make 5 at t 0.25.
        // With widths of 10, 0 and 0 the parabola dips below 0, which is why the radius is cut off
        // there.
        const float width = (1 - t) * (1 - 2 * t) * widths[0] + 4 * t * (1 - t) * widths[1] + t * (2 * t - 1) * widths[2];
        radii.push_back(std::max(width / 2, 0.f));
    }
    paint_points(step, std::move(points), std::move(radii));
}

void carry_out_lines(Drawing& drawing, std::span<const Line> lines, Pen pen)
{
    for (const Line& line : lines) {
        Step step{drawing, Words(line), pen};
        if (!carry_out(step))
            pen = std::move(step.pen);
    }
}

void draw_figure(Step& step)
{
    constexpr int deepest = 10;
    std::vector<const std::vector<Line>*> figures;
    do
        figures.push_back(&named(step.drawing.known.figures, next_quoted(step.words), step.words.line));
    while (take_word(step.words, "or"));
    expect_end(step.words);
    // The depth travels with the pen, so it counts figures within figures and not those drawn one
    // after another.
    if (++step.pen.depth > deepest)
        fail(step.words.line, "a figure draws itself");
    carry_out_lines(step.drawing, *one_of(step, figures), step.pen);
}

// Repetitions

// Carries out the rest of the line once in each frame.
void repeat_in(const Step& step, const std::vector<Frame>& frames, bool counts = true)
{
    // Seeding again before each copy makes them all draw the same. The seed comes from the random
    // numbers so far, so two such repetitions still differ from each other.
    const uint32_t seed = step.pen.alike ? uint32_t(step.drawing.random()) : 0;
    for (size_t i = 0; i < frames.size(); ++i) {
        Step once = step;
        // Cleared in the copy, so that a repetition further along the line varies unless it says
        // alike again.
        if (std::exchange(once.pen.alike, false))
            step.drawing.random.seed(seed);
        once.pen.frame = frames[i];
        // Five frames give 0, 0.25, 0.5, 0.75 and 1, and a single frame gives 0.
        if (counts)
            once.pen.progress = float(i) / float(std::max<size_t>(frames.size() - 1, 1));
        if (!carry_out(once))
            fail(step.words.line, "there is nothing to repeat");
    }
}

Frame moved(const Frame& frame, Vec point) { return {to_image(frame, point), frame.across, frame.down}; }

void repeat_in_ring(Step& step)
{
    std::vector frames(size_t(count(step)), step.pen.frame);
    // Divided by the number of frames, so that the last doesn't fall on the first: 4 stand at 0,
    // 90, 180 and 270 degrees.
    for (size_t i = 0; i < frames.size(); ++i)
        frames[i] = turned(frames[i], full_turn * float(i) / float(frames.size()));
    repeat_in(step, frames);
}

void repeat_on_trail(Step& step)
{
    const int places = std::max(count(step), 2);
    const std::vector<Vec> points = in_equal_pieces(curve_through(read_knots(step), false), places - 1);
    std::vector<Frame> frames;
    for (size_t i = 0; i < points.size(); ++i) {
        const Vec way = points[std::min(i + 1, points.size() - 1)] - points[i > 0 ? i - 1 : 0];
        // Up in the figure comes to point along the trail: a way straight up turns it by 0, a way
        // to the right by a quarter turn.
        frames.push_back(turned(moved(step.pen.frame, points[i]), std::atan2(way.x, -way.y)));
    }
    repeat_in(step, frames);
}

// Of several tries for each place the one farthest from all others is taken, also across the edges.
void scatter(Step& step)
{
    // The work of comparing grows with the square of the number of places, so above 100 a single
    // try is taken without a comparison.
    const int places = count(step), tries = places > 100 ? 1 : 8;
    const Vec size = point(step);
    std::vector<Vec> taken;
    std::vector<Frame> frames;
    for (int i = 0; i < places; ++i) {
        Vec best;
        float best_room = -1;
        for (int attempt = 0; attempt < tries; ++attempt) {
            const Vec place = {(any(step) - 0.5f) * size.x, (any(step) - 0.5f) * size.y};
            float room = length(size);
            for (size_t other = 0; tries > 1 && other < taken.size(); ++other) {
                const Vec way = place - taken[other];
                // The remainder measures across the edge where that is shorter: at a size of 100,
                // a distance of 90 counts as 10.
                room = std::min(room, length({std::remainder(way.x, size.x), std::remainder(way.y, size.y)}));
            }
            if (room > best_room) {
                best_room = room;
                best = place;
            }
        }
        taken.push_back(best);
        frames.push_back(moved(step.pen.frame, best));
    }
    repeat_in(step, frames);
}

void repeat_mirrored(Step& step)
{
    const Frame& frame = step.pen.frame;
    // The progress stays as an outer repetition set it.
    repeat_in(step, {frame, {frame.origin, -1 * frame.across, frame.down}}, false);
}

void resize(Step& step)
{
    const float across = number(step), down = take_word(step.words, "by") ? number(step) : across;
    // to_figure divides by the area that the two units of the frame span, so neither may vanish.
    if (across == 0 || down == 0)
        fail(step.words.line, "a size can't be 0");
    step.pen.frame.across = across * step.pen.frame.across;
    step.pen.frame.down = down * step.pen.frame.down;
}

// The words

struct Word {
    std::string_view text;
    void (*act)(Step& step);
};

// Settings take effect in the order they are written. After turn 90, at 10 0 moves down the image;
// before it, to the right. Tone adds to what the pen has and opacity multiplies it, while bends,
// shades, fades, bumps and frays pile up. A bend keeps the frame of the moment it is read.
constexpr Word settings[] = {
    {"at",      [](Step& s) { s.pen.frame = moved(s.pen.frame, point(s)); }},
    {"turn",    [](Step& s) { s.pen.frame = turned(s.pen.frame, number(s) * full_turn / 360); }},
    {"size",    resize},
    {"bend",    [](Step& s) { s.pen.bends.push_back({s.pen.frame, number(s) / 10000}); }},
    {"jitter",  [](Step& s) { s.pen.jitter = number(s); }},
    {"teeth",   [](Step& s) { s.pen.teeth = count(s), s.pen.tooth_height = number(s); }},
    {"seed",    [](Step& s) { s.drawing.random.seed(uint32_t(count(s))); }},
    {"alike",   [](Step& s) { s.pen.alike = true; }},
    {"ramp",    begin_paint},
    {"tone",    [](Step& s) { s.pen.paint.tone += number(s); }},
    {"opacity", [](Step& s) { s.pen.paint.opacity *= number(s); }},
    {"shade",   [](Step& s) { s.pen.paint.shades.push_back({number(s), read_field(s)}); }},
    {"fade",    [](Step& s) { s.pen.paint.fades.push_back({number(s), read_field(s)}); }},
    {"bump",    [](Step& s) { s.pen.paint.bumps.push_back({pixels(s), read_field(s)}); }},
    {"fray",    [](Step& s) { s.pen.paint.frays.push_back({pixels(s), read_field(s)}); }},
    {"soft",    [](Step& s) { s.pen.paint.softness = pixels(s); }},
    {"hollow",  [](Step& s) { s.pen.paint.hollow = pixels(s); }},
    {"rim",     [](Step& s) { s.pen.paint.rim = {pixels(s), number(s)}; }},
    {"relief",  [](Step& s) { s.pen.paint.relief = {pixels(s), number(s)}; }},
    {"gloss",   [](Step& s) { s.pen.paint.gloss = number(s); }},
    {"shadow",  [](Step& s) { s.pen.paint.shadow = {pixels(s), pixels(s), number(s)}; }},
    {"inside",  [](Step& s) { s.pen.paint.inside = true; }},
    {"cropped", [](Step& s) { s.pen.paint.cropped = true; }},
};

// These take the rest of the line.
constexpr Word actions[] = {
    {"ground",  [](Step& s) { expect_end(s.words), paint_ground(s.drawing.easel, s.pen.paint); }},
    {"fill",    [](Step& s) { paint_points(s, edge_through(s.pen, read_knots(s), true)); }},
    {"halves",  paint_halves},
    {"disc",    paint_disc},
    {"line",    paint_line},
    {"draw",    draw_figure},
    {"repeat",  [](Step& s) { repeat_in(s, std::vector(size_t(count(s)), s.pen.frame)); }},
    {"ring",    repeat_in_ring},
    {"trail",   repeat_on_trail},
    {"scatter", scatter},
    {"mirror",  repeat_mirrored},
};

// Returns false if the line only had settings.
bool carry_out(Step& step)
{
    while (!at_end(step.words)) {
        const std::string text = next_word(step.words);
        if (const Word* action = std::ranges::find(actions, text, &Word::text); action != std::end(actions)) {
            action->act(step);
            return true;
        }
        const Word* setting = std::ranges::find(settings, text, &Word::text);
        if (setting == std::end(settings))
            fail(step.words.line, "\"" + text + "\" is no word of an image");
        setting->act(step);
    }
    return false;
}

}  // namespace

void draw_lines(Drawing& drawing, std::span<const Line> lines, const Frame& frame) { carry_out_lines(drawing, lines, {frame}); }
