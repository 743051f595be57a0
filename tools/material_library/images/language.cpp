#include "language.h"

#include <charconv>

namespace {

// What the words so far have set.
struct Pen {
    Frame frame;
    std::vector<Bend> bends = {};
    Paint paint = {};
    float progress = 0;                 // of the innermost repetition, from 0 to 1
    bool alike = false;                 // the next repetition uses the same random numbers each time
    float jitter = 0;
    int teeth = 0;
    float tooth_height = 0;
    int depth = 0;                      // of figures within figures
};

// The rest of a line, with the pen that it works on.
struct Step {
    Drawing& drawing;
    Words words;
    Pen pen;
};

bool carry_out(Step& step);

// Numbers and names

float any(Step& step) { return float(step.drawing.random() >> 8) / float(1 << 24); }

float real_of(const Line& line, std::string_view text)
{
    float value = 0;
    if (text.empty() || std::from_chars(text.data(), text.data() + text.size(), value).ptr != text.data() + text.size())
        fail(line, "a number belongs here, not \"" + std::string(text) + "\"");
    return value;
}

// 5, or 2..8 for any number between, or 2>8 for one that follows the repetition.
float number(Step& step)
{
    const std::string word = next_word(step.words);
    const size_t dots = word.find(".."), arrow = word.find('>');
    const float first = real_of(step.words.line, word.substr(0, std::min(dots, arrow)));
    if (dots != word.npos)
        return std::lerp(first, real_of(step.words.line, word.substr(dots + 2)), any(step));
    return arrow == word.npos ? first : std::lerp(first, real_of(step.words.line, word.substr(arrow + 1)), step.pen.progress);
}

Vec point(Step& step) { return {number(step), number(step)}; }
float pixels(Step& step) { return number(step) * pixels_per_unit(step.pen.frame); }
int count(Step& step) { return std::max(int(std::lround(number(step))), 0); }

template <class Item> const Item& named(const std::map<std::string, Item>& items, const std::string& name, const Line& line)
{
    const auto found = items.find(name);
    if (found == items.end())
        fail(line, "\"" + name + "\" isn't known");
    return found->second;
}

template <class Item> const Item& one_of(Step& step, const std::vector<Item>& items)
{
    return items[step.drawing.random() % items.size()];
}

// Paint

std::vector<Rgba> read_ramp(Words& words)
{
    std::vector<Rgba> ramp;
    for (Words ahead = words;; words.rest = ahead.rest) {
        const std::string word = next_word(ahead);
        if ((word.size() != 6 && word.size() != 8) || word.find_first_not_of("0123456789ABCDEF") != word.npos)
            break;
        const uint32_t digits = uint32_t(std::stoul(word, nullptr, 16));
        ramp.push_back(word.size() == 6 ? rgba_of(digits) : rgba_of(digits >> 8, float(digits & 255) / 255));
    }
    if (ramp.empty())
        fail(words.line, "a ramp needs colors of six or eight hexadecimal digits");
    return ramp;
}

void begin_paint(Step& step)
{
    std::vector<std::vector<Rgba>> ramps;
    do
        ramps.push_back(read_ramp(step.words));
    while (take_word(step.words, "or"));
    Paint paint;
    paint.ramp = one_of(step, ramps);
    paint.inside = step.pen.paint.inside;
    paint.cropped = step.pen.paint.cropped;
    step.pen.paint = std::move(paint);
}

float height_at(const Paper& texture, Vec place)
{
    const float left = std::floor(place.x), top = std::floor(place.y), across = place.x - left, down = place.y - top;
    const int x = (int(left) % texture.width + texture.width) % texture.width, next_x = x + 1 < texture.width ? x + 1 : 0;
    const int y = (int(top) % texture.height + texture.height) % texture.height, next_y = y + 1 < texture.height ? y + 1 : 0;
    const auto in_row = [&](int row) {
        const double* heights = &texture.heights[size_t(row * texture.width)];
        return float(heights[x] + across * (heights[next_x] - heights[x]));
    };
    return in_row(y) * (1 - down) + in_row(next_y) * down;
}

std::function<float(Vec)> read_field(Step& step)
{
    const Frame frame = step.pen.frame;
    const std::string kind = next_word(step.words);
    if (kind == "along") {
        const Vec from = point(step), way = point(step) - from;
        return [=](Vec pixel) { return std::clamp(dot(to_figure(frame, pixel) - from, way) / dot(way, way), 0.f, 1.f); };
    }
    if (kind == "around") {
        const Vec center = point(step);
        const float radius = number(step);
        return [=](Vec pixel) { return std::min(length(to_figure(frame, pixel) - center) / radius, 1.f); };
    }
    if (kind == "grain") {
        const Paper* texture = &named(step.drawing.known.textures, next_quoted(step.words), step.words.line);
        const float scale = 1 / number(step);
        const Vec shift = {std::floor(any(step) * float(texture->width)) + 0.5f, std::floor(any(step) * float(texture->height)) + 0.5f};
        return [=](Vec pixel) { return height_at(*texture, scale * to_figure(frame, pixel) + shift); };
    }
    if (kind != "rings" && kind != "veins")
        fail(step.words.line, "a field is along, around, grain, rings or veins");
    const Vec frequency = point(step);
    const float wobble = number(step);
    return [=, inner = read_field(step), rings = kind == "rings"](Vec pixel) {
        const float turns = dot(to_figure(frame, pixel), frequency) + wobble * inner(pixel), part = turns - std::floor(turns);
        if (rings)
            return part < 0.8f ? part * part / 0.64f : (1 - part) * 5;
        const float distance = std::abs(part - 0.5f);
        return 0.65f * std::exp(-45 * distance) + 0.35f * std::exp(-8 * distance);
    };
}

// Shapes

Vec placed(const Pen& pen, Vec point)
{
    Vec pixel = to_image(pen.frame, point);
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
        const bool corner = take_word(step.words, "!") || straight;
        const Vec place = point(step);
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
    if (radii.empty())
        points.push_back(points.front());
    for (Vec& point : points)
        point = placed(step.pen, point);
    paint_shape(step.drawing.easel, {std::move(points), std::move(radii)}, step.pen.paint, step.pen.bends);
}

// Each half is read by itself, so that ranges and jitter make them differ.
void paint_halves(Step& step)
{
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
    if (++step.pen.depth > deepest)
        fail(step.words.line, "a figure draws itself");
    carry_out_lines(step.drawing, *one_of(step, figures), step.pen);
}

// Repetitions

// Carries out the rest of the line once in each frame.
void repeat_in(const Step& step, const std::vector<Frame>& frames, bool counts = true)
{
    const uint32_t seed = step.pen.alike ? uint32_t(step.drawing.random()) : 0;
    for (size_t i = 0; i < frames.size(); ++i) {
        Step once = step;
        if (std::exchange(once.pen.alike, false))
            step.drawing.random.seed(seed);
        once.pen.frame = frames[i];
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
        frames.push_back(turned(moved(step.pen.frame, points[i]), std::atan2(way.x, -way.y)));
    }
    repeat_in(step, frames);
}

// Of several tries for each place the one farthest from all others is taken, also across the edges.
void scatter(Step& step)
{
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
    repeat_in(step, {frame, {frame.origin, -1 * frame.across, frame.down}}, false);
}

void resize(Step& step)
{
    const float across = number(step), down = take_word(step.words, "by") ? number(step) : across;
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
