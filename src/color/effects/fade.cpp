#include "color/effects/effect_list.h"
#include "foundation/dialogs/messages.h"
#include "picture/compositing/wet_rows.h"
#include "picture/document/picture.h"
#include "picture/pixels/color_math.h"
#include "picture/undo/picture_rows.h"
#include "picture/undo/undo.h"
#include "script/recorder/resuming.h"
#include "shell/commands/picture_conditions.h"

#include <array>

// Fade mixes what the last step changed back towards what that step saved. It makes no step of
// its own, so one Undo takes back both.

namespace canvora {

namespace {

constexpr StringId fading_title = {general_strings, 99};

template <class Visit> void visit_saved_tiles(const UndoRecord& record, Visit&& visit)
{
    visit_tiles(whole_picture(*record.object), [&](int column, int row, const Rect& part) {
        if (tile_in_plane(record.saved_tiles, column, row) && tile_entry(record.saved_tiles, column, row).has_content)
            visit(column, row, part);
    });
}

// In the pixels of the record's own picture.
Rect fade_bounds(const UndoRecord& record)
{
    Rect bounds;
    visit_saved_tiles(record, [&](int, int, const Rect& part) { mtb_union_rect(bounds, part, bounds); });
    return bounds;
}

std::optional<Target> find_last_change(bool)
{
    if (!can_fade_last_step(*current_picture))
        return Target{};
    const UndoRecord& record = *newest_undo_record(current_picture);
    const Rect bounds = fade_bounds(record);
    if (mtb_empty_rect(bounds) || (record.wet_tiles && !record.object->wet.plane.table))
        return Target{};
    return Target{.document = current_picture, .picture = record.object, .rect = bounds, .wet = record.wet_tiles};
}

// `pixels` are those of the image or the wet layer, at most a tile's width.
void fade_row(const Target& target, int percent, int row, int column, uint32_t* pixels, int count)
{
    std::array<uint32_t, tile_side> before;
    std::array<uint16_t, tile_side> weights;
    read_row_before_change(*target.picture, row, column, {before.data(), size_t(count)});
    weights.fill(uint16_t(percent * 0.01 * 65535 + 0.5));
    // Where there is no wet paint, none appears; where there was none, the paint fades to white.
    for (int i = 0; target.wet && i < count; ++i)
        before[i] = pixels[i] == 0 ? 0 : before[i] == 0 ? 0xFFFFFF : before[i];
    place_noise(target, row, column);
    mix_run(pixels, before.data(), weights.data(), count);
}

Engine fade_preview_rows(const Values& values, const Target&)
{
    return [percent = values[0].number](const Source& source, const Block& block) {
        const Target& target = source.target;
        for (int y = block.area.top; y < block.area.bottom; ++y) {
            uint32_t wet[tile_side];
            if (target.wet)
                read_tiled_row(target.picture->wet.plane, y, block.area.left, {wet, size_t(block.width())});
            fade_row(target, percent, y, block.area.left, target.wet ? wet : block.row(y), block.width());
            if (target.wet)
                composite_wet_layer_row(block.row(y), wet, block.width(), 1);
        }
    };
}

bool apply_fade(const Values& values, const Target& target)
{
    UndoRecord* record = newest_undo_record(target.document);
    if (!record) {                      // dropped for lack of memory while the dialog was open
        show_message(not_enough_memory);
        return false;
    }
    if (!can_fade_last_step(*target.document))      // a wet brush, chosen meanwhile, has made a step
        return false;
    hold_undo_record(*record);
    const uint32_t failures = tile_failure_count;
    TiledBuffer& plane = target.wet ? target.picture->wet.plane : target.picture->image;
    begin_progress(effect_string(fading_title));
    visit_saved_tiles(*record, [&](int column, int row, const Rect& part) {
        update_progress(row * 0xFFFF / plane.rows);     // can't be cancelled: nothing keeps the pixels before the fade
        const TilePin saved(load_tile(record->saved_tiles, column, row));
        Tile* tile = failures == tile_failure_count ? load_tile_to_change(plane, column, row) : nullptr;
        for (int y = part.top; tile && y < part.bottom; ++y)
            fade_row(target, values[0].number, y, part.left, tile->pixels + y % tile_side * tile_side, rect_width(part));
    });
    end_progress();
    user_abort = false;
    finish_undo_step();
    target.document->history.redo.clear();      // its tiles hold the unfaded pixels
    checkpoint_wanted = true;                   // a replay can fade only what it has done itself
    show_changed_target(target, target.rect);
    return failures == tile_failure_count;
}

}  // namespace

const Effect fade_effect = {
    .command = "Fade",
    .token = {"fade", needs_document | needs_undo, "%d", {{FieldType::word, {0, 100}, value_row(104)}}, play_effect_token},
    .start = {50},
    .dialog = 26,
    .knobs = {{Knob::slider, 4, 0}},
    .prepare = fade_preview_rows,
    .own_target = find_last_change,
    .own_pass = apply_fade,
};

}  // namespace canvora
