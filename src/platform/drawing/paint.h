#pragma once
#include "platform/drawing/drawing.h"
#include "platform/host/host.h"

#include <vector>

// What the drawing files share: shapes become areas of map pixels, which are cut to the
// clips of the port and filled in runs.

namespace canvora {

using host::Area;

constexpr bool is_empty(const Area& a) { return a.left >= a.right || a.top >= a.bottom; }
constexpr Area common_area(const Area& a, const Area& b)
{
    return {std::max(a.left, b.left), std::max(a.top, b.top), std::min(a.right, b.right),
            std::min(a.bottom, b.bottom)};
}
Area map_area(const PixMap& map, const Rect& local);

// The parts of `area` that the port's clips let through. They stay until the next call.
std::span<const Area> visible_parts(const Port& port, const Area& area);
void note_map_damage(Port& port, const Area& area);

// What is done to a pixel: (old & keep) ^ flip. The dots of the pattern and the gaps
// between them have a pair each.
struct Ink {
    struct Change { uint32_t keep = 0, flip = 0; };
    Change dots, gaps;
    const uint8_t* pattern = nullptr;   // null: all dots
};
Ink pen_ink(const Port& port);
inline Ink solid_ink(uint32_t rgb) { return {{0, rgb & 0xFFFFFF}, {}, nullptr}; }

// The areas must not overlap.
void fill_areas(Port& port, std::span<const Area> areas, const Ink& ink);

// Mixes `rgb` into a run of a map's row; coverage 255 replaces.
void mix_run(const PixMap& map, int left, int row, std::span<const uint8_t> coverage, uint32_t rgb);

// Brings `from_rect` of a map to the area `to` of the port's map, with a transfer mode of mtb_copy_bits.
void copy_to_port(Port& port, const PixMap& from, const Rect& from_rect, const Area& to, int mode);

// An outer rectangle with oval corners without the inner one; an empty inner one leaves no hole.
void fill_smooth_ring(Port& port, const Area& outer, const Area& inner, int oval_width, int oval_height, uint32_t rgb);

constexpr uint8_t gray_of(uint32_t rgb)
{
    return uint8_t(((rgb >> 16 & 255) * 77 + (rgb >> 8 & 255) * 151 + (rgb & 255) * 28) >> 8);
}

}  // namespace canvora
