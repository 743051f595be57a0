/*
 * Paints a grid into a document as an effect that can be set in a dialog, recorded, and written to
 * or read from script text. The settings travel as a list of twelve Values, and settings_of and
 * values_of turn that list into GridSettings and back. Dialog, parser and painter all go through
 * these two. The list has no names, so its order has to be the same in both functions, in the
 * token's fields and in the start values of grid_paper_effect.
 */
#include "palettes/rulers/grid_paper.h"

#include "color/effects/effect.h"
#include "foundation/dialogs/messages.h"
#include "palettes/rulers/grid.h"
#include "palettes/rulers/ruler_dialogs.h"
#include "script/recorder/recording.h"
#include "script/tokens/text_line.h"

namespace canvora {

namespace {

// The labels are consecutive: the rows of the effect use 172 to 179, counted from first_label.
constexpr int16_t progress_title = 47, first_label = 172, kind_menu = 120, spacing_unit_menu = 117, thickness_unit_menu = 119;
// The choice range is wider than the four kinds of grid. A kind outside them is accepted and gives
// a grid without lines.
constexpr FieldRange spacing_range = {0, 100000}, thickness_range = {0, 10000}, choice_range = {0, 10};

// Takes the values by position and needs all twelve. The first five are read as reals, the rest as
// whole numbers.
GridSettings settings_of(const Values& v)
{
    return {float(v[0].real), float(v[1].real), float(v[2].real), float(v[3].real), float(v[4].real),
            uint32_t(v[5].number), uint32_t(v[6].number),
            int16_t(v[7].number), int16_t(v[8].number), int16_t(v[9].number), int16_t(v[10].number), v[11].number != 0};
}

// The inverse of settings_of. A new setting has to be added at the same position in both.
Values values_of(const GridSettings& grid)
{
    return {grid.offset_x, grid.offset_y, grid.spacing_x, grid.spacing_y, grid.thickness, grid.line_color, grid.background_color,
            grid.kind, grid.units_x, grid.units_y, grid.units_thickness, grid.transparent};
}

Engine prepare_grid_paper(const Values& values, const Target&)
{
    // The settings are captured as a copy, so the engine doesn't depend on `values` outliving this
    // call. Each block passes its own area in the picture, from which render_grid computes the
    // lines, so that they meet at the borders of blocks. Step 1 paints every pixel.
    return [grid = settings_of(values)](const Source&, const Block& block) {
        render_grid(grid, block.area, 1, block.pixels, block.row_width);
    };
}

bool ask_for_grid(Values& values, const Target&)
{
    GridSettings grid = settings_of(values);
    // The dialog works on a copy, so cancelling leaves the caller's values as they were.
    if (!grid_options(grid, GridUse::paper))
        return false;
    values = values_of(grid);
    return true;
}

// Its text has two lines.

bool parse_grid_paper(TextCursor& line, TokenName name, Recording& out)
{
    // Whatever the text leaves out keeps the defaults of GridSettings. The token is put out after
    // both lines have been read, so text with an error records nothing.
    GridSettings grid;
    const auto word = [&](std::string_view keyword) { return parse_required_keyword(line, keyword); };
    const auto choice = [&](std::string_view keyword, int16_t& value) {
        return parse_short_param(line, keyword, value, choice_range);
    };
    const auto real = [&](std::string_view keyword, float& value, FieldRange range) {
        double read = 0;
        const bool good = parse_double_param(line, keyword, read, range);
        // A float ends near 3.4e38, and converting a larger double is undefined. A script's 1e300
        // becomes 1e38, even where the field has no narrower range.
        value = float(std::clamp(read, -1e38, 1e38));
        return good;
    };
    const auto color = [&](std::string_view keyword, uint32_t& value) {
        int16_t red = 0, green = 0, blue = 0;
        const bool good = word(keyword) && parse_short_param(line, "red", red, {0, 255}) &&
                          parse_short_param(line, "green", green, {0, 255}) && parse_short_param(line, "blue", blue, {0, 255});
        // Packs the parts as 0xRRGGBB: red 128, green 128, blue 255 give 0x8080FF. After a failed
        // read the value is meaningless, but then the caller gives up.
        value = uint32_t(uint8_t(red) << 16 | uint8_t(green) << 8 | uint8_t(blue));
        return good;
    };
    // The chain stops at the first word that doesn't fit. Its order is the script format and has
    // to match what write_grid_paper puts out.
    if (!choice("kind", grid.kind) || !word("offset") || !real("x", grid.offset_x, {}) || !real("y", grid.offset_y, {}) ||
        !word("spacing") || !real("x", grid.spacing_x, spacing_range) || !real("y", grid.spacing_y, spacing_range) ||
        !real("thickness", grid.thickness, thickness_range) ||
        !word("units") || !choice("x", grid.units_x) || !choice("y", grid.units_y) || !choice("thickness", grid.units_thickness))
        return false;
    // This has to be tried before the end of the line is demanded, as the word stands last and may
    // be missing.
    grid.transparent = parse_optional_keyword(line, "transparent");
    if (!parse_end_of_line(line) || !expect_keyword_line(line, "grid_paper2") || !color("color", grid.line_color) ||
        !color("background_color", grid.background_color) || !parse_end_of_line(line))
        return false;
    ByteWriter body;
    write_fields(body, grid_paper_effect.token, values_of(grid));
    put_token(out, {name.code, 0, body.bytes});
    return true;
}

bool write_grid_paper(const Token& token, std::string& lines)
{
    Values values;
    // A body that can't be read returns before anything is added to `lines`.
    if (!read_fields(token.body, grid_paper_effect.token, values))
        return false;
    const GridSettings grid = settings_of(values);
    const auto whole = [](int value) { return std::to_string(value); };
    const auto real = [](double value) {
        std::string text;
        write_number(text, value, 8, 3);
        return text;
    };
    const auto color = [&](uint32_t rgb) {
        // The values are turned into text first, for %d as well as for %s. The masks drop the top
        // byte, so 0x8080FF is written as red 128 green 128 blue 255.
        return fill_format("red %d green %d blue %d", {whole(rgb >> 16 & 255), whole(rgb >> 8 & 255), whole(rgb & 255)});
    };
    lines += fill_format("grid_paper kind %d offset x %s y %s spacing x %s y %s thickness %s units x %d y %d thickness %d%s\n",
                         {whole(grid.kind), real(grid.offset_x), real(grid.offset_y), real(grid.spacing_x), real(grid.spacing_y),
                          real(grid.thickness), whole(grid.units_x), whole(grid.units_y), whole(grid.units_thickness),
                          grid.transparent ? " transparent" : ""});
    lines += "grid_paper2 color " + color(grid.line_color) + " background_color " + color(grid.background_color) + '\n';
    return true;
}

}  // namespace

// The header's extern declaration has to be included above, since a constexpr object would
// otherwise be private to this file. The start values repeat the defaults of GridSettings.
constexpr Effect grid_paper_effect = {
    .command = "Grid Paper",
    .token = {"grid_paper", needs_document, "",
              {{FieldType::float32, {}, value_row(first_label)},
               {FieldType::float32, {}, value_row(first_label + 1)},
               {FieldType::float32, spacing_range, value_row(first_label + 2, 1, 100000)},
               {FieldType::float32, spacing_range, value_row(first_label + 3, 1, 100000)},
               {FieldType::float32, thickness_range, value_row(first_label + 4, 1, 10000)},
               {FieldType::color, {}, value_row(first_label + 5)},
               {FieldType::color, {}, value_row(first_label + 6)},
               {FieldType::word, choice_range, menu_choice_row(kind_menu)},
               {FieldType::word, choice_range, menu_choice_row(spacing_unit_menu)},
               {FieldType::word, choice_range, menu_choice_row(spacing_unit_menu)},
               {FieldType::word, choice_range, menu_choice_row(thickness_unit_menu)},
               {FieldType::word, {}, on_off_row(first_label + 7)}},
              play_effect_token, parse_grid_paper, write_grid_paper},
    .start = {0, 0, 12, 12, 1, 0x8080FF, 0xFFFFFF, 1, 1, 1, 1, 0},
    .progress_title = {general_strings, progress_title},
    .dialog = grid_dialog,
    .prepare = prepare_grid_paper,
    .own_dialog = ask_for_grid,
};

}  // namespace canvora
