/*
 * Keeps the registered idle steps in one list and runs those whose quiet time has passed, in order
 * of registration.
 */
#include "shell/events/idle_steps.h"

#include <algorithm>
#include <vector>

namespace canvora {

static std::vector<IdleStep>& steps()
{
    static std::vector<IdleStep> all;
    return all;
}

void register_idle_step(IdleStep step) { steps().push_back(step); }

bool run_idle_steps(uint32_t quiet_ticks)
{
    bool more = false;
    for (const IdleStep& step : steps()) {
        // A step that has more to do does not hold up the ones after it.
        if (quiet_ticks >= step.quiet_ticks)
            more |= step.run();
    }
    return more;
}

bool idle_steps_are_due_later()
{
    return std::ranges::any_of(steps(), [](const IdleStep& step) { return step.is_due_later(); });
}

}  // namespace canvora
