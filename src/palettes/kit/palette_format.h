#pragma once
#include "palettes/kit/definition.h"
#include "platform/base/bytes.h"

#include <optional>
#include <span>
#include <vector>

// The stored form of a palette: big-endian records that follow one another. The resource
// compiler writes the program's own palettes with it, the program the user's.

namespace canvora {

constexpr uint32_t palette_type = type_code("K3PA");
constexpr uint32_t palette_picture_type = type_code("K3PC"), palette_shade_type = type_code("K3P8");
constexpr uint32_t library_rec_type = type_code("K5LB"), arrangement_type = type_code("PLYT");
constexpr int largest_palette_side = 4096;

// Nothing when a count, kind, text, rectangle or range in it can't be right.
std::optional<PaletteDefinition> read_palette_definition(std::span<const uint8_t> data);
std::vector<uint8_t> write_palette_definition(const PaletteDefinition& palette);     // empty: it is no palette

size_t palette_object_size(ControlKind kind);       // stored; 0 for what is no kind

}  // namespace canvora
