#include "script/tokens/command_registry.h"

#include <gtest/gtest.h>
#include <limits>
#include <set>

using namespace canvora;

TEST(Tokens, HeaderDecides)
{
    const struct { const char* what; std::vector<uint8_t> bytes; TokenResult result; } cases[] = {
        {"last command code", {0x01, 0x26, 0, 0, 0, 0, 0, 8}, TokenResult::good},
        {"code out of range", {0x01, 0x27, 0, 0, 0, 0, 0, 8}, TokenResult::damaged},
        {"odd length", {0, 5, 0, 0, 0, 0, 0, 9, 0}, TokenResult::damaged},
        {"shorter than its header", {0, 5, 0, 0, 0, 0, 0, 6}, TokenResult::damaged},
        {"too long", {0, 5, 0, 0, 1, 0, 0, 0}, TokenResult::damaged},
        {"header cut", {0, 5, 0, 0, 0, 0, 0}, TokenResult::end},
        {"body cut", {0, 5, 0, 0, 0, 0, 0, 12, 1, 2, 3}, TokenResult::end},
        {"with a body", {0, 5, 0, 7, 0, 0, 0, 10, 1, 2, 3}, TokenResult::good},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        Token token;
        EXPECT_EQ(token_at(c.bytes, token), c.result);
    }
    std::vector<uint8_t> out;
    EXPECT_FALSE(append_token(out, {1, 0, std::vector<uint8_t>(max_token_body + 1)}));
    EXPECT_TRUE(append_token(out, {1, 0, std::vector<uint8_t>(max_token_body - 1)}));
    EXPECT_EQ(out.size(), max_token_body + token_header_size);
    EXPECT_EQ(stored_token_size(std::span(out).first(8)), out.size());
}

TEST(Tokens, RealsKeepTheirStoredForm)
{
    const struct { double value; std::vector<uint8_t> bytes; } cases[] = {
        {1.0, {0x3F, 0xFF, 0x3F, 0xFF, 0x80, 0, 0, 0, 0, 0, 0, 0}},
        {-0.75, {0xBF, 0xFE, 0xBF, 0xFE, 0xC0, 0, 0, 0, 0, 0, 0, 0}},
        {-0.0, std::vector<uint8_t>(12)},
    };
    for (const auto& c : cases) {
        ByteWriter out;
        write_real(out, c.value);
        EXPECT_EQ(out.bytes, c.bytes) << c.value;
    }
    using Limits = std::numeric_limits<double>;
    for (double value : {0.1, -1e300, 3.0e-320, Limits::max(), Limits::denorm_min(), Limits::min()}) {
        ByteWriter out;
        write_real(out, value);
        ByteReader in{out.bytes};
        EXPECT_EQ(read_real(in), value);
    }
    const std::vector<uint8_t> infinite = {0x7F, 0xFF, 0, 0, 0x80, 0, 0, 0, 0, 0, 0, 0}, no_number = {0x7F, 0xC0, 0, 0};
    ByteReader in{infinite};
    EXPECT_EQ(read_real(in), 0);
    EXPECT_TRUE(in.failed);
    in = {no_number};
    EXPECT_EQ(read_float(in), 0);
    EXPECT_TRUE(in.failed);
}

TEST(Tokens, TextIsPaddedToAnEvenSize)
{
    for (const auto& [text, size] : {std::pair("", 2u), {"four", 6u}, {"fives", 6u}}) {
        ByteWriter out;
        write_padded_text(out, text);
        EXPECT_EQ(out.bytes.size(), size);
        ByteReader in{out.bytes};
        EXPECT_EQ(read_padded_text(in), text);
        EXPECT_TRUE(in.rest.empty() && !in.failed);
    }
}

TEST(Keywords, StandForTheTokensOfStoredScripts)
{
    const struct { TokenName name; uint16_t code, sub_code; } cases[] = {
        {"adjust_dye_concentration", 17, 0}, {"color", 7, 1}, {"background_color", 7, 0}, {"sel_none", 30, 1},
        {"bleed_slider", slider_code, 13}, {"method", short_slider_code, 3}, {"stroke_playback", 71, 0},
        {"set_paper_color", 294, 0}, {TokenName(53), 53, 0},
    };
    for (const auto& c : cases)
        EXPECT_TRUE(c.name.code == c.code && c.name.sub_code == c.sub_code) << c.code;
    std::set<int> commands, sliders;
    int words = 0;
    for (const Keyword& keyword : keywords) {
        words += !keyword.word.empty();
        const bool slider = keyword.code == slider_code || keyword.code == short_slider_code;
        (slider ? sliders : commands).insert(slider ? keyword.sub_code : keyword.code);
    }
    EXPECT_EQ(words, 340);
    EXPECT_EQ(commands.size(), 245u);
    EXPECT_EQ(sliders.size(), 78u);
}
