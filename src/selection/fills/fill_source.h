#pragma once
#include "platform/base/geometry.h"

#include <cstdint>
#include <functional>
#include <span>

// What Fill and the paint bucket pour: any source gives one row at a time.

namespace canvora {

struct Picture;

enum class FillWith : int16_t { color = 0, gradation = 1, clone_source = 2, weave = 3 };   // numbers of scripts
extern FillWith fill_with;              // the user's choice

// Writes the source's pixels of `row`, from `column` on, in the coordinates of the target. May evict.
using FillRows = std::function<void(int row, int column, std::span<uint32_t> out)>;

// The rows of `fill_with` for `area` of the target. With `selected_only` a gradation spans only the
// selected pixels. Empty when the source can't be used; the user has been told.
FillRows begin_fill_source(Picture& target, const Rect& area, bool selected_only);

}  // namespace canvora
