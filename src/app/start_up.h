#pragma once
#include <string>
#include <vector>

// The order in which the program starts and ends. Every feature's steps stand here, one
// call each, so that what needs what can be read in one place.

namespace canvora {

int app_main(const std::vector<std::string>& documents);     // the process's result

// Everything up to the first event. False, after telling why: the program can't run.
// Whoever calls it closes the host in the end.
bool start_program();

bool quit_application();            // asks for unsaved work; false: the user goes on
void register_quit_command();

}  // namespace canvora
