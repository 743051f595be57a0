/*
 * Edits UTF-8 text inside a rectangle of a port, on one line or on several. Lines are not stored:
 * drawing, hit testing and caret movement find them again from the text, measured in the font that
 * is current, so a TextScope has to be open around them. Typing, pasting and deleting all replace
 * the selection through one insertion routine, which ends, like clicks and caret keys, in select;
 * that orders the two ends, shows the caret, scrolls to it and redraws. Positions are byte offsets
 * that should lie at the start of a character, and one flag tells which end of the selection is
 * the caret.
 */
#include "platform/controls/text_edit.h"

#include "platform/base/bytes.h"
#include "platform/base/time.h"
#include "platform/controls/control_drawing.h"
#include "platform/controls/look.h"
#include "platform/controls/text_lines.h"
#include "platform/windows/clipboard.h"

#include <algorithm>
#include <utility>

namespace canvora {

namespace {

// Draws in the text's port and font, and leaves both as they were.
struct TextScope {
    explicit TextScope(const TextEdit& edit) : port(edit.port)
    {
        mtb_text_font(edit.font);
        mtb_text_size(edit.size);
        text_bold(false);
    }
    // The order of these two matters: the port is set before the style is touched, and the style
    // is put back before the port is.
    PortScope port;
    StyleScope style;
};

int line_height(const TextEdit& edit) { return edit.font == 0 ? 16 : 13; }
int ascent(const TextEdit& edit) { return edit.font == 0 ? 12 : 10; }

std::vector<TextLine> lines_of(const TextEdit& edit)
{
    // One entry even for empty text; the code that looks up a line counts on at least one.
    if (edit.one_line)
        return {{0, edit.text.size()}};
    return find_lines(edit.text, rect_width(edit.dest));
}

// mtb_string_width is given no font, so the result is right only while a TextScope is open.
int width_between(const TextEdit& edit, size_t start, size_t end)
{
    return end > start ? mtb_string_width(std::string_view(edit.text).substr(start, end - start)) : 0;
}

struct Spot {
    int line = 0;
    int h = 0;      // from the start of the line
};

Spot spot_of(const TextEdit& edit, const std::vector<TextLine>& lines, size_t position)
{
    size_t line = lines.size() - 1;
    while (line > 0 && lines[line].start > position)
        --line;
    return {int(line), width_between(edit, lines[line].start, std::min(position, lines[line].end))};
}

size_t position_in_line(const TextEdit& edit, const TextLine& line, int h)
{
    const std::string_view text = std::string_view(edit.text).substr(0, line.end);
    size_t at = line.start;
    for (int left = 0; at < line.end;) {
        const size_t next = next_character(text, at);
        const int right = width_between(edit, line.start, next);
        // The nearer edge of a character wins. With characters 8 wide, h 3 stays before the first
        // one, as the middle is (0 + 8 + 1) / 2 = 4, and h 4 goes behind it.
        if (h < (left + right + 1) / 2)
            break;
        left = right;
        at = next;
    }
    return at;
}

Point text_origin(const TextEdit& edit)
{
    // The one scroll field serves both ways: sideways for a single line, else up and down.
    return {to_coordinate(edit.dest.top - (edit.one_line ? 0 : edit.scroll)),
            to_coordinate(edit.dest.left - (edit.one_line ? edit.scroll : 0))};
}

size_t position_at(const TextEdit& edit, Point local)
{
    const std::vector<TextLine> lines = lines_of(edit);
    const Point origin = text_origin(edit);
    int line = edit.one_line ? 0 : (local.v - origin.v) / line_height(edit);
    if (!edit.one_line && local.v < origin.v)
        line = 0;
    // Points above the text count for the first line and points below it for the last.
    return position_in_line(edit, lines[size_t(std::clamp(line, 0, int(lines.size()) - 1))], local.h - origin.h);
}

// The other end of the selection is the fixed one, from which extending goes on.
size_t caret_of(const TextEdit& edit) { return size_t(edit.caret_at_start ? edit.select_start : edit.select_end); }

void draw_text(const TextEdit& edit, const std::vector<TextLine>& lines)
{
    const Point origin = text_origin(edit);
    const size_t from = size_t(edit.select_start), to = size_t(edit.select_end);
    int top = origin.v;
    for (const TextLine& line : lines) {
        // Lines wholly out of view are skipped; those partly in view are cut by the clip that draw
        // has set.
        if (top + line_height(edit) > edit.view.top && top < edit.view.bottom) {
            // The `line.start + 1` lets an empty line inside the selection pass. It gets a strip 2
            // wide, from 1 left of the line's start to 1 right of it, so that the selection shows
            // no gap.
            if (edit.active && from < to && from < std::max(line.end, line.start + 1) && to > line.start) {
                const int left = origin.h + width_between(edit, line.start, std::max(from, line.start)) - 1;
                const int right = origin.h + width_between(edit, line.start, std::min(to, line.end)) + 1;
                fill_rect(make_rect(top, left, top + line_height(edit), right), look::pale);
            }
            draw_menu_text(std::string_view(edit.text).substr(line.start, line.end - line.start), origin.h,
                           top + ascent(edit), edit.fore);
        }
        top += line_height(edit);
    }
    if (edit.active && edit.caret_shown && from == to) {
        const Spot caret = spot_of(edit, lines, from);
        const TextLine& line = lines[size_t(caret.line)];
        const int behind_last = from >= line.end && line.end > line.start;      // keeps clear of its stem
        const int v = origin.v + caret.line * line_height(edit), h = origin.h + caret.h + behind_last;
        fill_rect(make_rect(v, h, v + line_height(edit), h + 1), edit.fore);
    }
}

void draw(const TextEdit& edit)
{
    if (!edit.port)
        return;
    TextScope scope(edit);
    Region old_clip, clip;
    mtb_get_clip(old_clip);
    mtb_rect_region(clip, edit.view);
    // Cut with the port's own clip, so that drawing does not reach beyond what the caller allowed.
    // The old clip comes back at the end.
    mtb_intersect_region(clip, old_clip, clip);
    mtb_set_clip(clip);
    fill_rect(edit.view, edit.back);
    draw_text(edit, lines_of(edit));
    mtb_set_clip(old_clip);
}

void show_caret(TextEdit& edit)
{
    // Starts the blinking afresh with the caret visible, so that it does not vanish just after a
    // key or click.
    edit.caret_shown = edit.active;
    edit.caret_tick = mtb_tick_count();
}

void scroll_to_caret(TextEdit& edit)
{
    TextScope scope(edit);
    const std::vector<TextLine> lines = lines_of(edit);
    const Spot caret = spot_of(edit, lines, caret_of(edit));
    int first = 0, last = 0, room = 0, whole = 0;       // what must be seen, and how much there is
    if (edit.one_line) {
        first = caret.h;
        // Room for the caret, which is 1 wide and may stand 1 further right behind the last
        // character.
        last = caret.h + 2;
        room = edit.view.right - edit.dest.left;
        whole = width_between(edit, 0, edit.text.size()) + 2;
    } else {
        first = caret.line * line_height(edit);
        last = first + line_height(edit);
        room = edit.view.bottom - edit.dest.top;
        whole = int(lines.size()) * line_height(edit);
    }
    edit.scroll = std::min(edit.scroll, first);
    edit.scroll = std::max(edit.scroll, last - room);
    edit.scroll = std::clamp(edit.scroll, 0, std::max(0, whole - room));
}

void select(TextEdit& edit, size_t anchor, size_t caret)
{
    // Anchor and caret may come in either order; the flag remembers which end moves.
    edit.select_start = int(std::min(anchor, caret));
    edit.select_end = int(std::max(anchor, caret));
    edit.caret_at_start = caret < anchor;
    show_caret(edit);
    // Measuring needs a port. Scrolling comes before drawing, so that the text is drawn where it
    // will stay.
    if (edit.port)
        scroll_to_caret(edit);
    draw(edit);
}

// Letters, digits and all beyond ASCII make words, and a number has its point and sign. Other
// characters stand for themselves.
bool in_word(std::string_view text, size_t at)
{
    const char32_t c = character_at(text, at);
    const auto is_digit = [&](size_t place) { return place < text.size() && text[place] >= '0' && text[place] <= '9'; };
    // So "3.5" is one word, while the point that ends a sentence stands alone.
    if (c == '.')
        return is_digit(at + 1);
    if (c == '-' || c == '+') {
        const bool signs = is_digit(at + 1) || (character_at(text, at + 1) == '.' && is_digit(at + 2));
        // A sign belongs to the number only if no word comes just before it: in "x = -3" it does,
        // in "5-3" it stands alone. The test of the character before goes back no further, since a
        // sign followed by another sign or a point without its digit ends it.
        return signs && (at == 0 || !in_word(text, previous_character(text, at)));
    }
    return c > 127 || (c >= '0' && c <= '9') || ((c | 32) >= 'a' && (c | 32) <= 'z') || c == '_';
}

size_t word_left(std::string_view text, size_t at)
{
    // Looks at the character left of `at`, which is captured by reference and so moves with the
    // loops. They test at > 0 first.
    const auto before = [&] { return in_word(text, previous_character(text, at)); };
    while (at > 0 && !before())
        at = previous_character(text, at);
    while (at > 0 && before())
        at = previous_character(text, at);
    return at;
}

size_t word_right(std::string_view text, size_t at)
{
    // Skips what lies between words, then the word, and so stops behind a word, not before the
    // next one: in "one two" 0 goes to 3, and 3 to 7.
    while (at < text.size() && !in_word(text, at))
        at = next_character(text, at);
    while (at < text.size() && in_word(text, at))
        at = next_character(text, at);
    return at;
}

TextLine word_at(std::string_view text, size_t at)
{
    // Behind the last character, that character is the one meant.
    if (at == text.size() && at > 0)
        at = previous_character(text, at);
    if (!in_word(text, at))
        return {at, next_character(text, at)};
    // The end is found first and the start from there. In "one two" at 4 this gives 4 to 7;
    // word_left from 4 itself would go on to "one".
    const size_t end = word_right(text, at);
    return {word_left(text, end), end};
}

}  // namespace

std::unique_ptr<TextEdit> mtb_text_edit_new(const Rect& dest, const Rect& view)
{
    auto edit = std::make_unique<TextEdit>();
    // The current port and its font are taken over, so both have to be set before the call. The
    // port is kept as a pointer and must last as long as the edit draws in it.
    const Port* port = mtb_get_port();
    edit->port = mtb_get_port();
    edit->dest = dest;
    edit->view = view;
    edit->font = port->font;
    edit->size = port->font_size;
    return edit;
}

void mtb_text_edit_activate(TextEdit& edit)
{
    edit.active = true;
    show_caret(edit);
    draw(edit);
}

void mtb_text_edit_deactivate(TextEdit& edit)
{
    // The selection is kept, but it is drawn only while the edit is active.
    edit.active = edit.caret_shown = false;
    draw(edit);
}

void mtb_text_edit_idle(TextEdit& edit)
{
    // Only a bare caret blinks, and showing it anew restarts the wait.
    if (!edit.active || edit.select_start != edit.select_end || mtb_tick_count() - edit.caret_tick < mtb_get_caret_time())
        return;
    edit.caret_shown = !edit.caret_shown;
    edit.caret_tick = mtb_tick_count();
    draw(edit);
}

void mtb_text_edit_update(const Rect&, TextEdit& edit) { draw(edit); }

void mtb_text_edit_set_text(std::string_view text, TextEdit& edit)
{
    edit.text = cut_text(text, edit.max_bytes);
    // Text from the program does not count as an edit, unlike what goes through text_edit_insert.
    edit.edited = false;
    edit.scroll = 0;
    select(edit, edit.text.size(), edit.text.size());
}

void mtb_text_edit_set_select(int start, int end, TextEdit& edit)
{
    // Positions inside a character move to its start.
    const auto valid = [&](int position) {
        const std::string_view text = edit.text;
        const size_t at = std::min(size_t(std::max(position, 0)), text.size());
        // Going one byte on and then a character back finds the start: in a character of bytes 0
        // and 1, position 1 gives previous_character of 2, which is 0.
        return at == text.size() ? at : previous_character(text, at + 1);
    };
    // An end before the start gives a caret at the start.
    select(edit, valid(start), std::max(valid(start), valid(end)));
}

void mtb_text_edit_show_selection(TextEdit& edit)
{
    scroll_to_caret(edit);
    draw(edit);
}

void text_edit_insert(std::string_view text, TextEdit& edit)
{
    const size_t start = size_t(edit.select_start), selected = size_t(edit.select_end) - start;
    // The selected bytes make room for new ones: with a limit of 10, text of 8 and 3 selected, 5
    // stay and 5 may come in. The test below keeps the unsigned difference from wrapping when
    // there is no room.
    const size_t kept = edit.text.size() - selected;
    std::string added(cut_text(text, edit.max_bytes > kept ? edit.max_bytes - kept : 0));
    std::erase(added, '\0');
    // Line breaks and tabs become spaces. The comparison is unsigned, as the bytes of characters
    // beyond ASCII could be negative as char and would be replaced too.
    if (edit.one_line)
        std::replace_if(added.begin(), added.end(), [](char c) { return uint8_t(c) < ' '; }, ' ');
    edit.text.replace(start, selected, added);
    // Stays set once it is; inserting nothing over an empty selection does not set it.
    edit.edited |= selected > 0 || !added.empty();
    select(edit, start + added.size(), start + added.size());
}

void mtb_text_edit_click(Point local, bool extend, TextEdit& edit)
{
    // Clicks near each other in the same text count up: caret, word, all.
    static const TextEdit* last_edit;
    static uint32_t last_tick;
    static Point last_point;
    static int clicks;
    // The last edit is only compared by address, never followed, so it may be gone by now.
    const bool near = &edit == last_edit && mtb_tick_count() - last_tick <= mtb_get_double_click_time()
                   && std::abs(local.h - last_point.h) < 4 && std::abs(local.v - last_point.v) < 4;
    // A fourth quick click starts again at the caret. An extending click counts as a first one.
    clicks = near && !extend ? clicks % 3 + 1 : 1;
    last_edit = &edit;
    last_tick = mtb_tick_count();
    last_point = local;

    TextScope scope(edit);
    const std::string_view text = edit.text;
    const auto range_at = [&](Point p) {
        const size_t at = position_at(edit, p);
        return clicks == 1 ? TextLine{at, at} : clicks == 2 ? word_at(text, at) : TextLine{0, text.size()};
    };
    TextLine anchor = range_at(local);
    if (extend) {
        // An extending click keeps the fixed end of the old selection in place of the clicked
        // range.
        const size_t fixed = size_t(edit.caret_at_start ? edit.select_end : edit.select_start);
        anchor = {fixed, fixed};
    }
    const auto follow = [&](Point p) {
        const TextLine now = range_at(p);
        // The first word or range stays selected whichever way the mouse goes. In "one two three"
        // with "two" (4 to 7) double-clicked, dragging to "one" selects from 7 back to 0, and
        // dragging to "three" from 4 to 13.
        const bool backwards = now.start < anchor.start;
        const size_t from = backwards ? anchor.end : anchor.start;
        const size_t to = backwards ? now.start : std::max(now.end, anchor.end);
        const size_t old_from = size_t(edit.caret_at_start ? edit.select_end : edit.select_start);
        // Without a change nothing is drawn again. A hidden caret counts as a change, so clicking
        // on its own place shows it.
        if (from != old_from || to != caret_of(edit) || !edit.caret_shown)
            select(edit, from, to);
    };
    follow(local);
    constexpr uint32_t scroll_pause = 3;        // ticks, so that the hand can stop at a letter
    uint32_t last_scroll = 0;
    bool was_outside = false;
    for (bool down = true; down;) {
        down = mtb_still_down();
        Point now;
        mtb_get_mouse(now);                     // after the release: where that was
        const bool outside = !mtb_point_in_rect(now, edit.view);
        // The first pass outside the view goes through at once, later ones wait for the pause. A
        // release after such a pass is skipped, so that letting go does not scroll once more.
        if (std::exchange(was_outside, outside) && outside && (!down || mtb_tick_count() - last_scroll < scroll_pause))
            continue;
        last_scroll = mtb_tick_count();
        // Beside the view the text moves a little at each step.
        now.h = std::clamp(now.h, to_coordinate(edit.view.left - 8), to_coordinate(edit.view.right + 8));
        // A point 8 outside hits text just out of sight, if there is any. Selecting up to it makes
        // select scroll it into view, and that is what moves the text.
        now.v = std::clamp(now.v, to_coordinate(edit.view.top - 8), to_coordinate(edit.view.bottom + 8));
        follow(now);
    }
}

static void move_caret(TextEdit& edit, size_t to, bool extend)
{
    const size_t fixed = size_t(edit.caret_at_start ? edit.select_end : edit.select_start);
    // Without extending both ends go to the new place, so the selection closes.
    select(edit, extend ? fixed : to, to);
}

static size_t line_above_or_below(const TextEdit& edit, size_t caret, int step)
{
    TextScope scope(edit);
    const std::vector<TextLine> lines = lines_of(edit);
    // The caret's distance from the line's start is measured at each call and the nearest place on
    // the other line taken. Above the first line this gives the start of the text, below the last
    // its end.
    const Spot spot = spot_of(edit, lines, caret);
    const int line = spot.line + step;
    if (line < 0 || line >= int(lines.size()))
        return line < 0 ? 0 : edit.text.size();
    return position_in_line(edit, lines[size_t(line)], spot.h);
}

static bool command_letter(char32_t letter, TextEdit& edit)
{
    const std::string selected = edit.text.substr(size_t(edit.select_start), size_t(edit.select_end - edit.select_start));
    switch (letter | 32) {
    case 'a': mtb_text_edit_set_select(0, int(edit.text.size()), edit); return true;
    case 'c':
    case 'x':
        // True even with nothing to copy or paste, so that the caller sees the key as used.
        if (selected.empty())
            return true;
        put_clipboard_text(selected);
        if ((letter | 32) == 'x')
            text_edit_insert({}, edit);
        return true;
    case 'v':
        if (const std::string text = get_clipboard_text(); !text.empty())
            text_edit_insert(text, edit);
        return true;
    default: return false;
    }
}

bool mtb_text_edit_key(const Event& key, TextEdit& edit)
{
    const char32_t c = event_character(key);
    const bool extend = key.modifiers & shift_key, word = key.modifiers & (command_key | option_key);
    // A view of the edit's own text, valid only until the text changes. Positions are worked out
    // from it before the calls that change it.
    const std::string_view text = edit.text;
    const size_t start = size_t(edit.select_start), end = size_t(edit.select_end), caret = caret_of(edit);
    const bool any = start != end;
    // Sets the range without drawing and inserts nothing over it, so deleting takes the same way
    // as typing. An empty range leaves the text alone.
    const auto erase = [&](size_t from, size_t to) {
        edit.select_start = int(from);
        edit.select_end = int(to);
        text_edit_insert({}, edit);
    };
    switch (c) {
    case char_left:
        // Without a modifier, a selection closes at its left edge and the caret goes no further.
        move_caret(edit, word             ? word_left(text, caret)
                         : any && !extend ? start
                                          : previous_character(text, caret), extend);
        return true;
    case char_right:
        move_caret(edit, word             ? word_right(text, caret)
                         : any && !extend ? end
                                          : next_character(text, caret), extend);
        return true;
    case char_up: move_caret(edit, edit.one_line ? 0 : line_above_or_below(edit, caret, -1), extend); return true;
    case char_down:
        move_caret(edit, edit.one_line ? text.size() : line_above_or_below(edit, caret, 1), extend);
        return true;
    case char_home:
    case char_end: {
        size_t to = c == char_home ? 0 : text.size();
        // In a single line, or with Command or Option, Home and End go to the ends of the whole
        // text; else to those of the caret's line.
        if (!edit.one_line && !word) {
            TextScope scope(edit);
            const std::vector<TextLine> lines = lines_of(edit);
            const TextLine line = lines[size_t(spot_of(edit, lines, caret).line)];
            to = c == char_home ? line.start : line.end;
        }
        move_caret(edit, to, extend);
        return true;
    }
    case char_backspace:
        erase(any ? start : word ? word_left(text, start) : previous_character(text, start), end);
        return true;
    case char_delete:
        erase(start, any ? end : word ? word_right(text, end) : next_character(text, end));
        return true;
    case char_return:
    case char_enter:
        // Left to the caller, as a single line has no use for it.
        if (edit.one_line)
            return false;
        text_edit_insert("\n", edit);
        return true;
    default: break;
    }
    // Tested after the caret keys, which use Command themselves, and before typing, so that a
    // Command letter is not entered as text.
    if (key.modifiers & command_key)
        return command_letter(c, edit);
    if (c < ' ' || key.modifiers & control_key)
        return false;
    std::string typed;
    append_utf8(typed, c);
    // Typed characters pass through the same limit and clean-up as pasted text, and replace the
    // selection.
    text_edit_insert(typed, edit);
    return true;
}

}  // namespace canvora
