#pragma once

namespace canvora {

void register_palettes();
// What is announced before the palettes exist is lost. A feature with a page gives the function
// that announces all that the page shows.
void announce_when_palettes_open(void (*announce)());
void announce_program_state();          // calls all of these

// After the libraries are open: builds all palettes where they stood at the last Quit,
// and lets them show the program's state. False after a message.
bool open_palettes();
bool palettes_are_open();               // false while they are being built
void save_palette_locations();          // into the preferences, which are still to be written; saves the custom palettes

}  // namespace canvora
