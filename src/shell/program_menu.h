#pragma once

namespace canvora {

void run_about_dialog();
void add_program_menus();

}  // namespace canvora
