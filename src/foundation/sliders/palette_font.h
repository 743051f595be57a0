#pragma once
#include <cstdint>

// The two fonts of small text. Both setters change the current port and save nothing.

namespace canvora {

struct FontPair {
    int16_t font = 3, size = 9;
    bool operator==(const FontPair&) const = default;
};

// From string list 16031, else 31, so that a translation can choose another one.
FontPair lookup_palette_font();
constexpr FontPair readout_font_pair() { return {4, 9}; }       // of the numbers beside sliders

void set_palette_font();        // labels, tips, list rows; looked up once
void set_dialog_label_font();   // the larger one of dialogs
void set_readout_font();        // numbers; all characters are equally wide
// The font that a definition names. Font -1, and font 3 at size 9, mean the palette font.
void set_control_font(int font, int size);

}  // namespace canvora
