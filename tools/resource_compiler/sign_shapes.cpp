/*
 * Paints a sign by turning its shape lines into tests for covered points, each with a function for
 * their color, and sampling both at 64 points a pixel. The lines are read once, from top to
 * bottom: color, turn and every change a running layer, and a shape line stores a copy of it, so
 * they act only on the shapes below them. Shapes and paints are lambdas that hold their numbers by
 * value and don't need the words they were read from. A bad line throws before the first pixel is
 * painted.
 */
#include "sign_shapes.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <functional>
#include <numbers>

// Each line becomes a layer: which points it covers, and their color. A pixel is the mean of
// 8 x 8 points, each in the color of the last layer that covers it.

namespace {

constexpr double pi = std::numbers::pi;

struct Spot {
    double x = 0, y = 0;
};
using Path = std::vector<Spot>;
using Shape = std::function<bool(Spot)>;
using Paint = std::function<uint32_t(Spot)>;

// The turn and the period change only the point handed to the shape. The paint gets the point as
// it lies in the sign, so a gradient neither turns nor repeats with its shape.
struct Layer {
    Shape covers;
    Paint paint;
    double cosine = 1, sine = 0;        // the layer is turned clockwise about the middle of the sign
    Spot period;                        // it repeats this far across and down; 0: it doesn't
};

double next_real(Words& words)
{
    const std::string word = next_word(words);
    double value = 0;
    const auto [end, error] = std::from_chars(word.data(), word.data() + word.size(), value);
    // from_chars stops at the first character it can't use, so only the comparison with the end of
    // the word catches "12px".
    if (word.empty() || error != std::errc() || end != word.data() + word.size())
        fail(words.line, "a number belongs here, not \"" + word + "\"");
    return value;
}

uint32_t next_color(Words& words)
{
    const std::string word = next_word(words);
    uint32_t color = 0;
    const auto [end, error] = std::from_chars(word.data(), word.data() + word.size(), color, 16);
    // 336699 becomes 0x336699 with an empty top byte, which paint_pixel counts on when it takes
    // the red without a mask.
    if (word.size() != 6 || error != std::errc() || end != word.data() + word.size())
        fail(words.line, "a color like 336699 belongs here, not \"" + word + "\"");
    return color;
}

Spot next_spot(Words& words)
{
    const double x = next_real(words);
    return {x, next_real(words)};
}

// Points up to the end of the line. "~ X Y" before a point bends the way there towards (X, Y).
Path read_path(Words& words)
{
    constexpr int curve_steps = 12;
    Path path = {next_spot(words)};
    while (!at_end(words)) {
        if (!take_word(words, "~")) {
            path.push_back(next_spot(words));
            continue;
        }
        // The start is copied, since push_back may move the points of the path. The bend is read
        // before the end point.
        const Spot from = path.back(), towards = next_spot(words), to = next_spot(words);
        for (int step = 1; step <= curve_steps; ++step) {
            // The weights of a quadratic curve, which add up to 1: halfway they are 1/4, 1/2 and
            // 1/4. At the last step they are 0, 0 and 1, so the curve ends exactly at its end
            // point.
            const double t = double(step) / curve_steps, a = (1 - t) * (1 - t), b = 2 * t * (1 - t), c = t * t;
            path.push_back({a * from.x + b * towards.x + c * to.x, a * from.y + b * towards.y + c * to.y});
        }
    }
    if (path.size() < 2)
        fail(words.line, "this needs two points at least");
    return path;
}

double distance(Spot a, Spot b) { return std::sqrt((a.x - b.x) * (a.x - b.x) + (a.y - b.y) * (a.y - b.y)); }

// Shapes

Shape read_line(Words& words)
{
    const double width = next_real(words);
    return [width, path = read_path(words)](Spot p) {
        for (size_t i = 1; i < path.size(); ++i) {
            const Spot a = path[i - 1], way = {path[i].x - a.x, path[i].y - a.y};
            // Where the point falls along this piece: 0 at its start, 1 at its end. The tiny
            // addend avoids a division by zero when two points are equal.
            const double along = ((p.x - a.x) * way.x + (p.y - a.y) * way.y) / (way.x * way.x + way.y * way.y + 1e-12);
            // Beyond an end the distance is measured to the end itself, which rounds the ends and
            // joints of the line.
            const double t = std::clamp(along, 0.0, 1.0);
            if (distance(p, {a.x + t * way.x, a.y + t * way.y}) <= width / 2)
                return true;
        }
        return false;
    };
}

Shape read_fill(Words& words)
{
    return [path = read_path(words)](Spot p) {
        bool inside = false;
        for (size_t i = 0; i < path.size(); ++i) {
            const Spot a = path[i], b = path[(i + 1) % path.size()];
            // Counts the edges to the right of the point; an odd number means inside. The edge
            // from (0, 0) to (4, 8) is at x = 2 at height 4, so it counts for (1, 4) but not for
            // (3, 4). A level edge fails the first test, so the division is never by zero.
            inside ^= (a.y > p.y) != (b.y > p.y) && p.x < a.x + (p.y - a.y) * (b.x - a.x) / (b.y - a.y);
        }
        return inside;
    };
}

Shape read_box(Words& words)
{
    const Spot a = next_spot(words), b = next_spot(words);
    const double radius = take_word(words, "round") ? next_real(words) : 0;
    // std::clamp below needs a lower bound that isn't above the upper one.
    if (b.x - a.x < 2 * radius || b.y - a.y < 2 * radius)
        fail(words.line, "write left, top, right and bottom, with room for the corners");
    return [=](Spot p) {
        // The nearest point of the box shrunk by the radius. "2 2 10 8 round 2" shrinks to 4 to 8
        // across and 4 to 6 down; (2.5, 2.5) lies 2.12 from (4, 4) and so outside the corner.
        const Spot nearest = {std::clamp(p.x, a.x + radius, b.x - radius), std::clamp(p.y, a.y + radius, b.y - radius)};
        return distance(p, nearest) <= radius;
    };
}

Shape read_disc(Words& words)
{
    const Spot center = next_spot(words);
    return [center, radius = next_real(words)](Spot p) { return distance(p, center) <= radius; };
}

Shape read_oval(Words& words)
{
    const double width = next_real(words);
    const Spot center = next_spot(words), radii = next_spot(words);
    const int dashes = take_word(words, "dashes") ? int(next_number(words, 2, 99)) : 0;
    return [=](Spot p) {
        // Scales the oval to a circle of radius 1. The ring is what lies inside the oval grown by
        // half the width, but not inside the one shrunk by it.
        const auto within = [&](double grown) {
            return distance({(p.x - center.x) / (radii.x + grown), (p.y - center.y) / (radii.y + grown)}, {}) <= 1;
        };
        // The added turn keeps the value positive for fmod. A dash fills 0.6 of its share, and the
        // 0.3 centers one of them straight to the right of the middle.
        const double turns = std::atan2(p.y - center.y, p.x - center.x) / (2 * pi) + 1;
        return within(width / 2) && !within(-width / 2) && (!dashes || std::fmod(turns * dashes + 0.3, 1.0) < 0.6);
    };
}

// The color triangle. The program colors row y up to column y x slope; the smooth edge lies beyond.
Shape color_triangle(int width, int height)
{
    // Heights of 1 and 2 would divide by zero without the max.
    const double slope = double(width - 1) / std::max(1, (height - 1) / 2);
    return [=](Spot p) { return p.x <= 1 + slope * std::min(p.y, height - p.y); };
}

// Paints

uint32_t mix_colors(uint32_t from, uint32_t to, double share)
{
    uint32_t mixed = 0;
    for (const int shift : {0, 8, 16})
        mixed |= uint32_t(std::lround(std::lerp(from >> shift & 255, to >> shift & 255, std::clamp(share, 0.0, 1.0)))) << shift;
    return mixed;
}

// Blue at 0, red after a third of a turn, green after two.
uint32_t hue_color(double turns)
{
    constexpr uint32_t corners[] = {0x0000FF, 0xFF00FF, 0xFF0000, 0xFFFF00, 0x00FF00, 0x00FFFF};
    // Negative turns wrap: -0.25 counts as 0.75, which is 4.5 sixths, halfway from green to cyan.
    const double sixths = (turns - std::floor(turns)) * 6;
    const int corner = int(sixths);
    // A turn barely below 0 can round up to six whole sixths, so the first corner needs the
    // remainder too.
    return mix_colors(corners[corner % 6], corners[(corner + 1) % 6], sixths - corner);
}

double grain_at(Spot p)
{
    // Cutting to whole pixels gives the 64 points of a pixel one value, so averaging them doesn't
    // wash out the grain. It depends on the place alone and comes out the same every time.
    uint32_t bits = uint32_t(int(p.x)) * 0x9E3779B1u + uint32_t(int(p.y)) * 0x85EBCA77u;
    bits = (bits ^ bits >> 15) * 0x2C1B3C6Du;
    bits = (bits ^ bits >> 12) * 0x297A2D39u;
    return (bits >> 24) / 255.0;
}

Paint read_paint(Words& words, int width, int height)
{
    if (take_word(words, "hues")) {
        if (take_word(words, "around"))     // blue lies straight below the middle
            return [=](Spot p) { return hue_color(std::atan2(width / 2.0 - p.x, p.y - height / 2.0) / (2 * pi)); };
        return [=](Spot p) { return hue_color(p.x / width); };
    }
    const uint32_t first = next_color(words);
    if (!take_word(words, "to"))
        return [=](Spot) { return first; };
    const uint32_t second = next_color(words);
    if (take_word(words, "across"))
        return [=](Spot p) { return mix_colors(first, second, p.x / width); };
    if (take_word(words, "down"))
        return [=](Spot p) { return mix_colors(first, second, p.y / height); };
    if (!take_word(words, "grainy"))
        fail(words.line, "say how the color changes: across, down or grainy");
    return [=](Spot p) { return mix_colors(first, second, grain_at(p)); };
}

Shape read_shape(const std::string& kind, Words& words, int width, int height)
{
    static constexpr struct { std::string_view kind; Shape (*read)(Words& words); } shapes[] = {
        {"line", read_line}, {"fill", read_fill}, {"box", read_box}, {"disc", read_disc}, {"oval", read_oval},
    };
    for (const auto& row : shapes) {
        if (row.kind == kind)
            return row.read(words);
    }
    if (kind == "ground")
        return [](Spot) { return true; };
    if (kind != "triangle")
        fail(words.line, "\"" + kind + "\" is no part of a sign");
    return color_triangle(width, height);
}

std::vector<Layer> read_layers(const std::vector<Line>& lines, int width, int height)
{
    constexpr uint32_t sign_color = 0x222222;
    std::vector<Layer> layers;
    Layer next = {{}, [](Spot) { return sign_color; }, 1, 0, {}};
    for (const Line& line : lines) {
        Words words(line);
        const std::string kind = next_word(words);
        if (kind == "color") {
            next.paint = read_paint(words, width, height);
        } else if (kind == "turn") {
            // A turn replaces the one before it instead of adding to it, so "turn 0" ends it.
            const double angle = next_real(words) * pi / 180;
            next.cosine = std::cos(angle);
            next.sine = std::sin(angle);
        } else if (kind == "every") {
            next.period = next_spot(words);
        } else {
            next.covers = read_shape(kind, words, width, height);
            layers.push_back(next);
            // A color at the end of `ground` is for the ground alone.
            if (kind == "ground" && !at_end(words))
                layers.back().paint = read_paint(words, width, height);
        }
        expect_end(words);
    }
    return layers;
}

bool covers(const Layer& layer, Spot p, Spot middle)
{
    const double x = p.x - middle.x, y = p.y - middle.y;
    // Turns the point back rather than the shape forwards. At 90 degrees a point right of the
    // middle is looked up above it, so what was drawn above shows at the right.
    p = {middle.x + x * layer.cosine + y * layer.sine, middle.y - x * layer.sine + y * layer.cosine};
    // Folding comes after turning, so the grid of copies turns as well. With a period of 4, a
    // point at 9.5 is looked up at 1.5.
    return layer.covers({layer.period.x > 0 ? std::fmod(p.x, layer.period.x) : p.x,
                         layer.period.y > 0 ? std::fmod(p.y, layer.period.y) : p.y});
}

uint32_t paint_pixel(const std::vector<Layer>& layers, int x, int y, Spot middle)
{
    constexpr int side = 8, points = side * side;
    uint32_t covered = 0, red = 0, green = 0, blue = 0;
    for (int i = 0; i < points; ++i) {
        const Spot p = {x + (i % side + 0.5) / side, y + (i / side + 0.5) / side};
        // Searching from the back finds the topmost layer first.
        const auto top = std::find_if(layers.rbegin(), layers.rend(), [&](const Layer& l) { return covers(l, p, middle); });
        if (top == layers.rend())
            continue;
        const uint32_t color = top->paint(p);
        ++covered;
        red += color >> 16;
        green += color >> 8 & 255;
        blue += color & 255;
    }
    if (covered == 0)
        return 0xFF000000;
    // The mean is over covered points only, so an edge keeps its full color and the missing points
    // count as transparency alone: 32 of 64 give 32 * 255 / 64 = 127.
    const auto mean = [&](uint32_t sum) { return (sum + covered / 2) / covered; };
    return (points - covered) * 255 / points << 24 | mean(red) << 16 | mean(green) << 8 | mean(blue);
}

}  // namespace

SignPicture paint_sign(const std::vector<Line>& lines, int width, int height)
{
    const std::vector<Layer> layers = read_layers(lines, width, height);
    SignPicture picture{width, height, {}};
    for (int y = 0; y < height; ++y) {
        for (int x = 0; x < width; ++x)
            picture.pixels.push_back(paint_pixel(layers, x, y, {width / 2.0, height / 2.0}));
    }
    return picture;
}
