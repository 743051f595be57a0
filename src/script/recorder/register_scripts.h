#pragma once

namespace canvora {

void register_scripts();                // at start-up; calls the others

void register_recording();              // the idle step that stores what was recorded
void register_session_commands();       // tokens at the start and the end of sessions
void register_script_menu_commands();

}  // namespace canvora
