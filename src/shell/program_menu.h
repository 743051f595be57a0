#pragma once

namespace canvora {

void register_program_commands();       // About, help and the program's pages on the web

}  // namespace canvora
