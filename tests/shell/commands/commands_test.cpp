/*
 * Tests how commands reach the user through menu items, palette controls and function keys. The
 * commands registered here only append their names to `ran`, and a condition source supplies
 * `now`, so a test sets what holds, calls update_now() and then reads an item's state or what ran.
 * Items are found by the number of their command, so a test still finds one after its text has
 * changed. Commands and source stay registered once the suite is set up; SetUp therefore empties
 * `now` and `ran`, and TearDown silences the source.
 */
#include "shell/commands/commands.h"

#include "foundation/dialogs/adjust_menus.h"
#include "shell/commands/command_control.h"
#include "shell/commands/command_menus.h"
#include "shell/commands/command_table.h"
#include "shell/commands/last_effect.h"
#include "shell/commands/menu_bar.h"
#include "shell/commands/menu_commands.h"
#include "shell/preferences/function_keys.h"

#include "picture/feature_hooks.h"
#include "shell/menus.h"

#include <gtest/gtest.h>

#include <string>
#include <vector>

using namespace canvora;
using enum Condition;

namespace {

Conditions now;                         // what holds in a test
// While this is false the source leaves the conditions as it found them, so tests outside this
// fixture are not affected by it.
bool now_counts = false;
std::vector<std::string> ran;

// The name is a template argument, so the lambda knows what to note without a capture and the
// whole command can be a constant.
template <char const* Name> constexpr Command noting() { return {Name, [](const CommandArgs&) { ran.push_back(Name); }}; }
// Arrays with static storage, because a string literal can't be a template argument.
constexpr char fill[] = "Fill", negative[] = "Negative", soften[] = "Soften", adjust[] = "Adjust Colors",
               size[] = "Set Brush Size", build[] = "Build Brush", wet[] = "Wet Paint", grid[] = "Toggle Grid",
               paste[] = "Paste Normal", zoom[] = "Zoom In";

// Menu items count from 1 and the vector from 0, hence the subtraction. The command must be bound
// to an item: nothing checks the choice, and an item number of 0 would wrap around to a huge
// index.
MenuItem& item_of(std::string_view command)
{
    const MenuChoice choice = find_bound_menu_item(command_number(command));
    return mtb_get_menu_handle(choice.menu)->items[size_t(choice.item) - 1];
}

struct Commands : testing::Test {
    static void SetUpTestSuite()
    {
        open_menus();
        static constexpr Command commands[] = {
            noting<fill>(),  noting<negative>(), noting<soften>(), noting<adjust>(), noting<size>(),
            noting<build>(), noting<wet>(),      noting<grid>(),   noting<paste>(),  noting<zoom>()};
        register_commands(commands);
        register_last_effect_commands();
        // Replaces the whole set instead of adding to it, so whatever earlier sources reported is
        // dropped and a test sees just what it put in `now`.
        add_condition_source([](Conditions& conditions) {
            if (now_counts)
                conditions = now;
        });
    }
    void SetUp() override
    {
        now = {};
        now_counts = true;
        ran.clear();
    }
    void TearDown() override { now_counts = false; }
};

}  // namespace

TEST_F(Commands, EveryMenuItemNamesACommandOrAMenu)
{
    EXPECT_EQ(menu_bar_menus().size(), 10u);
    // Walks a range of ids wider than the menus in use. An id without a menu gives null, which
    // ends the inner loop before the items are counted.
    for (int id = 1; id < 1000; ++id) {
        const Menu* menu = mtb_get_menu_handle(int16_t(id));
        for (int item = 1; menu && item <= mtb_count_menu_items(menu); ++item) {
            const MenuItem& row = menu->items[size_t(item) - 1];
            EXPECT_TRUE(row.command || row.text == "-" || mtb_get_menu_handle(row.submenu)) << menu->title << ": " << row.text;
            EXPECT_EQ(row.text.find('|'), std::string::npos) << row.text;
        }
    }
}

// Each row starts from no conditions at all. Fill shows both directions: has_picture turns it on
// and group_selected turns it off again. Paste Normal needs two conditions together, while the
// Paste submenu opens with clipboard_full alone.
TEST_F(Commands, ConditionsDecideWhatCanRun)
{
    const struct { const char* command; std::vector<Condition> holding; bool enabled; } cases[] = {
        {"Fill", {}, false},
        {"Fill", {has_picture}, true},
        {"Fill", {has_picture, group_selected}, false},
        {"Build Brush", {}, true},
        {"Build Brush", {brush_is_built}, false},
        {"Paste Normal", {has_picture}, false},
        {"Paste Normal", {has_picture, clipboard_full}, true},
        {"Paste", {}, false},                       // the submenu
        {"Paste", {clipboard_full}, true},
        {"Save File", {has_picture, picture_changed}, false},   // nobody registered it
    };
    for (const auto& c : cases) {
        now = {};
        for (const Condition condition : c.holding)
            now[condition] = true;
        // Items keep the state of the last update, so without this call a row would be judged by
        // the conditions of an earlier one.
        update_now();
        // Rows for the same command differ in how many conditions they hold, so name and count
        // together tell which row failed.
        EXPECT_EQ(item_of(c.command).enabled, c.enabled) << c.command << " with " << c.holding.size();
    }
}

TEST_F(Commands, ConditionsCheckAndNameItems)
{
    update_now();
    EXPECT_FALSE(item_of("Wet Paint").checked);
    EXPECT_EQ(item_of("Toggle Grid").text, "Show Grid");
    now[has_wet_layer] = now[grid_shown] = true;
    update_now();
    EXPECT_TRUE(item_of("Wet Paint").checked);
    EXPECT_EQ(item_of("Toggle Grid").text, "Hide Grid");
}

// Names are matched exactly: another case, a missing letter or a trailing blank finds nothing, and
// such a call simply leaves `ran` empty.
TEST_F(Commands, OnlyWholeNamesRun)
{
    for (const char* name : {"", "fill", "Fil", "Fill ", "Kite", "Save File", "Grow"})
        run_command_by_name(name);
    run_command_by_name("Set Brush Size");          // has no control to take a size from
    EXPECT_TRUE(ran.empty());
    CommandControl slider;
    slider.holds = CommandControl::slider;
    // The third argument is the control. With a slider there, the command that was passed over a
    // moment ago runs.
    run_command_by_name("Set Brush Size", {{}, 0, &slider});
    // No picture is reported here, which would disable Fill's menu item; a call by name goes ahead
    // all the same.
    run_command_by_name("Fill");
    EXPECT_EQ(ran, (std::vector<std::string>{"Set Brush Size", "Fill"}));
}

TEST_F(Commands, LastEffectsAreRememberedAndRunAgain)
{
    now[has_picture] = true;
    run_command_by_name("Negative");                // from a key: its menu item is looked up
    do_menu_command(find_bound_menu_item(command_number("Soften")), 0);
    // Repeating the newest effect does not enter it twice, so Negative keeps second place.
    run_command_by_name("Soften");
    run_command_by_name("Zoom In");                 // no effect
    update_now();
    // The text is that of the effect's own menu item, with its dots, and not the bare command
    // name.
    EXPECT_EQ(item_of("Last Effect").text, "Soften…");
    EXPECT_EQ(item_of("2nd Last Effect").text, "Negative");
    EXPECT_TRUE(item_of("2nd Last Effect").enabled);
    ran.clear();
    // Running the second effect moves it to the front. The list goes from Soften, Negative to
    // Negative, Soften, so the next identical call runs Soften.
    run_command_by_name("2nd Last Effect");
    run_command_by_name("2nd Last Effect");
    EXPECT_EQ(ran, (std::vector<std::string>{"Negative", "Soften"}));
    // An effect is still remembered, but without a picture it can't be applied, so the item is
    // disabled.
    now = {};
    update_now();
    EXPECT_FALSE(item_of("Last Effect").enabled);
}

TEST_F(Commands, ModalStatesSwitchMenusOff)
{
    now[has_picture] = true;
    update_now();
    const Menu* effects = mtb_get_menu_handle(effects_menu);
    // The modal state shows in the menus after the next update, both when it is set and when it is
    // lifted.
    set_menus_modal(true);
    update_now();
    EXPECT_FALSE(effects->enabled);
    EXPECT_TRUE(mtb_get_menu_handle(program_menu)->enabled);
    set_menus_modal(false);
    update_now();
    EXPECT_TRUE(effects->enabled);

    // Static, so that the lambda can write to it without a capture.
    static MenuChoice chosen;
    capture_menu_choices([](MenuChoice choice) { chosen = choice; });
    const MenuChoice choice = find_bound_menu_item(command_number("Fill"));
    do_menu_command(choice, 0);
    // Has to be reset, or menu choices in later tests would still go to the lambda instead of
    // running their commands.
    capture_menu_choices(nullptr);
    EXPECT_EQ(chosen, choice);
    EXPECT_TRUE(ran.empty());
}

TEST_F(Commands, FunctionKeysRunWhatMenusWould)
{
    static constexpr Command drop = {"Drop All Floaters", [](const CommandArgs&) { ran.push_back("Drop All Floaters"); }};
    register_commands({&drop, 1});
    // The first index is the key number less one, and the second is chosen by the flag passed to
    // run_function_key().
    function_keys[0][0].command = "Fill";
    function_keys[0][1].command = "Drop All Floaters";      // looks for itself whether there are any
    update_now();
    // Fill is refused while there is no picture, and the false result tells the caller that
    // nothing ran.
    EXPECT_FALSE(run_function_key(1, false));
    EXPECT_TRUE(run_function_key(1, true));
    now[has_picture] = true;
    // Brings the state up to date as update_now() does: the key that was refused above now runs
    // Fill.
    adjust_menus();
    EXPECT_TRUE(run_function_key(1, false));
    EXPECT_FALSE(run_function_key(2, false));
    EXPECT_EQ(ran, (std::vector<std::string>{"Drop All Floaters", "Fill"}));
}

TEST_F(Commands, PaletteButtonsFollowTheirCommand)
{
    static std::string label;
    static bool enabled;
    palette_hooks.enable_control = [](CommandControl&, bool on) { enabled = on; };
    palette_hooks.label_control = [](CommandControl&, std::string_view text) { label = text; };
    CommandControl button;
    button.command = "Toggle Grid";
    // From here on an update passes the state and text of the Toggle Grid item to the button
    // through the two hooks.
    bind_command_control(button);
    now[has_picture] = now[grid_shown] = true;
    update_now();
    EXPECT_TRUE(enabled);
    EXPECT_EQ(label, "Hide Grid");
    // The button lives on the stack, so it must be unbound before the test ends and later updates
    // look for it.
    unbind_command_control(button);
    now = {};
    update_now();
    EXPECT_TRUE(enabled);                           // no longer touched
}

TEST(CommandControl, TakesWhatWasTyped)
{
    // Values are fixed point with 65536 for one, so 2.5 becomes 163840. Degrees turn into radians:
    // 90 is 1.5708, times 65536 about 102944. For percent_above_one, 20 means 1.2, which is 78643.
    // Whole numbers drop their fraction, exponential values are logarithms (1 gives 0), and what
    // is too large stops at INT32_MAX. Text that can't be read gives no value instead of zero.
    const struct { const char* text; SliderDisplay display; std::optional<int32_t> value; } cases[] = {
        {"90", SliderDisplay::degrees, 102944},
        {"2.5", SliderDisplay::one_decimal, 163840},
        {"7.9", SliderDisplay::whole, 7 * fixed_one},
        {"50", SliderDisplay::percent, fixed_one / 2},
        {"50 %", SliderDisplay::percent, fixed_one / 2},
        {"20", SliderDisplay::percent_above_one, 78643},
        {"90°", SliderDisplay::degrees, 102944},
        {"50%", SliderDisplay::radius_as_size, std::nullopt},   // of what?
        {"1", SliderDisplay::exponential, 0},
        {"2", SliderDisplay::radius_as_size, 0},
        {"0", SliderDisplay::exponential, std::nullopt},        // has no logarithm
        {"1e9", SliderDisplay::one_decimal, INT32_MAX},
        {"abc", SliderDisplay::one_decimal, std::nullopt},
        {"5", SliderDisplay::none, std::nullopt},
    };
    for (const auto& c : cases)
        EXPECT_EQ(slider_value_from_text(c.text, c.display), c.value) << c.text << " as " << int(c.display);

    CommandControl number;
    number.holds = CommandControl::number;
    number.minimum = 5;
    number.maximum = 100;
    // Numbers are held between minimum and maximum: 150 becomes 100 and 0.5 becomes 5. Unreadable
    // text gives minus one, which is not raised to the minimum, so a caller can tell it apart.
    for (const auto& [text, value] : {std::pair{"150", 100 * fixed_one}, {"0.5", 5 * fixed_one}, {"abc", -fixed_one}}) {
        number.text = text;
        EXPECT_EQ(command_arg_value(&number), value) << text;
    }
    // The text is still "abc" from the last round; asked for as an index, it gives the minimum.
    EXPECT_EQ(command_arg_index(&number), 5);
    EXPECT_FALSE(command_arg_has_index(nullptr));
}
