/*
 * Adds two commands to the script language: one carries a whole paper, which playing stores in a
 * library, the other the origin of the grain. A grain position gets into a script when the grain
 * is moved or when a recording begins, and playing it sets the origin in current_paper.
 */
#include "brush/paper/paper_library.h"
#include "foundation/files/byte_order.h"
#include "materials/libraries/item_library.h"
#include "materials/library_search.h"
#include "script/recorder/playback.h"
#include "script/recorder/recording.h"
#include "script/tokens/command_registry.h"
#include "script/tokens/describe_rows.h"
#include "script/tokens/text_line.h"

// Scripts that bring their paper along, and that say where it lies.

namespace canvora {

namespace {

constexpr TokenName paper_body = "paper_body";
constexpr int16_t library_label = 225, paper_label = 226, oper_label = 227, row_label = 228, column_label = 229;

bool describe_body(const Token&, DescribeRows& rows)
{
    return describe_field(rows, FieldType::word, {}) && describe_field(rows, FieldType::text, value_row(library_label)) &&
           describe_field(rows, FieldType::text, value_row(paper_label));
}

bool play_body(const PlayedToken& token)
{
    const std::optional<ItemBody> body = read_item_body(token);
    if (!body)
        return false;
    // A copy, as the bytes are swapped in place into the order that store_paper_in_library
    // expects.
    std::vector<uint8_t> paper(body->data.begin(), body->data.end());       // as a library has it on the disk
    swap_resource_bytes(type_code("QVPG"), 0, paper, false);
    const FileSpec file = library_for_item_of_script(body->library, LibraryKind::paper, paper_choice.library);
    return store_paper_in_library(std::move(paper), file, body->name);
}

// Scripts spell the last keyword in two ways.
bool parse_grain_position(TextCursor& line, TokenName token, Recording& out)
{
    constexpr FieldRange place = {0, 30000};
    int16_t operation = 0, row = 0, column = 0;
    if (!parse_short_param(line, "oper", operation, {0, 2}) || !parse_short_param(line, "row", row, place))
        return false;
    // The spelling is tried on a copy of the cursor, so line still stands before the keyword when
    // it is parsed. Both "oper 1 row 20 col 35" and the form with "column" give {1, 20, 35}; a
    // line that fails puts nothing into out.
    TextCursor ahead = line;
    if (!parse_short_param(line, parse_optional_keyword(ahead, "col") ? "col" : "column", column, place) ||
        !parse_end_of_line(line))
        return false;
    put_command(out, token, {operation, row, column});
    return true;
}

bool play_grain_position(const PlayedToken& token)
{
    // Number 0 is the operation, which has no effect on the grain.
    current_paper.origin_row = token.number(1);
    current_paper.origin_column = token.number(2);
    return true;
}

}  // namespace

void record_grain_position(int operation, int row, int column) { record_command("grain_position", {operation, row, column}); }

void put_grain_position(Recording& recording)
{
    // An origin of 0, 0 is left out; if either part differs, both are written.
    if (current_paper.origin_row != 0 || current_paper.origin_column != 0)
        put_command(recording, "grain_position", {0, current_paper.origin_row, current_paper.origin_column});
}

void register_paper_scripts()
{
    static constexpr ScriptCommand commands[] = {
        {paper_body, no_rule, {}, {}, play_body, parse_item_body, write_item_body, describe_body},
        {"grain_position", recorded_again, "oper %d row %d column %d",
         {{FieldType::word, {0, 2}, value_row(oper_label, 0, 2)}, {FieldType::word, {0, 30000}, value_row(row_label)},
          {FieldType::word, {0, 30000}, value_row(column_label)}},
         play_grain_position, parse_grain_position},
    };
    register_script_commands(commands);
}

}  // namespace canvora
