#pragma once
#include "picture/undo/undo_record.h"

#include <cstdint>

// Undo. An operation begins a record, saves into it what it is about to change, and then
// changes it. Beginning answers the record, or null when there is to be none: undo is off
// for the picture, or there is no room. Everything that saves takes what beginning
// answered, and does without when that is null.
//
// The newest record stays until another one is begun or Undo or Redo runs; memory that runs
// short costs only older steps. All pictures share the number of steps: the oldest goes first.

namespace canvora {

constexpr int max_undo_levels = 32;
extern int undo_levels;
void set_undo_levels(int levels);       // out of 1 to max_undo_levels: ignored

UndoRecord* begin_undo(Picture& picture, UndoCode code, int name_index);
// To save tiles of a picture's image; with `stored_plane`, of its current stored mask if there is one.
UndoRecord* new_image_undo_record(Picture& picture, bool stored_plane, int name_index);
UndoRecord* new_floater_undo_record(Picture& picture, Picture* floater, bool stored_plane, int name_index);
// For the note functions below.
UndoRecord* begin_object_undo(Picture& document, int name_index);

UndoRecord* newest_undo_record(const Picture* picture_or_null);
void drop_undo_record(UndoRecord& record);      // an operation gives up the step that it began
// The step is complete: its record gives back the memory that it didn't need, and may itself
// be dropped when memory runs short. Or this one is not complete yet.
void finish_undo_step();
void hold_undo_record(UndoRecord& record);
// Changes whenever a step is finished, replayed or lost unfinished. Who keeps a record while
// others may act knows by it that the record is still there, and his.
extern uint32_t undo_step_serial;

// These begin a record and save before anything changes. When the user cancels, the record
// is gone and user_abort stays set: the operation must not go on.
UndoRecord* save_undo_rect(Picture& picture, const Rect& rect, int name_index, bool stored_plane = false);
UndoRecord* save_undo_rect_and_paths(Picture& picture, const Rect* rect_or_null, int name_index);   // null: all
UndoRecord* save_undo_paths(Picture& picture, int name_index);
UndoRecord* save_floater_undo(Picture& picture, int name_index, bool stored_plane = false);     // the current one
UndoRecord* save_wet_layer_undo_rect(Picture& picture, const Rect& rect, int name_index);

// These save into a record. The first takes the tiles that the record doesn't have yet, from
// the plane that it is about. May evict, and looks out for a cancel.
void save_rect_tiles_to_undo(UndoRecord* record, const Rect& rect);
void mark_undo_wet_layer(UndoRecord* record);           // from now on it is about the wet layer
void keep_paths_in_undo(UndoRecord* record);            // the selection, whose pixels follow from its outlines
void keep_selection_in_undo(UndoRecord* record);        // the same, when its pixels are among the saved tiles

// The tile, to be changed: who writes into tiles gets them here. The first time it is
// saved into the record, if there is one. `column_offset` is that of a doubled record's
// work plane. Null as for load_tile_to_change. May evict.
Tile* save_tile_before_write(UndoRecord* record, TiledBuffer& plane, int column, int row, int column_offset = 0);

// What is done to objects, whatever the record's code. Note moves and offsets before they are
// done, additions before or after. Groups get new bounds by themselves at a replay.
void note_cruiser_added(UndoRecord* record, Cruiser& object);
// Takes the object out of its list. Without a record it is the caller's.
Owned<Cruiser> note_cruiser_removed(UndoRecord* record, Cruiser& object);
void note_cruiser_moved(UndoRecord* record, Cruiser& object);       // in the lists
void note_cruiser_offset(UndoRecord* record, Cruiser& object, int dh, int dv);
// Of codes undo_mask_added and undo_mask_removed. `owner` is the document or a floater.
void note_mask_added(UndoRecord* record, Picture& owner, MaskPlane& plane);
void note_mask_removed(UndoRecord* record, Picture& owner, MaskPlane& plane);   // takes it out of its list

// On the current document. With `discard` the step can't be redone, and nothing is redrawn:
// operations take back their own last step so. Both return whether there is a step to record.
bool perform_undo(bool discard = false);
bool perform_redo();

// How a record is replayed, by its code. Features put in the functions for steps of their own.
using UndoReplay = void (*)(UndoRecord& record);
extern UndoReplay undo_replays[undo_code_end];

// Trades the saved tiles for those of a plane; for features' own replays.
void exchange_undo_tiles(TiledBuffer& target, TiledBuffer& saved, int column_offset = 0, bool eight_bit = false);
extern Rect undo_redraw_rect;           // what has to be drawn again after a replay

extern FixedPoint last_stroke_point;    // of the brush; the next constrained line starts there

}  // namespace canvora
