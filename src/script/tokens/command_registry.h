#pragma once
#include "script/tokens/keywords.h"
#include "script/tokens/tokens.h"

#include <initializer_list>
#include <span>
#include <string_view>

// What script commands do. A feature declares each as one row: its fields, its text line and
// what playing it does. Recording, text scripts and the script list follow from the fields:
//
//     static constexpr ScriptCommand blur_commands[] = {
//         {"soften", needs_document, "radius %10.5f",
//          {{FieldType::float32, {0.0999, 200}, value_row(183, 1, 100, 3)}},
//          [](const PlayedToken& token) {
//              soften_radius = token.real(0);
//              return run_soften(true);
//          }},
//     };
//     void register_blur_commands() { register_script_commands(blur_commands); }
//
// and where the user softens: `record_command("soften", {soften_radius})`.
// A keyword whose command nobody registered is unknown to text scripts and to playback.

namespace canvora {

struct DescribeRows;
struct PlayedToken;
struct Recording;
struct TextCursor;

// Checked before a token is played. Without a document playback ends with message 173; what
// else is missing skips the token.
enum CommandRule : uint16_t {
    no_rule = 0,
    needs_document = 0x02,
    needs_floating_selection = 0x04,
    needs_selection = 0x08,
    needs_shaped_selection = 0x10,      // not a plain rectangle
    needs_clipboard_picture = 0x20,
    needs_undo = 0x40,
    needs_wet_layer = 0x80,             // shown
    continues_step = 0x100,             // single-step playback goes on to the next token
    recorded_again = 0x400,             // by playback, when the command succeeded
    refused_on_movies = 0x1000,         // while a script is applied to the frames of a movie
    leaves_object = 0x4000,             // places after it don't count from the object that was current, unless it still is
    ends_mapping = 0x8000,              // coordinates after it are those of the picture
};
constexpr CommandRule operator|(CommandRule a, CommandRule b) { return CommandRule(uint16_t(a) | uint16_t(b)); }

struct FieldRange {
    double min = 1, max = 0;            // min above max: no range
};

// How the script list shows a field and lets it be changed.
struct FieldRow {
    enum Style : uint8_t { none, value, on_off, label_choice, menu_choice } style = none;
    int16_t label = 0;                  // in string list 24; of menu_choice: the menu
    FieldRange range;                   // as in ScriptField
    int16_t option = 0;                 // of value: how it is displayed; of label_choice: how many labels
};
constexpr FieldRow value_row(int16_t label, double min = 1, double max = 0, int16_t display = 0)
{
    return {FieldRow::value, label, {min, max}, display};
}
constexpr FieldRow on_off_row(int16_t label) { return {FieldRow::on_off, label, {}, 0}; }
constexpr FieldRow label_choice_row(int16_t first_label, int16_t count)
{
    return {FieldRow::label_choice, first_label, {}, count};
}
constexpr FieldRow menu_choice_row(int16_t menu) { return {FieldRow::menu_choice, menu, {}, 0}; }

struct ScriptField {
    FieldType type = FieldType::word;
    FieldRange range = {};              // what a text line may say; 50 percent count as 0.5, degrees in radians
    FieldRow row = {};
    bool optional = false;              // of a number behind all others: tokens and lines may end before it
};
constexpr int32_t left_out = INT32_MIN; // the value of such a field then

struct ScriptCommand {
    TokenName name;                     // one row serves both keywords of a pair
    CommandRule rules = no_rule;

    // The text after the keyword. Words stand for themselves. Each field, in order, has
    //     %d         for a whole number; a color has three: "red %d green %d blue %d"
    //     %10.5f     for a real, 16.16 or 2.30 number, written with this width and precision
    //     %d percent, %d degrees      for a 16.16 number
    //     "%s"       for text, in quotes; those around a number may be missing when it is read
    //     %s         for a number that is "checked" or "unchecked"
    //     %t         for the seven words of a date: "date Jan 5, 1999 time 3:04 PM"
    // and %3$d is field 3, counted from 1, where the order differs from the stored one.
    std::string_view line;
    std::initializer_list<ScriptField> fields;

    // False ends the playback; the user knows why.
    bool (*execute)(const PlayedToken& token) = nullptr;

    // For a command that is no plain list of fields. Each may be null.
    bool (*parse)(TextCursor& line, TokenName name, Recording& out) = nullptr;  // puts the line's token
    bool (*write)(const Token& token, std::string& lines) = nullptr;            // appends it as whole lines
    bool (*describe)(const Token& token, DescribeRows& rows) = nullptr;
};

// The rows must stay where they are. Registering a command twice is an inner fault: the
// first one stays.
void register_script_commands(std::span<const ScriptCommand> commands);

// Null when nobody registered the command of the token.
const ScriptCommand* command_of(const Token& token);
std::string_view keyword_of(const Token& token);        // empty: it has none

// The registered command that a line begins with, or null. Two commands share the word
// stroke_playback: `alone` finds the one that takes no arguments.
const Keyword* lookup_script_keyword(std::string_view word, bool alone);

// The body of a token of a command that is a list of fields.
void write_fields(ByteWriter& out, const ScriptCommand& command, std::span<const FieldValue> values);
bool read_fields(std::span<const uint8_t> body, const ScriptCommand& command, std::vector<FieldValue>& values);

}  // namespace canvora
