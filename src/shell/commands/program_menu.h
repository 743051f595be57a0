#pragma once

namespace canvora {

struct Dialog;

// Name and version, as long as the program is starting. Null when it can't be made.
Dialog* show_splash();

void register_program_commands();       // About, help and the program's pages on the web

}  // namespace canvora
