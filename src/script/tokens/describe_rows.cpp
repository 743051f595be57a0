/*
 * Walks through a token's body and makes a row for each field that has a style, or lets the
 * command's own describe function do so, and finds the label of the token itself. `body` and
 * `offset` move together in step_over, so add_row has to record the offset before that step. After
 * a failure the rows made until then stay in `out`.
 */
#include "script/tokens/describe_rows.h"

#include "platform/controls/menus.h"
#include "platform/files/resources.h"

namespace canvora {

static constexpr int16_t token_labels = 22, slider_labels = 23, second_token_labels = 26, field_labels = 24;
static constexpr size_t longest_label = 63;

static std::string label_of(const FieldRow& shown)
{
    if (shown.style != FieldRow::menu_choice)
        return mtb_get_indexed_string(field_labels, shown.label);
    const std::unique_ptr<Menu> menu = copy_menu_resource(shown.label);
    return menu ? menu->title : std::string();
}

static void add_row(DescribeRows& out, size_t size, FieldType type, const FieldRow& shown, FieldRange allowed = {})
{
    out.rows.push_back({std::string(cut_text(label_of(shown), longest_label)), out.offset, size, type, shown, allowed});
}

static bool step_over(DescribeRows& out, size_t size)
{
    skip_bytes(out.body, size);
    out.offset += size;
    return !out.body.failed;
}

// Reads the field from a copy of the reader just to learn its size: 10 bytes left before and 6
// after make 4. A field that is cut short thus leaves `out` as it was.
bool describe_field(DescribeRows& out, FieldType type, const FieldRow& shown, FieldRange allowed)
{
    ByteReader after = out.body;
    read_field(after, type);
    if (after.failed)
        return false;
    const size_t size = out.body.rest.size() - after.rest.size();
    if (shown.style != FieldRow::none)
        add_row(out, size, type, shown, allowed);
    return step_over(out, size);
}

bool describe_data(DescribeRows& out, int16_t label, size_t size)
{
    // Checked before the row is added, so that no row reaches past the end of the body.
    if (size > out.body.rest.size())
        return false;
    add_row(out, size, FieldType::byte, {FieldRow::none, label, {}, 0});
    return step_over(out, size);
}

bool describe_token(const Token& token, DescribeRows& out)
{
    const ScriptCommand* command = command_of(token);
    if (!command)
        return false;
    out = {{}, {token.body}, 0};
    if (command->describe)
        return command->describe(token, out);
    for (const ScriptField& field : command->fields) {
        if (!(field.optional && out.body.rest.empty()) && !describe_field(out, field.type, field.row, field.range))
            return false;
    }
    return true;
}

std::string token_label(const Token& token)
{
    const std::string_view keyword = keyword_of(token);
    const bool slider = token.code == slider_code || token.code == short_slider_code;
    // True when the sub-code picks another word than 0 does: code 7 with 1 is "color", with 0
    // "background_color", so the former takes its label from the second list.
    const bool second = keyword != keyword_of({token.code, 0, {}});
    std::string label = slider ? mtb_get_indexed_string(slider_labels, token.sub_code & 0xFF)
                               : mtb_get_indexed_string(second ? second_token_labels : token_labels, token.code);
    if (!label.empty() || keyword.empty())
        return label;
    // Without a label in the resources the keyword serves: "motion_blur" reads "Motion blur".
    label = keyword;
    for (char& c : label)
        c = c == '_' ? ' ' : c;
    if (label[0] >= 'a' && label[0] <= 'z')
        label[0] = char(label[0] - 'a' + 'A');
    return label;
}

}  // namespace canvora
