#include "script/played_commands.h"

#include "script/tokens/describe_rows.h"

using namespace canvora;

TEST_F(Scripts, ShowTheFieldsOfTheirTokens)
{
    static constexpr ScriptCommand commands[] = {
        {"texture", no_rule, "", {{FieldType::text, {}, value_row(244)}, {FieldType::word},
                                  {FieldType::real, {}, value_row(188, 0, 2)}, {FieldType::word, {}, menu_choice_row(31)}}, note},
        {"path_body", no_rule, "", {}, note, nullptr, nullptr,
         [](const Token&, DescribeRows& rows) {
             return describe_field(rows, FieldType::whole, value_row(325)) && describe_data(rows, 326, rows.body.rest.size());
         }},
    };
    register_script_commands(commands);

    ByteWriter body;
    write_fields(body, commands[0], std::vector<FieldValue>{"Ann", 3, 0.5, 2});
    DescribeRows shown;
    ASSERT_TRUE(describe_token({commands[0].name.code, 0, body.bytes}, shown));
    const struct { const char* label; size_t offset, size; } expected[] = {{"Artist:", 0, 4}, {"X:", 6, 12}, {"Script", 18, 2}};
    ASSERT_EQ(shown.rows.size(), std::size(expected));
    for (size_t i = 0; i < shown.rows.size(); ++i) {
        EXPECT_EQ(shown.rows[i].label, expected[i].label);
        EXPECT_EQ(shown.rows[i].offset, expected[i].offset);
        EXPECT_EQ(shown.rows[i].size, expected[i].size);
    }
    body.bytes.pop_back();
    EXPECT_FALSE(describe_token({commands[0].name.code, 0, body.bytes}, shown));

    ASSERT_TRUE(describe_token({commands[1].name.code, 0, body.bytes}, shown));
    EXPECT_EQ(shown.rows.back().offset, 4u);
    EXPECT_EQ(shown.rows.back().size, body.bytes.size() - 4);
    EXPECT_FALSE(describe_token({commands[1].name.code, 0, {}}, shown));
    EXPECT_EQ(token_label({commands[1].name.code, 0, {}}), "Path, Its Points");
}
