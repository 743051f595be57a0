#include "floaters/transforms/transform_scripts.h"

#include "fileio/documents/path_tokens.h"
#include "floaters/geometry/replacing.h"
#include "floaters/transforms/place_file.h"
#include "floaters/transforms/transform_math.h"
#include "floaters/transforms/transformed_floater.h"
#include "foundation/basics/fixed_math.h"
#include "foundation/dialogs/messages.h"
#include "picture/document/picture.h"
#include "script/recorder/playback.h"
#include "script/recorder/played_places.h"
#include "script/recorder/recording.h"
#include "script/tokens/describe_rows.h"
#include "script/tokens/text_line.h"

#include <cmath>

namespace canvora {

FloaterTransform duplicate_transform = {{}, {}, {}, {100 * fixed_one, 100 * fixed_one}};

namespace {

constexpr int16_t h_offset_label = 172, v_offset_label = 173, slant_label = 371, angle_label = 264, h_scale_label = 372,
                  v_scale_label = 373, file_label = 93;
constexpr int16_t retain_mask_label = 705, interpolation_label = 706, pyramid_label = 707, first_value_label = 708;

// set_transform and place have the same fields, but for the path, and take three lines of text each.
struct TransformToken {
    bool retain_mask = false;
    int16_t option = 0;
    FloaterTransform transform;
    std::string path = {};
};
struct TransformForm {
    TokenName name;
    const char* option_word;
    const char* line_words[3];
    bool has_path;
};
constexpr TransformForm set_form = {"set_transform", "interpolation", {"set_transform", "settransform2", "settransform3"}, false};
constexpr TransformForm place_form = {"place", "pyramid", {"place", "place2", "place3"}, true};
constexpr const char* value_words[] = {"source_x",     "source_y",     "forwards_xx",  "forwards_xy",
                                       "forwards_yx",  "forwards_yy",  "backwards_xx", "backwards_xy",
                                       "backwards_yx", "backwards_yy", "dest_x",       "dest_y"};
constexpr size_t values_on_a_line = 4;

const TransformForm& form_of(uint16_t code) { return code == place_form.name.code ? place_form : set_form; }

std::vector<uint8_t> token_body(const TransformForm& form, const TransformToken& fields)
{
    ByteWriter out;
    write_i16(out, fields.retain_mask);
    write_i16(out, fields.option);
    write_transform(out, fields.transform);
    if (form.has_path)
        write_token_path(out, fields.path);
    return out.bytes;
}

bool read_body(const Token& token, TransformToken& fields)
{
    ByteReader in{token.body};
    fields = {read_i16(in) != 0, read_i16(in), read_transform(in)};
    if (form_of(token.code).has_path)
        fields.path = read_token_path(in);
    return !in.failed;
}

// Every word before a value may be left out.
bool parse_transform_lines(TextCursor& line, TokenName name, Recording& out)
{
    const TransformForm& form = form_of(name.code);
    const auto after = [&](const char* word) {
        parse_optional_keyword(line, word);
        return "";
    };
    TransformToken fields;
    int16_t retain_mask = 0;
    if ((form.has_path && !parse_string_param(line, fields.path)) ||
        !parse_short_param(line, after("retain_mask"), retain_mask, {0, 1}) ||
        !parse_short_param(line, after(form.option_word), fields.option))
        return false;
    fields.retain_mask = retain_mask;
    for (size_t i = 0; Fixed* value : values_of(fields.transform)) {
        double number = 0;
        if (i > 0 && i % values_on_a_line == 0 && !expect_keyword_line(line, form.line_words[i / values_on_a_line]))
            return false;
        if (!parse_double_param(line, after(value_words[i]), number) || (++i % values_on_a_line == 0 && !parse_end_of_line(line)))
            return false;
        // To the nearest, so that negative values come back as they were written.
        *value = Fixed(std::clamp<double>(std::round(number * fixed_one), INT32_MIN, INT32_MAX));
    }
    put_token(out, {name.code, 0, token_body(form, fields)});
    return true;
}

bool write_transform_lines(const Token& token, std::string& lines)
{
    const TransformForm& form = form_of(token.code);
    TransformToken fields;
    if (!read_body(token, fields))
        return false;
    lines += form.line_words[0];
    if (form.has_path)
        write_quoted_string(lines += ' ', fields.path);
    lines += " retain_mask " + std::to_string(fields.retain_mask) + ' ' + form.option_word + ' ' + std::to_string(fields.option);
    for (size_t i = 0; const Fixed* value : values_of(fields.transform)) {
        if (i > 0 && i % values_on_a_line == 0)
            lines.append("\n").append(form.line_words[i / values_on_a_line]);
        write_number(lines.append(" ").append(value_words[i++]).append(" "), double(*value) / fixed_one, 8, 5);
    }
    lines += '\n';
    return true;
}

bool describe_transform(const Token& token, DescribeRows& rows)
{
    const bool places = form_of(token.code).has_path;
    bool good = describe_field(rows, FieldType::word, on_off_row(retain_mask_label))
             && describe_field(rows, FieldType::word, places ? on_off_row(pyramid_label) : value_row(interpolation_label));
    for (size_t i = 0; good && i < std::size(value_words); ++i)
        good = describe_field(rows, FieldType::fixed, value_row(int16_t(first_value_label + i)));
    return good && (!places || describe_field(rows, FieldType::text, value_row(file_label)));
}

// The pixels of a floater were made by the script, so they are scaled already; those of a placed file are not.
FloaterTransform played_transform(const PlaybackState& playback, FloaterTransform transform, bool source_is_scaled)
{
    if (!playback.maps_coordinates)
        return transform;
    TransformMatrix& matrix = transform.forwards;
    FixedPoint across = played_way(playback, {matrix.xx, matrix.yx}), down = played_way(playback, {matrix.xy, matrix.yy});
    if (source_is_scaled) {
        const auto divided = [](FixedPoint way, Fixed scale) {
            return FixedPoint{mtb_fixed_ratio(way.x, scale), mtb_fixed_ratio(way.y, scale)};
        };
        across = divided(across, playback.mapping.scale_x);
        down = divided(down, playback.mapping.scale_y);
        transform.source = played_way(playback, transform.source);
    }
    matrix = {across.x, down.x, across.y, down.y};
    transform.dest = played_place(playback, transform.dest);
    update_backwards(transform);
    return transform;
}

bool apply_set_transform(const PlayedToken& token)
{
    TransformToken fields;
    Cruiser* object = current_picture->current_cruiser;
    if (!read_body(token, fields))
        return false;
    if (!object)
        return true;
    const FloaterTransform transform = played_transform(token.playback, fields.transform, true);
    return update_transformed_floater(*object, {transform, fields.retain_mask, fields.option}, set_transform_step);
}

bool play_place(const PlayedToken& token)
{
    TransformToken fields;
    return read_body(token, fields) && replay_place(fields.path, played_transform(token.playback, fields.transform, false),
                                                    fields.retain_mask, fields.option != 0);
}

constexpr ScriptCommand commands[] = {
    {"free_transform", needs_document, "", {}, [](const PlayedToken&) { return start_free_transform(); }},
    {"commit_transform", needs_document, "", {},
     [](const PlayedToken&) {
         return !current_picture->current_cruiser || commit_free_transform(*current_picture->current_cruiser);
     }},
    {set_form.name, needs_document, "", {}, apply_set_transform, parse_transform_lines, write_transform_lines,
     describe_transform},
    {place_form.name, needs_document | leaves_object, "", {}, play_place, parse_transform_lines, write_transform_lines,
     describe_transform},
    {"set_duplicate_transform", no_rule,
     "h_offset %4.2f v_offset %4.2f h_scale %8.3f v_scale %8.3f slant %4.2f angle %4.2f",
     {{FieldType::real, {}, value_row(h_offset_label)}, {FieldType::real, {}, value_row(v_offset_label)},
      {FieldType::fixed, {0.01, 10}, value_row(h_scale_label, 0.01, 10)},
      {FieldType::fixed, {0.01, 10}, value_row(v_scale_label, 0.01, 10)},
      {FieldType::real, {-90, 90}, value_row(slant_label)}, {FieldType::real, {-360, 360}, value_row(angle_label)}},
     [](const PlayedToken& token) {
         const auto [across, down] = played_scale(token.playback);
         return set_duplicate_transform({token.real(0) * across, token.real(1) * down, token.number(2), token.number(3),
                                         token.real(4), token.real(5)});
     }},
};

}  // namespace

void record_set_transform(const TransformSettings& settings)
{
    record_token({set_form.name.code, 0,
                  token_body(set_form, {settings.retain_mask, settings.interpolation, settings.transform})});
}

void record_place(std::string_view path, const FloaterTransform& transform, bool retain_mask, bool with_pyramid)
{
    record_token({place_form.name.code, 0, token_body(place_form, {retain_mask, with_pyramid, transform, std::string(path)})});
}

static DuplicateSettings duplicate_settings;            // of `duplicate_transform`, to the last bit

void put_duplicate_transform(Recording& recording)
{
    const DuplicateSettings& now = duplicate_settings;
    put_command(recording, "set_duplicate_transform",
                {now.h_offset, now.v_offset, now.h_scale, now.v_scale, now.slant, now.angle});
}

bool set_duplicate_transform(const DuplicateSettings& settings)
{
    constexpr Fixed pi = 205888;
    const auto radians = [](double degrees) { return mtb_fixed_mul(real_to_fixed(degrees * 0.005555555555555556), pi); };
    FloaterTransform transform = duplicate_transform;
    transform.dest = {real_to_fixed(settings.h_offset), real_to_fixed(settings.v_offset)};
    if (!compose_transform({settings.h_scale, settings.v_scale, radians(settings.angle), radians(settings.slant)}, transform)) {
        show_message(impossible_transform);
        return false;
    }
    duplicate_transform = transform;
    duplicate_settings = settings;
    record_in_each(put_duplicate_transform);
    return true;
}

void register_transform_scripts() { register_script_commands(commands); }

}  // namespace canvora
