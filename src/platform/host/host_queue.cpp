#include "platform/host/host_queue.h"

#include <algorithm>
#include <chrono>
#include <utility>

namespace canvora::host {
namespace {

std::deque<Event> queue;
Event press;                        // what began the drag that goes on
bool held = false;
struct HeldKey {
    uint16_t key = 0;
    uint32_t since = 0;             // ms
};
std::vector<HeldKey> held_keys;
bool long_hold_ended = false;
constexpr uint32_t shortest_repeat_delay = 100;     // ms
double last_x = 0, last_y = 0;
uint8_t last_modifiers = 0;

bool is_press(Kind kind) { return kind == Kind::down || kind == Kind::pen_down; }

// One button at a time: what is pressed beside the held one would end its drag early.
bool belongs_to_drag(const Event& event)
{
    if (is_press(event.kind))
        return !held;
    return held && event.button == press.button && (event.kind == Kind::up) == (press.kind == Kind::down);
}

// False for the release of a key that counts as released already.
bool note_key(Event& event)
{
    long_hold_ended = false;
    if (event.kind == Kind::key && !queue.empty()) {
        const Event& last = queue.back();
        if (last.kind == Kind::key_up && last.key == event.key && last.ms == event.ms) {
            queue.pop_back();
            event.repeat = true;
        }
    }
    const auto place = std::find_if(held_keys.begin(), held_keys.end(),
                                    [&](const HeldKey& held_key) { return held_key.key == event.key; });
    const bool was_held = place != held_keys.end();
    if (event.kind == Kind::key) {
        if (!was_held)
            held_keys.push_back({event.key, event.repeat ? event.ms - shortest_repeat_delay : event.ms});
        return true;
    }
    if (was_held) {
        long_hold_ended = event.ms - place->since >= shortest_repeat_delay;
        held_keys.erase(place);
    }
    return was_held;
}

}  // namespace

uint32_t steady_ms()
{
    using namespace std::chrono;
    return uint32_t(duration_cast<milliseconds>(steady_clock::now().time_since_epoch()).count());
}

void append_event(Event event)
{
    // Only the tip of a pen presses. Its side buttons neither paint nor keep the tip from it.
    if ((event.kind == Kind::pen_down || event.kind == Kind::pen_up) && event.button > 1)
        return;
    // Its release was lost, or it could not be pressed again.
    if (is_press(event.kind) && held && event.kind == press.kind && event.button == press.button)
        release_button();
    switch (event.kind) {
    case Kind::down:
    case Kind::pen_down:
    case Kind::up:
    case Kind::pen_up:
        if (!belongs_to_drag(event))
            return;
        held = is_press(event.kind);
        if (held)
            press = event;
        [[fallthrough]];
    case Kind::move:
    case Kind::pen_move:
    case Kind::wheel:
    case Kind::drop:
        last_x = event.x;
        last_y = event.y;
        last_modifiers = event.modifiers;
        break;
    case Kind::key:
    case Kind::key_up:
        if (!note_key(event))
            return append_plain(Kind::taken);       // or its press would have come
        last_modifiers = event.modifiers;
        break;
    case Kind::resize:
        // Only the newest size matters, and the program redraws everything for each.
        std::erase_if(queue, [](const Event& waiting) { return waiting.kind == Kind::resize; });
        break;
    default:
        break;
    }
    queue.push_back(std::move(event));
}

void append_plain(Kind kind, bool active)
{
    Event event;
    event.kind = kind;
    event.ms = steady_ms();
    event.active = active;
    append_event(event);
}

void release_button()
{
    if (!held)
        return;
    Event event = press;
    event.kind = press.kind == Kind::down ? Kind::up : Kind::pen_up;
    event.ms = steady_ms();
    event.x = last_x;
    event.y = last_y;
    event.modifiers = last_modifiers;
    event.pressure = 0;
    append_event(event);
}

void release_lost_button()
{
    if (press.kind == Kind::down)
        release_button();
}

void release_keys()
{
    append_plain(Kind::taken);
    while (!held_keys.empty()) {
        Event event;
        event.kind = Kind::key_up;
        event.ms = steady_ms();
        event.key = held_keys.back().key;
        append_event(event);
    }
}

bool release_may_be_repeat()
{
    return std::exchange(long_hold_ended, false) && !queue.empty() && queue.back().kind == Kind::key_up;
}

const std::deque<Event>& waiting_events() { return queue; }

bool take_event(Event& out)
{
    if (queue.empty())
        return false;
    out = std::move(queue.front());
    queue.pop_front();
    return true;
}

}  // namespace canvora::host
