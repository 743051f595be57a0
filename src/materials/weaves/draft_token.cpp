/*
 * Carries a weave draft between the program, the token of a script and the script's text form.
 * body_of and read_draft define the binary layout, and describe_weaving_draft walks the same bytes
 * on its own, so the three have to change together. Recording and parsing end in body_of; playing
 * and writing begin with read_draft and go no further if the body can't be read.
 */
#include "materials/weaves/draft_token.h"

#include "foundation/dialogs/messages.h"
#include "script/recorder/playback.h"
#include "script/recorder/recording.h"
#include "script/tokens/describe_rows.h"
#include "script/tokens/text_line.h"

#include <algorithm>

namespace canvora {

constexpr TokenName draft_token = "weaving_draft";
constexpr std::string_view text_keywords[] = {"warp_pattern", "weft_pattern", "warp_color_pattern", "weft_color_pattern"};
constexpr size_t written_tieup = 8, longest_written_text = 255;

static std::vector<uint8_t> body_of(const WeaveDraft& draft)
{
    ByteWriter out;
    for (const std::string& whole : draft.texts) {
        const std::string_view text = cut_text(whole, max_weave_text);
        // One or two zeros, so that a zero ends each text and the field keeps an even length:
        // "1-8" gets one and the length 4, "1234" gets two and the length 6.
        const size_t zeros = 2 - text.size() % 2;
        write_u16(out, uint16_t(text.size() + zeros));
        out.bytes.insert(out.bytes.end(), text.begin(), text.end());
        write_zeros(out, zeros);
    }
    for (const auto& row : draft.tieup)
        write_bytes(out, row);
    // A plain return would copy the bytes, because they are a member of the local and not the
    // local itself.
    return std::move(out.bytes);
}

static std::optional<WeaveDraft> read_draft(const Token& token)
{
    ByteReader in{token.body};
    WeaveDraft draft;
    for (std::string& text : draft.texts) {
        const std::span<const uint8_t> field = read_bytes(in, read_u16(in));
        // The text ends at its first zero, or with the field if that has none.
        text.assign(field.begin(), std::ranges::find(field, 0));
        text.resize(std::min(text.size(), max_weave_text));
    }
    for (auto& row : draft.tieup)
        std::ranges::copy(read_bytes(in, row.size()), row.begin());
    // Failure is looked at once, after all reads, so a body that is too short gives no draft at
    // all instead of a partly filled one.
    return in.failed ? std::nullopt : std::optional(std::move(draft));
}

void record_weaving_draft(const WeaveDraft& draft) { record_token({draft_token.code, 0, body_of(draft)}); }
void put_weaving_draft(Recording& recording, const WeaveDraft& draft)
{
    put_token(recording, {draft_token.code, 0, body_of(draft)});
}

bool play_weaving_draft(const PlayedToken& token)
{
    const std::optional<WeaveDraft> draft = read_draft(token);
    if (draft)
        set_weave_draft(*draft);
    else
        show_message_with(item_is_damaged, keyword_of(token));
    return draft.has_value();
}

// "tieup 3: 1 1 0 0 1 1 0 0"
static bool parse_tieup_line(TextCursor& line, TieUp& tieup)
{
    int16_t row = 0, entry = 0;
    if (!expect_keyword_line(line, "tieup") || !parse_short_param(line, {}, row, {0, written_tieup - 1}))
        return false;
    if (!line.rest.starts_with(':')) {
        line.expected = ':';
        return fail_line(line, TextError::word_missing);
    }
    line.rest.remove_prefix(1);
    for (size_t shaft = 0; shaft < written_tieup; ++shaft) {
        if (!parse_short_param(line, {}, entry, {0, 1}))
            return false;
        // The number on the line picks the row, not the order of the lines. "tieup 3: 1 1 0 0 1 1
        // 0 0" sets shafts 0, 1, 4 and 5 of row 3 and clears the other four.
        tieup[size_t(row)][shaft] = uint8_t(entry);
    }
    return parse_end_of_line(line);
}

bool parse_weaving_draft(TextCursor& line, TokenName name, Recording& out)
{
    WeaveDraft draft;
    // The first error ends all further reading through `good`, and `out` gets its token only after
    // the end keyword, so a bad draft leaves nothing there.
    bool good = parse_end_of_line(line);
    for (size_t i = 0; good && i < draft.texts.size(); ++i)
        good = expect_keyword_line(line, text_keywords[i]) && parse_string_param(line, draft.texts[i]) && parse_end_of_line(line);
    for (size_t i = 0; good && i < written_tieup; ++i)
        good = parse_tieup_line(line, draft.tieup);
    if (!good || !expect_keyword_line(line, "end_weaving_draft") || !parse_end_of_line(line))
        return false;
    put_token(out, {name.code, 0, body_of(draft)});
    return true;
}

bool write_weaving_draft(const Token& token, std::string& lines)
{
    const std::optional<WeaveDraft> draft = read_draft(token);
    if (!draft)
        return false;
    lines += "weaving_draft\n";
    for (size_t i = 0; i < draft->texts.size(); ++i) {
        lines += std::string(text_keywords[i]) + ' ';
        write_quoted_string(lines, cut_text(draft->texts[i], longest_written_text));
        lines += '\n';
    }
    // An entry is written as 1 only if it is exactly 1; other values become 0.
    for (size_t row = 0; row < written_tieup; ++row) {
        lines += "  tieup " + std::to_string(row) + ':';
        for (size_t shaft = 0; shaft < written_tieup; ++shaft)
            lines += draft->tieup[row][shaft] == 1 ? " 1" : " 0";
        lines += '\n';
    }
    lines += "end_weaving_draft\n";
    return true;
}

bool describe_weaving_draft(const Token&, DescribeRows& rows)
{
    constexpr int16_t first_text_label = 137, tieup_label = 141;
    for (int16_t label = first_text_label; label < tieup_label; ++label) {
        // A copy of the reader looks ahead at the length, so that rows.body still stands before
        // that word when describe_field gets it.
        ByteReader length = rows.body;
        if (!describe_field(rows, FieldType::word, {}) || !describe_data(rows, label, read_u16(length)))
            return false;
    }
    // i % max_shafts is the column. Columns from 8 on are stepped over byte by byte with an empty
    // FieldRow, to stay in line with the stored rows.
    for (size_t i = 0; i < written_tieup * max_shafts; ++i)
        if (!describe_field(rows, FieldType::byte, i % max_shafts < written_tieup ? on_off_row(tieup_label) : FieldRow()))
            return false;
    return true;
}

}  // namespace canvora
