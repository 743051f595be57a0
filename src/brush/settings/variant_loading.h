#pragma once
#include "brush/settings/brush_settings.h"

#include <span>

namespace canvora {

// Makes the variant the current brush, with its colors if it has any, and builds its dabs. Returns
// false after a message if they can't be built; the settings are the variant's all the same.
bool load_brush_variant(const BrushVariant& variant, std::span<const uint8_t> pen_pack = {});     // see pen_pack.h

}  // namespace canvora
