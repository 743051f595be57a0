#include "selection/floating/floating_commands.h"

#include "foundation/basics/fixed_math.h"
#include "foundation/dialogs/messages.h"
#include "picture/document/object_list.h"
#include "picture/document/picture.h"
#include "platform/windows/events.h"
#include "script/recorder/playback.h"
#include "script/recorder/played_places.h"
#include "script/recorder/recording.h"
#include "script/tokens/describe_rows.h"
#include "script/tokens/text_line.h"
#include "selection/floating/dropping.h"
#include "selection/floating/floating.h"
#include "selection/floating/object_picking.h"
#include "selection/state/selection_changes.h"
#include "selection/tools/rectangle_selection.h"
#include "shell/commands/commands.h"
#include "shell/documents/document_edits.h"
#include "shell/documents/document_scripts.h"

namespace canvora {

namespace {

constexpr int16_t top_label = 82, left_label = 83, bottom_label = 84, right_label = 85, name_label = 93,
                  rectangular_label = 298,
                  copy_label = 299, masked_label = 300, across_label = 301, down_label = 302;
constexpr TokenName duplicate_token = "floating_duplicate_selection";
constexpr FieldRange coordinates = {-32767, 32767};

// Rectangles

bool parse_rect(TextCursor& line, Rect& rect)
{
    return parse_short_param(line, "top", rect.top, coordinates) &&
           parse_short_param(line, "left", rect.left, coordinates) &&
           parse_short_param(line, "bottom", rect.bottom, coordinates) &&
           parse_short_param(line, "right", rect.right, coordinates);
}

Rect read_rect(ByteReader& in) { return {read_i16(in), read_i16(in), read_i16(in), read_i16(in)}; }

std::string rect_text(const Rect& rect)
{
    return fill_format(" top %d left %d bottom %d right %d", {std::to_string(rect.top), std::to_string(rect.left),
                                                              std::to_string(rect.bottom), std::to_string(rect.right)});
}

Rect read_played_rect(const PlayedToken& token, size_t offset)
{
    ByteReader in{token.body.subspan(offset)};
    return played_rect(token.playback, read_rect(in));
}

// float_selection

bool parse_float(TextCursor& line, TokenName name, Recording& out)
{
    Rect rect;
    if (!parse_rect(line, rect))
        return false;
    const bool rectangular = parse_optional_keyword(line, "rectangular");
    const bool copy = parse_optional_keyword(line, "option");
    if (!parse_end_of_line(line))
        return false;
    put_command(out, name, {rectangular, copy, rect.top, rect.left, rect.bottom, rect.right});
    return true;
}

bool write_float_line(const Token& token, std::string& lines)
{
    ByteReader in{token.body};
    const bool rectangular = read_u8(in), copy = read_u8(in);
    lines += "float_selection" + rect_text(read_rect(in)) + (rectangular ? " rectangular" : "");
    lines += copy ? " option\n" : "\n";
    return !in.failed;
}

// A floater reaches beyond the selection by a margin that doesn't grow with it.
void note_shift_of_floater(const PlayedToken& token, const Cruiser& floater)
{
    const FixedPoint corner = played_place(token.playback, {token.number(3) * fixed_one, token.number(2) * fixed_one});
    token.playback.object_shift = {corner.x - floater.bounds.left * fixed_one, corner.y - floater.bounds.top * fixed_one};
    token.playback.lacks_object = false;
}

// The recorded rectangle counts only where there is no selection. Hidden outlines go before it, unless it is
// the whole picture, which Rotate and its like float when nothing is selected.
bool float_played_selection(const PlayedToken& token)
{
    Picture& document = *current_picture;
    const Selection selection = query_selection(&document);
    if (selection.floating)
        return true;
    if (!selection && token.number(0) && read_played_rect(token, 2) == whole_picture(document)) {
        set_target_rect(document, whole_picture(document));
        return float_selection_area(document, true, token.number(1) != 0);
    }
    if (!selection && !document.selection.friskets.empty()) {
        set_marquee_visible(true);
    } else if (!selection) {
        const Rect rect = slide_rect_into_picture(document, read_played_rect(token, 2));
        if (mtb_empty_rect(rect))
            return true;
        set_target_rect(document, rect);
        set_floater_target();
    }
    return float_selection_area(document, document.selection.object_target, token.number(1) != 0);
}

bool play_float(const PlayedToken& token)
{
    const Cruiser* before = current_picture->current_cruiser;
    const bool good = float_played_selection(token);
    if (const Cruiser* floater = current_picture->current_cruiser; token.playback.maps_coordinates && floater && floater != before)
        note_shift_of_floater(token, *floater);
    return good;
}

// drop_floating_selection

bool parse_drop(TextCursor& line, TokenName name, Recording& out)
{
    skip_blanks(line.rest);
    const bool masked = !line.rest.empty();
    if ((masked && !parse_required_keyword(line, "masked")) || !parse_end_of_line(line))
        return false;
    put_command(out, name, {masked});
    return true;
}

bool write_drop_line(const Token& token, std::string& lines)
{
    ByteReader in{token.body};
    lines += read_i16(in) ? "drop_floating_selection masked\n" : "drop_floating_selection\n";
    return !in.failed;
}

bool play_drop(const PlayedToken& token) { return drop_floating_selection_now(*current_picture, token.number(0) != 0); }

// float_move_delta holds an offset, and float_move the rectangle where the current object goes.

bool is_offset(const Token& token) { return token.body.size() < 8; }

bool parse_move(TextCursor& line, TokenName name, Recording& out)
{
    ByteWriter body;
    if (name.sub_code == TokenName("float_move_delta").sub_code) {
        int16_t dh = 0, dv = 0;
        if (!parse_short_param(line, "x", dh, coordinates) || !parse_short_param(line, "y", dv, coordinates))
            return false;
        write_i16(body, dh);
        write_i16(body, dv);
        if (parse_optional_keyword(line, "same_step"))
            name.sub_code |= move_joins_last_step;
    } else {
        Rect rect;
        if (!parse_rect(line, rect))
            return false;
        for (const int16_t side : {rect.top, rect.left, rect.bottom, rect.right})
            write_i16(body, side);
    }
    if (!parse_end_of_line(line))
        return false;
    put_token(out, {name.code, name.sub_code, body.bytes});
    return true;
}

bool write_move_line(const Token& token, std::string& lines)
{
    ByteReader in{token.body};
    if (is_offset(token)) {
        lines += fill_format("float_move_delta x %d y %d", {std::to_string(read_i16(in)), std::to_string(read_i16(in))});
        lines += token.sub_code & move_joins_last_step ? " same_step\n" : "\n";
    } else {
        lines += "float_move" + rect_text(read_rect(in)) + '\n';
    }
    return !in.failed;
}

bool describe_move(const Token& token, DescribeRows& rows)
{
    const auto row = [&](int16_t label) { return describe_field(rows, FieldType::word, value_row(label)); };
    return is_offset(token) ? row(across_label) && row(down_label)
                            : row(top_label) && row(left_label) && row(bottom_label) && row(right_label);
}

bool play_move(const PlayedToken& token)
{
    Picture& document = *current_picture;
    const bool joins = token.sub_code & move_joins_last_step;
    if (is_offset(token)) {
        const FixedPoint way = played_way(token.playback, {token.number(0) * fixed_one, token.number(1) * fixed_one});
        move_selected_objects(document, round_fixed(way.x), round_fixed(way.y), joins);
    } else {
        const Rect rect = read_played_rect(token, 0), &target = document.selection.target_rect;
        move_selected_objects(document, rect.left - target.left, rect.top - target.top, joins);
    }
    return true;
}

// floating_duplicate_selection has no body, or that of another document that takes the copies.

struct OtherDocument {
    std::string name;
    int16_t skip = 0;                   // as Namesake has it, whose other field is in the sub-code
};

std::vector<uint8_t> body_of(const OtherDocument& other)
{
    ByteWriter out;
    write_padded_text(out, other.name);
    write_i16(out, other.skip);
    return std::move(out.bytes);
}

OtherDocument read_other_document(ByteReader& in) { return {std::string(read_padded_text(in)), read_i16(in)}; }

bool parse_duplicate(TextCursor& line, TokenName name, Recording& out)
{
    OtherDocument other;
    const bool into = parse_optional_keyword(line, "into");
    if (into && (!parse_string_param(line, other.name) || !parse_short_param(line, "skip", other.skip, {0, INT16_MAX})))
        return false;
    const bool own_first = into && parse_optional_keyword(line, own_first_word);
    if (!parse_end_of_line(line))
        return false;
    put_token(out, {name.code, uint16_t(own_first * own_first_bit), into ? body_of(other) : std::vector<uint8_t>()});
    return true;
}

bool write_duplicate_line(const Token& token, std::string& lines)
{
    ByteReader in{token.body};
    lines += keyword_of(token);
    if (!token.body.empty()) {
        const OtherDocument other = read_other_document(in);
        lines += " into ";
        write_quoted_string(lines, other.name);
        lines += " skip " + std::to_string(other.skip);
        if (token.sub_code & own_first_bit)
            lines.append(" ") += own_first_word;
    }
    lines += '\n';
    return !in.failed;
}

bool describe_duplicate(const Token& token, DescribeRows& rows)
{
    return token.body.empty() ||
           (describe_field(rows, FieldType::text, value_row(name_label)) && describe_field(rows, FieldType::word, {}));
}

bool play_duplicate(const PlayedToken& token)
{
    if (token.body.empty())
        return duplicate_selected_objects();
    ByteReader in{token.body};
    const OtherDocument other = read_other_document(in);
    const Namesake which = {other.skip, (token.sub_code & own_first_bit) != 0};
    Picture* document = in.failed ? nullptr : find_document_for_script(other.name, which);
    if (document)
        return copy_selected_objects_into(*document);
    show_message_with(document_not_open, other.name);
    return false;
}

constexpr ScriptField side(int16_t label) { return {FieldType::word, coordinates, value_row(label)}; }
constexpr CommandRule needs_floater = needs_document | needs_floating_selection;

constexpr ScriptCommand script_commands[] = {
    {"float_selection", needs_document | leaves_object, "",
     {{FieldType::byte, {}, on_off_row(rectangular_label)}, {FieldType::byte, {}, on_off_row(copy_label)},
      side(top_label), side(left_label), side(bottom_label), side(right_label)},
     play_float, parse_float, write_float_line},
    {"drop_floating_selection", needs_floater | leaves_object, "", {{FieldType::word, {}, on_off_row(masked_label)}},
     play_drop, parse_drop, write_drop_line},
    {"float_move_delta", needs_floater, "", {side(across_label), side(down_label)},
     play_move, parse_move, write_move_line, describe_move},
    {"delete_floating_selection", needs_floater | leaves_object, "", {},
     [](const PlayedToken&) { delete_floating_selection(); return true; }},
    {duplicate_token, needs_floater, "", {}, play_duplicate, parse_duplicate, write_duplicate_line, describe_duplicate},
    {"drop_command", needs_floater | leaves_object | recorded_again, "", {},
     [](const PlayedToken&) { return drop_floaters(*current_picture); }},
};

void run_float(const CommandArgs&)
{
    if (const Selection selection = query_selection(current_picture); selection && !selection.floating)
        float_selection_area(*current_picture, selection.unmasked, current_modifiers() & option_key);
}

constexpr Command commands[] = {
    {"Float", run_float},
    {"Drop", [](const CommandArgs&) { drop_selected_floaters(); }},
    {"Select All Floaters", [](const CommandArgs&) { select_all_floaters(); }},
    {"Drop Floaters", [](const CommandArgs&) { drop_selected_floaters(); }},
};

}  // namespace

bool copy_selected_objects_into(Picture& other)
{
    if (!copy_selected_cruisers_to_picture(*current_picture, other))
        return false;
    other.changed_before_script |= playback_control.paused;
    record_in_each([&](Recording& recording) {
        const Namesake which = namesake_for_script(other, recording);
        put_token(recording, {duplicate_token.code, uint16_t(which.own_first * own_first_bit),
                              body_of({other.file.spec.name, int16_t(which.skip)})});
    });
    return true;
}

void register_floating_commands()
{
    register_script_commands(script_commands);
    register_commands(commands);
}

}  // namespace canvora
