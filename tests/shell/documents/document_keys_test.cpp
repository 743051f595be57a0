/*
 * Tests what a key press does in a document: choosing tools, running commands, typing text, and
 * moving or deleting objects. Most keys go straight to document_key_down(), which decides who gets
 * them: a palette field that takes keys comes before an active text, and the text before the tool
 * letters. The text test also puts keys in the event queue, since one handled key can draw in
 * those that wait behind it. Hooks stand in for text, palettes and paths, and the fixture clears
 * them.
 */
#include "shell/documents/document_keys.h"

#include "picture/document/object_list.h"
#include "picture/document/object_selection.h"
#include "picture/undo/undo.h"
#include "shell/commands/commands.h"
#include "shell/commands/conditions.h"

#include "foundation/dialogs/net_hooks.h"
#include "picture/feature_hooks.h"
#include "shell/document_fixture.h"

#include <string>

using namespace canvora;

using DocumentKeys = DocumentTest;

TEST_F(DocumentKeys, LettersChooseTools)
{
    // Case matters: S is the magnifier and s the path adjuster. The blank comes after u to show
    // that it leaves the tool as it is.
    const struct { char32_t key; Tool tool; } cases[] = {
        {'m', magnifier_tool}, {'S', magnifier_tool}, {'s', path_adjuster_tool}, {'Q', quick_curve_tool},
        {'b', brush_tool}, {'w', magic_wand_tool}, {'u', magic_wand_tool}, {' ', magic_wand_tool}, {'h', point_selection_tool}};
    for (const auto& c : cases) {
        key(c.key);
        EXPECT_EQ(current_tool, c.tool) << char(c.key);
    }
    // Escape switches the tool letters off, so the s that follows changes nothing, and a second
    // Escape switches them on again.
    key(char_escape);                                       // for developers
    key('s');
    EXPECT_EQ(current_tool, point_selection_tool);
    key(char_escape);
    key('s');
    EXPECT_EQ(current_tool, path_adjuster_tool);

    // A tool letter now raises an alert and leaves the tool alone. The blank chooses no tool, so
    // it raises no second alert.
    net_hooks.editing_allowed = [] { return false; };
    key('b');
    EXPECT_EQ(alerts.size(), 1u);
    key(' ');
    EXPECT_EQ(alerts.size(), 1u);
    EXPECT_EQ(current_tool, path_adjuster_tool);
}

TEST_F(DocumentKeys, CommandAndShiftRunCommands)
{
    static std::vector<std::string> ran;
    static constexpr Command commands[] = {
        {"Select All Floaters", [](const CommandArgs&) { ran.push_back("select"); }},
        {"Invert Select", [](const CommandArgs&) { ran.push_back("invert"); }},
    };
    register_commands(commands);
    static bool has_floaters = true;
    add_condition_source([](Conditions& conditions) { conditions[Condition::has_objects] |= has_floaters; });
    Picture& document = open(100, 100);
    constexpr uint16_t chord = command_key | shift_key;
    Event one;
    one.kind = key_down;
    one.modifiers = chord;
    one.character = '!';                                    // what 1 types with Shift on many keyboards
    // The low byte is the character and the byte above it the key code. The command is found
    // although the character is not a 1.
    one.message = 0x12 << 8 | '!';
    document_key_down(one);
    key('i', chord);                                        // no pixels are selected
    EXPECT_EQ(ran, std::vector<std::string>{"select"});
    // The source stays registered after this test. Since it only adds to the condition, false
    // makes it harmless for later ones.
    has_floaters = false;

    set_current_tool(brush_tool);
    // More presses than there are steps: zooming in stops at index 7.
    for (int i = 0; i < 9; ++i)
        key('=', chord);
    EXPECT_EQ(document.view.zoom_index, 7);
    key('m', chord | option_key);                           // a tool key again
    EXPECT_EQ(current_tool, magnifier_tool);
}

TEST_F(DocumentKeys, ATextTakesThemFirstAndAllAtOnce)
{
    static std::u32string text;
    text.clear();
    open(100, 100);
    shape_hooks.text = {
        .active = [] { return true; },
        .add = [](char32_t c) { text += c; },
        .delete_back = [] { text.pop_back(); },
        .end_line = [] { text += U'/'; },
    };
    key('m');
    EXPECT_EQ(text, U"");                                   // not the current tool
    set_current_tool(text_tool);
    // Queues a key without handling it. Each gets its own key code, and the text reads them later
    // in this order.
    auto wait = [code = uint16_t(0)](char32_t c, uint8_t modifiers = 0) mutable { Desktop::key(++code, c, modifiers); };
    wait(U'é');
    wait(U'漢');
    wait(char_backspace);
    wait(char_return);
    wait('z', host::control);
    wait('x');
    // Handling this m also draws in the waiting keys: m, é and 漢 are added, backspace removes 漢,
    // and return adds the slash. Reading stops at Ctrl+Z, so the z and the x behind it stay
    // queued.
    key('m');
    EXPECT_EQ(text, U"mé/");                                // Ctrl+Z is for the menus
    EXPECT_EQ(current_tool, text_tool);
    Event event;
    EXPECT_TRUE(mtb_get_next_event(event_bit(key_down), event));
    EXPECT_EQ(event_character(event), U'z');

    static std::u32string field;
    palette_hooks.takes_keys = [] { return true; };
    palette_hooks.type = [](Event& e) { field += event_character(e); };
    // The text is still active, yet the field gets the key and the text stays as it was.
    key('7');
    EXPECT_EQ(field, U"7");
    EXPECT_EQ(text, U"mé/");
}

TEST_F(DocumentKeys, ArrowsMoveObjectsInOneStep)
{
    Picture& document = open(300, 200);
    Picture* floater = new_image_floater(document, 20, 30, 10, 10);
    ASSERT_TRUE(floater);
    select_floater(document, *floater, false);
    const size_t steps = document.history.undo.size();
    // At this zoom an arrow moves by three pixels. Two to the right take the left edge from 20 to
    // 26, and one up takes the top from 30 to 27.
    document.view.zoom_index = -2;                          // one pixel shows three
    set_current_tool(floater_adjuster_tool);
    key(char_right);
    key(char_right, 0, auto_key);
    key(char_up, 0, auto_key);
    EXPECT_EQ(floater->bounds, make_rect(27, 26, 37, 36));
    // The repeats join the step that the first press began, even in another direction, so one undo
    // takes back the whole move.
    EXPECT_EQ(document.history.undo.size(), steps + 1);
    perform_undo();
    EXPECT_EQ(floater->bounds, make_rect(30, 20, 40, 30));

    static FixedPoint nudged;
    selection_hooks.nudge_paths = [](FixedPoint offset) { nudged = offset; return true; };
    // With no floater selected the arrow goes to the paths instead. At four screen pixels to one,
    // a press moves them by a quarter of a pixel.
    deselect_all_floaters(document);
    document.view.zoom_index = 3;                           // four pixels for one
    key(char_left);
    EXPECT_EQ(nudged, (FixedPoint{-fixed_one / 4, 0}));
}

TEST_F(DocumentKeys, DeleteTakesObjectsAway)
{
    Picture& document = open(300, 200);
    key(char_delete);                                       // nothing is selected
    EXPECT_TRUE(document.history.undo.empty());
    for (int i = 0; i < 2; ++i)
        select_floater(document, *new_image_floater(document, 20 * i, 30, 10, 10), false);
    key(char_delete);
    EXPECT_EQ(list_count(document.objects), 1);
    EXPECT_FALSE(query_selection(&document));
    perform_undo();
    EXPECT_EQ(list_count(document.objects), 2);
}
