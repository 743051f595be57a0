/*
 * Turns the token bytes of one script into rows, and edits the script through them. Opening copies
 * the bytes and walks them into rows; the functions that read a row decode its token again from
 * that copy. A change either flips mark bits in place or replaces a range of bytes with tokens of
 * another total length. Both ways write to the session file, bring the copy in line with it and
 * then make the rows and the selection anew, so row numbers and references to rows taken before a
 * change are stale after it.
 */
#include "palettes/scripts/script_outline.h"

#include "foundation/dialogs/messages.h"
#include "script/recorder/playback.h"
#include "script/recorder/recording.h"
#include "script/sessions/session_file.h"

#include <algorithm>

namespace canvora {

namespace {

constexpr TokenName stroke_start = "stroke_start", stroke_end = "stroke_end";
constexpr int script_unreadable = 21;   // in string list 32

TokenResult token_at_address(const ScriptOutline& outline, uint32_t address, Token& token)
{
    // The address may equal the size of the bytes, which gives an empty span; subspan is undefined
    // for one beyond that.
    return token_at(std::span(outline.bytes).subspan(address), token);
}

uint32_t size_of(const Token& token) { return uint32_t(token_header_size + token.body.size()); }

// Strokes don't nest: one without its end reaches to the next start, or as far as the tokens do.
uint32_t end_of_stroke(const ScriptOutline& outline, uint32_t after_start)
{
    // If the start token ends at 20, another token reaches to 50 and the end token to 60, the
    // result is 60: the end token is added before the loop breaks off. With a new start at 50
    // instead, the loop stops in front of it and the result is 50.
    uint32_t address = after_start;
    for (Token token; token_at_address(outline, address, token) == TokenResult::good && token.code != stroke_start.code;) {
        address += size_of(token);
        if (token.code == stroke_end.code)
            break;
    }
    return address;
}

OutlineFault walk_script_items(ScriptOutline& outline)
{
    uint32_t address = 0, open_stroke_end = 0;
    TokenResult result;
    for (Token token; (result = token_at_address(outline, address, token)) == TokenResult::good;) {
        // The rows found so far stay in the outline when the walk breaks off here.
        if (!command_of(token)) {
            return token.code == slider_code       ? OutlineFault::unknown_slider
                 : token.code == short_slider_code ? OutlineFault::unknown_short_slider : OutlineFault::unknown_command;
        }
        ScriptRow row{address, size_of(token), -1, uint8_t(address < open_stroke_end ? 2 : 1),
                      (token.sub_code & token_is_open) != 0, (token.sub_code & token_is_selected) != 0};
        uint32_t next = row.end();
        // Open or closed, the row spans the whole stroke. Take a start token from 0 to 20 and a
        // stroke to 60: closed, the walk goes on at 60 and the tokens inside get no rows; open, it
        // goes on at 20, and tokens that begin below 60 get level 2.
        if (token.code == stroke_start.code) {
            const uint32_t end = end_of_stroke(outline, next);
            row.size = end - address;
            (row.open ? open_stroke_end : next) = end;
        }
        outline.rows.push_back(row);
        if (row.open) {
            DescribeRows fields;
            if (!describe_token(token, fields))
                return OutlineFault::damaged_fields;
            // Field rows keep the default marks, so they don't count in the selection.
            for (int i = 0; i < int(fields.rows.size()); ++i)
                outline.rows.push_back({address, row.size, i, uint8_t(row.level + 1)});
        }
        address = next;
    }
    return result == TokenResult::damaged ? OutlineFault::damaged_token : OutlineFault::none;
}

// A fault is told when it first cuts the rows short.
void make_rows(ScriptOutline& outline)
{
    outline.rows.clear();
    // The walk has ended before its result takes the place of the old fault. Rows made again with
    // the same fault therefore bring no second message.
    const OutlineFault before = std::exchange(outline.fault, walk_script_items(outline));
    ScriptSelection& selection = outline.selection = {};
    // The selection may have gaps: with rows 2 and 5 selected, first is 2, last is 5 and count is
    // 2.
    for (int i = 0; i < int(outline.rows.size()); ++i) {
        if (outline.rows[size_t(i)].selected)
            selection = {selection.count == 0 ? i : selection.first, i, selection.count + 1};
    }
    if (outline.fault != OutlineFault::none && outline.fault != before)
        debug_message_by_index(int(outline.fault));
}

// Marks lie in the first byte of a token's sub-code.
size_t mark_byte(uint32_t address) { return size_t(address) + 2; }

// Turns the mark over in the tokens at these addresses, which are in order, and stores all with one write.
bool flip_marks(ScriptOutline& outline, std::span<const uint32_t> addresses, TokenMark mark)
{
    if (addresses.empty())
        return true;
    // Flipping twice restores the byte, so the same step undoes the change when the write fails.
    // An address listed twice would cancel itself out.
    const auto flip = [&] {
        for (const uint32_t address : addresses)
            outline.bytes[mark_byte(address)] ^= uint8_t(mark >> 8);
    };
    flip();
    // The write covers the bytes between the marks too. For tokens at 100 and 140 it starts at 102
    // and takes 41 bytes, up to the mark at 142.
    const size_t start = mark_byte(addresses.front()), count = mark_byte(addresses.back()) + 1 - start;
    if (!replace_in_session(*outline.file, outline.slot, int64_t(start), int64_t(count),
                            std::span(outline.bytes).subspan(start, count))) {
        flip();
        show_message(script_not_saved);
        return false;
    }
    make_rows(outline);
    return true;
}

// A paused playback would go on at a place where no token begins any more.
void stop_playback_of(const ScriptOutline& outline)
{
    // A playback can run inside another, so the outer ones are looked at as well.
    for (const PlaybackState* playback = current_playback(); playback; playback = playback->outer.get()) {
        if (playback->stream->file == outline.file && playback->stream->slot == outline.slot) {
            stop_script_playback(true);
            return;
        }
    }
}

// Equal `start` and `end` insert, and empty `tokens` delete. The file is written first, so a
// failure leaves the copy as it was. `tokens` must not point into outline.bytes, which may move
// when room is reserved.
bool replace_tokens(ScriptOutline& outline, uint32_t start, uint32_t end, std::span<const uint8_t> tokens)
{
    stop_playback_of(outline);
    std::vector<uint8_t>& bytes = outline.bytes;
    bytes.reserve(bytes.size() - (end - start) + tokens.size());        // once the file has changed, the copy must follow
    if (!replace_in_session(*outline.file, outline.slot, start, end - start, tokens)) {
        show_message(script_not_saved);
        return false;
    }
    bytes.insert(bytes.erase(bytes.begin() + start, bytes.begin() + end), tokens.begin(), tokens.end());
    make_rows(outline);
    return true;
}

}  // namespace

ScriptOutline open_script_outline(std::shared_ptr<SessionFile> file, int slot)
{
    ScriptOutline outline;
    const SessionEntry* entry = get_session_entry(*file, slot);
    if (entry && entry->flags & session_in_recording)
        (void)store_session(*file, slot);       // a failure shortens the entry, and is told by its recording
    // The length is taken after the store above, which can shorten the entry.
    outline.bytes.resize(entry ? size_t(entry->length) : 0);
    if (!entry || read_session(*file, slot, 0, outline.bytes) != entry->length) {
        debug_message_by_index(script_unreadable);
        return {};
    }
    outline.created = entry->created;
    outline.file = std::move(file);
    outline.slot = slot;
    make_rows(outline);
    // The other faults leave an outline that can be used, with the rows up to the fault.
    return outline.fault == OutlineFault::damaged_token ? ScriptOutline() : std::move(outline);
}

Token token_of_row(const ScriptOutline& outline, const ScriptRow& row)
{
    Token token;
    // The result needs no check, because rows are made from tokens that could be read.
    token_at_address(outline, row.address, token);
    return token;
}

DescribeRow field_of_row(const ScriptOutline& outline, const ScriptRow& row)
{
    DescribeRows fields;
    describe_token(token_of_row(outline, row), fields);
    // The row must be that of a field: -1 becomes a huge index, and at() throws.
    return fields.rows.at(size_t(row.field));
}

FieldValue value_of_row(const ScriptOutline& outline, const ScriptRow& row)
{
    const DescribeRow field = field_of_row(outline, row);
    ByteReader in{token_of_row(outline, row).body.subspan(field.offset, field.size)};
    return read_field(in, field.type);
}

bool is_closed_stroke(const ScriptOutline& outline, const ScriptRow& row)
{
    return row.is_token() && !row.open && token_of_row(outline, row).code == stroke_start.code;
}

bool toggle_token_expanded(ScriptOutline& outline, int row)
{
    // A copy, because the rows are cleared while the span still points to this address.
    const ScriptRow clicked = outline.rows[size_t(row)];
    return !clicked.is_token() || flip_marks(outline, {&clicked.address, 1}, token_is_open);
}

bool select_script_rows(ScriptOutline& outline, int first, int last, bool deselect_others)
{
    std::vector<uint32_t> changed;
    // Rows are in order of address, and marks inside a closed stroke are added right after its
    // row, so `changed` gets the order that flip_marks needs.
    for (int i = 0; i < int(outline.rows.size()); ++i) {
        const ScriptRow& row = outline.rows[size_t(i)];
        if (!row.is_token())
            continue;
        // Tokens whose mark is to differ are the ones collected. With row 1 selected, a call for
        // rows 3 to 4 flips 1, 3 and 4 if others are deselected, else just 3 and 4.
        if (row.selected != ((i >= first && i <= last) || (row.selected && !deselect_others)))
            changed.push_back(row.address);
        // Marks inside a closed stroke would come back when it is opened.
        Token token = token_of_row(outline, row);
        // For a token that isn't a stroke, row.end() is where the token ends, so the loop has
        // nothing to do.
        const bool hides_marks = deselect_others && !row.open;
        for (uint32_t inner = row.address + size_of(token); hides_marks && inner < row.end(); inner += size_of(token)) {
            token_at_address(outline, inner, token);
            if (token.sub_code & token_is_selected)
                changed.push_back(inner);
        }
    }
    return flip_marks(outline, changed, token_is_selected);
}

// A text may change its size, so the whole token is replaced.
bool set_field_value(ScriptOutline& outline, int row_number, const FieldValue& value)
{
    const ScriptRow row = outline.rows[size_t(row_number)];
    const DescribeRow field = field_of_row(outline, row);
    const Token token = token_of_row(outline, row);
    // The bytes around the field are carried over unchanged. In a body of 12 bytes with a field of
    // 2 at offset 4, these are the first 4 and the last 6.
    ByteWriter body;
    write_bytes(body, token.body.first(field.offset));
    write_field(body, field.type, value);
    write_bytes(body, token.body.subspan(field.offset + field.size));
    std::vector<uint8_t> stored;
    if (!append_token(stored, {token.code, token.sub_code, body.bytes})) {
        show_message(script_not_saved);
        return false;
    }
    return replace_tokens(outline, row.address, row.end(), stored);
}

bool insert_script_items(ScriptOutline& outline, uint32_t address, std::span<const uint8_t> tokens)
{
    // The address must be where a token begins or the end of the bytes, or the walk would then
    // read from the middle of a token.
    return replace_tokens(outline, address, address, tokens);
}

// One change, from the first selected token to the last: all of them go, or none.
bool delete_selected_script_items(ScriptOutline& outline, int last_row)
{
    if (outline.selection.count == 0)
        return true;
    const uint32_t start = outline.rows[size_t(outline.selection.first)].address;
    uint32_t end = start;
    std::vector<uint8_t> kept;
    for (int i = outline.selection.first; i <= std::min(last_row, outline.selection.last); ++i) {
        // Tokens of a selected open stroke may be selected too; they begin before `end` and are
        // already covered. The bytes between deleted tokens are kept: with 0 to 20 and 50 to 60
        // selected, the range 0 to 60 is replaced by the 30 bytes from 20 to 50.
        if (const ScriptRow& row = outline.rows[size_t(i)]; row.selected && row.address >= end) {
            kept.insert(kept.end(), outline.bytes.begin() + end, outline.bytes.begin() + row.address);
            end = row.end();
        }
    }
    return replace_tokens(outline, start, end, kept);
}

}  // namespace canvora
