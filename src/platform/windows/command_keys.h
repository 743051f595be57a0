#pragma once
#include "platform/windows/events.h"

namespace canvora {

// Returns what a key means as a command, a tool's letter or a letter in a menu, where
// event_character returns what it types. A letter that isn't Latin stands for the character
// that a US keyboard has in its place, and Caps Lock has no effect.
char32_t command_character(const Event& event);

// Escape and Command-period stop long work, a script or a movie.
bool stops_work(const Event& event);

}  // namespace canvora
