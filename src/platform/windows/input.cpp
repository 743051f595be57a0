/*
 * Sorts the desktop's input into three queues: events for the program, pointer reports with
 * pressure and tilt, and app events such as focus, files or close. sort_in gives each host event
 * to the function for its kind. Events and reports share one running number, so their order stays
 * known across both queues. follow_pointer applies reports only up to the first press or release
 * that still waits, so a program that asks late finds the pointer where it was. collect_input
 * merely gathers; take_input also moves the pointer on.
 */
#include "platform/windows/input.h"

#include "platform/base/time.h"
#include "platform/drawing/drawing.h"
#include "platform/windows/clipboard.h"
#include "platform/windows/command_keys.h"
#include "platform/windows/tablet.h"
#include "platform/windows/wheel.h"

#include <cmath>
#include <utility>

namespace canvora {

Input input;

// Some systems send a pen's movements as the mouse's too.
static constexpr uint32_t pen_echo_ms = 200;

static uint16_t to_modifiers(uint8_t host_modifiers)
{
    uint16_t result = 0;
    if (host_modifiers & host::control)
        result |= command_key;
    if (host_modifiers & host::shift)
        result |= shift_key;
    if (host_modifiers & (host::alt | host::alt_gr))
        result |= option_key;
    if (host_modifiers & host::super)
        result |= control_key;
    if (host_modifiers & host::caps_lock)
        result |= caps_lock_key;
    return result;
}

static Event& post(EventKind kind, const host::Event& e)
{
    // Whatever is posted between Option's press and release means that Option wasn't used alone.
    input.option_alone = false;
    Event& event = input.events.emplace_back();
    event.kind = kind;
    event.when = tick_of_input(e.ms);
    // Rounding down keeps the steps even across zero: at scale 2, -1 becomes -0.5 and then -1, not
    // 0. The vertical coordinate comes first.
    event.where = {to_coordinate(int64_t(std::floor(e.y / screen_scale()))),
                   to_coordinate(int64_t(std::floor(e.x / screen_scale())))};
    event.modifiers = input.modifiers;
    event.order = ++input.order;
    return event;
}

static void report(PointerReport::Kind kind, const host::Event& e, bool from_pen)
{
    input.option_alone = false;
    input.reports.push_back({
        .kind = kind, .from_pen = from_pen, .x = e.x / screen_scale(), .y = e.y / screen_scale(), .pressure = e.pressure,
        .tilt_x = e.tilt_x, .tilt_y = e.tilt_y, .when = tick_of_input(e.ms), .order = ++input.order,
    });
}

// The order of the three steps matters. With numbers 7 for the move, 8 for mouse_down and 9 for
// the pressed report, the pointer reaches the place of the press and stops there; report 9 waits
// until the event is taken or passed.
static void press(const host::Event& e, ButtonHolder holder)
{
    const bool from_pen = holder == ButtonHolder::pen;
    report(PointerReport::Kind::moved, e, from_pen);
    // A second device that presses while the first holds takes over the button without a second
    // mouse_down.
    if (input.holder == ButtonHolder::nobody)
        post(mouse_down, e);
    input.holder = holder;
    report(PointerReport::Kind::pressed, e, from_pen);
}

static void release(const host::Event& e, ButtonHolder holder)
{
    // After such a takeover the first device's release must not end the press; only the current
    // holder's does.
    if (input.holder != holder)
        return;
    const bool from_pen = holder == ButtonHolder::pen;
    input.holder = ButtonHolder::nobody;
    report(PointerReport::Kind::moved, e, from_pen);
    post(mouse_up, e);
    report(PointerReport::Kind::released, e, from_pen);
}

// Leaving early also keeps last_pen_ms unchanged, so the mouse's own movements aren't taken for
// echoes of the pen.
static void take_pen(const host::Event& e)
{
    // A pen that only lies near the tablet doesn't disturb the mouse.
    if (input.holder == ButtonHolder::mouse && e.pressure <= 0)
        return;
    input.last_pen_ms = e.ms;
    input.pen_seen = true;
    // A change of ends during a press is put off until a pen event finds the button free.
    if (e.eraser != input.eraser_end && input.holder == ButtonHolder::nobody) {
        input.eraser_end = e.eraser;
        report(PointerReport::Kind::moved, e, true);
        post(os_event, e).message = pen_end_changed | (e.eraser ? pen_end_eraser : 0);
    }
    if (e.kind == host::Kind::pen_down)
        press(e, ButtonHolder::pen);
    else if (e.kind == host::Kind::pen_up)
        release(e, ButtonHolder::pen);
    else
        report(PointerReport::Kind::moved, e, true);
}

static void take_mouse(const host::Event& e)
{
    input.option_alone = false;
    // After a pen event at 1000 ms, mouse moves and presses are dropped up to 1199. pen_seen keeps
    // the starting value of last_pen_ms from counting as a pen event.
    const bool echo = input.pen_seen && e.ms - input.last_pen_ms < pen_echo_ms;
    // Releases come before the echo test, or a button held by the mouse could stay down when a pen
    // comes near.
    if (e.kind == host::Kind::up) {
        if (e.button <= 1)
            release(e, ButtonHolder::mouse);
    } else if (input.holder == ButtonHolder::pen || echo) {
        return;
    } else if (e.kind == host::Kind::move) {
        report(PointerReport::Kind::moved, e, false);
    } else if (e.button == 1) {
        press(e, ButtonHolder::mouse);
    }
}

static void note_key(uint16_t key, bool down)
{
    // The 16 bytes hold 128 bits. Key 0x31, which is 49, is bit 1 of byte 6.
    if (key >= 128)
        return;
    const uint8_t bit = uint8_t(1 << key % 8);
    input.keys[key / 8] = uint8_t(down ? input.keys[key / 8] | bit : input.keys[key / 8] & ~bit);
}

static bool is_modifier(uint16_t key)
{
    return key >= key_command && key <= key_control;
}

static void take_key(const host::Event& e)
{
    note_key(e.key, true);
    if (is_modifier(e.key)) {
        // AltGr is tested in the host's modifiers because to_modifiers makes it the same
        // option_key as Alt. A repetition leaves option_alone as the first press set it.
        const bool others = input.modifiers & (command_key | shift_key | control_key) || e.modifiers & host::alt_gr;
        if (!e.repeat)
            input.option_alone = e.key == key_option && !others && input.holder == ButtonHolder::nobody;
        return;
    }
    const uint32_t code = uint32_t(e.key & 0xFF) << 8;
    // A slow program gets one repetition at a time, or it would go on long after the key is up.
    if (e.repeat && !input.events.empty() && input.events.back().kind == auto_key &&
        (input.events.back().message & 0xFF00) == code)
        return;
    Event& event = post(e.repeat ? auto_key : key_down, e);
    // Keys happen where the pointer stands for the program, which may be behind the desktop's if a
    // press still waits.
    event.where = pointer_position();
    event.character = e.character;
    // command_character looks up the key code in the message, so it must be set before that call.
    // The low byte is added last and stays 0 for characters from 128 on, which are found in
    // event.character only.
    event.message = code;
    if (event.modifiers & command_key)      // it types nothing
        event.character = command_character(event);
    event.message |= event.character < 128 ? event.character : 0;
}

static void take_key_up(const host::Event& e)
{
    note_key(e.key, false);
    // option_alone must be read before post, which clears it.
    if (e.key == key_option && input.option_alone) {
        Event& event = post(key_down, e);
        event.where = pointer_position();
        event.message = uint32_t(key_option) << 8;
    }
}

static void take_wheel(const host::Event& e)
{
    const auto add = [](int16_t& sum, double notches) { sum = to_coordinate(sum + std::lround(notches * wheel_notch)); };
    // Turns of the wheel add up in the last event while nothing else was queued and the modifiers
    // are the same, so a slow program gets one large step. The event keeps the time and order of
    // its first turn.
    const bool joins = !input.events.empty() && input.events.back().kind == wheel_event &&
                       input.events.back().modifiers == input.modifiers;
    Event& event = joins ? input.events.back() : post(wheel_event, e);
    add(event.wheel_h, e.wheel_x);
    add(event.wheel_v, e.wheel_y);
}

static void sort_in(const host::Event& e)
{
    using host::Kind;
    // The modifiers are brought up to date first, since the functions below copy or test them.
    // Kinds not listed leave them alone.
    switch (e.kind) {
    case Kind::move: case Kind::down: case Kind::up: case Kind::key: case Kind::key_up: case Kind::wheel:
    case Kind::pen_move: case Kind::pen_down: case Kind::pen_up:
        input.modifiers = to_modifiers(e.modifiers);
        break;
    default:
        break;
    }
    switch (e.kind) {
    case Kind::move: case Kind::down: case Kind::up:
        take_mouse(e);
        break;
    case Kind::pen_move: case Kind::pen_down: case Kind::pen_up:
        take_pen(e);
        break;
    case Kind::key:
        take_key(e);
        break;
    case Kind::key_up:
        take_key_up(e);
        break;
    case Kind::wheel:
        take_wheel(e);
        break;
    case Kind::taken:
        input.option_alone = false;
        break;
    case Kind::clipboard:
        ++clipboard_change_count;
        // Stays set until the program next gets the focus and resume is told.
        input.clipboard_changed = true;
        break;
    case Kind::focus:
        // Keys let go while another program has the focus may never be reported here, so none may
        // stay marked as held.
        if (!e.active)
            input.keys = {};
        input.option_alone = false;
        input.app_events.push_back(e);
        break;
    case Kind::open_documents:
        host::raise();
        [[fallthrough]];
    case Kind::resize: case Kind::close: case Kind::drop: case Kind::no_browser:
        input.option_alone = false;     // perhaps the desktop has taken a chord that asked for this
        input.app_events.push_back(e);
        break;
    }
}

// Finds the oldest press or release that holds the pointer. Those numbered up to passed_order
// still wait in the queue but no longer hold it.
const Event* holding_event()
{
    for (const Event& event : input.events) {
        if ((event.kind == mouse_down || event.kind == mouse_up) && event.order > input.passed_order)
            return &event;
    }
    return nullptr;
}

// Moves the pointer on as far as the queue allows.
static void follow_pointer()
{
    const Event* holding = holding_event();
    while (!input.reports.empty() && (!holding || input.reports.front().order < holding->order)) {
        apply_report(input.reports.front());
        input.reports.pop_front();
    }
    // While the pointer is held, the tasks get the time of the holding event instead of the
    // present, to match the position.
    run_periodic_tasks(holding ? holding->when : mtb_tick_count());
    if (holding && holding->kind == mouse_up)
        sample_release();
}

bool collect_input(int timeout_ms)
{
    host::Event e;
    bool any = false;
    // Only the first call may wait; once something has come, the rest is fetched without delay.
    while (host::next_event(e, any ? 0 : timeout_ms)) {
        sort_in(e);
        any = true;
    }
    return any;
}

bool take_input(int timeout_ms)
{
    const bool any = collect_input(timeout_ms);
    follow_pointer();
    return any;
}

// Drops presses, keys and wheel turns numbered above `after`, but a release only together with its
// press. With `after` 10 and the queue up 11, down 12, up 13, the first release stays because its
// press came earlier, and the other two go. Pointer reports aren't touched.
void drop_input(uint32_t after)
{
    constexpr uint16_t dropped = event_bit(mouse_down) | event_bit(key_down) | event_bit(auto_key) | event_bit(wheel_event);
    bool press_dropped = false;
    for (auto event = input.events.begin(); event != input.events.end();) {
        const bool own_release = event->kind == mouse_up && std::exchange(press_dropped, false);
        const bool drop = event->order > after && (own_release || dropped & event_bit(EventKind(event->kind)));
        press_dropped = press_dropped || (drop && event->kind == mouse_down);
        event = drop ? input.events.erase(event) : event + 1;
    }
}

Point pointer_position()
{
    const TabletState& pen = tablet_state();
    return {to_coordinate(int64_t(std::floor(pen.y))), to_coordinate(int64_t(std::floor(pen.x)))};
}

}  // namespace canvora
