#pragma once
#include "platform/host/host.h"
#include "shapes/paths/shape.h"

#include <optional>

// Makes shapes of the characters of a font.

namespace canvora {

struct GlyphShapes {
    std::vector<Owned<Shape>> shapes;       // filled, selected and named after the character; holes are sub-paths
    Fixed advance = 0;                      // pixels to the next character
};

// `pen` is where the baseline begins, `size` the height of the font in pixels. Nothing if no font has the character.
std::optional<GlyphShapes> glyph_to_shapes(host::Font font, char32_t character, FixedPoint pen, Fixed size, uint32_t color);

}  // namespace canvora
