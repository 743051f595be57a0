#pragma once

namespace canvora {

// Sleeps without any timer until the desktop sends something, be it only a move of the pointer or
// a modifier key. Returns at once when there is still something for the program to take.
void rest_until_input();

}  // namespace canvora
