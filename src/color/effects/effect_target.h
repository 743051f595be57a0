#pragma once
#include "picture/undo/undo_record.h"

#include <optional>
#include <span>

// The pixels that an effect works on, how it reads them as they were, and the undo step in which
// it changes them. Everything that touches pixels may evict.

namespace canvora {

struct Target {
    Picture* document = nullptr;
    Picture* picture = nullptr;         // the document or one of its image floaters; null: nothing to do
    Rect rect = {};                     // in the picture's own pixels
    bool limited = false;               // the top bytes weigh the result
    const Mask* mask = nullptr;         // changes in place of the colors: a plane, or a floater's transparency
    bool wet = false;                   // the wet layer changes, and a preview lays it itself
};

// Of the current document. Returns nothing when the floater needed a commit that was refused or failed.
std::optional<Target> find_effect_target(bool acts_on_masks, bool ask_before_commit);
// Marks the document as changed and redraws `rect` of the target's picture.
void show_changed_target(const Target& target, const Rect& rect);

// A part of the target with its pixels. Engines get at most a tile's size.
struct Block {
    Rect area;
    uint32_t* pixels = nullptr;
    int row_width = 0;

    int width() const { return rect_width(area); }
    uint32_t* row(int y) const { return pixels + ptrdiff_t(y - area.top) * row_width; }
    Block part(const Rect& inside) const { return {inside, row(inside.top) + (inside.left - area.left), row_width}; }
};

// The target as it was before the effect began; a mask as grays.
struct Source {
    const Target& target;
    const TiledBuffer* saved = nullptr;     // the tiles that were changed since
    // If set, all is read from there. Engines then get the colors of a floater, multiplied by their opacity, which is the
    // top byte. They divide the sums by that of the opacity, see picture/compositing/visible_colors.h.
    const TiledBuffer* seen = nullptr;

    const TiledBuffer& buffer_of_tile(int column, int row) const;
    // Beyond the picture its edge pixels repeat, or with `wrap_columns` those of the other side.
    void read_row(int row, int column, std::span<uint32_t> out, bool wrap_columns = false) const;
};

// Dithering depends on a pixel's place alone, so that previews and replays give the same bytes.
// Call this before mixing a run. The frame puts the old place in the noise back.
void place_noise(const Target& target, int row, int column);

// Keeps the old tiles while an effect runs, also when undo is off, and shows progress. Unless it
// was finished, it puts them back when it goes.
class EffectStep {
public:
    EffectStep(const Target& target, int undo_name, std::string_view progress_title);
    ~EffectStep();

    bool keeps_old_tiles() const { return record != nullptr; }      // false: there is no room for them
    Source source() const { return {target, record ? &record->saved_tiles : nullptr}; }
    Tile* change_tile(int column, int row);         // of the image or the mask's plane; null if it can't be had
    bool goes_on(int64_t done, int64_t total);      // false once the user has cancelled or a tile has failed
    bool finish(const Rect& changed);               // false in the same cases

private:
    TiledBuffer& plane() const;

    const Target& target;
    UndoRecord scratch;
    UndoRecord* record = nullptr;
    uint32_t tile_failures;
    int64_t last_look = -1;                         // the tick when progress was last shown
    bool stopped = false, finished = false;
};

}  // namespace canvora
