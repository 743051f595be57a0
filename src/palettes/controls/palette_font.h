#pragma once
#include <cstdint>
#include <string>
#include <string_view>

// The fonts of palettes. All work in the current port, and none puts the old font back.

namespace canvora {

struct FontChoice {
    int16_t font = 0, size = 0;
};
FontChoice lookup_palette_font();       // as the string lists name it
FontChoice readout_font_pair();

void set_palette_font();
void set_readout_font();
void set_control_font(int16_t font, int16_t size);      // -1, and font 3 at size 9, mean the palette font

// The text, or its beginning and an ellipsis, no wider than `width` in the current font.
std::string fit_text(std::string_view text, int width);

}  // namespace canvora
