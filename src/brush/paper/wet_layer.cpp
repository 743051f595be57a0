/*
 * Dries wet paint into the image and controls when it spreads. Drying composites the wet tiles
 * onto the image and empties the layer. Spreading is left to diffuse_wet_area, which moves
 * unsettled paint only; the code here marks paint as unsettled before or settled after it. These
 * functions share document.wet and do nothing unless it holds paint, and tiles are saved to the
 * undo record before they are written.
 */
#include "brush/paper/wet_layer.h"

#include "brush/settings/brush_settings.h"
#include "foundation/dialogs/adjust_menus.h"
#include "foundation/dialogs/messages.h"
#include "picture/compositing/wet_rows.h"
#include "picture/document/picture.h"
#include "picture/feature_hooks.h"
#include "picture/pixels/color_math.h"
#include "picture/undo/undo.h"
#include "script/recorder/playback.h"
#include "script/recorder/recording.h"
#include "script/tokens/command_registry.h"
#include "shell/commands/commands.h"

#include <algorithm>
#include <utility>

namespace canvora {

static constexpr int dry_step = 65, diffuse_step = 153;     // names of undo steps

static bool has_paint(const Picture& document) { return document.wet.plane.table && document.wet.holds_paint; }

// Drying

void dry_wet_layer(Picture& document, UndoRecord* record_or_null)
{
    if (!has_paint(document))
        return;
    WetLayer& wet = document.wet;
    for (int row = 0; row < wet.plane.rows; ++row) {
        for (int column = 0; column < wet.plane.columns; ++column) {
            if (!tile_entry(wet.plane, column, row).has_content)
                continue;
            Tile* image = save_tile_before_write(record_or_null, document.image, column, row);
            // Keeps the image tile in place while the paint tile is loaded, as both are needed at
            // once.
            const TilePin pin(image);
            const Tile* paint = load_tile(wet.plane, column, row);
            if (image && paint)
                composite_wet_layer_row(image->pixels, paint->pixels, tile_pixels, 1);
        }
    }
    // With a record, the wet tiles move into it whole instead of being copied, and undo can bring
    // them back. Without one they are cleared for good.
    if (record_or_null)
        std::swap(wet.plane, record_or_null->saved_wet_tiles);
    else
        clear_tiled_buffer(wet.plane);
    wet.holds_paint = false;
    document.changed = true;
}

void dry_canvas(Picture& document)
{
    if (!has_paint(document))
        return;
    UndoRecord* record = begin_undo(document, undo_dry, dry_step);
    // The tiles alone don't tell that there was paint or where it lay, so the record notes both.
    // Without a record the canvas is still dried.
    if (record) {
        record->saved_wet_paint = true;
        record->saved_wet_rect = document.wet.active_rect;
    }
    dry_wet_layer(document, record);
    adjust_menus();
}

// Spreading

// In whole tiles: those under the area, and those to its right and below it that paint may come from.
static void settle_paint(Picture& document, Rect area, bool settled, UndoRecord* record)
{
    constexpr int beyond = 4;
    if (mtb_empty_rect(area))
        return;
    area = make_rect(area.top, area.left, std::min(area.bottom + beyond, document.height),
                     std::min(area.right + beyond, document.width));
    const uint32_t bit = settled ? wet_settled : 0;
    // Dry pixels stay 0, since the bit alone would make them count as wet. Settling turns
    // 0x41102030 into 0x43102030, and unsettling turns it back.
    const auto changed = [bit](uint32_t pixel) { return pixel == 0 ? 0 : (pixel & ~wet_settled) | bit; };
    TiledBuffer& plane = document.wet.plane;
    visit_tiles(area, [&](int column, int row, const Rect&) {
        const Tile* old = tile_entry(plane, column, row).has_content ? load_tile(plane, column, row) : nullptr;
        uint32_t changes = 0;
        // Gathers the differences first, so that a tile in which no pixel would change is neither
        // saved for undo nor written.
        for (int i = 0; old && i < tile_pixels; ++i)
            changes |= old->pixels[i] ^ changed(old->pixels[i]);
        if (Tile* tile = changes ? save_tile_before_write(record, plane, column, row) : nullptr)
            std::transform(tile->pixels, tile->pixels + tile_pixels, tile->pixels, changed);
    });
}

Rect diffuse_wet_stroke(Picture& document, const Rect& painted, UndoRecord* record_or_null)
{
    constexpr int most_passes = 20;
    // At 2 pixels a pass, paint gets at most 40 pixels far.
    const int passes = std::min<int>(current_brush.method.wet_diffusion, most_passes);
    if (passes <= 0 || !has_paint(document))
        return {};
    const Rect touched = diffuse_wet_area(document, painted, passes, record_or_null);
    // Settling what was touched keeps the next stroke from spreading this paint again.
    settle_paint(document, touched, true, record_or_null);
    return touched;
}

void run_diffuse(Picture& document)
{
    if (!has_paint(document))
        return;
    Rect area = whole_picture(document), wet;
    if (const Selection selection = query_selection(&document)) {
        // A selection of pixels limits the area by its bounds, any other by its target rectangle.
        const bool pixels = !selection.unmasked && !selection.floating;
        mtb_intersect_rect(area, pixels ? document.selection.selection_bounds : document.selection.target_rect, area);
    }
    mtb_intersect_rect(area, document.wet.active_rect, wet);
    UndoRecord* record = save_wet_layer_undo_rect(document, wet, diffuse_step);
    // Stopping while the layer is being saved ends the command before any paint is changed or
    // recorded. The flag is cleared here, so that it doesn't stop what comes next.
    if (user_abort) {
        user_abort = false;
        return;
    }
    // Paint from earlier strokes is settled and would not move, so it is released for this one
    // pass and settled again below.
    settle_paint(document, area, false, record);
    // A replay is to mix the same pixels.
    const NoisePlace others = noise_place();
    set_noise_place({});
    const Rect touched = diffuse_wet_area(document, area, 1, record);
    // Later users of the noise go on from where they were.
    set_noise_place(others);
    settle_paint(document, touched, true, record);
    invalidate_picture_rect(document, touched);
    document.changed = true;
    record_command("diffuse");
}

// Commands

void register_wet_layer()
{
    static constexpr Command commands[] = {
        {"Dry Canvas",
         [](const CommandArgs&) {
             // Tested here although dry_canvas tests it too, so that a command without effect
             // isn't recorded.
             if (!current_picture || !has_paint(*current_picture))
                 return;
             dry_canvas(*current_picture);
             record_command("dry");
         }},
    };
    register_commands(commands);

    // dry_canvas doesn't record itself, so the menu command does it and the script entry has
    // recorded_again. run_diffuse does record, so its entry goes without that flag. Both rely on
    // needs_document before they use current_picture.
    static constexpr ScriptCommand script_commands[] = {
        {"dry", needs_document | needs_wet_layer | recorded_again, "", {},
         [](const PlayedToken&) {
             dry_canvas(*current_picture);
             return true;
         }},
        {"diffuse", needs_document | needs_wet_layer, "", {},
         [](const PlayedToken&) {
             run_diffuse(*current_picture);
             return true;
         }},
    };
    register_script_commands(script_commands);
    brush_hooks.dry = dry_wet_layer;
    brush_hooks.diffuse = run_diffuse;
}

}  // namespace canvora
