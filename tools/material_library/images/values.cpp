/*
 * Turns the words of a line into numbers, ramps and fields, taking them off step.words as it
 * reads. Random choices draw from the one generator of the drawing, so the order of reading
 * decides the picture. Fields are returned as functions that keep their own copy of the frame and
 * are called later, pixel by pixel.
 */
#include "values.h"

#include <charconv>

// Numbers

float any(Step& step) { return float(step.drawing.random() >> 8) / float(1 << 24); }

// The number must fill the whole word: "2x" fails because reading stops at the x.
static float real_of(const Line& line, std::string_view text)
{
    float value = 0;
    if (text.empty() || std::from_chars(text.data(), text.data() + text.size(), value).ptr != text.data() + text.size())
        fail(line, "a number belongs here, not \"" + std::string(text) + "\"");
    return value;
}

float number(Step& step)
{
    const std::string word = next_word(step.words);
    const size_t dots = word.find(".."), arrow = word.find('>');
    // A missing sign is npos, the largest value, so a plain number is taken whole. Random numbers
    // are drawn for ".." alone; "2>8" at progress 0.5 gives 5.
    const float first = real_of(step.words.line, word.substr(0, std::min(dots, arrow)));
    if (dots != word.npos)
        return std::lerp(first, real_of(step.words.line, word.substr(dots + 2)), any(step));
    return arrow == word.npos ? first : std::lerp(first, real_of(step.words.line, word.substr(arrow + 1)), step.pen.progress);
}

// Braces guarantee that x is read before y.
Vec point(Step& step) { return {number(step), number(step)}; }
float pixels(Step& step) { return number(step) * pixels_per_unit(step.pen.frame); }
int count(Step& step) { return std::max(int(std::lround(number(step))), 0); }

// Paint

static std::vector<Rgba> read_ramp(Words& words)
{
    std::vector<Rgba> ramp;
    // Reads ahead on a copy and moves `words` on after each accepted color, so the word that ends
    // the ramp is left for the caller. Small letters aren't digits here.
    for (Words ahead = words;; words.rest = ahead.rest) {
        const std::string word = next_word(ahead);
        if ((word.size() != 6 && word.size() != 8) || word.find_first_not_of("0123456789ABCDEF") != word.npos)
            break;
        const uint32_t digits = uint32_t(std::stoul(word, nullptr, 16));
        // The last two of eight digits are the opacity: FF000080 is FF0000 at 128/255, about a
        // half.
        ramp.push_back(word.size() == 6 ? rgba_of(digits) : rgba_of(digits >> 8, float(digits & 255) / 255));
    }
    if (ramp.empty())
        fail(words.line, "a ramp needs colors of six or eight hexadecimal digits");
    return ramp;
}

// Picks one of the ramps joined by "or" and puts the other settings back to their defaults, except
// `inside` and `cropped`. A random number is drawn even for a single ramp.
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

static float height_at(const Paper& texture, Vec place)
{
    const float left = std::floor(place.x), top = std::floor(place.y), across = place.x - left, down = place.y - top;
    // The texture repeats in both directions. The second remainder brings negative places into
    // range: with a width of 8, -3 becomes 5.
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
        // The field keeps this pointer, so the textures must outlive the paint.
        const Paper* texture = &named(step.drawing.known.textures, next_quoted(step.words), step.words.line);
        const float scale = 1 / number(step);
        // Starts at a random place of the texture, so two grains from one texture differ.
        const Vec shift = {std::floor(any(step) * float(texture->width)) + 0.5f,
                           std::floor(any(step) * float(texture->height)) + 0.5f};
        return [=](Vec pixel) { return height_at(*texture, scale * to_figure(frame, pixel) + shift); };
    }
    if (kind != "rings" && kind != "veins")
        fail(step.words.line, "a field is along, around, grain, rings or veins");
    const Vec frequency = point(step);
    const float wobble = number(step);
    // The wobble comes from another field, read from the words that follow, so fields can nest.
    return [=, inner = read_field(step), rings = kind == "rings"](Vec pixel) {
        const float turns = dot(to_figure(frame, pixel), frequency) + wobble * inner(pixel), part = turns - std::floor(turns);
        // Rises slowly to 1 at 0.8, then drops fast: part 0.4 gives 0.25 and part 0.9 gives 0.5.
        if (rings)
            return part < 0.8f ? part * part / 0.64f : (1 - part) * 5;
        const float distance = std::abs(part - 0.5f);
        // A thin bright core in a wider glow, 1 at the middle of each turn.
        return 0.65f * std::exp(-45 * distance) + 0.35f * std::exp(-8 * distance);
    };
}
