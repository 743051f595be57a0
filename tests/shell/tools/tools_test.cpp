/*
 * Checks which tool gets a click for a given current tool, modifier keys, space bar and selection,
 * then how a drag, a tool group and the strip of sub-tools behave. The fixture replaces the press
 * handlers of the tools with ones that store their own action's address in `pressed`, so a test
 * clicks into a document and compares that pointer with the expected one. Tests that look at
 * something else, such as the drag's steps or the drawn icons, put in handlers or hooks of their
 * own.
 */
#include "shell/tools/tools.h"

#include "picture/document/object_list.h"
#include "picture/view/canvas_overlays.h"
#include "platform/windows/input.h"
#include "shell/documents/document_window.h"
#include "shell/tools/tool_buttons.h"

#include "foundation/dialogs/net_hooks.h"
#include "picture/feature_hooks.h"
#include "shell/document_fixture.h"

using namespace canvora;

namespace {

// Keeps the last tool that got a press and isn't cleared by a click, so a test that expects no
// press must set it to null first.
const ToolActions* pressed = nullptr;

// A press that tells which tool got it.
template <ToolActions* Actions> void watch()
{
    Actions->press = [](Event&) {
        pressed = Actions;
        return false;
    };
}
// Goes through the tools from 1 to `tool_count` inclusive; entry 0 keeps its handler. The number
// must be a constant to serve as a template argument, hence the recursion, and `if constexpr` is
// what ends it: a plain `if` would instantiate without end.
template <int Number = 1> void watch_all()
{
    watch<&tool_actions[Number]>();
    if constexpr (Number < tool_count)
        watch_all<Number + 1>();
}

struct Tools : DocumentTest {
    Tools()
    {
        watch_all();
        watch<&brush_size_action>();
        watch<&clone_source_action>();
        watch<&clone_destination_action>();
        watch<&wand_rectangle_action>();
        watch<&shift_pattern_action>();
    }
    // Lets the space bar go even if a test returned early, and does so before the base fixture is
    // torn down.
    ~Tools() override { hold_space(false); }

    static void hold_space(bool down)
    {
        host::Event event = Desktop::input(down ? host::Kind::key : host::Kind::key_up);
        event.key = key_space;
        event.character = ' ';
        host::inject(event);
        Desktop::take_all();
    }
};

}  // namespace

TEST_F(Tools, KeysDecideWhichToolGetsThePress)
{
    constexpr uint16_t command = command_key, shift = shift_key, option = option_key;
    const auto tool = [](Tool number) { return &tool_actions[number]; };
    // A name that starts with "..." continues the row above. The same keys mean different things
    // for different tools: command and shift together clone with the brush, adjust paths with a
    // selection tool and pull a rectangle with the wand. The crop row checks that command alone
    // changes nothing there.
    const struct { const char* what; Tool current; uint16_t keys; const ToolActions* gets; } cases[] = {
        {"brush",                          brush_tool,               0,                        tool(brush_tool)},
        {"... with other keys",            brush_tool,               option,                   tool(brush_tool)},
        {"... picks a color",              brush_tool,               command,                  tool(dropper_tool)},
        {"... gets another size",          brush_tool,               command | option,         &brush_size_action},
        {"... clones from there",          brush_tool,               shift,                    &clone_source_action},
        {"... clones to there",            brush_tool,               command | shift,          &clone_destination_action},
        {"any tool adjusts floaters",      scissors_tool,            command | shift | option, tool(floater_adjuster_tool)},
        {"floater adjuster picks a color", floater_adjuster_tool,    command,                  tool(dropper_tool)},
        {"selection",                      oval_selection_tool,      command,                  tool(oval_selection_tool)},
        {"... adjusts paths",              oval_selection_tool,      command | shift,          tool(path_adjuster_tool)},
        {"lasso outside",                  lasso_tool,               0,                        tool(lasso_tool)},
        {"bucket picks a color",           paint_bucket_tool,        command,                  tool(dropper_tool)},
        {"wand pulls a rectangle",         magic_wand_tool,          command | shift,          &wand_rectangle_action},
        {"points become shapes",           point_selection_tool,     command,                  tool(shape_selection_tool)},
        {"shapes become points",           shape_selection_tool,     0,                        tool(point_selection_tool)},
        {"crop",                           crop_tool,                command,                  tool(crop_tool)},
    };
    const Picture& document = open(300, 200);
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        set_current_tool(c.current);
        // Without this, a lost click would pass whenever two rows in a row expect the same tool,
        // as the first two do.
        pressed = nullptr;
        click(document, 50, 50, c.keys);
        EXPECT_EQ(pressed, c.gets);
    }
    // From here on every point counts as inside the selection. The lasso then hands a plain press
    // to the floater adjuster, but keeps one with shift.
    selection_hooks.contains = [](Point) { return true; };
    set_current_tool(lasso_tool);
    click(document, 50, 50);
    EXPECT_EQ(pressed, tool(floater_adjuster_tool));
    click(document, 50, 50, shift);
    EXPECT_EQ(pressed, tool(lasso_tool));
}

TEST_F(Tools, TheSpaceBarTurnsAnyToolIntoAHand)
{
    Picture& document = open(300, 200);
    // `tiles` matters for shift alone: it gives the grabber without tiling and the pattern shift
    // with it. No two neighboring rows expect the same tool, so a lost click shows although
    // `pressed` isn't cleared.
    const struct { uint16_t keys; bool tiles; const ToolActions* gets; } cases[] = {
        {0, false, &tool_actions[grabber_tool]},            {command_key, false, &tool_actions[magnifier_tool]},
        {option_key, false, &tool_actions[rotate_page_tool]}, {shift_key, false, &tool_actions[grabber_tool]},
        {shift_key, true, &shift_pattern_action}};
    hold_space(true);
    for (const auto& c : cases) {
        document.tiling.on = c.tiles;
        click(document, 50, 50, c.keys);
        EXPECT_EQ(pressed, c.gets);
    }
    set_current_tool(text_tool);
    click(document, 50, 50);
    EXPECT_EQ(pressed, &tool_actions[text_tool]);           // which types a blank

    // Looking is allowed while another painter has the floor; all else is refused.
    net_hooks.editing_allowed = [] { return false; };
    // The text tool is still current and space is still down, so only the refusal can have turned
    // this press over to the grabber.
    click(document, 50, 50);
    EXPECT_EQ(pressed, &tool_actions[grabber_tool]);
    EXPECT_TRUE(alerts.empty());
    hold_space(false);
    // With space up, the same click would edit. It must reach no tool and show exactly one alert.
    pressed = nullptr;
    click(document, 50, 50);
    EXPECT_EQ(pressed, nullptr);
    EXPECT_EQ(alerts.size(), 1u);
}

TEST_F(Tools, ADragGoesOnStepByStep)
{
    // Static, so that the handlers can use it without a capture; it outlives a run of the test and
    // is therefore cleared.
    static std::vector<Point> steps;
    steps.clear();
    // Replaces the whole action, with it the fixture's watcher. This press returns true, which is
    // what starts the tracking checked below.
    tool_actions[brush_tool] = {
        .press = [](Event& event) { steps.push_back(event.where); return true; },
        .drag = [](Event& event) { steps.push_back(event.where); },
        .release = [](Event& event) { steps.push_back(event.where); },
    };
    const Picture& document = open(300, 200);
    WindowObject* object = window_object_of(document.window);
    Event pass;
    press(document, 10, 20);
    EXPECT_TRUE(object->wants_idle);
    EXPECT_TRUE(document_tool_is_tracking());
    press(document, 40, 40);                                // another button must not disturb it
    // The idle calls stand for the event loop. They pass global positions, and the handler must
    // get them in the document's own coordinates.
    for (int16_t i = 1; i <= 2; ++i) {
        pass.where = global(document, 10 + i, 20);
        EXPECT_EQ(object->idle(object, pass), 0);
    }
    release(document, 12, 20);
    EXPECT_FALSE(object->wants_idle);
    EXPECT_FALSE(document_tool_is_tracking());
    // A point is written vertical first, so the press at 10, 20 is {20, 10}. Two idle steps lead
    // to 11 and 12, and the release at 12 repeats the last place. The press at 40, 40 has left no
    // entry.
    EXPECT_EQ(steps, (std::vector<Point>{{20, 10}, {20, 11}, {20, 12}, {20, 12}}));

    // This drag is still going on when its window closes, so closing has to end the tracking and
    // forget the clicked object.
    press(document, 10, 20);
    EXPECT_TRUE(close_document());                          // nothing may reach it any more
    EXPECT_FALSE(document_tool_is_tracking());
    EXPECT_EQ(last_click_object, nullptr);
}

TEST_F(Tools, GroupsRememberTheirMembers)
{
    // Sub-tools count from 0, so 1 is the shape selection in the group of the point selection.
    set_current_tool(point_selection_tool);
    select_sub_tool(1);
    EXPECT_EQ(current_tool, shape_selection_tool);
    EXPECT_EQ(current_sub_tool(), 1);
    for (const int outside : {-1, 2, 1})                    // and the current one
        select_sub_tool(outside);
    EXPECT_EQ(current_tool, shape_selection_tool);
    set_current_tool(rectangle_shape_tool);
    select_sub_tool(1);
    EXPECT_EQ(current_tool, oval_shape_tool);
    // The brush has no second member to change to, so the request leaves it current.
    set_current_tool(brush_tool);
    select_sub_tool(1);
    EXPECT_EQ(current_tool, brush_tool);
    // The group still knows its last member although the current tool has since left it.
    EXPECT_EQ(last_sub_tool(point_selection_tool), shape_selection_tool);
    select_tool(Tool(25));
    EXPECT_EQ(current_tool, brush_tool);
}

TEST_F(Tools, TheStripOffersAllToolsOfAButton)
{
    static std::vector<Rect> icons;
    icons.clear();
    palette_hooks.draw_tool_icon = [](Tool, const Rect& rect) { icons.push_back(rect); };
    // The cells are 24 high and start at 1. Measured from the strip's place at 100, 200 (vertical
    // first), a release at 210, 160 is 60 down, within the third cell from 49 to 73. One at height
    // 100 is 0 down, just above the first cell, and changes nothing.
    const struct { const char* what; int h, v; Tool chosen; } cases[] = {
        {"third cell", 210, 160, delete_point_tool},
        {"beside it", 400, 160, scissors_tool},
        {"a little above it", 210, 100, scissors_tool},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        // The first row ends with another tool, and the next two must find the scissors unchanged.
        set_current_tool(scissors_tool);
        Desktop::press(205, 105);
        Desktop::take_all();
        // The release waits in the queue before the strip opens, so that tracking finds the button
        // let go.
        Desktop::release(c.h, c.v);
        track_sub_tool_popup(scissors_tool, {100, 200});
        Desktop::take_all();
        EXPECT_EQ(current_tool, c.chosen);
    }
    // Three rounds draw four icons each. The fourth one's top is 1 + 3 * 24 = 73.
    ASSERT_EQ(icons.size(), 12u);
    EXPECT_EQ(icons[3], make_rect(73, 1, 97, 25));
    EXPECT_TRUE(window_list().empty());
    palette_hooks.draw_tool_icon = [](Tool, const Rect&) {};
}
