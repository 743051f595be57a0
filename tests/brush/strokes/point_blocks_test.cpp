#include "brush/canvas.h"
#include "brush/strokes/point_blocks.h"
#include "brush/strokes/stroke_tokens.h"
#include "script/recorder/recording.h"
#include "script/recorder/script_text.h"
#include "script/tokens/command_registry.h"
#include "script/tokens/text_line.h"

using namespace canvora;

namespace {

struct PointBlocks : testing::Test {
    static void SetUpTestSuite() { register_stroke_commands(); }

    static std::vector<uint8_t> put_lines(std::string_view text)
    {
        auto recording = create_memory_recording();
        while (!text.empty()) {
            TextCursor line;
            line.rest = text.substr(0, text.find('\n'));
            EXPECT_TRUE(put_script_line(line, *recording)) << line.rest;
            text.remove_prefix(text.find('\n') + 1);
        }
        return recording->tokens;
    }
    static std::string lines_of(std::vector<uint8_t> tokens)
    {
        std::string lines;
        const auto stream = open_memory_session(std::move(tokens));
        for (Token token; read_token(*stream, token) == TokenResult::good;)
            EXPECT_TRUE(write_script_lines(token, lines));
        return lines;
    }
};

}  // namespace

TEST_F(PointBlocks, KeepWhatStrokesArePaintedFrom)
{
    constexpr int pixel = fixed_one;
    const StrokePoint start{100 * pixel, 50 * pixel, 1000, 0x8000, 0x1234, 0x4321};
    const auto after = [&](int dx, int dy, int dt, Fixed pressure, int tilt = 0x1234, int bearing = 0x4321) {
        return StrokePoint{start.x + dx, start.y + dy, start.time + dt, pressure, tilt, bearing};
    };
    const struct {
        const char* what;
        std::vector<StrokePoint> points;
        size_t body;
        uint16_t flags;
        std::vector<StrokePoint> read;
    } cases[] = {
        {"one alone", {start}, 24, 0, {start}},
        {"short steps", {start, after(256, -512, 3, fixed_one), after(300, -500, 300, 0x80FF)}, 26 + 2 * 6, 0,
         {start, after(256, -512, 3, fixed_one), after(256, -512, 258, 0x8000)}},
        {"far to the side", {start, after(128 * pixel, 0, 1, 0)}, 26 + 8, 1, {start, after(128 * pixel, 0, 1, 0)}},
        {"as far back", {start, after(-128 * pixel, 0, 1, 0)}, 26 + 8, 1, {start, after(-128 * pixel, 0, 1, 0)}},
        {"far down", {start, after(0, -129 * pixel + 1, 1, 0)}, 26 + 8, 2, {start, after(0, -129 * pixel + 1, 1, 0)}},
        {"leaning", {start, after(0, 0, 1, 0, 0xFFFF), after(0, 0, 2, 0, 7, 8)}, 26 + 2 * 10, 12,
         {start, after(0, 0, 1, 0, 0x10000), after(0, 0, 2, 0, 7, 8)}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        Token token = point_token(c.points);
        EXPECT_EQ(token.body.size(), c.body);
        EXPECT_EQ(token.sub_code, c.flags);
        std::vector<StrokePoint> read;
        token.sub_code |= token_is_selected;
        EXPECT_TRUE(read_point_token(token, read));
        EXPECT_EQ(read, c.read);
        token.body = token.body.first(token.body.size() - 2);
        EXPECT_FALSE(read_point_token(token, read)) << "cut short";
    }
}

TEST_F(PointBlocks, AreStoredByteForByte)
{
    const StrokePoint points[] = {{0x10000, 0x20000, 0x304, 0x8000, 5, 6}, {0xFE00, 0x1020001, 0x307, 0x40FF, 0x10000, 0x708}};
    const std::vector<uint8_t> block = {
        0, 53, 0, 14, 0, 0, 0, 46, 0, 2,
        0, 1, 0, 0, 0, 2, 0, 0, 0, 0, 3, 4, 0, 0, 0x80, 0, 0, 0, 0, 5, 0, 0, 0, 6,
        0xFF, 0xFE, 1, 0, 0, 1, 3, 0x40, 0xFF, 0xFF, 7, 8};
    std::vector<uint8_t> bytes;
    ASSERT_TRUE(append_token(bytes, point_token(points)));
    EXPECT_EQ(bytes, block);

    std::vector<StrokePoint> read;
    for (const int count : {0, 1, 3, 21, 255}) {
        bytes[9] = uint8_t(count);
        EXPECT_FALSE(read_point_token({53, 14, std::span(bytes).subspan(token_header_size)}, read)) << count << " points";
    }
}

TEST_F(PointBlocks, AreLinesOfPointsInTextScripts)
{
    std::string text = "stroke_start\n";
    for (int i = 0; i < 41; ++i)
        text += "pnt x  " + std::to_string(100 + i) + ".25 y   20.50 time " + std::to_string(i) + "\n";
    text += "stroke_end\nstroke_start\n"
            "pnt x    1.00 y    2.00 time 7 prs 0.50\n"
            "pnt x    1.00 y    2.00 time 9 prs 1.00 tlt 0.25 brg 0.75\n"
            "stroke_end\n";
    const std::vector<uint8_t> tokens = put_lines(text);
    EXPECT_EQ(lines_of(tokens), text);
    const size_t blocks = 2 * (34 + 19 * 6) + 32, last = 34 + 10;
    EXPECT_EQ(tokens.size(), 4 * 8 + blocks + last);

    for (const char* wrong : {"pnt x 1 y 2", "pnt x 1 y 2 time 3 prs 1.5", "pnt x 1 y 2 time 3 prs 0.5 tlt 0.2",
                              "pnt x 1 time 3"}) {
        auto recording = create_memory_recording();
        TextCursor line;
        line.rest = wrong;
        EXPECT_FALSE(put_script_line(line, *recording)) << wrong;
    }
}
