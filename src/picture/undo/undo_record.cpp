#include "picture/undo/undo_record.h"

#include "foundation/dialogs/messages.h"
#include "picture/document/picture.h"
#include "picture/undo/undo.h"

#include <algorithm>
#include <utility>

// Which records exist, how long they stay, and what they own.

namespace canvora {

int undo_levels = 5;
uint32_t undo_step_serial = 0;
FixedPoint last_stroke_point;

static std::vector<UndoRecord*> all_records;        // of all pictures, oldest first
static UndoRecord* unfinished = nullptr;      // in use, so never dropped when memory runs short
static bool told_of_no_room = false;          // since the last step with undo

constexpr int no_room_for_undo = 249;         // a message

bool undo_code_saves_image(UndoCode code)
{
    switch (code) {
    case undo_pixels: case undo_float: case undo_drop_one: case undo_drop_redone: case undo_drop: case undo_dry:
    case undo_wet_paint:
        return true;
    default:
        return false;
    }
}

bool undo_code_saves_wet_layer(UndoCode code) { return code == undo_dry || code == undo_wet_paint; }

UndoRecord::~UndoRecord()
{
    std::erase(all_records, this);
    if (unfinished == this) {
        unfinished = nullptr;
        ++undo_step_serial;
    }
    for (const UndoChange& change : changes) {
        if (change.type == UndoChange::removed)
            dispose_cruiser(change.object);
    }
}

// Releases the space reserved for tiles that the record did not save.
static void trim_tiles(TiledBuffer& saved)
{
    if (!saved.table)
        return;
    for (TileEntry& entry : saved.table->entries) {
        if (!entry.has_content)
            drop_tile_entry(entry);
    }
}

void finish_undo_step()
{
    ++undo_step_serial;
    if (!unfinished)
        return;
    trim_tiles(unfinished->saved_tiles);
    trim_tiles(unfinished->saved_wet_tiles);
    unfinished = nullptr;
    told_of_no_room = false;
}

void hold_undo_record(UndoRecord& record)
{
    finish_undo_step();
    unfinished = &record;
}

UndoRecord* newest_undo_record(const Picture* picture_or_null)
{
    return picture_or_null && !picture_or_null->history.undo.empty() ? picture_or_null->history.undo.back().get()
                                                                     : nullptr;
}

void drop_undo_record(UndoRecord& record)
{
    auto& undo = record.picture->history.undo;
    std::erase_if(undo, [&](const auto& other) { return other.get() == &record; });
}

// Redo records build on each other: without one, those that come after it can't be redone.
static void drop_oldest_record(const UndoRecord& record)
{
    UndoHistory& history = record.picture->history;
    if (!history.undo.empty() && history.undo.front().get() == &record)
        history.undo.erase(history.undo.begin());
    else
        history.redo.clear();
}

static bool free_oldest_undo_record()
{
    if (all_records.empty() || all_records.front() == unfinished)
        return false;
    drop_oldest_record(*all_records.front());
    return true;
}

static void keep_at_most(int count)
{
    while (int(all_records.size()) > count)
        drop_oldest_record(*all_records.front());
}

void set_undo_levels(int levels)
{
    if (levels < 1 || levels > max_undo_levels)
        return;
    undo_levels = levels;
    keep_at_most(levels);
}

// Makes room for one more record, as steps of `picture` that were taken back can't be redone now.
static std::unique_ptr<UndoRecord> take_undo_record(Picture& picture, Picture& object, UndoCode code, int name_index)
{
    undo_dropper = free_oldest_undo_record;
    finish_undo_step();
    picture.history.redo.clear();
    keep_at_most(undo_levels - 1);
    auto record = std::make_unique<UndoRecord>();
    record->code = code;
    record->name_index = name_index;
    record->picture = &picture;
    record->object = &object;
    record->selected = get_selected_now(picture);
    record->shown_selection = picture.selection;
    record->saved_stroke_point = last_stroke_point;
    return record;
}

static UndoRecord* add_record(std::unique_ptr<UndoRecord> record)
{
    all_records.push_back(record.get());
    hold_undo_record(*record);
    record->picture->history.undo.push_back(std::move(record));
    return all_records.back();
}

void report_no_room_for_undo()
{
    undo_error_pending = false;         // or the event loop would tell it again
    show_message(no_room_for_undo);
}

// The user is told of the first step without undo, not of each one that follows it.
bool reserve_saved_tiles(TiledBuffer& saved, int width, int height)
{
    if (new_tiled_buffer(saved, width, height))
        return true;
    undo_error_pending |= !std::exchange(told_of_no_room, true);
    return false;
}

UndoRecord* begin_undo(Picture& picture, UndoCode code, int name_index)
{
    if (picture.undo_off)
        return nullptr;
    auto record = take_undo_record(picture, picture, code, name_index);
    if (undo_code_saves_image(code) && !reserve_saved_tiles(record->saved_tiles, picture.width, picture.height))
        return nullptr;
    if (undo_code_saves_wet_layer(code) && !reserve_saved_tiles(record->saved_wet_tiles, picture.width, picture.height))
        return nullptr;
    return add_record(std::move(record));
}

UndoRecord* begin_object_undo(Picture& document, int name_index)
{
    return begin_undo(document, undo_object_edits, name_index);
}

static UndoRecord* begin_pixel_undo(Picture& picture, Picture& object, MaskPlane* plane, int name_index)
{
    if (plane)
        plane->made_by_wand = false;    // whatever else changes it takes it over
    if (picture.undo_off)
        return nullptr;
    auto record = take_undo_record(picture, object, undo_pixels, name_index);
    if (&object != &picture) {
        record->floater_record = true;
        record->saved_height = object.height;
        record->saved_width = object.width;
    }
    int width = object.width;
    if (plane) {
        record->saved_plane = plane;
        width = (width + 3) / 4;
    } else if (object.work_plane.table && object.undo_keeps_work_plane) {
        record->doubled = true;
        width = 2 * object.image.columns * tile_side;
    }
    if (!reserve_saved_tiles(record->saved_tiles, width, object.height))
        return nullptr;
    return add_record(std::move(record));
}

static MaskPlane* current_plane(const Picture& picture, MaskKind kind, const Picture* floater)
{
    const Mask* mask = get_current_mask(&picture);
    return mask && mask->kind == kind && mask->floater == floater ? mask->plane : nullptr;
}

UndoRecord* new_image_undo_record(Picture& picture, bool stored_plane, int name_index)
{
    MaskPlane* plane = stored_plane ? current_plane(picture, MaskKind::stored, nullptr) : nullptr;
    return begin_pixel_undo(picture, picture, plane, name_index);
}

UndoRecord* new_floater_undo_record(Picture& picture, Picture* floater, bool stored_plane, int name_index)
{
    if (!floater)
        return nullptr;
    MaskPlane* plane = stored_plane ? current_plane(picture, MaskKind::floater_stored, floater) : nullptr;
    return begin_pixel_undo(picture, *floater, plane, name_index);
}

UndoRecord* new_plane_undo_record(Picture& document, Picture& owner, MaskPlane& plane, int name_index)
{
    return begin_pixel_undo(document, owner, &plane, name_index);
}

}  // namespace canvora
