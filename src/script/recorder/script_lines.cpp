/*
 * Turns tokens into lines of text and back, driven by the line description in each ScriptCommand.
 * next_part cuts that description into words and one field at a time; write_script_lines and
 * parse_fields both walk it this way, so a change to next_part changes writing and reading
 * together. Reading goes from put_script_line through the keyword lookup to parse_fields, which
 * fills a list of values that is packed into a token at the end. Commands with their own write or
 * parse function bypass the description. The value lists are static, so neither direction may be
 * entered again while it runs.
 */
#include "script/recorder/script_text.h"

#include "platform/base/time.h"
#include "script/recorder/recording.h"
#include "script/tokens/command_registry.h"
#include "script/tokens/field_numbers.h"
#include "script/tokens/text_line.h"

#include <algorithm>
#include <cmath>
#include <numbers>

// A token and its line, by the command's own description of it.

namespace canvora {

namespace {

enum class Unit { plain, percent, degrees };
constexpr double degrees_in_radian = 180 / std::numbers::pi;
// A %t stands for this many consecutive fields, from the year to the weekday.
constexpr size_t date_fields = 7;

// The next words of ScriptCommand::line, and the field behind them.
struct LinePart {
    std::string_view words;
    bool has_field = false;
    size_t field = 0;                   // its index
    int color_part = 0;                 // red, green, blue
    char kind = 0;                      // d, f, s or t
    int width = 0, precision = 0;
    bool quoted = false;
    Unit unit = Unit::plain;
};

struct LineForm {
    const ScriptCommand& command;
    std::string_view rest = command.line;
    size_t next_field = 0;
    // SIZE_MAX matches no field, so the first color starts at red.
    size_t color = SIZE_MAX;            // the field whose parts are being told
    int color_parts = 0;
};

int take_number(std::string_view& text)
{
    int number = 0;
    for (; !text.empty() && text[0] >= '0' && text[0] <= '9'; text.remove_prefix(1))
        number = number * 10 + (text[0] - '0');
    return number;
}

bool take(std::string_view& text, char c)
{
    const bool there = text.starts_with(c);
    // The comparison gives 0 or 1, which is also the number of characters to remove.
    text.remove_prefix(there);
    return there;
}

// Cuts the next piece off the description: "top %d left %d" gives "top " with field 0, then " left
// " with field 1. Words behind the last field come out as a part without a field. False means the
// end, or a field number beyond the command's list.
bool next_part(LineForm& form, LinePart& part)
{
    part = {};
    if (form.rest.empty())
        return false;
    const size_t start = std::min(form.rest.find('%'), form.rest.size());
    part.words = form.rest.substr(0, start);
    form.rest.remove_prefix(start);
    if (!take(form.rest, '%'))
        return true;
    // A quote before the % belongs to the field and not to the words, so that parse_field can
    // accept a number typed without it.
    if (part.words.ends_with('"')) {
        part.words.remove_suffix(1);
        part.quoted = true;
    }
    int number = take_number(form.rest);
    part.field = form.next_field;
    // The first number is a field number if $ follows, and then a second one is read for the
    // width: %2$5.1f means field index 1, width 5, precision 1.
    if (take(form.rest, '$')) {
        part.field = size_t(number - 1);
        number = take_number(form.rest);
    }
    part.width = number;
    const bool has_precision = take(form.rest, '.');
    // 6 is what printf uses when no precision is given.
    part.precision = has_precision ? take_number(form.rest) : 6;
    take(form.rest, 'l');
    part.kind = form.rest.empty() ? 0 : form.rest[0];
    form.rest.remove_prefix(!form.rest.empty());
    if (part.kind == 'd')
        part.precision = 0;
    if (part.quoted)
        take(form.rest, '"');
    if (part.field >= form.command.fields.size())
        return false;                   // the row is wrong: lines can't be right either
    part.has_field = true;
    // The unit is looked at but not removed. It becomes the start of the next part's words, and is
    // written and required like them.
    part.unit = form.rest.starts_with(" percent") ? Unit::percent
                                                  : form.rest.starts_with(" degrees") ? Unit::degrees : Unit::plain;

    if (form.command.fields.begin()[part.field].type == FieldType::color) {
        // A color is told by three parts with the same field. The counter goes 0, 1, 2 for red,
        // green and blue, and next_field moves on after the third, so "%d %d %d" needs no field
        // numbers.
        form.color_parts = form.color == part.field ? form.color_parts + 1 : 0;
        form.color = part.field;
        part.color_part = std::min(form.color_parts, 2);
        form.next_field = part.field + (form.color_parts == 2);
    } else {
        form.next_field = part.field + (part.kind == 't' ? date_fields : 1);
    }
    return true;
}

// Fields as the numbers that stand in the text.

double shown_units(Unit unit) { return unit == Unit::percent ? 100 : unit == Unit::degrees ? degrees_in_radian : 1; }

// The text has the number as shown, the value has it in the field's own units: 50 percent becomes
// 0.5 and 180 degrees become pi. The limits are compared after this conversion. Whole numbers skip
// it and are checked by parse_long_param.
bool parse_plain_number(TextCursor& line, const ScriptField& field, const LinePart& part, FieldValue& value)
{
    const FieldRange range = possible_range(field);
    if (is_whole(field.type))
        return parse_long_param(line, {}, value.number, range);
    double number = 0;
    if (!parse_double_param(line, {}, number))
        return false;
    number /= shown_units(part.unit);
    // A range whose maximum lies below its minimum counts here like one that starts at zero.
    if (part.unit == Unit::percent && number < 0 && (field.range.max < field.range.min || field.range.min >= 0))
        return fail_line(line, TextError::negative_percentage);
    if (number < range.min || number > range.max) {
        // The digits of a limit may lie just outside it: 0.05 is written as 0.1.
        const double rounding = 0.51 * std::pow(10, -part.precision) / shown_units(part.unit);
        if (number < range.min - rounding || number > range.max + rounding)
            return fail_line(line, number < range.min ? TextError::too_small : TextError::too_large);
        number = std::clamp(number, range.min, range.max);
    }
    // Other types are stored as a whole number of their smallest units. Adding 0.5 before floor
    // rounds halves up, also below zero: -1.5 becomes -1.
    if (field.type == FieldType::float32 || field.type == FieldType::real)
        value.real = number;
    else
        value.number = int32_t(std::floor(number * units_in_one(field.type) + 0.5));
    return true;
}

bool parse_check(TextCursor& line, FieldValue& value)
{
    if (parse_optional_keyword(line, "checked"))
        value.number = 1;
    else if (parse_optional_keyword(line, "unchecked"))
        value.number = 0;
    else
        return fail_line(line, TextError::neither_checked);
    return true;
}

// Replaces 8 bits of the color and keeps the others, so three calls build it up. Green is part 1:
// the shift is 8, and a level of 128 gives 0x8000.
bool parse_color_part(TextCursor& line, int part, FieldValue& value)
{
    int32_t level = 0;
    if (!parse_long_param(line, {}, level, {0, 255}))
        return false;
    const int shift = 16 - 8 * part;
    value.number = (value.number & ~(255 << shift)) | level << shift;
    return true;
}

// A date in another language's words becomes that of today: scripts only tell it.
bool parse_date_time(TextCursor& line, std::span<FieldValue> values)
{
    if (!parse_required_keyword(line, "date"))
        return false;
    DateTime date = mtb_get_time();
    size_t length = mtb_string_to_date(line.rest, date);
    line.rest.remove_prefix(length);
    if (length != 0)
        length = parse_optional_keyword(line, "time") ? mtb_string_to_time(line.rest, date) : 0;
    // A length of 0 means that the date or the time couldn't be read, or that the word between
    // them is missing. The rest of the line is then dropped, so parse_end_of_line finds nothing
    // left over and the line still counts.
    line.rest.remove_prefix(length != 0 ? length : line.rest.size());
    const int parts[date_fields] = {date.year, date.month, date.day, date.hour, date.minute, date.second, date.weekday};
    std::copy(std::begin(parts), std::end(parts), values.begin());
    return true;
}

void format_script_date(std::string& text, std::span<const FieldValue> values)
{
    const auto part = [&](size_t i) { return int16_t(values[i].number); };
    const uint32_t seconds = mtb_date_to_seconds({part(0), part(1), part(2), part(3), part(4), part(5), part(6)});
    text += "date " + mtb_date_string(seconds, DateForm::abbreviated) + " time " + mtb_time_string(seconds, false);
}

// Words stand for themselves, and so does every other sign.
bool parse_words(TextCursor& line, std::string_view words)
{
    // Blanks are skipped in the description and in the typed line, so the spacing of a script
    // written by hand is free.
    for (skip_blanks(words); !words.empty(); skip_blanks(words)) {
        std::string_view word;
        if (read_word(words, word)) {
            if (!parse_required_keyword(line, word))
                return false;
            continue;
        }
        skip_blanks(line.rest);
        if (!take(line.rest, words[0]))
            return fail_line(line, TextError::word_missing);
        words.remove_prefix(1);
    }
    return true;
}

bool parse_field(TextCursor& line, const LinePart& part, const ScriptCommand& command, std::vector<FieldValue>& values)
{
    const ScriptField& field = command.fields.begin()[part.field];
    FieldValue& value = values[part.field];
    // The order of the tests matters. The fields of a date are plain words by type, so %t is
    // tested before the types; a text field is a %s just as a check box is, so %s is tested after
    // them.
    if (part.kind == 't')
        return part.field + date_fields <= values.size() && parse_date_time(line, std::span(values).subspan(part.field));
    if (field.type == FieldType::text)
        return parse_string_param(line, value.text);
    if (field.type == FieldType::color)
        return parse_color_part(line, part.color_part, value);
    if (part.kind == 's')
        return parse_check(line, value);
    skip_blanks(line.rest);
    // The quotes around a number may be left out, but one that was opened must be closed.
    const bool quoted = part.quoted && take(line.rest, '"');
    if (!parse_plain_number(line, field, part, value))
        return false;
    return !quoted || take(line.rest, '"') || fail_line(line, TextError::string_unfinished);
}

bool is_optional(const LinePart& part, const ScriptCommand& command)
{
    return part.has_field && command.fields.begin()[part.field].optional;
}

// Fills one value per field, starting from empty ones. An optional field counts as left out where
// the typed line ends; the fields behind it then keep their empty values. Text after the last part
// makes the line fail.
bool parse_fields(TextCursor& line, const ScriptCommand& command, std::vector<FieldValue>& values)
{
    values.assign(command.fields.size(), {});
    LineForm form{command};
    for (LinePart part; next_part(form, part);) {
        skip_blanks(line.rest);
        if (line.rest.empty() && is_optional(part, command)) {
            values[part.field] = left_out;
            break;
        }
        if (!parse_words(line, part.words) || (part.has_field && !parse_field(line, part, command, values)))
            return false;
    }
    return parse_end_of_line(line);
}

void write_field(std::string& text, const LinePart& part, const ScriptCommand& command, std::span<const FieldValue> values)
{
    const ScriptField& field = command.fields.begin()[part.field];
    const FieldValue& value = values[part.field];
    if (part.kind == 't') {
        if (part.field + date_fields <= values.size())
            format_script_date(text, values.subspan(part.field));
    } else if (field.type == FieldType::text) {
        write_quoted_string(text, value.text);
    } else if (field.type == FieldType::color) {
        // The shift is done before the &: for 0x804020, green is 0x8040 & 255, which is 64.
        write_number(text, value.number >> (16 - 8 * part.color_part) & 255, part.width, 0);
    } else if (part.kind == 's') {
        text += value.number != 0 ? "checked" : "unchecked";
    } else {
        // The bool is the count: one quote or none.
        text.append(part.quoted, '"');
        write_number(text, number_of(field, value) * shown_units(part.unit), part.width, part.precision);
        text.append(part.quoted, '"');
    }
}

}  // namespace

bool write_script_lines(const Token& token, std::string& lines)
{
    const ScriptCommand* command = command_of(token);
    if (!command)
        return false;
    // A command's own write may fail halfway; its text is then cut back to this length.
    const size_t start = lines.size();
    if (command->write) {
        if (command->write(token, lines))
            return true;
        lines.resize(start);
        return false;
    }
    static std::vector<FieldValue> values;
    const std::string_view keyword = keyword_of(token);
    // Both checks come before the first append, so this way out has nothing to take back.
    if (keyword.empty() || !read_fields(token.body, *command, values))
        return false;
    lines += keyword;
    lines.append(!command->line.empty(), ' ');
    LineForm form{*command};
    for (LinePart part; next_part(form, part);) {
        // The line ends before the words of the field that was left out, without trailing blanks.
        // parse_fields stops at the same place.
        if (is_optional(part, *command) && values[part.field].number == left_out) {
            lines.erase(lines.find_last_not_of(' ') + 1);
            break;
        }
        lines += part.words;
        if (part.has_field)
            write_field(lines, part, *command, values);
    }
    lines += '\n';
    return true;
}

// One keyword begins with a digit.
static std::string_view take_keyword(std::string_view& text)
{
    // The digits are stepped over for read_word and counted in again afterwards, so the returned
    // view covers both.
    const size_t digits = std::min(text.find_first_not_of("0123456789"), text.size());
    std::string_view rest = text.substr(digits), word;
    read_word(rest, word);
    word = text.substr(0, digits + word.size());
    text = rest;
    return word;
}

// A blank line is accepted and adds nothing. For commands that go by their description, the token
// is put after the whole line has been parsed, so a mistake near its end leaves the recording as
// it was.
bool put_script_line(TextCursor& line, Recording& out)
{
    skip_blanks(line.rest);
    if (line.rest.empty())
        return true;
    const std::string_view word = take_keyword(line.rest);
    if (word.empty())
        return fail_line(line, TextError::no_word);
    skip_blanks(line.rest);
    const Keyword* keyword = lookup_script_keyword(word, line.rest.empty());
    if (!keyword) {
        line.found = word;
        return fail_line(line, word[0] <= '9' ? TextError::no_word : TextError::unknown_word);
    }
    const ScriptCommand& command = *command_of({keyword->code, keyword->sub_code, {}});
    if (command.parse) {
        // The command's own parser gets the codes of the keyword that was found, not those in the
        // command's row.
        TokenName name = command.name;
        name.code = keyword->code;
        name.sub_code = keyword->sub_code;
        return command.parse(line, name, out) || fail_line(line, TextError::bad_data);
    }
    static std::vector<FieldValue> values;
    static ByteWriter body;
    if (!parse_fields(line, command, values))
        return false;
    // The buffer is kept from line to line; without this the fields of earlier lines would stand
    // in front.
    body.bytes.clear();
    write_fields(body, command, values);
    put_token(out, {keyword->code, keyword->sub_code, body.bytes});
    return true;
}

}  // namespace canvora
