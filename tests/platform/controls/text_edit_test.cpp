/*
 * Exercises the text field: moving, selecting and erasing by whole characters and words, pasting
 * within a byte limit, mouse selection, scrolling, line breaks and the blinking caret. Keys go
 * straight to the field as events, while clicks pass through the queue and are converted to the
 * window's coordinates. Most tests compare one string from shown(), which holds the text together
 * with its selection. Positions in the field count UTF-8 bytes, but may only stand at the start of
 * a character.
 */
#include "platform/desktop.h"
#include "platform/controls/text_edit.h"

#include <gtest/gtest.h>

using namespace canvora;

namespace {

struct Editing : testing::Test {
    Desktop desk;
    Window* window = mtb_new_window({100, 100, 300, 400}, "", true, plain_box, nullptr, false, nullptr);
    // Declared after desk, so the field is destroyed before the destructor of desk closes its
    // window.
    std::unique_ptr<TextEdit> edit;

    Editing()
    {
        // The new field isn't told its window, so the port has to be set before it is made.
        mtb_set_port(window);
        edit = mtb_text_edit_new({10, 10, 26, 210}, {10, 10, 26, 210});
        mtb_text_edit_activate(*edit);
    }
    void type(char32_t character, uint16_t modifiers = 0)
    {
        Event key;
        key.kind = key_down;
        key.character = character;
        key.modifiers = modifiers;
        mtb_text_edit_key(key, *edit);
    }
    // The text with '[' and ']' round the selection, or '|' at the caret.
    std::string shown() const
    {
        // Both are byte offsets, so substr cuts the UTF-8 text correctly as long as they stand
        // between characters.
        const size_t start = size_t(edit->select_start), end = size_t(edit->select_end);
        const std::string before = edit->text.substr(0, start), after = edit->text.substr(end);
        return start == end ? before + '|' + after : before + '[' + edit->text.substr(start, end - start) + ']' + after;
    }
};

}  // namespace

TEST_F(Editing, KeysMoveSelectAndEraseWholeCharacters)
{
    constexpr uint16_t shift = shift_key, command = command_key;
    // Setting the text leaves the caret at its end, where the keys begin. With "abc", Left goes to
    // 2, Shift-Left selects b, the first Shift-Right empties the selection and the second selects
    // c: the fixed end stays at 2.
    const struct {
        const char* what;
        const char* text;
        std::vector<std::pair<char32_t, uint16_t>> keys;
        const char* shown;
    } cases[] = {
        {"typing é and an emoji", "a", {{U'é', 0}, {U'😀', 0}}, "aé😀|"},
        {"back over an emoji", "aé😀", {{char_backspace, 0}}, "aé|"},
        {"an accent goes with its letter", "cafe\u0301", {{char_backspace, 0}}, "caf|"},
        {"a skin color goes with its face", "x👋🏽", {{char_left, 0}}, "x|👋🏽"},
        {"a joined family is one character", "👩‍👧!", {{char_home, 0}, {char_right, 0}}, "👩‍👧|!"},
        {"forwards at the end does nothing", "é", {{char_delete, 0}}, "é|"},
        {"a letter replaces the selection", "one", {{'a', command}, {'X', 0}}, "X|"},
        {"an arrow leaves the selection at its side", "one", {{'a', command}, {char_left, 0}}, "|one"},
        {"shift selects, and turns round", "abc",
         {{char_left, 0}, {char_left, shift}, {char_right, shift}, {char_right, shift}}, "ab[c]"},
        {"by words", "Öl auf Holz", {{char_left, command}, {char_left, command}}, "Öl |auf Holz"},
        {"a number with its point and sign is a word", "by -72.50", {{char_left, command}}, "by |-72.50"},
        {"but a date or a sum is not", "10-12", {{char_left, command}}, "10-|12"},
        {"erasing a word", "Öl auf Holz", {{char_backspace, command}}, "Öl auf |"},
        {"to the start", "Öl auf", {{char_home, shift}}, "[Öl auf]"},
        {"a command that means nothing to a text", "a", {{'s', command}}, "a|"},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        mtb_text_edit_set_text(c.text, *edit);
        for (const auto& [character, modifiers] : c.keys)
            type(character, modifiers);
        EXPECT_EQ(shown(), c.shown);
    }
}

TEST_F(Editing, PastedTextFitsTheField)
{
    // Replacing "bc" leaves 4 of the 8 bytes free. é and the blank take 3, and ü would need 2
    // where 1 is left, so the insertion ends with 7 bytes in the field.
    edit->max_bytes = 8;
    mtb_text_edit_set_text("abcdef", *edit);
    mtb_text_edit_set_select(1, 3, *edit);
    text_edit_insert("é\nüö", *edit);    // the letters take two bytes: the last two find no room
    EXPECT_EQ(shown(), "aé |def") << "the line end became a blank, and nothing was cut inside a character";
}

TEST_F(Editing, PositionsInsideACharacterMoveToItsStart)
{
    mtb_text_edit_set_text("aé😀", *edit);
    // é fills bytes 1 and 2 and the emoji 3 to 6, so 2 moves back to 1 and 5 to 3.
    mtb_text_edit_set_select(2, 5, *edit);
    EXPECT_EQ(shown(), "a[é]😀");
}

TEST_F(Editing, TheMouseSelectsCharactersWordsAndAll)
{
    mtb_text_edit_set_text("Lake at Evening", *edit);
    // The window's origin of 100 plus the field's left edge, and a height inside its 10 to 26.
    const int left = 110, v = 118;
    const auto h_after = [&](std::string_view text) { return left + mtb_string_width(text); };
    const auto click = [&](int h, bool extend = false) {
        desk.click(h, v);
        Event down;
        ASSERT_TRUE(mtb_get_next_event(event_bit(mouse_down), down));
        Point local = down.where;
        // Events carry screen positions, but the field expects those of its window.
        mtb_global_to_local(local);
        mtb_text_edit_click(local, extend, *edit);
        desk.take_all();
    };
    click(h_after("Lake"));
    EXPECT_EQ(shown(), "Lake| at Evening");
    click(h_after("Lake at"), true);
    EXPECT_EQ(shown(), "Lake[ at] Evening");
    // Lets the double-click time run out; otherwise the next click would count together with those
    // before.
    desk.ms += 2000;
    click(h_after("Lake at Ev"));
    click(h_after("Lake at Ev"));
    EXPECT_EQ(shown(), "Lake at [Evening]");
    click(h_after("Lake at Ev"));
    EXPECT_EQ(shown(), "[Lake at Evening]");

    desk.ms += 2000;
    desk.press(h_after("Lake"), v);
    // No move is sent, so the selection has to take its end from the release itself. The field
    // ends at 310 on the screen.
    desk.release(390, v);               // a quick hand, far beyond the field's edge
    Event down;
    ASSERT_TRUE(mtb_get_next_event(event_bit(mouse_down), down));
    mtb_text_edit_click({int16_t(v - 100), int16_t(h_after("Lake") - 100)}, false, *edit);
    EXPECT_EQ(shown(), "Lake[ at Evening]");
}

TEST_F(Editing, ALongLineScrollsToTheCaretAndBack)
{
    mtb_text_edit_set_text("A line that is much longer than the field in which it is written, far longer", *edit);
    const int end = mtb_string_width(edit->text);
    // The difference is the caret's place in the field, which is 200 wide: visible, and near the
    // right edge.
    EXPECT_GT(end - edit->scroll, 150);
    EXPECT_LT(end - edit->scroll, 200);
    type(char_home);
    EXPECT_EQ(edit->scroll, 0);
}

TEST_F(Editing, ParagraphsBreakAndTheArrowsKeepTheirColumn)
{
    edit->one_line = false;
    // 100 wide, so the first paragraph breaks behind "wide words ", which is 11 bytes long.
    edit->dest = edit->view = {10, 10, 90, 110};
    mtb_text_edit_set_text("wide words break\nhere", *edit);
    type(char_up);
    type(char_up);
    EXPECT_LT(edit->select_start, 11);
    // End stops before the blank at which the line breaks, at 10 and not 11. Return then leaves
    // that blank to begin the next line.
    type(char_end);
    EXPECT_EQ(shown(), "wide words| break\nhere");
    type(char_return);
    EXPECT_EQ(shown(), "wide words\n| break\nhere");
}

TEST_F(Editing, TheCaretBlinksWithTheClock)
{
    EXPECT_TRUE(edit->caret_shown);
    mtb_text_edit_idle(*edit);
    EXPECT_TRUE(edit->caret_shown);
    // Ticks converted to milliseconds, plus 17 for one more tick, so that rounding down can't
    // leave the clock just short of the blink.
    desk.ms += mtb_get_caret_time() * 1000 / 60 + 17;
    mtb_text_edit_idle(*edit);
    EXPECT_FALSE(edit->caret_shown);
    type('a');
    EXPECT_TRUE(edit->caret_shown) << "typing shows where it goes";
}
