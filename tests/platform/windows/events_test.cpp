/*
 * Injects desktop input and checks which events, positions and tablet samples the program gets
 * from it. Injected input waits in the host's queue until an event call, a position query or
 * mtb_yield works through it, so the order and the masks of these calls decide what is seen when.
 * The tests share the clock in Desktop::ms, and the tablet tests advance it by hand to space the
 * reports out.
 */
#include "platform/desktop.h"
#include "platform/dialogs/dialogs.h"
#include "platform/windows/tablet.h"

#include <gtest/gtest.h>

using namespace canvora;

TEST(Events, AClickWithinOnePumpIsSeenWhole)
{
    const Desktop desk;
    desk.click(50, 60);
    desk.move(300, 300);
    Event event;
    ASSERT_TRUE(mtb_wait_next_event(every_event, event, 0, nullptr));
    EXPECT_EQ(event.kind, mouse_down);
    EXPECT_EQ(event.where, (Point{60, 50}));
    // The release counts as soon as it has been worked through, although its mouse_up event is
    // still to be fetched.
    EXPECT_FALSE(mtb_still_down());
    Point mouse;
    // Without a port the position comes in screen coordinates, the same as event.where.
    mtb_set_port(nullptr);
    mtb_get_mouse(mouse);
    EXPECT_EQ(mouse, (Point{60, 50})) << "the drag ends where the button was released";
    mtb_get_mouse(mouse);
    EXPECT_EQ(mouse, (Point{300, 300}));
    ASSERT_TRUE(mtb_get_next_event(every_event, event));
    EXPECT_EQ(event.kind, mouse_up);
    EXPECT_FALSE(mtb_get_next_event(every_event, event));
}

TEST(Events, ThePointerWakesAWaitOnlyOutsideItsRegion)
{
    const Desktop desk;
    Region region;
    mtb_set_rect_region(region, 0, 0, 100, 100);
    desk.move(20, 20);
    Event event;
    // The wait of one tick runs out. It returns false but still fills in where the pointer is.
    EXPECT_FALSE(mtb_wait_next_event(every_event, event, 1, &region));
    EXPECT_EQ(event.where, (Point{20, 20}));
    desk.move(150, 20);
    // The pointer is outside, so this returns with an event instead of using up its 600 ticks.
    EXPECT_TRUE(mtb_wait_next_event(every_event, event, 600, &region));
    EXPECT_EQ(event.kind, os_event);
    EXPECT_EQ(event.message, pointer_left_region);
    EXPECT_FALSE(mtb_wait_next_event(every_event, event, 1, &region)) << "a pointer that rests there doesn't";
}

TEST(Events, KeysCarryCharacterCodeAndModifiers)
{
    const Desktop desk;
    desk.key(0x06, 'z', host::control);
    desk.key(0x0E, 0xE9);
    desk.key(key_option);
    host::Event held = desk.input(host::Kind::key);
    held.key = 0x06;
    held.character = 'z';
    held.repeat = true;
    // Five repeats wait at once, but the program gets a single auto_key.
    for (int i = 0; i < 5; ++i)
        host::inject(held);
    // The message holds the key code in its second byte and an ASCII character in its lowest: key
    // 0x06 with z, 0x7A, gives 0x067A. 0xE9 is left out of the message and comes from
    // event_character. The host's Control arrives as Command.
    const struct { uint16_t kind; uint32_t message; char32_t character; uint16_t modifiers; } expected[] = {
        {key_down, 0x067A, 'z', command_key},
        {key_down, 0x0E00, 0xE9, 0},
        {key_down, 0x3A00, 0, 0},           // Option alone: the menus
        {auto_key, 0x067A, 'z', 0},         // a slow program isn't flooded
    };
    Event event;
    for (const auto& e : expected) {
        ASSERT_TRUE(mtb_get_next_event(every_event, event));
        EXPECT_EQ(event.kind, e.kind);
        EXPECT_EQ(event.message, e.message);
        EXPECT_EQ(event_character(event), e.character);
        EXPECT_EQ(event.modifiers, e.modifiers);
    }
    EXPECT_FALSE(mtb_get_next_event(every_event, event));
    // Key 6 is bit 6 of the first byte.
    EXPECT_EQ(mtb_get_keys()[0], 1 << 6) << "the key is still held";
    held.kind = host::Kind::key_up;
    host::inject(held);
    EXPECT_EQ(mtb_get_keys()[0], 0);
}

static void click_right_button()
{
    host::Event event = Desktop::input(host::Kind::down, 50, 50);
    event.button = 2;
    host::inject(event);
    event.kind = host::Kind::up;
    host::inject(event);
}

// Only the release is injected, as when the desktop took the press for itself.
static void release_tab_key()
{
    host::Event event = Desktop::input(host::Kind::key_up);
    event.key = key_tab;
    host::inject(event);
}

TEST(Events, OptionMakesAnEventOnlyByItself)
{
    const Desktop desk;
    const auto option = [&](host::Kind kind, uint8_t modifiers) {
        host::Event event = desk.input(kind);
        event.key = key_option;
        event.modifiers = modifiers;
        host::inject(event);
    };
    // before runs ahead of the Option press and between runs while the key is held. alone tells
    // whether a key_down has to come of it.
    const struct { const char* what; void (*before)(); void (*between)(); uint8_t modifiers; bool alone; } cases[] = {
        {"by itself", [] {}, [] {}, 0, true},
        {"during a drag", [] { Desktop::press(50, 50); }, [] {}, 0, false},
        {"for the pointer's sake", [] {}, [] { Desktop::move(60, 60); }, 0, false},
        {"for another button", [] {}, click_right_button, 0, false},
        {"for a key of the desktop", [] {}, [] { host::inject(Desktop::input(host::Kind::taken)); }, 0, false},
        {"for a key whose release still comes", [] {}, release_tab_key, 0, false},
        {"after Command", [] {}, [] {}, host::control, false},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        c.before();
        // Clears what before caused, so that only Option can give the key_down asked for below.
        desk.take_all();
        option(host::Kind::key, c.modifiers | host::alt);
        c.between();
        option(host::Kind::key_up, c.modifiers);
        Event event;
        EXPECT_EQ(mtb_get_next_event(event_bit(key_down), event), c.alone);
        // Ends the press of the drag case, or the next case would start with the button down.
        desk.release(50, 50);
        desk.take_all();
    }
}

TEST(Events, TheDesktopReachesTheProgramOnlyBetweenEvents)
{
    const Desktop desk;
    // Static, so that the hooks can add to it without capturing anything.
    static std::string calls;
    calls.clear();
    app_hooks = {
        .suspend = [] { calls += "suspend "; },
        .resume = [](bool changed) { calls += changed ? "resume! " : "resume "; },
        .open_files = [](const std::vector<std::string>& paths) { calls += paths.at(0) + " "; },
        .close_request = [] { quit_requested = true; },
    };
    host::Event event = desk.input(host::Kind::focus);
    host::inject(event);
    // The clipboard changes while the program is in the background, so resume must be told so:
    // that is the "resume! " below.
    host::inject(desk.input(host::Kind::clipboard));
    event.active = true;
    host::inject(event);
    event = desk.input(host::Kind::drop);
    event.paths = {"/a.rif"};
    host::inject(event);
    // None of the next three calls may run a hook, although each looks at the input. Only the call
    // with every_event does, and then in the order of arrival.
    mtb_still_down();
    Point mouse;
    mtb_get_mouse(mouse);
    Event next;
    mtb_wait_next_event(event_bit(key_down) | event_bit(update_event), next, 0, nullptr);
    EXPECT_EQ(calls, "") << "work in progress looks for keys and updates";
    mtb_get_next_event(every_event, next);
    EXPECT_EQ(calls, "suspend resume! /a.rif ");

    Window* dialog = mtb_new_window(make_rect(100, 100, 200, 200), "", true, dialog_proc, nullptr, false, nullptr);
    dialog->kind = dialog_kind;
    // The same drop once more. It is kept while the dialog is open and delivered after it closes.
    host::inject(event);
    mtb_get_next_event(every_event, next);
    EXPECT_EQ(calls, "suspend resume! /a.rif ") << "files wait while a dialog is open";
    mtb_close_window(dialog);
    mtb_get_next_event(every_event, next);
    EXPECT_EQ(calls, "suspend resume! /a.rif /a.rif ");

    host::inject(desk.input(host::Kind::close));
    // A press is waiting too, but once quitting is requested the wait must return false without
    // delivering it or using its 6000 ticks.
    desk.press(10, 10);
    EXPECT_FALSE(mtb_wait_next_event(every_event, next, 6000, nullptr)) << "every loop ends at once";
    EXPECT_FALSE(mtb_still_down());
}

namespace {
struct Sample { double x; uint16_t pressure; uint32_t tick; };
std::vector<Sample> samples;
PeriodicTask sampler = {
    .run = [](PeriodicTask& task, uint32_t tick) {
        // Asks for the next run one tick later. A task that didn't set this again would not go on
        // sampling.
        task.ticks = 1;
        if (tablet_state().tip_down)
            samples.push_back({tablet_state().x, tablet_state().pressure, tick});
    },
};

// A stroke of one report a tick, and then the pen lifted and moved away.
void stroke(const Desktop& desk, host::Kind down, host::Kind move, host::Kind up)
{
    host::Event event = desk.input(down, 100, 50);
    event.pressure = 1;                     // a press event often claims too much
    host::inject(event);
    for (int i = 1; i <= 10; ++i) {
        // Ten reports 20 ms apart make 200 ms, which is 12 ticks of a sixtieth of a second.
        Desktop::ms += 20;
        event = desk.input(move, 100 + i, 50);
        event.pressure = i == 5 ? 0 : 0.25; // and some reports leave it out
        host::inject(event);
    }
    event = desk.input(up, 111, 50);
    host::inject(event);
    Desktop::ms += 500;
    host::inject(desk.input(move, 400, 50));
}
}  // namespace

TEST(Tablet, ABusyProgramGetsTheWholeStroke)
{
    const Desktop desk;
    stroke(desk, host::Kind::pen_down, host::Kind::pen_move, host::Kind::pen_up);
    Event event;
    // An empty mask lets time pass but must leave the stroke in the queue.
    mtb_wait_next_event(0, event, 1, nullptr);          // a pause takes nothing of it
    ASSERT_TRUE(mtb_get_next_event(every_event, event));
    ASSERT_EQ(event.kind, mouse_down);
    samples.clear();
    sampler.ticks = 1;
    mtb_install_periodic_task(&sampler);
    // Three calls have to play the whole stroke, one sample for each tick, however rarely the
    // program yields.
    for (int i = 0; i < 3; ++i)
        mtb_yield();
    EXPECT_EQ(samples.size(), 13u) << "12 ticks of the stroke and its last point";
    EXPECT_EQ(samples.back().x, 111);
    for (size_t i = 1; i < samples.size(); ++i) {
        EXPECT_EQ(samples[i].tick, samples[i - 1].tick + 1);
        // 0.25 of full pressure is 16384. The report without pressure must keep the value before
        // it instead of dropping to 0.
        EXPECT_EQ(samples[i].pressure, 16384);
    }
    ASSERT_TRUE(mtb_get_next_event(every_event, event));
    EXPECT_EQ(event.kind, mouse_up);
    // The stroke is over, so this takes in the later move to 400. The tip is up, and no sample is
    // added.
    mtb_yield();
    EXPECT_EQ(samples.size(), 13u);
    EXPECT_EQ(tablet_state().x, 400);
    mtb_remove_periodic_task(&sampler);
}

TEST(Tablet, PenAndItsEchoAsAMouseAreOnePress)
{
    const Desktop desk;
    host::Event hover = desk.input(host::Kind::pen_move, 10, 10);
    hover.eraser = true;
    host::inject(hover);
    host::Event pen = desk.input(host::Kind::pen_down, 10, 10);
    pen.eraser = true;
    host::inject(pen);
    // The desktop repeats the pen as a mouse. Neither this press nor the move to 70 may count
    // while the pen is in use.
    desk.press(10, 10);
    desk.move(70, 70);
    pen.kind = host::Kind::pen_up;
    host::inject(pen);
    desk.release(10, 10);
    std::vector<uint32_t> kinds;
    for (Event event; mtb_get_next_event(every_event, event);)
        kinds.push_back(event.kind == os_event ? event.message : event.kind);
    EXPECT_EQ(kinds, (std::vector<uint32_t>{pen_end_changed | pen_end_eraser, mouse_down, mouse_up}));
    EXPECT_EQ(tablet_state().x, 10);

    Desktop::ms += 1000;
    // The same pen without the eraser flag, so the end changes back and the message lacks
    // pen_end_eraser.
    host::inject(desk.input(host::Kind::pen_move, 10, 10));
    Desktop::ms += 1000;
    desk.click(70, 70);
    Event event;
    mtb_get_next_event(every_event, event);
    EXPECT_EQ(event.message, pen_end_changed);
    mtb_get_next_event(every_event, event);
    EXPECT_EQ(event.kind, mouse_down) << "the mouse works as soon as the pen is away";
    mtb_yield();
    EXPECT_FALSE(tablet_state().from_pen);
}
