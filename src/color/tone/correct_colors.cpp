#include "color/effects/effect_list.h"
#include "color/tone/correct_colors_dialog.h"
#include "foundation/dialogs/messages.h"
#include "script/recorder/playback.h"
#include "script/recorder/recording.h"
#include "script/tokens/describe_rows.h"
#include "script/tokens/text_line.h"

// The token of Correct Colors holds the tables themselves: red, green, blue, mask. They are its one value.

namespace canvora {

namespace {

constexpr size_t table_bytes = sizeof(ColorLut), token_bytes = 4 * table_bytes, bytes_in_a_line = 32;

Values values_of(std::span<const uint8_t> bytes) { return {std::string(bytes.begin(), bytes.end())}; }

std::span<const uint8_t> bytes_of(const Values& values)
{
    return {reinterpret_cast<const uint8_t*>(values[0].text.data()), values[0].text.size()};
}

Engine correct_colors_engine(const Values& values, const Target& target)
{
    ColorLookupTables tables;
    ByteReader in{bytes_of(values)};
    for (ColorLut* table : {&tables.red, &tables.green, &tables.blue, &tables.mask})
        std::ranges::copy(read_bytes(in, table_bytes), table->begin());
    return table_engine(tables, target);
}

bool ask_for_tables(Values& values, const Target& target)
{
    const std::optional<ColorLookupTables> tables = run_correct_colors_dialog(correct_colors_effect.dialog, target);
    if (!tables)
        return false;
    ByteWriter out;
    for (const ColorLut& table : {tables->red, tables->green, tables->blue, tables->mask})
        write_bytes(out, table);
    values = values_of(out.bytes);
    return true;
}

bool play_correct_colors(const PlayedToken& token)
{
    if (token.body.size() < token_bytes)
        return refuse_damaged_effect();
    return play_effect(correct_colors_effect, values_of(token.body.first(token_bytes)));
}

bool parse_correct_colors(TextCursor& line, TokenName name, Recording& out)
{
    if (!parse_end_of_line(line))
        return false;
    ByteWriter body;
    for (std::vector<uint8_t> table; body.bytes.size() < token_bytes; write_bytes(body, table)) {
        if (!read_hex_data_block(line, table_bytes, table))
            return false;
    }
    put_token(out, {name.code, 0, body.bytes});
    return true;
}

bool write_correct_colors(const Token& token, std::string& lines)
{
    if (token.body.size() < token_bytes)
        return false;
    lines += "correct_colors\n";
    for (size_t at = 0; at < token_bytes; at += bytes_in_a_line)
        write_hex_data_block(lines, token.body.subspan(at, bytes_in_a_line));
    return true;
}

bool describe_correct_colors(const Token&, DescribeRows& rows)
{
    constexpr int16_t red_label = 721, green_label = 722, blue_label = 723, mask_label = 724;
    return describe_data(rows, red_label, table_bytes) && describe_data(rows, green_label, table_bytes)
        && describe_data(rows, blue_label, table_bytes) && describe_data(rows, mask_label, table_bytes);
}

}  // namespace

const Effect correct_colors_effect = {
    .command = "Correct Colors",
    .token = {"correct_colors", needs_document, "", {}, play_correct_colors, parse_correct_colors, write_correct_colors,
              describe_correct_colors},
    .progress_title = {general_strings, 10},
    .acts_on_masks = true,
    .always_asks = true,
    .dialog = 307,
    .prepare = correct_colors_engine,
    .own_dialog = ask_for_tables,
    .own_record = [](const Values& values) { record_token({correct_colors_effect.token.name.code, 0, bytes_of(values)}); },
};

}  // namespace canvora
