#pragma once

namespace canvora {

void run_general_prefs();
void register_preferences_commands();

}  // namespace canvora
