#pragma once
#include "foundation/basics/identity.h"
#include "foundation/basics/rects.h"
#include "picture/document/cruiser.h"
#include "picture/document/masks.h"
#include "picture/document/object_selection.h"
#include "picture/document/selection_state.h"
#include "picture/tiles/tiled_buffer.h"

#include <cstdint>
#include <functional>
#include <list>
#include <optional>
#include <string>
#include <vector>

// One step that the user can take back. A record holds what the document held before the
// step, and replaying it exchanges the two: then it holds what the step had made, and the
// next replay brings that back. Where a step is not its own opposite, its code changes
// with each replay; such codes share a line below.

namespace canvora {

struct Picture;

enum UndoCode {
    undo_pixels,                        // strokes, fills, effects
    undo_outlines,                      // of the selection
    undo_object_added, undo_object_removed,
    undo_object_restacked,
    undo_float, undo_drop_one,          // cut out of the image, and back into it
    undo_object_replaced,
    undo_drop_redone, undo_drop,
    undo_ungroup, undo_group,
    undo_feather,
    undo_dry,
    undo_wet_paint,                     // on or off
    undo_canvas_size,
    undo_resize,
    undo_resolution,
    undo_object_edits, undo_object_edits_redo,
    undo_settings,                      // of shapes and floaters
    undo_mask_added, undo_mask_removed,
    undo_code_end
};

// What was done to an object. Changes are taken back in reverse order, so each neighbor is
// again where it was.
struct UndoChange {
    enum Type { added, removed, moved, offset, exchanged } type = added;
    Cruiser* object = nullptr;          // a removed one belongs to the record
    ListLink* neighbor = nullptr;       // of removed and moved: the object or list head before it
    int dh = 0, dv = 0;                 // of offset
    std::function<void()> exchange = {};    // of exchanged; owns what it saved
};

// Made by the functions of undo.h; the caller fills in what the record's code needs.
struct UndoRecord {
    UndoRecord() = default;
    ~UndoRecord();                      // frees what was saved, disposes of objects it kept
    UndoRecord(const UndoRecord&) = delete;
    UndoRecord& operator=(const UndoRecord&) = delete;

    Identity identity;                  // for those who remember a step that may be gone by now
    UndoCode code = undo_pixels;
    int name_index = 0;                 // in string list 17: what the Edit menu shows
    std::string custom_name;            // if not empty, shown instead of name_index
    Picture* picture = nullptr;         // the document
    Picture* object = nullptr;          // the picture whose tiles are saved: the document or a floater

    // Tiles saved before their first change, each at its own place. An entry without content is not saved yet.
    TiledBuffer saved_tiles;
    size_t warm_tile = 0;               // next saved_tiles entry whose memory can be reused
    MaskPlane* saved_plane = nullptr;   // if set, saved_tiles come from this mask plane
    bool wet_tiles = false;             // saved_tiles come from the wet layer
    bool doubled = false;               // the right half of saved_tiles holds the work plane
    bool floater_record = false;        // `object` is a floater
    int saved_height = 0, saved_width = 0;      // of the floater
    FixedPoint saved_stroke_point;      // where the next constrained line starts

    TiledBuffer saved_wet_tiles;        // the whole wet layer of the document
    Rect saved_wet_rect;
    bool saved_wet_paint = false;       // the wet layer held paint
    bool wet_toggle = false;            // the next replay turns wet paint off

    ShownSelection shown_selection;     // of the document, before the step
    std::optional<SelectionState> saved_selection;      // of `object`
    bool selection_saved = false;       // the selection's pixels are among the saved tiles

    SelectedNow selected;               // before the step
    std::vector<UndoChange> changes;

    float saved_resolution = 0;

    std::list<MaskPlane> kept_mask;     // the plane that was removed from `object`, if any
    int mask_place = 0;                 // that plane's index among the planes of `object`
};

bool undo_code_saves_image(UndoCode code);
bool undo_code_saves_wet_layer(UndoCode code);
// Room for the tiles of one plane. Without it the user is told, and false returned.
[[nodiscard]] bool reserve_saved_tiles(TiledBuffer& saved, int width, int height);

}  // namespace canvora
