/*
 * Builds a fresh set of conditions on each request, from defaults that the registered sources then
 * overwrite.
 */
#include "shell/commands/conditions.h"

#include <vector>

namespace canvora {

static std::vector<void (*)(Conditions&)> sources;

void add_condition_source(void (*source)(Conditions& conditions)) { sources.push_back(source); }

Conditions current_conditions()
{
    Conditions conditions;
    // What lets commands run while nothing is selected, and what is usual.
    conditions[Condition::selection_is_rectangle] = true;
    conditions[Condition::objects_are_alike] = true;
    conditions[Condition::takes_shape_commands] = true;
    conditions[Condition::plugin_floater_has_target] = true;
    conditions[Condition::marquee_shown] = true;
    conditions[Condition::palettes_shown] = true;
    // Sources run in the order they were added, so a later one sees and may override what earlier
    // ones set.
    for (const auto source : sources)
        source(conditions);
    return conditions;
}

}  // namespace canvora
