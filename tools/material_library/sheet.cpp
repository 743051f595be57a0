/*
 * Lays the samples out in rows on a grey ground and writes them as one binary PPM of fixed width.
 */
#include "materials.h"

#include <fstream>

using namespace canvora;

bool write_sheet(const std::string& path, const Output& out)
{
    constexpr int gap = 8, width = 1160;
    constexpr uint32_t ground = 0xCCCCCC;
    std::vector<uint32_t> pixels;
    int left = gap, top = gap, bottom = gap;
    for (const std::unique_ptr<Pic>& sample : out.samples) {
        // A new row starts below the tallest sample so far. `bottom` already includes the gap, so
        // a second null in succession adds no space.
        if (!sample || left + sample->bounds.right + gap > width) {
            left = gap;
            top = bottom;
        }
        if (!sample)
            continue;
        const int height = sample->bounds.bottom, length = sample->bounds.right;
        bottom = std::max(bottom, top + height + gap);
        // `bottom` never falls, so this only appends ground and keeps what is painted.
        pixels.resize(size_t(bottom * width), ground);
        for (int y = 0; y < height; ++y)
            std::copy_n(sample->pixels.begin() + y * length, length, pixels.begin() + (top + y) * width + left);
        left += length + gap;
    }
    std::ofstream file(path, std::ios::binary);
    file << "P6\n" << width << ' ' << pixels.size() / width << "\n255\n";
    for (const uint32_t pixel : pixels)
        file << char(pixel >> 16) << char(pixel >> 8) << char(pixel);
    return bool(file.flush());
}
