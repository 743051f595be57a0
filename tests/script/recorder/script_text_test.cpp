/*
 * Checks the translation between script text and recorded tokens in both directions. A text is
 * written to a file and played into a memory recording, which yields tokens; those are turned back
 * into lines and compared. The first written form may differ from what was typed, but from then on
 * text and tokens must stay the same. Messages about faulty lines collect in `shown`, so a test
 * that expects some clears the list before it goes on. Commands made up for these tests are
 * registered beside the program's own before the first fixture test runs.
 */
#include "script/played_commands.h"

#include "app/register_features.h"
#include "script/recorder/script_text.h"
#include "script/tokens/text_line.h"

#include <algorithm>
#include <fstream>
#include <set>

using namespace canvora;

namespace {

TEST(TextWords, NumbersAndStringsOfAnyForm)
{
    // Prefixes choose the base: 0x1F is 31 and 017 is 15. Reading ends at the first character that
    // does not fit, so 019 gives 1 and leaves the 9, while 08 is taken whole as 8. Values beyond
    // the signed range wrap, which turns 4294967295 into -1.
    const struct { const char* text; int32_t value; const char* rest; } integers[] = {
        {"0x1F", 31, ""}, {"017 ", 15, " "}, {"019", 1, "9"}, {"-0x10", -16, ""}, {"08", 8, ""}, {"0x", 0, ""},
        {"4294967295", -1, ""}, {"12.5", 12, ".5"},
    };
    for (const auto& c : integers) {
        std::string_view text = c.text;
        // No case expects -77, so a reader that returns true without storing a value is noticed.
        int32_t value = -77;
        EXPECT_TRUE(read_integer(text, value));
        EXPECT_EQ(value, c.value) << c.text;
        EXPECT_EQ(text, c.rest) << c.text;
    }
    // The point is the only decimal mark: "2,5" gives 2 and leaves ",5" for the caller.
    const struct { const char* text; double value; const char* rest; } reals[] = {
        {"1.5e2", 150, ""}, {"-1.25 x", -1.25, " x"}, {".5", 0.5, ""}, {"+3", 3, ""}, {"2,5", 2, ",5"},
        {"0.0000000000000000000000000000000000000001", 1e-40, ""}, {"1e300", 1e300, ""},
    };
    for (const auto& c : reals) {
        std::string_view text = c.text;
        double value = -77;
        EXPECT_TRUE(read_real(text, value));
        EXPECT_EQ(value, c.value) << c.text;
        EXPECT_EQ(text, c.rest) << c.text;
    }
    // A failed read must leave the text where it was, so that the caller can still report or try
    // it another way. 1e999 belongs here because it is too large for a double.
    for (const char* no_number : {"", "-", "+", "x", "e", "inf", "nan", "+-1", "1e999"}) {
        std::string_view text = no_number;
        double value = 0;
        EXPECT_FALSE(read_real(text, value)) << no_number;
        EXPECT_EQ(text, no_number);
    }
    std::string_view short_text = "40000";
    int16_t value = 0;
    EXPECT_TRUE(read_short(short_text, value));
    // 40000 does not fit 16 signed bits and wraps to 40000 - 65536 = -25536 instead of being
    // refused.
    EXPECT_EQ(value, -25536);

    for (const std::string text : {"", "plain", "\"", "a \"big\" brush", "\"\"", "two\r\nlines\tand a tab", "Ärger\\A"}) {
        std::string written, read;
        write_quoted_string(written, text);
        // A script is read line by line, so a line break inside a string must not reach the text
        // as such.
        EXPECT_EQ(written.find('\n'), written.npos);
        // The text after the closing quote shows that the reader stops there, even when the string
        // itself contains quotes.
        std::string_view rest = written += " 5";
        EXPECT_TRUE(read_quoted_string(rest, read));
        EXPECT_EQ(read, text);
        EXPECT_EQ(rest, " 5");
    }
}

// Registration happens once for the whole suite, since the commands are shared by its tests. The
// helpers lead from text to tokens and back through a real file, so the tests also cover how files
// are read.
struct ScriptText : Scripts {
    static void SetUpTestSuite()
    {
        // The function here hides the one of the base, which would otherwise not run.
        Scripts::SetUpTestSuite();
        register_features();
        // Between them these cover the field types and both kinds of format. In image_warp the
        // number before $ picks the field, counted from 1: the line shows the third field first,
        // then the first, the second and the fourth. Code 69 is given by number because its word,
        // stroke_playback, is also that of 71.
        static constexpr ScriptCommand commands[] = {
            {"scale_slider", no_rule, "%10.5f", {{FieldType::fixed}}, note},
            {"soften", no_rule, "radius %3.1f", {{FieldType::float32, {0.05, 0.77}}}, note},
            {"color", no_rule, "red %d green %d blue %d", {{FieldType::color}}, note},
            {"image_warp", no_rule, "amount %3$d by %1$5.3f at %2$f \"%4$s\"",
             {{FieldType::float32}, {FieldType::real}, {FieldType::word, {0, 65535}}, {FieldType::text}}, note},
            {TokenName(69), no_rule, "", {}, note},
            {"lay_tiles", no_rule, "", {}, note,
             [](TextCursor& line, TokenName name, Recording& out) {
                 int32_t size = 0;
                 std::vector<uint8_t> bytes;
                 // The range is checked before the conversion to size_t, where a negative size
                 // would become a huge one. The hex lines are read last, and the token is put out
                 // only when they were complete, so a faulty block leaves none behind.
                 if (!parse_long_param(line, "size", size, {0, 1'000'000}) || !parse_end_of_line(line)
                     || !read_hex_data_block(line, size_t(size), bytes))
                     return false;
                 put_token(out, {name.code, 0, bytes});
                 return true;
             },
             [](const Token& token, std::string& lines) {
                 // The size is taken from the body itself, so the line and the hex data after it
                 // cannot disagree.
                 lines += "lay_tiles size " + std::to_string(token.body.size()) + '\n';
                 write_hex_data_block(lines, token.body);
                 return true;
             }},
        };
        register_script_commands(commands);
    }

    static FileSpec write_file(std::string_view text)
    {
        // The same path is used for each call, and the earlier file is removed. A spec from a
        // former call therefore names the new content.
        const FileSpec spec = new_file("Script.txt");
        // Binary mode keeps \r and \n as the test wrote them. The temporary stream closes at the
        // end of the statement, so the text is on disk before it is read.
        std::ofstream(file_path(spec), std::ios::binary) << text;
        return spec;
    }
    static std::string read_file(const FileSpec& spec)
    {
        std::ifstream in(file_path(spec), std::ios::binary);
        return {std::istreambuf_iterator<char>(in), {}};
    }

    // The tokens of a text; what it showed is in `shown`.
    static Bytes tokens_of(std::string_view text)
    {
        const auto recording = create_memory_recording();
        play_text_script(write_file(text), *recording);
        return recording->tokens;
    }
    static std::string text_of(std::span<const uint8_t> tokens)
    {
        std::string text;
        for (Token token; token_at(tokens, token) == TokenResult::good;) {
            EXPECT_TRUE(write_script_lines(token, text)) << token.code;
            // A token takes its header and its body; the next one begins right behind. The loop
            // ends at the first place where no good token can be read, which includes the end.
            tokens = tokens.subspan(token_header_size + token.body.size());
        }
        return text;
    }
};

TEST_F(ScriptText, LinesReadAsTheyAreWritten)
{
    // A null `written` means that the line comes back unchanged. For scale_slider the format
    // %10.5f fills -1.25000 up to ten characters, which with the separating space makes three
    // spaces. A tiny negative number that rounds to zero loses its sign, and hex lines are joined
    // and written in capitals.
    const struct { const char* line; const char* written; } cases[] = {
        {"  bleed_slider   50  percent ", "bleed_slider 50 percent"},
        {"base_angle_slider 90 degrees", nullptr},
        {"scale_slider -1.25", "scale_slider   -1.25000"},
        {"random_grain unchecked", nullptr},
        {"4_pt_tiling 1  ", "4_pt_tiling 1"},
        {"color red 16 green 32 blue 48", nullptr},
        {"image_warp amount 40000 by 2.5 at -0.00000001 \"a \"\"b\"\"\"",
         "image_warp amount 40000 by 2.500 at 0.000000 \"a \"\"b\"\"\""},
        {"stroke_playback", nullptr},
        {"stroke_playback x 3 y -4 centered", "stroke_playback x    3.00000 y   -4.00000 centered"},
        {"view_rot_angle 1.5", "view_rot_angle \"1.500000\""},
        {"end_time date Thu, Sep 14, 1995 time 3:04 PM", nullptr},
        {"lay_tiles size 4\n  hex_data 01 fF\nhex_data 7a00  ", "lay_tiles size 4\n  hex_data  01FF7A00"},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(text_of(tokens_of(c.line)), std::string(c.written ? c.written : c.line) + '\n');
        // The message is built only when the check fails, and then `shown` has a last element;
        // back() on an empty list would be undefined.
        EXPECT_TRUE(shown.empty()) << shown.back();
        shown.clear();
    }
    // The two commands of one word are told apart by what follows.
    EXPECT_EQ(tokens_of("stroke_playback")[1], 69);
    // Byte 1 is the low half of the code, which the header stores high byte first.
    EXPECT_EQ(tokens_of("stroke_playback x 3 y -4")[1], 71);
}

// Every command on its own: what a token becomes in text must come back, and stay the same.
TEST_F(ScriptText, AllCommandsComeBackFromTheirText)
{
    const auto random_value = [&](const ScriptField& field) -> FieldValue {
        // A range whose minimum lies above its maximum sets no limits; -300 to 300 is used then.
        const bool bounded = field.range.min <= field.range.max;
        const double low = bounded ? field.range.min : -300, high = bounded ? field.range.max : 300;
        // Both ends can be reached. For 0.05 to 0.77 a draw of 5000 gives 0.05 + 0.72 / 2 = 0.41.
        const double real = low + (high - low) * any(10001) / 10000;
        switch (field.type) {
        case FieldType::text:
            // Up to 19 copies of one character from space to 'y', which includes the quote that
            // has to be doubled in text.
            return std::string(size_t(any(20)), char(' ' + any(90)));
        case FieldType::color:
            return any(0x1000000);
        case FieldType::fixed:
            // Clamping comes before scaling, because converting a double that is too large for
            // int32_t is undefined.
            return int32_t(std::clamp(real, -32000.0, 32000.0) * fixed_one);
        case FieldType::fraction:
            return int32_t(std::clamp(real, -1.9, 1.9) * fraction_one);
        case FieldType::float32:
        case FieldType::real:
            return real;
        default:
            // The limits span signed and unsigned 16-bit values alike.
            return int32_t(std::clamp(real, -32768.0, 65535.0));
        }
    };
    std::set<std::string_view> tried;
    for (const Keyword& keyword : keywords) {
        const ScriptCommand* command = command_of({keyword.code, keyword.sub_code, {}});
        if (!command || keyword.word.empty() || keyword.word == "pnt")      // points come back with their stroke
            continue;
        SCOPED_TRACE(keyword.word);
        for (int i = 0; i < 50; ++i) {
            ByteWriter body;
            std::vector<FieldValue> values;
            for (const ScriptField& field : command->fields)
                values.push_back(random_value(field));
            // Random numbers would seldom make a date, so the values are drawn part by part: a
            // year from 1904 to 2033, a month, and a day up to 28, which exists in every month.
            if (command->line.find("%t") != command->line.npos)
                values = {1904 + any(130), 1 + any(12), 1 + any(28), any(24), any(60), any(60), 1};
            write_fields(body, *command, values);
            // A command with its own writer may look for more in the body than its fields, so up
            // to 15 small words follow them.
            for (int words = command->write ? any(16) : 0; words > 0; --words)
                write_u16(body, uint16_t(any(5)));
            std::string text;
            if (!write_script_lines({keyword.code, keyword.sub_code, body.bytes}, text)) {
                EXPECT_TRUE(command->write);        // it may want more than random bytes
                continue;
            }
            tried.insert(keyword.word);
            const Bytes token = tokens_of(text);
            if (command->parse && !shown.empty()) {
                shown.clear();                      // nor need it take what random bytes say
                continue;
            }
            ASSERT_TRUE(shown.empty()) << shown.back() << "\n" << text;
            // An older token has no style, and gets the usual one when its line is read.
            if (keyword.word == "rectangle_selection" && text.find("style") == text.npos)
                text.insert(text.size() - 1, " style 0");
            // The token is not compared with the random body, because writing rounds: with %3.1f a
            // radius of 0.41 becomes 0.4. Once rounded, text and token must reproduce each other
            // exactly.
            const std::string again = text_of(token);
            ASSERT_EQ(again, text);
            ASSERT_EQ(tokens_of(again), token) << text;
            ASSERT_EQ(token[0] << 8 | token[1], keyword.code);
            // The two forms of float_move are told apart by their length, so random bytes may make the other.
            const uint16_t sub_code = keyword.word.starts_with("float_move") ? text.starts_with("float_move_delta")
                                                                             : keyword.sub_code;
            ASSERT_EQ(token[3], sub_code);
        }
    }
    // Skipped commands would let the loop pass without testing much; this one must have got as far
    // as a written line.
    EXPECT_TRUE(tried.contains("create_floater"));
}

TEST_F(ScriptText, FaultsAreToldWithTheirLine)
{
    const struct { const char* text; int line; TextError error; } cases[] = {
        {"negative\n\n? 5", 3, TextError::no_word},
        {"17", 1, TextError::no_word},
        {"negative\rfrobnicate\r", 2, TextError::unknown_word},
        {"posterize levels", 1, TextError::number_missing},
        {"posterize levels many", 1, TextError::no_number},
        {"artist_name Ann", 1, TextError::string_missing},
        {"artist_name \"Ann", 1, TextError::string_unfinished},
        {"posterize levels 8 9", 1, TextError::more_text},
        {"posterize levels 8,5", 1, TextError::more_text},
        {"bleed_slider -5 percent", 1, TextError::negative_percentage},
        {"random_grain Checked", 1, TextError::neither_checked},
        {"posterize levels 1", 1, TextError::too_small},
        {"posterize levels 256", 1, TextError::too_large},
        {"scale_slider 40000", 1, TextError::too_large},
        {"color red 256 green 0 blue 0", 1, TextError::too_large},
        {"posterize 8", 1, TextError::word_missing},
        {"bleed_slider 5", 1, TextError::word_missing},
        {"posterize level 8", 1, TextError::other_word},
        {"negative\nlay_tiles size 2\nhex_data 00", 4, TextError::line_missing},
        {"lay_tiles size 2\nhex 00 00", 2, TextError::other_line},
        {"lay_tiles size 2\nhex_data 0 0", 2, TextError::bad_data},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.text);
        shown.clear();
        tokens_of(c.text);
        ASSERT_EQ(shown.size(), 1u);
        std::string reason = mtb_get_indexed_string(10, int(c.error));
        // The stored message has places for names from “^ on, which are filled in before it is
        // shown, so only the part before them can be compared. Without such a place find gives
        // npos and the whole message stays.
        reason = reason.substr(0, reason.find("“^"));      // before the names
        EXPECT_TRUE(shown[0].starts_with("Line " + std::to_string(c.line) + " ")) << shown[0];
        EXPECT_NE(shown[0].find(reason), std::string::npos) << shown[0];
    }
    shown.clear();
    // The command word and the quotes push this line over the limit by themselves.
    EXPECT_TRUE(tokens_of("artist_name \"" + std::string(max_script_line, 'x') + "\"").empty());
    EXPECT_EQ(shown.size(), 1u);
}

TEST_F(ScriptText, FilesOfEveryKindAreReadWhole)
{
    const Bytes expected = tokens_of("negative\nfill\n");
    // Two headers of eight bytes; neither command has a body.
    EXPECT_EQ(expected.size(), 16u);
    // Line ends of three kinds, a byte order mark, blank lines and a missing last line break must
    // make no difference.
    for (const char* text : {"negative\r\nfill\r\n", "negative\rfill", "\xEF\xBB\xBFnegative\n\n\n  \nfill",
                             "negative\nfill\n\n"})
        EXPECT_EQ(tokens_of(text), expected) << text;
    EXPECT_TRUE(tokens_of("").empty());
    // Names may be as long as tokens have room for.
    const std::string name(255, '"');
    // The 510 quotes in the text are 255 doubled ones, so the name has 255 characters and its body
    // one byte more.
    const Bytes long_name = tokens_of("artist_name \"" + name + name + "\"");
    EXPECT_EQ(long_name.size(), token_header_size + 256);
    EXPECT_TRUE(shown.empty()) << shown.back();

    const auto recording = create_memory_recording();
    EXPECT_FALSE(play_text_script(new_file("None.txt"), *recording));
    EXPECT_EQ(shown.size(), 1u);
}

TEST_F(ScriptText, AWrittenScriptIsCompleteOrTheUserKnows)
{
    const FileSpec text = write_file("old");
    const std::string script = "negative\nposterize levels 8\nfill\n";
    EXPECT_TRUE(export_session_text(record("good", tokens_of(script)), SessionKind::script, text));
    EXPECT_EQ(read_file(text), script);
    EXPECT_TRUE(export_session_text(record("empty", {}), SessionKind::script, text));
    EXPECT_EQ(read_file(text), "");
    EXPECT_TRUE(shown.empty());

    Bytes with_stranger = tokens_of("negative\n");
    append_token(with_stranger, {TokenName("maze").code, 0, {}});
    append_token(with_stranger, {TokenName("fill").code, 0, {}});
    // The maze token cannot be written as text. The lines around it are still exported, but the
    // result is false and one message tells the user.
    EXPECT_FALSE(export_session_text(record("stranger", with_stranger), SessionKind::script, text));
    EXPECT_EQ(read_file(text), "negative\nfill\n");
    EXPECT_EQ(shown.size(), 1u);

    Bytes many;
    for (int i = 0; i < 20000; ++i)
        append_token(many, {TokenName("negative").code, 0, {}});
    // Both the session and the old text file must be in place before the limit below applies, as
    // it holds for every file of the process.
    const int slot = record("many", many);
    write_file("old");
    {
        // The text needs 20,000 times 9 bytes, 180,000 in all, so writing fails part of the way.
        // The old file must survive that.
        const FullDisk full(100'000);
        EXPECT_FALSE(export_session_text(slot, SessionKind::script, text));
    }
    EXPECT_EQ(read_file(text), "old");
    // One message is from the stranger above, the other from the full disk.
    EXPECT_EQ(shown.size(), 2u);
}

TEST_F(ScriptText, AnyTextIsSurvived)
{
    std::vector<std::string> lines = {
        "artist_name \"Ann\"", "posterize levels 8", "end_time date Thu, Sep 14, 1995 time 3:04 PM",
        "color red 16 green 32 blue 48", "image_warp amount 4 by 2.5 at -1e3 \"a\"", "view_rot_angle \"1.5\"",
        "lay_tiles size 2\nhex_data 0001", "bleed_slider 5 percent", "4_pt_tiling 1"};
    // The generator has a fixed seed, so a failing round comes again in the next run.
    for (int round = 0; round < 2000; ++round) {
        std::shuffle(lines.begin(), lines.end(), random);
        std::string text;
        for (const std::string& line : lines)
            text += line + '\n';
        for (int edits = 1 + any(4); edits > 0; --edits) {
            // any() divides by its argument, so the text must not become empty. Four edits remove
            // at most 28 characters, far fewer than the lines have.
            const size_t at = size_t(any(int(text.size())));
            switch (any(4)) {
            case 0: text[at] = char(any(256)); break;
            case 1: text.erase(at, size_t(any(8))); break;
            case 2: text.insert(at, text.substr(size_t(any(int(text.size()))), size_t(any(12)))); break;
            default: text.insert(at, std::to_string(int32_t(random()))); break;
            }
        }
        const std::string written = text_of(tokens_of(text));
        // What a damaged text yields is left open. Whatever tokens were read must give a text that
        // reads back to itself.
        EXPECT_EQ(text_of(tokens_of(written)), written) << text;
    }
}

}  // namespace
