#pragma once
#include "platform/base/geometry.h"

#include <cstdint>
#include <functional>
#include <span>

// What Fill and the paint bucket pour: any source gives one row at a time.

namespace canvora {

struct MarkedRegion;
struct Picture;

enum class FillWith : int16_t { color = 0, gradation = 1, clone_source = 2, weave = 3 };   // numbers of scripts
constexpr int fill_source_count = 4;

FillWith get_fill_with();
void set_fill_with(FillWith source);    // the user's choice; shows it in the palettes and the Fill dialog
// The same for a number from a script. Returns false after a message if there is no such source.
bool set_fill_with_number(int number);
void redraw_fill_with_preview();        // call when the color or another source has changed
void redraw_clone_source_previews();    // the same for the clone source, which the Pattern page shows too

// What is filled, in the pixels of the target. A gradation spans it.
struct FillArea {
    const Picture* target = nullptr;            // the document or a floater; null in a preview of the source
    Rect rect;
    Point center;                               // the click, or the middle of `rect`
    const Picture* selected_in = nullptr;       // if set, only the pixels of `rect` that are selected there
    const MarkedRegion* marked = nullptr;       // if set, only the marked pixels
};
// Calls `visit` for each run of the area's pixels; `right` is the column after it. Runs may be
// cut at the edges of tiles. May evict.
void for_each_fill_run(const FillArea& area, const std::function<void(int row, int left, int right)>& visit);

// Writes the source's colors for `row`, from `column` on. Rows are asked for in any order and in
// pieces, also just outside the area. May evict.
using FillRows = std::function<void(int row, int column, std::span<uint32_t> out)>;

// By FillWith. The feature that owns a source fills its row at start-up; an empty row is a source
// that can't be chosen. Returns an empty function after a message.
extern FillRows (*fill_sources[fill_source_count])(const FillArea& area);

bool fill_source_is_available(FillWith source);         // also false without a clone source
// Returns the rows of the chosen source, or an empty function after telling the user why not.
FillRows begin_fill_source(const FillArea& area);

}  // namespace canvora
