/*
 * Turns drawings made of characters into the stored bytes of cursors, color cursors, pictures and
 * pattern lists. Cursors and patterns stay characters until they are packed into bits, while the
 * colored kinds go through a table that gives a 32-bit color for each character. The shape of a
 * drawing and its characters are checked before add_resource is called, so a bad drawing adds
 * nothing.
 */
#include "compilers.h"

#include "platform/base/bytes.h"
#include "platform/drawing/drawing.h"

#include <array>
#include <optional>

using namespace canvora;

namespace {

// stored_cursor packs a row into one uint16_t, so this can't grow alone.
constexpr int cursor_side = 16;

// Rows of characters, all of one length.
std::vector<std::string> read_rows(const std::vector<Line>& lines)
{
    std::vector<std::string> rows;
    for (const Line& line : lines) {
        // The first row sets the length for the others. Without lines the result is empty, and
        // callers must refuse that before they look at rows[0].
        if (!rows.empty() && line.text.size() != rows[0].size())
            fail(line, "this row has " + std::to_string(line.text.size()) + " characters, the first one "
                           + std::to_string(rows[0].size()));
        rows.push_back(line.text);
    }
    return rows;
}

void expect_size(const Line& line, const std::vector<std::string>& rows, size_t side)
{
    if (rows.size() != side || rows[0].size() != side)
        fail(line, "this drawing needs " + std::to_string(side) + " rows of " + std::to_string(side) + " characters");
}

// The pixels lie row by row from the top left, width * height of them.
struct ColoredDrawing {
    int width = 0, height = 0;
    std::vector<uint32_t> pixels;   // opacity in the top byte
};

// Lines "X = 336699" say what a character means. Without them '#' and '.' are sign and
// ground, and 'o' is white.
ColoredDrawing read_colored_drawing(const Block& block, uint32_t sign, uint32_t ground)
{
    // An empty entry means that no color was given. That is not the same as 0, which is a valid,
    // wholly transparent color.
    std::array<std::optional<uint32_t>, 256> colors;
    colors['#'] = sign;
    colors['.'] = ground;
    colors['o'] = 0xFFFFFFFF;
    std::vector<Line> drawn;
    for (const Line& line : block.body) {
        Words words(line);
        const std::string character = next_word(words);
        // Color lines may stand anywhere, even below the rows that use them, because characters
        // are looked up only after this loop. They can also replace the three colors set above.
        if (!take_word(words, "=")) {
            drawn.push_back(line);
            continue;
        }
        const std::string color = "0x" + next_word(words);
        expect_end(words);
        // With its "0x" a color of six digits has 8 characters, so shorter and longer ones are
        // refused.
        if (character.size() != 1 || color.size() != 8)
            fail(line, "write one character, '=' and a color like 336699");
        // The number is parsed from a line made up here, which keeps the file and number of the
        // real one for error messages.
        const Line value{color, line.file, line.number};
        Words digits(value);
        // char may be signed, and without the cast a character above 127 could index before the
        // table. 336699 is kept as 0xFF336699, fully opaque.
        colors[uint8_t(character[0])] = 0xFF000000 | uint32_t(next_number(digits, 0, 0xFFFFFF));
    }
    const std::vector<std::string> rows = read_rows(drawn);
    if (rows.empty())
        fail(block.headline, "the drawing is missing");
    ColoredDrawing drawing{int(rows[0].size()), int(rows.size()), {}};
    for (size_t y = 0; y < rows.size(); ++y) {
        for (char c : rows[y]) {
            const auto color = colors[uint8_t(c)];
            if (!color)
                fail(drawn[y], std::string("no color is given for '") + c + "'");
            drawing.pixels.push_back(*color);
        }
    }
    return drawing;
}

struct CursorDrawing {
    std::vector<std::string> rows;      // '#' black, 'o' white, '.' transparent
    int hot_h = 0, hot_v = 0;
};

// Black shapes get one pixel of white all round, so that they show on any ground.
void add_outline(std::vector<std::string>& rows)
{
    const std::vector<std::string> shape = rows;
    const auto is_black = [&](int v, int h) {
        return v >= 0 && v < cursor_side && h >= 0 && h < cursor_side && shape[v][h] == '#';
    };
    // `near` runs through the 3 x 3 cells around a pixel, corners included: 5 gives row 0, column
    // +1, the right neighbour. Only transparent cells change, so white that was drawn by hand
    // stays. Black at the edge of the square gets no outline beyond it.
    for (int v = 0; v < cursor_side; ++v)
        for (int h = 0; h < cursor_side; ++h)
            for (int near = 0; near < 9; ++near)
                if (shape[v][h] == '.' && is_black(v + near / 3 - 1, h + near % 3 - 1))
                    rows[v][h] = 'o';
}

// A quarter turn clockwise.
CursorDrawing turned(const CursorDrawing& drawing)
{
    CursorDrawing out = drawing;
    // Row v becomes column 15 - v, so the pixel at row 0, column 3 moves to row 3, column 15. The
    // hot spot must follow the same rule: column 1, row 14 goes to column 1, row 1, and then to
    // column 14, row 1.
    for (int v = 0; v < cursor_side; ++v)
        for (int h = 0; h < cursor_side; ++h)
            out.rows[h][cursor_side - 1 - v] = drawing.rows[v][h];
    out.hot_h = cursor_side - 1 - drawing.hot_v;
    out.hot_v = drawing.hot_h;
    return out;
}

std::vector<uint8_t> stored_cursor(const CursorDrawing& drawing)
{
    ByteWriter data;
    // The leftmost character ends in the highest bit. A row that begins with "#o" and is otherwise
    // transparent gives 0x8000 in the first set and 0xC000 in the second.
    for (std::string_view set : {"#", "#o"}) {      // the black pixels, then all that are not transparent
        for (const std::string& row : drawing.rows) {
            uint16_t bits = 0;
            for (char c : row)
                bits = uint16_t(bits << 1 | (set.find(c) != set.npos));
            write_u16(data, bits);
        }
    }
    // The row is stored first, although the text gives the column first.
    write_i16(data, int16_t(drawing.hot_v));
    write_i16(data, int16_t(drawing.hot_h));
    return data.bytes;
}

void read_hot_spot(Words& headline, int& h, int& v)
{
    if (!take_word(headline, "at"))
        fail(headline.line, "say where the cursor points: at COLUMN ROW");
    h = int(next_number(headline, 0, cursor_side - 1));
    v = int(next_number(headline, 0, cursor_side - 1));
}

}  // namespace

// cursor 2 at 7 7
//     ................        16 rows of 16 characters
// cursors 236 240 238 242 at 1 14      the same, turned by no to three quarters clockwise
void compile_cursor(const Block& block, Words& headline, Compiled& out)
{
    std::vector<int16_t> ids;
    // The numbers end at the 'a' of `at`, which is left for read_hot_spot.
    while (!at_end(headline) && headline.rest[0] != 'a')
        ids.push_back(int16_t(next_number(headline, INT16_MIN, INT16_MAX)));
    if (ids.empty() || ids.size() > 4)
        fail(block.headline, "a cursor needs its number, or up to four for its quarter turns");
    CursorDrawing drawing;
    read_hot_spot(headline, drawing.hot_h, drawing.hot_v);
    expect_end(headline);
    drawing.rows = read_rows(block.body);
    if (drawing.rows.empty())
        fail(block.headline, "the drawing is missing");
    expect_size(block.headline, drawing.rows, cursor_side);
    for (size_t v = 0; v < drawing.rows.size(); ++v)
        if (drawing.rows[v].find_first_not_of("#o.") != std::string::npos)
            fail(block.body[v], "cursors are drawn with '#', 'o' and '.'");
    // Outlining before the loop gives every turn the same white edge.
    add_outline(drawing.rows);
    // The first id gets the drawing as written, and each further one a quarter turn more.
    for (int16_t id : ids) {
        add_resource(out, type_code("CURS"), id, stored_cursor(drawing), block.headline);
        drawing = turned(drawing);
    }
}

// color_cursor 200 at 2 13
//     r = CC0000
//     ................
void compile_color_cursor(const Block& block, Words& headline, Compiled& out)
{
    const int16_t id = int16_t(next_number(headline, INT16_MIN, INT16_MAX));
    int h, v;
    read_hot_spot(headline, h, v);
    expect_end(headline);
    // '#' is opaque black by default and '.' lets the ground show through.
    const ColoredDrawing drawing = read_colored_drawing(block, 0xFF000000, 0);
    if (drawing.width != cursor_side || drawing.height != cursor_side)
        fail(block.headline, "this drawing needs 16 rows of 16 characters");
    ByteWriter data;
    for (uint32_t pixel : drawing.pixels)
        write_u32(data, pixel);
    write_i16(data, int16_t(v));
    write_i16(data, int16_t(h));
    add_resource(out, type_code("crsr"), id, data.bytes, block.headline);
}

// picture 20 "Mask off"
//     r = CC0000
//     ................
void compile_picture(const Block& block, Words& headline, Compiled& out)
{
    const int16_t id = int16_t(next_number(headline, INT16_MIN, INT16_MAX));
    const std::string name = next_quoted(headline);
    expect_end(headline);
    // Unlike in a color cursor, '.' is an opaque grey here.
    const ColoredDrawing drawing = read_colored_drawing(block, 0xFF222222, 0xFFCCCCCC);
    add_resource(out, type_code("PICT"), id, make_stored_picture(drawing.pixels, drawing.height, drawing.width),
                 block.headline, name);
}

// patterns 1
//     ##......        patterns of 8 x 8, one below the other
void compile_patterns(const Block& block, Words& headline, Compiled& out)
{
    const int16_t id = int16_t(next_number(headline, INT16_MIN, INT16_MAX));
    expect_end(headline);
    const std::vector<std::string> rows = read_rows(block.body);
    // The test for no rows must come first, since 0 % 8 is 0 and rows[0] would not exist.
    if (rows.empty() || rows.size() % 8 != 0 || rows[0].size() != 8)
        fail(block.headline, "patterns need 8 rows of 8 characters each");
    ByteWriter data;
    // Patterns have no mark between them: 24 rows count as 3, and each takes the next 8 bytes.
    write_u16(data, uint16_t(rows.size() / 8));
    for (size_t i = 0; i < rows.size(); ++i) {
        if (rows[i].find_first_not_of("#.") != std::string::npos)
            fail(block.body[i], "patterns are drawn with '#' and '.'");
        uint8_t bits = 0;
        // The leftmost character is the highest bit, so "##......" becomes 0xC0.
        for (char c : rows[i])
            bits = uint8_t(bits << 1 | (c == '#'));
        write_u8(data, bits);
    }
    add_resource(out, type_code("PAT#"), id, data.bytes, block.headline);
}
