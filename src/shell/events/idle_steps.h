#pragma once

// Small work that fits between events when nothing else is going on: tiles that are
// written to disk, script data that is saved, failures that are told once.

namespace canvora {

struct IdleStep {
    bool only_when_quiet;       // waits until the user has been away for a while
    bool (*run)();              // one short step; true: more is waiting
};

void register_idle_step(IdleStep step);
bool run_idle_steps(bool quiet);        // true when a step has more to do

}  // namespace canvora
