#pragma once
#include "palettes/rulers/ruler_scale.h"

#include <cstddef>

// The dialogs of rulers, guides and grids. The first two change the current document.

namespace canvora {

struct GridSettings;

void ruler_options();
void guide_options(Ruler ruler, size_t index);

// Returns false on Cancel, and the settings stay. Grid paper can't be transparent.
constexpr int16_t grid_dialog = 102;
enum class GridUse { layout, paper };
bool grid_options(GridSettings& settings, GridUse use);

}  // namespace canvora
