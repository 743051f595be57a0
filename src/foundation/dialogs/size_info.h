#pragma once
#include <cstdint>
#include <string>

// The size of a picture in words, as document windows show it.

namespace canvora {

struct Window;

struct SizeInfo {
    int32_t width = 0, height = 0;      // pixels
    double resolution = 72;             // pixels per inch
    int16_t resolution_unit = 1;        // 1 per inch, 2 per cm
    int16_t unit = 1;                   // DisplayUnit that the user prefers
};

// "8.50 inches (2550 pixels)"; in pixels just "2550 pixels".
std::string length_info(int32_t pixels, const SizeInfo& info);
std::string resolution_info(const SizeInfo& info);
std::string memory_size_text(double bytes);     // "12 KB" or "3 MB", rounded up

// A small window at the bottom left of `document`, for as long as the button is held.
void show_size_info_popup(Window* document, const SizeInfo& info);

}  // namespace canvora
