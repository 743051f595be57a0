#include "picture/undo/undo.h"

#include "foundation/dialogs/messages.h"
#include "picture/compositing/object_layers.h"
#include "picture/document/object_list.h"
#include "picture/document/object_selection.h"
#include "picture/document/picture.h"
#include "platform/files/resources.h"

#include <cstring>
#include <iterator>
#include <utility>

namespace canvora {

constexpr int saving_for_undo_title = 98;

// What a record keeps of the state before a change.

// The record has a tile ready for each place. Those that an older step gave back stand first,
// and only their memory has been used before: taking pages that are new costs far more than
// copying. So the next of them is traded for the one that stands at this place.
static void use_warm_tile(UndoRecord& record, TileEntry& entry)
{
    std::vector<TileEntry>& entries = record.saved_tiles.table->entries;
    while (record.warm_tile < entries.size() && entries[record.warm_tile].has_content)
        ++record.warm_tile;
    if (record.warm_tile < entries.size())
        exchange_tile_entries(entries[record.warm_tile++], entry);
}

// Does nothing if the tile is already saved.
static void copy_tile(UndoRecord& record, int column, int row, const Tile* source)
{
    TileEntry& entry = tile_entry(record.saved_tiles, column, row);
    if (!source || entry.has_content)
        return;
    TilePin pin(source);
    use_warm_tile(record, entry);
    if (Tile* saved = load_tile_to_fill(record.saved_tiles, column, row))
        std::memcpy(saved->pixels, source->pixels, tile_pixel_bytes);
}

Tile* save_tile_before_write(UndoRecord* record, TiledBuffer& plane, int column, int row, int column_offset)
{
    Tile* tile = load_tile_to_change(plane, column, row);
    if (record)
        copy_tile(*record, column + column_offset, row, tile);
    return tile;
}

// The tiles of `area`, which counts like the plane.
template <typename Pixel>
static void save_tiles(UndoRecord& record, const TiledBuffer& plane, const Rect& area)
{
    int total = 0, done = 0;
    visit_tiles<Pixel>(area, [&](int, int, const Rect&) { ++total; });
    bool stopped = false;
    begin_progress(mtb_get_indexed_string(general_strings, saving_for_undo_title));
    visit_tiles<Pixel>(area, [&](int column, int row, const Rect&) {
        stopped = stopped || update_progress(int(int64_t(done++) * 0x10000 / total));
        if (stopped)
            return;
        copy_tile(record, column, row, load_tile(plane, column, row));
        if (record.doubled)
            copy_tile(record, column + plane.columns, row, load_tile(record.object->work_plane, column, row));
    });
    end_progress();
}

void save_rect_tiles_to_undo(UndoRecord* record, const Rect& rect)
{
    Rect area;
    if (!record || !mtb_intersect_rect(rect, whole_picture(*record->object), area))
        return;
    if (record->saved_plane)
        save_tiles<uint8_t>(*record, record->saved_plane->plane, area);
    else
        save_tiles<uint32_t>(*record, record->wet_tiles ? record->object->wet.plane : record->object->image, area);
}

// A step that was cancelled while it was saved must not be offered.
static UndoRecord* unless_cancelled(UndoRecord* record)
{
    if (!record || !user_abort)
        return record;
    drop_undo_record(*record);
    return nullptr;
}

UndoRecord* save_undo_rect(Picture& picture, const Rect& rect, int name_index)
{
    UndoRecord* record = new_image_undo_record(picture, false, name_index);
    save_rect_tiles_to_undo(record, rect);
    return unless_cancelled(record);
}

UndoRecord* save_floater_undo(Picture& picture, int name_index)
{
    Picture* floater = image_of(picture.current_cruiser);
    UndoRecord* record = new_floater_undo_record(picture, floater, false, name_index);
    if (record)
        save_rect_tiles_to_undo(record, whole_picture(*floater));
    return unless_cancelled(record);
}

UndoRecord* save_undo_plane(Picture& document, Picture& owner, MaskPlane& plane, int name_index)
{
    UndoRecord* record = new_plane_undo_record(document, owner, plane, name_index);
    save_rect_tiles_to_undo(record, whole_picture(owner));
    return unless_cancelled(record);
}

void mark_undo_wet_layer(UndoRecord* record)
{
    if (!record || record->wet_tiles)
        return;
    record->wet_tiles = true;
    record->saved_wet_paint = record->object->wet.holds_paint;
    record->saved_wet_rect = record->object->wet.active_rect;
}

void keep_wet_layer_in_undo(UndoRecord*& record, const Rect& changed)
{
    if (!record || record->saved_wet_tiles.table || !has_wet_paint(*record->picture, changed))
        return;
    const Picture& document = *record->picture;
    const TiledBuffer& wet = document.wet.plane;
    TiledBuffer& saved = record->saved_wet_tiles;
    if (!reserve_saved_tiles(saved, document.width, document.height)) {
        drop_undo_record(*std::exchange(record, nullptr));
        return;
    }
    for (int row = 0; row < wet.rows; ++row) {
        for (int column = 0; column < wet.columns; ++column) {
            const Tile* paint = tile_entry(wet, column, row).has_content ? load_tile(wet, column, row) : nullptr;
            const TilePin pin(paint);
            if (Tile* copy = paint ? load_tile_to_fill(saved, column, row) : nullptr)
                std::memcpy(copy->pixels, paint->pixels, tile_pixel_bytes);
        }
    }
    record->saved_wet_paint = true;
    record->saved_wet_rect = document.wet.active_rect;
    record = unless_cancelled(record);      // a tile that can't be read cancels the step
}

void keep_paths_in_undo(UndoRecord* record)
{
    if (!record)
        return;
    record->saved_selection = record->object->selection;
    if (record->object == record->picture)      // the step may have hidden it already
        static_cast<ShownSelection&>(*record->saved_selection) = record->shown_selection;
}

void keep_selection_in_undo(UndoRecord* record)
{
    keep_paths_in_undo(record);
    if (record)
        record->selection_saved = true;
}

UndoRecord* save_undo_rect_and_paths(Picture& picture, const Rect* rect_or_null, int name_index)
{
    UndoRecord* record = save_undo_rect(picture, rect_or_null ? *rect_or_null : whole_picture(picture), name_index);
    keep_selection_in_undo(record);
    return record;
}

UndoRecord* save_undo_paths(Picture& picture, int name_index)
{
    if (picture.selection.pixel_selection)
        return save_undo_rect_and_paths(picture, nullptr, name_index);
    UndoRecord* record = begin_undo(picture, undo_outlines, name_index);
    keep_paths_in_undo(record);
    return record;
}

UndoRecord* save_wet_layer_undo_rect(Picture& picture, const Rect& rect, int name_index)
{
    UndoRecord* record = begin_undo(picture, undo_pixels, name_index);
    if (!record)
        return nullptr;
    mark_undo_wet_layer(record);
    save_rect_tiles_to_undo(record, rect);
    return unless_cancelled(record);
}

void note_cruiser_added(UndoRecord* record, Cruiser& object)
{
    if (record)
        record->changes.push_back({.type = UndoChange::added, .object = &object});
}

Owned<Cruiser> note_cruiser_removed(UndoRecord* record, Cruiser& object)
{
    ListLink* neighbor = list_unlink(object);
    if (!record)
        return Owned<Cruiser>(&object);
    record->changes.push_back({.type = UndoChange::removed, .object = &object, .neighbor = neighbor});
    return nullptr;
}

void note_cruiser_moved(UndoRecord* record, Cruiser& object)
{
    if (record)
        record->changes.push_back({.type = UndoChange::moved, .object = &object, .neighbor = object.prev});
}

void note_cruiser_offset(UndoRecord* record, Cruiser& object, int dh, int dv)
{
    if (!record)
        return;
    limit_offset(object, dh, dv);
    record->changes.push_back({.type = UndoChange::offset, .object = &object, .dh = dh, .dv = dv});
}

void note_cruiser_exchange(UndoRecord* record, Cruiser& object, std::function<void()> exchange)
{
    if (record)
        record->changes.push_back({.type = UndoChange::exchanged, .object = &object, .exchange = std::move(exchange)});
}

static std::list<MaskPlane>::iterator find_plane(Picture& owner, const MaskPlane& plane, int& place)
{
    std::list<MaskPlane>& planes = owner.masks.planes;
    auto found = planes.begin();
    for (place = 0; &*found != &plane; ++place)
        ++found;
    return found;
}

void note_mask_added(UndoRecord* record, Picture& owner, MaskPlane& plane)
{
    if (!record)
        return;
    record->object = &owner;
    find_plane(owner, plane, record->mask_place);
}

void note_mask_removed(UndoRecord* record, Picture& owner, MaskPlane& plane)
{
    int place;
    const auto found = find_plane(owner, plane, place);
    if (!record) {
        owner.masks.planes.erase(found);
        return;
    }
    record->object = &owner;
    record->mask_place = place;
    record->kept_mask.splice(record->kept_mask.begin(), owner.masks.planes, found);
}

}  // namespace canvora
