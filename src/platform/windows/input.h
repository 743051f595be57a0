#pragma once
#include "platform/host/host.h"
#include "platform/windows/events.h"

#include <cstdint>

// How input gets from the desktop into the toolbox's queue and the pen record. For the
// toolbox itself; the program uses events.h and tablet.h.
//
// Presses, releases and keys join the queue at once. What the pointer does is kept as
// reports, and these reach the record only up to the first press or release that still
// waits: a program that was busy then sees each stroke from its beginning.

namespace canvora {

struct PointerReport {
    // A press or release consists of `moved` before its event and `pressed` or `released` after it.
    enum class Kind : uint8_t { moved, pressed, released } kind = Kind::moved;
    bool from_pen = false;
    double x = 0, y = 0;            // global, in units
    double pressure = 0;            // 0 to 1
    double tilt_x = 0, tilt_y = 0;  // degrees
    uint32_t when = 0;              // ticks
    uint32_t order = 0;             // arrival number, counted together with events
};

enum class ButtonHolder : uint8_t { nobody, mouse, pen };

struct Input {
    std::deque<Event> events;           // what the program has not taken yet
    std::deque<PointerReport> reports;
    uint32_t order = 0;                 // arrival number of the last event or report
    uint32_t passed_order = 0;          // presses and releases up to this number no longer hold the pointer back

    ButtonHolder holder = ButtonHolder::nobody;
    uint32_t last_pen_ms = 0;
    bool pen_seen = false, eraser_end = false;
    uint16_t modifiers = 0;
    std::array<uint8_t, 16> keys = {};  // the keys held, as mtb_get_keys returns them
    bool option_alone = false;          // Option went down, and no key, button or move has followed

    // For the program, as soon as it waits for an event.
    std::deque<host::Event> app_events;
    bool clipboard_changed = false;
};
extern Input input;

// The first press or release that holds the pointer; null when it is free.
const Event* holding_event();

// Takes what the desktop has; when there is nothing, waits up to `timeout_ms` for it. True if
// anything came.
bool take_input(int timeout_ms);
// The same without moving the pointer on: for questions about keys and the queue, which may
// come between a press and the sampler that its tool installs.
bool collect_input(int timeout_ms);
// Waits for an event of `mask`, for the pointer to move, or for the time to pass, without ever
// calling the program: for menus and drags. A null event tells where the pointer is.
void wait_for_input(uint16_t mask, Event& out, int timeout_ms);

// Forgets presses, keys and the wheel that came after that order number. The release of an
// earlier press stays, or its drag would never end.
void drop_input(uint32_t after);

void end_drag();                    // takes the release that ended it

Point pointer_position();           // global, whole units

// The pen record.
void apply_report(const PointerReport& report);
void run_periodic_tasks(uint32_t tick);     // once for each tick up to this one
void sample_release();              // the last report before a release is sampled, however short its tick

// Activate and update events come from the state of the windows, not from the queue.
bool next_activation(Event& out, bool take);
bool next_update(Event& out);
void screen_was_resized();

}  // namespace canvora
