/*
 * Carries a wand click between the wand, recorded tokens and script text. pack_wand_click and
 * unpack_wand_click must agree field by field, and describe_wand_down lists the same layout once
 * more. A token's body is the blob with its length in front; playing unpacks it, maps its places
 * and calls take_wand_click, while text holds the blob as hex. The wand's options are a separate
 * command with plain parameters.
 */
#include "foundation/dialogs/messages.h"
#include "script/recorder/playback.h"
#include "script/recorder/played_places.h"
#include "script/recorder/recording.h"
#include "script/tokens/describe_rows.h"
#include "script/tokens/text_line.h"
#include "selection/wand/magic_wand.h"

// A click of the wand is recorded as one block, its blob, that holds the colors themselves: a
// replay doesn't depend on what lies under the pointer.

namespace canvora {

namespace {

constexpr int damaged_blob = 592;
constexpr int16_t tolerance_label = 407, feather_label = 408, antialias_label = 409, destination_label = 426;
constexpr int16_t x_label = 188, y_label = 189, first_mode_label = 431, colors_label = 720;
constexpr int16_t add_mode = 1, subtract_mode = 2;
// As powers of two these give the cube's 64, 64 and 32 cells. Unpacking refuses other values,
// since the cells would then stand for other colors.
constexpr int16_t cube_bits[] = {6, 6, 5};      // of red, green and blue
constexpr TokenName wand_down = "magic_wand_down";

}  // namespace

std::vector<uint8_t> pack_wand_click(const WandClick& click, const WandSettings& settings)
{
    ByteWriter out;
    write_i16(out, click.subtract ? subtract_mode : add_mode);
    for (const int16_t bits : cube_bits)
        write_i16(out, bits);
    const Rect& box = click.rectangle;
    for (const int field : std::initializer_list<int>{click.additive, settings.antialias, click.point.h, click.point.v,
                                                      click.in_rectangle, box.top, box.left, box.bottom, box.right})
        write_i16(out, int16_t(field));
    const std::vector<uint8_t> cells = pack_color_cube_cells(click.colors);
    write_u32(out, uint32_t(settings.tolerance));
    write_u32(out, uint32_t(settings.feather));
    // This length counts the cells without the padding that makes the blob even. The fields before
    // them take 38 bytes, so an empty cube's 3 bytes give 41, stored as 42.
    write_u32(out, uint32_t(cells.size()));
    write_bytes(out, cells);
    out.bytes.resize((out.bytes.size() + 1) / 2 * 2);
    return out.bytes;
}

bool unpack_wand_click(std::span<const uint8_t> blob, WandClick& click, WandSettings& settings)
{
    ByteReader in{blob};
    const auto word = [&] { return int16_t(read_u16(in)); };
    // Any other mode counts as adding.
    click.subtract = word() == subtract_mode;
    for (const int16_t bits : cube_bits)
        if (word() != bits)
            return false;
    click.additive = word() != 0;
    settings.antialias = word() != 0;
    click.point.h = word();
    click.point.v = word();
    click.in_rectangle = word() != 0;
    // Braces make the four reads run from left to right, in the order they were written.
    click.rectangle = {word(), word(), word(), word()};
    settings.tolerance = Fixed(read_u32(in));
    settings.feather = Fixed(read_u32(in));
    const uint32_t size = read_u32(in);
    // One test after the fixed fields covers all the reads before it. On false the click and
    // settings may be partly filled, so callers must drop them.
    const auto colors = in.failed || size > in.rest.size() ? std::nullopt : unpack_color_cube_cells(in.rest.first(size));
    if (colors)
        click.colors = *colors;
    return colors.has_value();
}

namespace {

std::vector<uint8_t> body_of(std::span<const uint8_t> blob)
{
    ByteWriter out;
    write_u32(out, uint32_t(blob.size()));
    write_bytes(out, blob);
    return out.bytes;
}

// The span points into the token's body and is valid only as long as that is.
std::optional<std::span<const uint8_t>> blob_of(const Token& token)
{
    ByteReader in{token.body};
    const uint32_t size = read_u32(in);
    return in.failed || size > in.rest.size() ? std::nullopt : std::optional(in.rest.first(size));
}

bool play_wand_down(const PlayedToken& token)
{
    WandClick click;
    WandSettings settings;
    const auto blob = blob_of(token);
    if (!blob || !unpack_wand_click(*blob, click, settings)) {
        show_message(damaged_blob);
        return false;
    }
    // Places go through the playback's mapping before the wand gets them; the colors are used as
    // stored.
    click.point = played_point(token.playback, click.point);
    click.rectangle = played_rect(token.playback, click.rectangle);
    return take_wand_click(click, settings);
}

bool parse_wand_down(TextCursor& line, TokenName, Recording& out)
{
    int32_t size = 0;
    std::vector<uint8_t> blob;
    // The size stands on the command's own line and tells how many bytes to read from the hex
    // block after it. What the blob holds is not checked until it is played.
    if (!parse_long_param(line, "size", size, {0, 100'000'000}) || !parse_end_of_line(line) ||
        !read_hex_data_block(line, size_t(size), blob))
        return false;
    put_token(out, {wand_down.code, 0, body_of(blob)});
    return true;
}

bool write_wand_down(const Token& token, std::string& lines)
{
    const auto blob = blob_of(token);
    if (!blob)
        return false;
    lines += "magic_wand_down size " + std::to_string(blob->size()) + '\n';
    write_hex_data_block(lines, *blob);
    return true;
}

// In the order of pack_wand_click.
bool describe_wand_down(const Token&, DescribeRows& rows)
{
    constexpr FieldType word = FieldType::word, whole = FieldType::whole, fixed = FieldType::fixed;
    // The first whole number is the length that body_of writes. Entries without a row keep the
    // place of the bit counts, the additive flag, the rectangle with its flag, and the length of
    // the cells.
    static constexpr struct { FieldType type; FieldRow row = {}; } fields[] = {
        {whole}, {word, counted_from(add_mode, label_choice_row(first_mode_label, 2))}, {word}, {word}, {word},
        {word}, {word, on_off_row(antialias_label)}, {word, value_row(x_label)}, {word, value_row(y_label)},
        {word}, {word}, {word}, {word}, {word},
        {fixed, value_row(tolerance_label, 0, 64)}, {fixed, value_row(feather_label, 0, 255)}, {whole},
    };
    for (const auto& field : fields) {
        if (!describe_field(rows, field.type, field.row))
            return false;
    }
    // What remains is the cells and their padding.
    return describe_data(rows, colors_label, rows.body.rest.size());
}

bool play_wand_options(const PlayedToken& token)
{
    // Any destination but 0 means the mask.
    return set_wand_options({token.number(0), token.number(1), token.number(2) != 0, WandDestination(token.number(3) != 0)});
}

}  // namespace

void record_wand_down(const WandClick& click)
{
    record_token({wand_down.code, 0, body_of(pack_wand_click(click, wand_settings))});
}

void register_wand_scripts()
{
    // A click brings its own functions for playing, parsing, writing and describing, because its
    // data is a block of hex; the options are described by a pattern and a list of fields with
    // their ranges.
    static constexpr ScriptCommand commands[] = {
        {wand_down, needs_document | leaves_object, {}, {}, play_wand_down, parse_wand_down, write_wand_down, describe_wand_down},
        {"magic_wand_options", needs_document, "tolerance %d feather %d antialias %d destination %d",
         {{FieldType::fixed, {0, 64}, value_row(tolerance_label, 0, 64)},
          {FieldType::fixed, {0, 255}, value_row(feather_label, 0, 255)},
          {FieldType::word, {0, 1}, value_row(antialias_label, 0, 1)},
          {FieldType::word, {0, 1}, value_row(destination_label, 0, 1)}},
         play_wand_options},
    };
    register_script_commands(commands);
}

}  // namespace canvora
