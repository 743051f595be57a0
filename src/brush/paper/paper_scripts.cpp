#include "brush/paper/paper_library.h"
#include "foundation/files/byte_order.h"
#include "materials/library_kinds.h"
#include "platform/base/bytes.h"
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

struct PaperBody {
    std::string library, name;
    std::vector<uint8_t> paper;         // as a library has it on the disk
};

std::optional<PaperBody> read_body(const Token& token)
{
    ByteReader in{token.body};
    PaperBody body;
    skip_bytes(in, 2);                  // the size of the names
    body.library = read_padded_text(in);
    body.name = read_padded_text(in);
    body.paper.assign(in.rest.begin(), in.rest.end());
    return in.failed ? std::nullopt : std::optional(body);
}

bool parse_body(TextCursor& line, TokenName, Recording& out)
{
    constexpr int most = 1'000'000;
    PaperBody body;
    int32_t size = 0;
    if (!parse_string_param(line, body.library) || !parse_string_param(line, body.name) ||
        !parse_long_param(line, "size", size, {0, most}) || !parse_end_of_line(line) || !parse_hex_data(line, size_t(size), body.paper))
        return false;
    ByteWriter names, all;
    write_padded_text(names, library_name_for_scripts(body.library));
    write_padded_text(names, body.name);
    write_i16(all, int16_t(names.bytes.size()));
    write_bytes(all, names.bytes);
    write_bytes(all, body.paper);
    all.bytes.resize((all.bytes.size() + 1) / 2 * 2);       // tokens have even lengths
    put_token(out, {paper_body.code, 0, all.bytes});
    return true;
}

bool write_body(const Token& token, std::string& lines)
{
    const std::optional<PaperBody> body = read_body(token);
    if (!body)
        return false;
    lines += "paper_body ";
    write_quoted_string(lines, body->library);
    lines += ' ';
    write_quoted_string(lines, body->name);
    lines += " size " + std::to_string(body->paper.size()) + '\n';
    write_hex_data(lines, body->paper);
    return true;
}

bool describe_body(const Token&, DescribeRows& rows)
{
    return describe_field(rows, FieldType::word, {}) && describe_field(rows, FieldType::text, value_row(library_label)) &&
           describe_field(rows, FieldType::text, value_row(paper_label));
}

bool play_body(const PlayedToken& token)
{
    std::optional<PaperBody> body = read_body(token);
    if (!body)
        return false;
    swap_resource_bytes(type_code("QVPG"), 0, body->paper, false);
    FileSpec file = paper_choice.library;
    file.name = library_name_from_script(body->library, LibraryKind::paper);
    return store_paper_in_library(std::move(body->paper), file, body->name);
}

// Scripts spell the last keyword in two ways.
bool parse_grain_position(TextCursor& line, TokenName token, Recording& out)
{
    constexpr FieldRange place = {0, 30000};
    int16_t operation = 0, row = 0, column = 0;
    if (!parse_short_param(line, "oper", operation, {0, 2}) || !parse_short_param(line, "row", row, place))
        return false;
    TextCursor ahead = line;
    if (!parse_short_param(line, parse_optional_keyword(ahead, "col") ? "col" : "column", column, place) || !parse_end_of_line(line))
        return false;
    put_command(out, token, {operation, row, column});
    return true;
}

bool play_grain_position(const PlayedToken& token)
{
    current_paper.origin_row = token.number(1);
    current_paper.origin_column = token.number(2);
    return true;
}

}  // namespace

void register_paper_scripts()
{
    static constexpr ScriptCommand commands[] = {
        {paper_body, no_rule, {}, {}, play_body, parse_body, write_body, describe_body},
        {"grain_position", recorded_again, "oper %d row %d column %d",
         {{FieldType::word, {0, 2}, value_row(oper_label, 0, 2)}, {FieldType::word, {0, 30000}, value_row(row_label)},
          {FieldType::word, {0, 30000}, value_row(column_label)}},
         play_grain_position, parse_grain_position},
    };
    register_script_commands(commands);
}

}  // namespace canvora
