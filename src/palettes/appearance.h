#pragma once
#include <array>
#include <cstdint>
#include <vector>

// How palettes look, and what surrounds pictures. The user may change it, and hand it on as
// an interface file.

namespace canvora {

struct FileSpec;
struct Picture;

// Repeated over a background.
struct Texture {
    bool gray = true;                           // all pixels are; they are stored in 8 bits
    uint32_t first_color = 0, second_color = 0; // that it was made from
    int height = 0, width = 0;
    std::vector<uint32_t> pixels;               // 0x00RRGGBB, row by row
};

struct Appearance {
    Texture palette, drawer;
    std::array<int16_t, 6> measures = {3, 3, 6, 2, 2, 4};      // of controls: shadow right, -, down, -, softness, -
    uint32_t highlight_color = 0xFF0000;        // round a chosen icon
    uint32_t desk_color = 0x606060;             // round pictures in their windows
};
extern Appearance appearance;

Appearance factory_appearance();
void load_appearance();                         // from the preferences; the factory's where there is none
bool save_appearance();                         // false after a message
void redraw_interface();                        // after a change

// What new textures and colors are taken from. Filled by the features that have them; what
// is null can't be chosen.
struct AppearanceSources {
    Texture (*paper_grain)() = nullptr;         // grays
    void (*colors)(uint32_t& current, uint32_t& background) = nullptr;
};
extern AppearanceSources appearance_sources;

Texture texture_of_picture(const Picture& picture);     // its top left part
Texture paper_texture(bool in_colors);          // the grain from the current color up to the background color

// False after a message. What can't be read changes nothing.
bool load_interface_file(const FileSpec& file);
bool save_interface_file(const FileSpec& file);

}  // namespace canvora
