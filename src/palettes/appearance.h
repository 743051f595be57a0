#pragma once
#include <array>
#include <cstdint>
#include <optional>
#include <vector>

// How palettes look, and what surrounds pictures. The user may change it, and share it as
// an interface file.

namespace canvora {

struct FileSpec;
struct Picture;

// Repeated over a background.
struct Texture {
    bool gray = true;                           // all pixels are gray and are stored in 8 bits
    uint32_t first_color = 0, second_color = 0; // the two colors that the texture was made from
    int height = 0, width = 0;
    std::vector<uint32_t> pixels;               // 0x00RRGGBB, row by row
};

struct Appearance {
    Texture palette, drawer;
    // shadow of controls: right, unused, down, unused, softness, unused
    std::array<int16_t, 6> measures = {3, 3, 6, 2, 2, 4};
    uint32_t highlight_color = 0xFF0000;        // frame of a chosen icon
    uint32_t desk_color = 0x606060;             // background around pictures in their windows
};
extern Appearance appearance;

Appearance factory_appearance();
void load_appearance();                         // from the preferences; the factory's where there is none
bool save_appearance();                         // returns false after a message
void redraw_interface();                        // after a change

// Both return nothing when there is no room or no paper.
// In colors: from the current color to the background color. Otherwise faint grain on the ground's mean color.
std::optional<Texture> texture_of_paper(bool in_colors, const Texture& ground);
std::optional<Texture> texture_of_picture(const Picture& picture);      // its top left part

// Both return false after a message. A file that can't be read changes nothing.
bool load_interface_file(const FileSpec& file);
bool save_interface_file(const FileSpec& file);

}  // namespace canvora
