/*
 * Checks that script commands can be listed with labelled, editable rows. The first test builds a
 * token with default values for each keyword whose command describes itself by its fields. The
 * second reads real tokens from the test scripts, which also reaches commands that have their own
 * describe function. Both hand their tokens to expect_usable_rows.
 */
#include "support/whole_program.h"

#include "palettes/scripts/field_values.h"
#include "script/recorder/recording.h"
#include "script/recorder/script_text.h"
#include "script/tokens/field_numbers.h"

#include <filesystem>
#include <set>

using namespace canvora;
using DescribedCommands = WholeProgram;

static void expect_usable_rows(const Token& token)
{
    DescribeRows described;
    EXPECT_NE(token_label(token), "");
    EXPECT_TRUE(describe_token(token, described));
    for (const DescribeRow& row : described.rows) {
        EXPECT_NE(row.label, "") << "no label " << row.shown.label << " in string list 24";
        EXPECT_TRUE(has_range(editable_range(row))) << row.label << " takes no value at all";
    }
}

// If this fails for a new command, give its fields a FieldRow, or the command a `describe`.
TEST_F(DescribedCommands, HaveARowForEveryField)
{
    // These commands have nothing to show as a row, so they are left out by name.
    const std::set<std::string_view> without_values = {"stroke_start",    "stroke_end", "wet_paint", "clear_the_mask",
                                                       "invert_the_mask", "get_color",  "put_color"};
    for (const Keyword& keyword : keywords) {
        const ScriptCommand* command = command_of({keyword.code, keyword.sub_code});
        if (!command || command->describe || without_values.contains(keyword.word))
            continue;
        SCOPED_TRACE(keyword.word);
        EXPECT_FALSE(command->fields.size() == 0 && command->parse) << "It has a body of its own, and no `describe`.";
        for (const ScriptField& field : command->fields)
            EXPECT_TRUE(field.row.style != FieldRow::none || field.optional);     // those tell only how to replay the step
        ByteWriter body;
        // One default value for each field, so the body has the layout that the command's fields
        // call for.
        write_fields(body, *command, std::vector<FieldValue>(command->fields.size()));
        expect_usable_rows({keyword.code, keyword.sub_code, body.bytes});
    }
}

TEST_F(DescribedCommands, OfAllScriptTestsAreListedAndIgnoreTheirMarks)
{
    int tokens = 0;
    // Found from the path of this source file, so the working directory doesn't matter, but the
    // sources must still be where they were compiled.
    const auto folder = std::filesystem::path(__FILE__).parent_path() / "../../scripts";
    for (const auto& file : std::filesystem::directory_iterator(folder)) {
        if (file.path().extension() != ".txt" || file.path().stem() == "unreadable_line")
            continue;
        const std::unique_ptr<Recording> script = create_memory_recording();
        ASSERT_TRUE(play_text_script(path_to_spec(file.path().string()), *script)) << file.path();
        const std::unique_ptr<SessionStream> stream = open_memory_session(script->tokens);
        for (Token token; read_token(*stream, token) == TokenResult::good; ++tokens) {
            SCOPED_TRACE(keyword_of(token));
            expect_usable_rows(token);
            std::string plain, marked;
            write_script_lines(token, plain);
            // The marks are bits in the sub code. They belong to the list's display and must not
            // leak into the written text.
            write_script_lines({token.code, uint16_t(token.sub_code | token_is_open | token_is_selected), token.body}, marked);
            EXPECT_EQ(marked, plain);
        }
    }
    // Without this, a folder with no scripts or streams that end at once would let the test pass
    // without checking anything.
    EXPECT_GT(tokens, 100);
}
