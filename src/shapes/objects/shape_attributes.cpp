#include "shapes/objects/shape_attributes.h"

#include "color/active_colors.h"
#include "foundation/basics/fixed_math.h"
#include "palettes/kit/control_procs.h"
#include "picture/document/object_selection.h"
#include "picture/undo/undo.h"
#include "platform/base/time.h"
#include "platform/windows/events.h"
#include "script/recorder/playback.h"
#include "script/recorder/recording.h"
#include "script/tokens/describe_rows.h"
#include "script/tokens/text_line.h"
#include "shapes/paths/shape_changes.h"
#include "shapes/shape_preferences.h"

#include <utility>

namespace canvora {

constexpr int fill_color_step = 207, stroke_color_step = 208, attributes_step = 214;       // names of undo steps
constexpr int16_t first_attribute_label = 358;
constexpr TokenName attributes_token = "set_shape_attr", defaults_token = "set_def_shape_attr";

ShapeAttributes attributes_of(const Shape& shape)
{
    const auto has = [&](uint32_t flag) { return int32_t((shape.flags & flag) != 0); };
    return {{has(shape_stroked), int32_t(shape.stroke_color), shape.stroke_width, shape.stroke_opacity, int(shape.cap),
             int(shape.join), shape.miter_limit, has(shape_filled), int32_t(shape.fill_color), shape.fill_opacity,
             has(shape_even_odd), shape.flatness * fixed_one},
            shape.name};
}

void set_attribute(Shape& shape, int attribute, const ShapeAttributes& from)
{
    const int32_t value = attribute == attr_shape_name ? 0 : from.values[size_t(attribute)];
    switch (attribute) {
    case attr_stroke: set_shape_flag(shape, shape_stroked, value); break;
    case attr_stroke_color: shape.stroke_color = value & 0xFFFFFF; break;
    case attr_stroke_width: shape.stroke_width = std::max(value, 0); break;
    case attr_stroke_opacity: shape.stroke_opacity = uint16_t(std::clamp(value, 0, 0xFFFF)); break;
    case attr_cap: shape.cap = LineCap(std::clamp(value, 0, 2)); break;
    case attr_join: shape.join = LineJoin(std::clamp(value, 0, 2)); break;
    case attr_miter_limit: shape.miter_limit = value; break;
    case attr_fill: set_shape_flag(shape, shape_filled, value); break;
    case attr_fill_color: shape.fill_color = value & 0xFFFFFF; break;
    case attr_fill_opacity: shape.fill_opacity = uint16_t(std::clamp(value, 0, 0xFFFF)); break;
    case attr_even_odd_fill: set_shape_flag(shape, shape_even_odd, value); break;
    case attr_flatness: shape.flatness = int16_t((std::clamp(value, 0, 100 * fixed_one) + 0x8000) >> 16); break;
    default: shape.name = cut_text(from.name, max_object_name);
    }
}

ShapeAttributes gather_shape_attributes(AttributeSet& uniform)
{
    std::optional<ShapeAttributes> first;
    uniform.fill(true);
    for_each_selected_shape([&](Shape& shape) {
        const ShapeAttributes own = attributes_of(shape);
        if (!first)
            first = own;
        for (size_t i = 0; i < own.values.size(); ++i)
            uniform[i] &= own.values[i] == first->values[i];
        uniform[attr_shape_name] &= own.name == first->name;
    });
    return first.value_or(attributes_of(default_shape));
}

UndoRecord* note_selected_shape_attributes()
{
    UndoRecord* record = begin_undo(*current_picture, undo_settings, attributes_step);
    for_each_selected_shape([&](Shape& shape) { note_shape_change(record, shape); });
    return record;
}

void apply_shape_attribute(int attribute, const ShapeAttributes& from)
{
    for_each_selected_shape([&](Shape& shape) {
        set_attribute(shape, attribute, from);
        refresh_shape_bounds(*current_picture, shape);
    });
    finish_object_change(*current_picture);
}

// Tokens

namespace {

struct AttributeForm {
    std::string_view keyword, default_keyword;      // in the two commands
    FieldType type;
    double max = 0;
    int width = 0, precision = 0;                   // of a 16.16 number in text
};

constexpr FieldType word = FieldType::word, color = FieldType::color, fixed = FieldType::fixed;
constexpr AttributeForm forms[shape_attribute_count] = {
    {"stroke",         "stroke",    word,  1},
    {"stroke_color",   "s_color",   color},
    {"stroke_width",   "s_width",   fixed, 50,  4, 1},
    {"stroke_opacity", "s_opacity", fixed, 1,   5, 3},
    {"cap",            "cap",       word,  2},
    {"join",           "join",      word,  2},
    {"miter_limit",    "m_limit",   fixed, 50,  4, 1},
    {"fill",           "fill",      word,  1},
    {"fill_color",     "f_color",   color},
    {"fill_opacity",   "f_opacity", fixed, 1,   5, 3},
    {"even_odd_fill",  "eo_fill",   word,  1},
    {"flatness",       "flatness",  fixed, 100, 4, 1},
    {"shape_name",     "",          FieldType::text},
};

// The defaults take four lines. Returns the first word of the line that begins with this attribute, if one does.
std::string_view default_line_at(size_t attribute)
{
    return attribute == attr_stroke_width   ? "set_def_shape_attr2"
           : attribute == attr_fill_color   ? "set_def_shape_attr3"
           : attribute == attr_fill_opacity ? "set_def_shape_attr4" : "";
}

struct AttributeToken {
    bool defaults = false;          // has all attributes but the name, and no list of them
    AttributeSet present = {};
    ShapeAttributes attributes = {};
};

AttributeToken blank_token(uint16_t code)
{
    AttributeToken token{code == defaults_token.code};
    std::fill_n(token.present.begin(), attr_shape_name, token.defaults);
    return token;
}

std::vector<uint8_t> body_of(const AttributeToken& token)
{
    ByteWriter out;
    for (size_t i = 0; !token.defaults && i < shape_attribute_count; ++i)
        write_i16(out, token.present[i]);
    for (size_t i = 0; i < attr_shape_name; ++i) {
        if (token.present[i])
            write_field(out, forms[i].type, token.attributes.values[i]);
    }
    if (token.present[attr_shape_name])
        write_padded_text(out, token.attributes.name);
    return std::move(out.bytes);
}

std::optional<AttributeToken> read_attribute_token(const Token& stored)
{
    ByteReader in{stored.body};
    AttributeToken token = blank_token(stored.code);
    for (size_t i = 0; !token.defaults && i < shape_attribute_count; ++i)
        token.present[i] = read_i16(in) != 0;
    for (size_t i = 0; i < attr_shape_name; ++i) {
        if (token.present[i])
            token.attributes.values[i] = read_field(in, forms[i].type).number;
    }
    if (token.present[attr_shape_name])
        token.attributes.name = read_padded_text(in);
    return in.failed ? std::nullopt : std::optional(token);
}

bool parse_value(TextCursor& line, size_t attribute, ShapeAttributes& out)
{
    const AttributeForm& form = forms[attribute];
    if (form.type == FieldType::text)
        return parse_string_param(line, out.name);
    int32_t& value = out.values[attribute];
    if (form.type != color)
        return (form.type == fixed ? parse_fixed_param : parse_long_param)(line, {}, value, {0, form.max});
    for (const std::string_view channel : {"red", "green", "blue"}) {
        int32_t level = 0;
        if (!parse_long_param(line, channel, level, {0, 255}))
            return false;
        value = value << 8 | level;
    }
    return true;
}

bool parse_attributes(TextCursor& line, TokenName name, Recording& out)
{
    AttributeToken token = blank_token(name.code);
    for (size_t i = 0; !token.defaults && i < shape_attribute_count; ++i) {
        int16_t flag = 0;
        if (!parse_short_param(line, i == 0 ? "recordlist" : "", flag, {0, 1}))
            return false;
        token.present[i] = flag;
    }
    const auto next_line = [&](std::string_view keyword) { return parse_end_of_line(line) &&
                                                          expect_keyword_line(line, keyword); };
    for (size_t i = 0; i < shape_attribute_count; ++i) {
        if (!token.present[i])
            continue;
        const std::string_view first_word = token.defaults ? default_line_at(i) : forms[i].keyword;
        if ((!first_word.empty() && !next_line(first_word)) ||
            (token.defaults && !parse_required_keyword(line, forms[i].default_keyword)) ||
                !parse_value(line, i, token.attributes))
            return false;
    }
    if (!next_line(token.defaults ? "end_def_shape_attr" : "end_shape_attributes") || !parse_end_of_line(line))
        return false;
    put_token(out, {name.code, 0, body_of(token)});
    return true;
}

void write_value(std::string& lines, size_t attribute, const AttributeToken& token)
{
    const AttributeForm& form = forms[attribute];
    if (form.type == FieldType::text)
        return write_quoted_string(lines, token.attributes.name);
    const int32_t value = token.attributes.values[attribute];
    if (form.type == color)
        lines += "red " + std::to_string(value >> 16 & 255) + " green " + std::to_string(value >> 8 & 255) + " blue " +
                 std::to_string(value & 255);
    else if (form.type == word)
        lines += std::to_string(value);
    else if (token.defaults && attribute == attr_flatness)
        write_number(lines, fixed_to_real(value), 3, 0);
    else
        write_number(lines, fixed_to_real(value), form.width, form.precision);
}

bool write_attributes(const Token& stored, std::string& lines)
{
    const std::optional<AttributeToken> token = read_attribute_token(stored);
    if (!token)
        return false;
    lines += token->defaults ? "set_def_shape_attr" : "set_shape_attr recordlist";
    for (size_t i = 0; !token->defaults && i < shape_attribute_count; ++i)
        lines += token->present[i] ? " 1" : " 0";
    for (size_t i = 0; i < shape_attribute_count; ++i) {
        if (!token->present[i])
            continue;
        if (token->defaults && !default_line_at(i).empty())
            lines.append("\n").append(default_line_at(i));
        lines.append(token->defaults ? " " : "\n").append(token->defaults ? forms[i].default_keyword
                                                          : forms[i].keyword).append(" ");
        write_value(lines, i, *token);
    }
    lines += token->defaults ? "\nend_def_shape_attr\n" : "\nend_shape_attributes\n";
    return true;
}

bool describe_attributes(const Token& stored, DescribeRows& rows)
{
    const std::optional<AttributeToken> token = read_attribute_token(stored);
    bool good = token.has_value();
    for (size_t i = 0; good && !token->defaults && i < shape_attribute_count; ++i)
        good = describe_field(rows, word, {});
    for (size_t i = 0; good && i < shape_attribute_count; ++i) {
        const AttributeForm& form = forms[i];
        const auto label = int16_t(first_attribute_label + i);
        const FieldRow row = form.type == word && form.max == 1 ? on_off_row(label)
                             : form.max > 0                     ? value_row(label, 0, form.max) : value_row(label);
        good = !token->present[i] || describe_field(rows, form.type, row);
    }
    return good;
}

std::vector<uint8_t> body_of_defaults()
{
    AttributeToken token = blank_token(defaults_token.code);
    token.attributes = attributes_of(default_shape);
    return body_of(token);
}

void set_default_attributes(const ShapeAttributes& values)
{
    for (int i = 0; i < attr_shape_name; ++i)
        set_attribute(default_shape, i, values);
    record_token({defaults_token.code, 0, body_of_defaults()});
}

bool play_attributes(const PlayedToken& played)
{
    const std::optional<AttributeToken> token = read_attribute_token(played);
    if (token && token->defaults) {
        set_default_attributes(token->attributes);
    } else if (token) {
        note_selected_shape_attributes();
        for (int i = 0; i < shape_attribute_count; ++i) {
            if (token->present[size_t(i)])
                apply_shape_attribute(i, token->attributes);
        }
        finish_shape_attributes(token->present, token->attributes);
    }
    return token.has_value();
}

// The selected shapes take the current color.
bool color_selected_shapes(ShapePart part)
{
    const bool fill = part == ShapePart::fill;
    change_selected_shapes(fill ? fill_color_step : stroke_color_step, [&](Shape& shape) {
        (fill ? shape.fill_color : shape.stroke_color) = current_color();
    });
    record_command(fill ? TokenName("shape_fill_color") : TokenName("shape_stroke_color"));
    return true;
}

// Only the second click of a double click acts.
template <ShapePart part> bool click_color_swatch(PaletteObject&, Event&)
{
    static std::optional<uint32_t> last_click;
    const std::optional<uint32_t> before = std::exchange(last_click, mtb_tick_count());
    bool any = false;
    for_each_selected_shape([&](Shape&) { any = true; });
    if (any && before && *last_click - *before <= mtb_get_double_click_time())
        color_selected_shapes(part);
    return true;
}

}  // namespace

void finish_shape_attributes(const AttributeSet& changed, const ShapeAttributes& values)
{
    record_token({attributes_token.code, 0, body_of({false, changed, values})});
    finish_object_change(*current_picture);
}

void put_default_shape_attributes(Recording& recording)
{
    put_token(recording, {defaults_token.code, 0, body_of_defaults()});
}

void store_default_shape_attributes(const ShapeAttributes& values)
{
    set_default_attributes(values);
    shape_prefs.flags = default_shape.flags;
    shape_prefs.fill_color = default_shape.fill_color;
    shape_prefs.stroke_color = default_shape.stroke_color;
    shape_prefs.fill_opacity = default_shape.fill_opacity;
    shape_prefs.stroke_opacity = default_shape.stroke_opacity;
    shape_prefs.miter_limit = default_shape.miter_limit;
    shape_prefs.stroke_width = default_shape.stroke_width;
    shape_prefs.flatness = default_shape.flatness;
    shape_prefs.cap = int16_t(default_shape.cap);
    shape_prefs.join = int16_t(default_shape.join);
    save_shape_prefs();
}

void register_shape_attributes()
{
    static constexpr ScriptCommand commands[] = {
        {attributes_token, needs_document, "", {}, play_attributes, parse_attributes, write_attributes, describe_attributes},
        {defaults_token, no_rule, "", {}, play_attributes, parse_attributes, write_attributes, describe_attributes},
        {"shape_fill_color", needs_document, "", {}, [](const PlayedToken&) { return color_selected_shapes(ShapePart::fill); }},
        {"shape_stroke_color", needs_document, "", {},
         [](const PlayedToken&) { return color_selected_shapes(ShapePart::stroke); }},
    };
    static constexpr AreaClick clicks[] = {{"Set Shape Fill Color", click_color_swatch<ShapePart::fill>},
                                           {"Set Shape Stroke Color", click_color_swatch<ShapePart::stroke>}};
    register_script_commands(commands);
    register_area_clicks(clicks);
}

}  // namespace canvora
