#pragma once
#include <cstdint>
#include <span>

// The top bytes of a file's pixels may be its selection, or say nothing: many programs write the
// same one everywhere.

namespace canvora {

struct TopBytes {
    uint32_t all = 0xFF000000, any = 0;             // the bits that all pixels have, and those that one has
    bool seen() const { return any != 0; }
    bool tell_selection() const { return any != 0 && all != 0xFF000000; }     // some pixels are selected, and some aren't
};

inline void note_top_bytes(TopBytes& bytes, std::span<const uint32_t> row)
{
    uint32_t all = bytes.all, any = bytes.any;
    for (uint32_t pixel : row) {
        all &= pixel;
        any |= pixel;
    }
    bytes = {all & 0xFF000000, any & 0xFF000000};
}

inline void set_top_bytes(std::span<uint32_t> row, uint32_t value)
{
    for (uint32_t& pixel : row)
        pixel = (pixel & 0x00FFFFFF) | value;
}

}  // namespace canvora
