#pragma once
#include <string>
#include <vector>

// The order in which the program starts and ends. Every feature's steps stand here, one
// call each, so that what needs what can be read in one place.

namespace canvora {

int app_main(const std::vector<std::string>& documents);     // returns the exit status

// Everything up to the first event. Returns false, after a message, if the program can't run.
// Whoever calls it closes the host in the end.
bool start_program();

bool quit_application();            // asks about unsaved work; returns false if the program stays
void register_quit_command();

}  // namespace canvora
