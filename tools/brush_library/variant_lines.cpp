/*
 * Translates words such as "size=3..10:pressure" into the fields of a brush variant. read_settings
 * splits each word at "=", looks the name up in the settings table and passes the parsed value to
 * that row's function. Words are applied from left to right, so a later one overrides an earlier
 * one, and variants use this to change what their headline set. Anything that can't be understood
 * ends in fail with the line it came from.
 */
#include "variant_lines.h"

#include "captured_shapes.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <numbers>
#include <optional>

using namespace canvora;

namespace {

// The order is that of ExpressionSource, counted from 1: "pressure" has index 3 and becomes value
// 4. A source added to the one must be added at the same place in the other.
constexpr std::string_view sources[] = {"none",    "velocity", "direction", "pressure", "tilt",
                                        "bearing", "source",   "random",    "sequence"};

// "3..10:pressure": up to two numbers, then what the setting follows.
struct Value {
    double from = 0, to = 0;
    ExpressionSource source = ExpressionSource::none;
    bool has_number = false;
};

// Cuts off and returns the part before `end`, and leaves in `text` what follows it. From
// "3..10:pressure" with ":" it returns "3..10" and leaves "pressure". If `end` doesn't occur, all
// is returned and `text` becomes empty.
std::string_view take_until(std::string_view& text, std::string_view end)
{
    const size_t place = text.find(end);
    const std::string_view part = text.substr(0, place);
    text.remove_prefix(place == text.npos ? text.size() : place + end.size());
    return part;
}

double number_in(std::string_view text, const Line& line)
{
    double number = 0;
    // The number must fill the whole text. "5px" stops early and fails, and so does empty text, as
    // in "..5".
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
    if (error != std::errc() || end != text.data() + text.size())
        fail(line, "a number belongs here, not \"" + std::string(text) + "\"");
    return number;
}

Value read_value(std::string_view text, const Line& line)
{
    Value value;
    // A source needs its colon even without numbers: ":pressure" is a source alone, while
    // "pressure" would be taken for a number and fail.
    std::string_view numbers = take_until(text, ":");
    if (!text.empty()) {
        const auto found = std::find(std::begin(sources), std::end(sources), text);
        if (found == std::end(sources))
            fail(line, "nothing can follow \"" + std::string(text) + "\"");
        value.source = ExpressionSource(found - std::begin(sources) + 1);
    }
    value.has_number = !numbers.empty();
    if (value.has_number) {
        // One number serves as both ends: "5" gives 5 to 5. The text is cut at ".." before
        // parsing, since the parser would take the first dot for a decimal point.
        value.from = value.to = number_in(take_until(numbers, ".."), line);
        if (!numbers.empty())
            value.to = number_in(numbers, line);
    }
    return value;
}

Fixed fixed(double value) { return Fixed(std::lround(value * fixed_one)); }
Fixed radians(double degrees) { return fixed(degrees / 180 * std::numbers::pi); }
// Scales 0..1 to the full range of 16 bits: 0.22 becomes 14418. Values outside are clamped, as
// they would wrap around in the cast.
uint16_t fraction(double value) { return uint16_t(std::lround(std::clamp(value, 0.0, 1.0) * 0xFFFF)); }

// One row for each word a line may use. A row takes from the value just what it needs: for some
// only the source counts, and plain switches ignore the value. The lambdas capture nothing, so
// they fit a plain function pointer.
constexpr struct {
    std::string_view name;
    void (*set)(BrushVariant& brush, const Value& value);
} settings[] = {
    {"method", [](BrushVariant& b, const Value& v) { b.method.method = int16_t(v.from); }},
    {"tip", [](BrushVariant& b, const Value& v) { b.dab.tip_profile = int16_t(v.from); }},
    {"size", [](BrushVariant& b, const Value& v) {
         b.dab.min_size = fixed(v.from);
         b.dab.max_size = fixed(v.to);
         // A value without a source sets none. So "size=6" in a variant also undoes a ":pressure"
         // from the headline, here and in the other rows that store a source.
         b.method.size_expression = v.source;
     }},
    {"step", [](BrushVariant& b, const Value& v) { b.dab.size_step = fixed(v.from); }},
    {"squeeze", [](BrushVariant& b, const Value& v) { b.dab.squeeze = fixed(v.from); }},
    {"angle", [](BrushVariant& b, const Value& v) {
         b.dab.angle = radians(v.from);
         // The range is kept as a width, not as an end: "30..90" stores 30 and 60 degrees, and a
         // single number gives a range of 0.
         b.dab.angle_range = radians(v.to - v.from);
         b.method.angle_expression = v.source;
     }},
    {"angle_step", [](BrushVariant& b, const Value& v) { b.dab.angle_step = radians(v.from); }},
    {"pixel", [](BrushVariant& b, const Value&) { b.dab.flags = dab_is_pixel; }},
    {"hairs", [](BrushVariant& b, const Value& v) {
         // The flags are replaced, not added to, so the kinds pixel, hairs and captured exclude
         // each other and the last one named holds. The method flags further down are added with
         // |= and stay once set.
         b.dab.flags = dab_has_bristles;
         b.dab.bristle_hair_scale = fixed(v.from);
     }},
    {"thickness", [](BrushVariant& b, const Value& v) { b.dab.bristle_thickness = fixed(v.from); }},
    {"clumping", [](BrushVariant& b, const Value& v) { b.dab.bristle_clumpiness = fixed(v.from); }},
    {"growth", [](BrushVariant& b, const Value& v) { b.dab.bristle_scale_size = fixed(v.from); }},
    {"spacing", [](BrushVariant& b, const Value& v) { b.method.spacing = fixed(v.from); }},
    {"least", [](BrushVariant& b, const Value& v) { b.method.min_spacing = fixed(v.from); }},
    {"opacity", [](BrushVariant& b, const Value& v) {
         b.method.opacity = fixed(v.from);
         b.method.opacity_expression = v.source;
     }},
    {"grain", [](BrushVariant& b, const Value& v) {
         b.method.grain = fixed(v.from);
         b.method.grain_expression = v.source;
     }},
    {"jitter", [](BrushVariant& b, const Value& v) {
         b.method.jitter = fixed(v.from);
         b.method.jitter_expression = v.source;
     }},
    {"resaturation", [](BrushVariant& b, const Value& v) {
         // Stored as what is missing from full: 1 gives 0, 0 gives 0xFFFF, and 0.25 gives 0xFFFF -
         // 16384 = 49151.
         b.method.resaturation_complement = uint16_t(0xFFFF - fraction(v.from));
         b.method.resaturation_expression = v.source;
     }},
    {"bleed", [](BrushVariant& b, const Value& v) {
         b.method.bleed = fraction(v.from);
         b.method.bleed_expression = v.source;
     }},
    {"dryout", [](BrushVariant& b, const Value& v) {
         // Naming dryout at all switches it on, whatever the number, and no word switches it off
         // again.
         b.method.dryout_enabled = true;
         b.method.dryout = fixed(v.from);
     }},
    {"color", [](BrushVariant& b, const Value& v) { b.method.color_expression = v.source; }},
    {"hue", [](BrushVariant& b, const Value& v) { b.method.hue_variability = fixed(v.from); }},
    {"saturation", [](BrushVariant& b, const Value& v) { b.method.saturation_variability = fixed(v.from); }},
    {"value", [](BrushVariant& b, const Value& v) { b.method.value_variability = fixed(v.from); }},
    {"loose_paper", [](BrushVariant& b, const Value&) { b.method.flags |= method_random_grain; }},
    {"fringe", [](BrushVariant& b, const Value& v) { b.method.wet_fringe = fixed(v.from); }},
    {"diffusion", [](BrushVariant& b, const Value& v) { b.method.wet_diffusion = int16_t(v.from); }},
    {"clone_color", [](BrushVariant& b, const Value&) { b.method.use_clone_color = true; }},
    {"clone_type", [](BrushVariant& b, const Value& v) { b.method.clone_type = uint8_t(v.from); }},
    {"stroke", [](BrushVariant& b, const Value& v) { b.method.stroke_type = StrokeType(int(v.from)); }},
    {"bristles", [](BrushVariant& b, const Value& v) { b.method.bristle_count = int16_t(v.from); }},
    {"contact", [](BrushVariant& b, const Value& v) { b.method.rake_contact_angle = radians(v.from); }},
    {"width", [](BrushVariant& b, const Value& v) { b.method.rake_brush_scale = fixed(v.from); }},
    {"turn", [](BrushVariant& b, const Value& v) { b.method.rake_turn_amount = fixed(v.from); }},
    {"spread", [](BrushVariant& b, const Value&) { b.method.spread_bristles = true; }},
    {"soft_edge", [](BrushVariant& b, const Value&) { b.method.flags |= method_soft_bristle_edge; }},
    {"rank1", [](BrushVariant& b, const Value& v) { b.method.rank_expressions[0] = v.source; }},
    {"rank2", [](BrushVariant& b, const Value& v) { b.method.rank_expressions[1] = v.source; }},
    {"rank3", [](BrushVariant& b, const Value& v) { b.method.rank_expressions[2] = v.source; }},
};

}  // namespace

void read_settings(Words& words, ListedVariant& variant)
{
    while (!at_end(words)) {
        const std::string word = next_word(words);
        std::string_view value = word;
        // A word without "=", such as "pixel", is all name and leaves an empty value, which reads
        // as 0 to 0 without a source. Both are views into `word`, which must outlive them.
        const std::string_view name = take_until(value, "=");
        // This one is not in the table because its value is a shape's name rather than numbers,
        // and because the rows see only a BrushVariant, which has no place for the dab.
        if (name == "captured") {
            variant.dab.flags = dab_is_captured;
            variant.captured = make_captured_shape(value);
            continue;
        }
        const auto row = std::find_if(std::begin(settings), std::end(settings),
                                      [&](const auto& setting) { return setting.name == name; });
        if (row == std::end(settings))
            fail(words.line, "brushes have no \"" + std::string(name) + "\"");
        row->set(variant, read_value(value, words.line));
    }
}

uint32_t read_color(Words& words)
{
    // The prefix makes the number reader take the digits as hexadecimal: F0F0F0 is read as
    // 0xF0F0F0, or 15790320. The new line keeps the file and number of the old one, so that an
    // error still points to the right place.
    const Line digits{"0x" + next_word(words), words.line.file, words.line.number};
    Words number(digits);
    return uint32_t(next_number(number, 0, 0xFFFFFF));
}
