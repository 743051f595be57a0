#pragma once
#include <cstdint>

// Small work that fits between events when nothing else is going on: tiles that are
// written to disk, script data that is saved, failures that are told once.

namespace canvora {

struct IdleStep {
    uint32_t quiet_ticks;       // so long the user must have done nothing
    bool (*run)();              // one short step; true: more is waiting
    bool (*is_due_later)() = [] { return false; };      // true: the program must not rest until that is done
};

constexpr uint32_t long_quiet = 150;    // after this the program rests until the next input, if no step has more to do

extern uint32_t user_events_seen;       // counts clicks and keys

void register_idle_step(IdleStep step);
bool run_idle_steps(uint32_t quiet_ticks);      // true when a step has more to do
bool idle_steps_are_due_later();

}  // namespace canvora
