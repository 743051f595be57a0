#include "compilers.h"

#include "platform/base/bytes.h"
#include "platform/dialogs/dialog_plan.h"

#include <algorithm>

using namespace canvora;

// Each line of a dialog is a row of it; '|' stands between parts beside each other. A part is
// its item number, its kind, its text, and its width and height where the text doesn't tell
// them. Labels stand right-aligned before their control. `buttons` puts the rest of its line
// at the bottom, the default button last.
//
//     dialog 220 "Internet"
//         3 label "Web address:" | 4 edit 260
//         buttons 2 "Cancel" | 1 "OK"
//
// `group 5 "Title"` frames all up to its `end` (the frame is item 5, the title 6); `columns`,
// `next` and `end` put blocks side by side; `line` is an etched line.
// Kinds: label text button check radio popup edit list user icon picture.
// Options: at TOP LEFT, menu ID, id ID, and the words of `flag_words`.

struct KindWord {
    std::string_view word;
    PartKind kind;
};
static constexpr KindWord kind_words[] = {
    {"user", PartKind::user}, {"list", PartKind::list}, {"label", PartKind::label}, {"text", PartKind::text},
    {"button", PartKind::button}, {"check", PartKind::check_box}, {"radio", PartKind::radio_button},
    {"popup", PartKind::popup}, {"edit", PartKind::edit}, {"icon", PartKind::icon}, {"picture", PartKind::picture},
};

struct FlagWord {
    std::string_view word;
    PartFlags flag;
};
static constexpr FlagWord flag_words[] = {
    {"disabled", part_disabled},        // answers no clicks
    {"hidden", part_hidden}, {"inactive", part_inactive}, {"lines", part_several_lines},
    {"centered", part_centered}, {"left", part_left}, {"wide", part_wide},
};

static bool starts_number(Words& words)
{
    return !at_end(words) && words.rest[0] >= '0' && words.rest[0] <= '9';
}

static void read_options(Words& words, DialogPart& part)
{
    if (starts_number(words))
        part.width = int16_t(next_number(words, 1, 2000));
    if (starts_number(words))
        part.height = int16_t(next_number(words, 1, 2000));
    while (!at_end(words) && words.rest[0] != '|') {
        const std::string word = next_word(words);
        const auto flag = std::ranges::find(flag_words, word, &FlagWord::word);
        if (flag != std::end(flag_words)) {
            part.flags |= flag->flag;
        } else if (word == "at") {
            part.top = int16_t(next_number(words, -2000, 4000));
            part.left = int16_t(next_number(words, -2000, 4000));
        } else if (word == "menu" || word == "id") {
            part.resource = int16_t(next_number(words, INT16_MIN, INT16_MAX));
        } else {
            fail(words.line, "\"" + word + "\" is no option of a dialog item");
        }
    }
}

static DialogPart read_part(Words& words, bool bottom_button)
{
    DialogPart part;
    part.item = int16_t(next_number(words, 0, 999));
    part.kind = PartKind::button;
    if (!bottom_button) {
        const std::string word = next_word(words);
        const auto kind = std::ranges::find(kind_words, word, &KindWord::word);
        if (kind == std::end(kind_words))
            fail(words.line, "\"" + word + "\" is no kind of dialog item");
        part.kind = kind->kind;
    }
    part.text = next_quoted(words);
    read_options(words, part);
    return part;
}

static void read_row(Words& words, std::vector<DialogPart>& parts, bool bottom_buttons)
{
    for (bool beside = false; !at_end(words); beside = true) {
        if (beside && !take_word(words, "|"))
            fail(words.line, "'|' belongs between two parts");
        parts.push_back(read_part(words, bottom_buttons));
        if (beside && !bottom_buttons)
            parts.back().flags |= part_beside;
    }
}

static void read_line(const Line& line, std::vector<DialogPart>& parts, int& depth)
{
    static const struct { const char* word; PartKind kind; int depth; } blocks[] = {
        {"group", PartKind::group, 1}, {"columns", PartKind::columns, 1}, {"next", PartKind::next_column, 0},
        {"end", PartKind::end, -1}, {"line", PartKind::line, 0}, {"buttons", PartKind::buttons, 0},
    };
    Words words(line);
    for (const auto& block : blocks) {
        if (!take_word(words, block.word))
            continue;
        DialogPart part;
        part.kind = block.kind;
        depth += block.depth;
        if (depth < 0)
            fail(line, "this `end` closes nothing");
        if (block.kind == PartKind::group) {
            part.item = int16_t(next_number(words, 1, 998));
            part.text = next_quoted(words);
        }
        parts.push_back(std::move(part));
        if (block.kind == PartKind::buttons)
            read_row(words, parts, true);
        expect_end(words);
        return;
    }
    read_row(words, parts, false);
}

static void expect_own_numbers(const Line& line, const std::vector<DialogPart>& parts, size_t first_new)
{
    const auto last_item = [](const DialogPart& part) { return part.item + (part.kind == PartKind::group); };
    for (size_t i = first_new; i < parts.size(); ++i)
        for (size_t other = 0; other < i; ++other)
            if (parts[i].item > 0 && parts[other].item > 0 && parts[i].item <= last_item(parts[other])
                && parts[other].item <= last_item(parts[i]))
                fail(line, "this dialog has an item " + std::to_string(parts[i].item) + " already");
}

// Labels and texts that the program never asks for are written with item 0. To be drawn they need a number.
static void number_plain_texts(std::vector<DialogPart>& parts)
{
    int last = 2;                       // the default and the cancel item are taken for buttons
    for (const DialogPart& part : parts)
        last = std::max(last, part.item + (part.kind == PartKind::group));
    for (DialogPart& part : parts) {
        if (part.item == 0 && !part.text.empty() && (part.kind == PartKind::label || part.kind == PartKind::text)) {
            part.item = int16_t(++last);
            part.flags |= part_disabled;
        }
    }
}

// Tells the program that the toolbox draws these popups.
static void list_popups(const Line& source, int16_t id, const std::vector<DialogPart>& parts, Compiled& out)
{
    ByteWriter entries;
    for (const DialogPart& part : parts) {
        if (part.kind == PartKind::popup) {
            write_i16(entries, part.item);
            write_u16(entries, 1);
        }
    }
    if (entries.bytes.empty())
        return;
    ByteWriter data;
    write_u16(data, 0);
    write_u16(data, uint16_t(entries.bytes.size() / 4));
    write_bytes(data, entries.bytes);
    add_resource(out, type_code("ASID"), id, data.bytes, source);
}

// dialog 21 "General Preferences" [plain] [visible] [closable] [size HEIGHT WIDTH] [default ITEM] [cancel ITEM]
void compile_dialog(const Block& block, Words& headline, Compiled& out)
{
    const int16_t id = int16_t(next_number(headline, INT16_MIN, INT16_MAX));
    DialogPlan plan;
    plan.title = next_quoted(headline);
    while (!at_end(headline)) {
        if (take_word(headline, "plain")) {
            plan.proc = 1;
        } else if (take_word(headline, "visible")) {
            plan.visible = true;
        } else if (take_word(headline, "closable")) {
            plan.close_box = true;
        } else if (take_word(headline, "size")) {
            plan.height = int16_t(next_number(headline, 1, 4000));
            plan.width = int16_t(next_number(headline, 1, 4000));
        } else if (take_word(headline, "default")) {
            plan.default_item = int16_t(next_number(headline, 0, 999));
        } else if (take_word(headline, "cancel")) {
            plan.cancel_item = int16_t(next_number(headline, 0, 999));
        } else {
            fail(block.headline, "\"" + next_word(headline) + "\" is no option of a dialog");
        }
    }
    int depth = 0;
    for (const Line& line : block.body) {
        const size_t first_new = plan.parts.size();
        read_line(line, plan.parts, depth);
        expect_own_numbers(line, plan.parts, first_new);
    }
    if (depth != 0)
        fail(block.headline, "a group or columns without `end`");
    number_plain_texts(plan.parts);

    ByteWriter data;
    write_i16(data, plan.proc);
    write_u8(data, plan.visible);
    write_u8(data, plan.close_box);
    write_i16(data, plan.width);
    write_i16(data, plan.height);
    write_i16(data, plan.default_item);
    write_i16(data, plan.cancel_item);
    write_text(data, plan.title);
    write_u16(data, uint16_t(plan.parts.size()));
    for (const DialogPart& part : plan.parts) {
        write_u8(data, uint8_t(part.kind));
        write_u8(data, part.flags);
        for (const int16_t field : {part.item, part.top, part.left, part.height, part.width, part.resource})
            write_i16(data, field);
        write_text(data, part.text);
    }
    add_resource(out, type_code("DLOG"), id, data.bytes, block.headline);
    list_popups(block.headline, id, plan.parts, out);
}
