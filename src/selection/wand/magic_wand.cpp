/*
 * Turns clicks and changes of settings into a selection, in the picture itself or in a mask plane.
 * take_wand_click puts the earlier colors and the new click into `wand`; apply_magic_wand then
 * opens or continues an undo step, removes the last result, marks a region by the combined colors,
 * writes it and shows it. set_wand_options takes the same path with the stored click. The run is
 * tied to one document and to undo_step_serial.
 */
#include "selection/wand/magic_wand.h"

#include "foundation/dialogs/adjust_menus.h"
#include "foundation/dialogs/messages.h"
#include "picture/document/object_selection.h"
#include "picture/document/picture.h"
#include "picture/undo/undo.h"
#include "platform/files/resources.h"
#include "platform/windows/cursors.h"
#include "script/recorder/recording.h"
#include "selection/state/selection_changes.h"
#include "selection/wand/wand_selection.h"
#include "shell/commands/announcements.h"

#include <algorithm>

namespace canvora {

WandSettings wand_settings;

namespace {

constexpr int wand_undo_name = 252, wand_mask_name = 567, no_wand_mask = 591;

struct WandState {
    const Picture* document = nullptr;  // where the run of clicks goes on; only compared, as it may have been closed
    uint32_t step = 0;                  // undo_step_serial after the last one; any other change ends the run
    ColorCube picked;                   // the colors of the clicks before the last, grown by their tolerance
    WandClick click;
    bool has_result = false;            // the destination holds its selection, and its undo step may go on
    Rect result_rect;
};
WandState wand;

int rounded(Fixed value) { return (value + fixed_one / 2) >> 16; }

void store_settings(const WandSettings& settings)
{
    wand_settings = settings;
    // Tolerance and feather become whole numbers, so 8.5 is stored as 9, and settings that round
    // alike compare equal.
    wand_settings.tolerance = rounded(std::clamp(settings.tolerance, 0, 64 * fixed_one)) * fixed_one;
    wand_settings.feather = rounded(std::clamp(settings.feather, 0, 255 * fixed_one)) * fixed_one;
    show_wand_settings();
}

// Only the last click is grown here, by the present tolerance; the colors in `picked` keep the
// tolerance they were grown with. `picked` itself isn't changed, so the result can be made again
// after each change of settings.
ColorCube colors_of_all_clicks()
{
    ColorCube last = wand.click.colors, all = wand.picked;
    dilate_color_cube(last, rounded(wand_settings.tolerance));
    combine_color_cubes(last, all, wand.click.subtract);
    return all;
}

Mask* find_wand_mask(Picture& document)
{
    const auto found = std::ranges::find_if(document.masks.list, [](const Mask& mask) {
        return mask.kind == MaskKind::stored && mask.plane->made_by_wand;
    });
    return found == document.masks.list.end() ? nullptr : &*found;
}

// Whether the user still sees what the run has made. A script tells by itself which clicks belong together.
bool result_is_shown()
{
    const bool into_mask = wand_settings.destination == WandDestination::mask;
    return wand_run_goes_on() &&
           (into_mask ? find_wand_mask(*current_picture) != nullptr : marquee_is_seen(current_picture->selection));
}

// Null after a message. Making the plane begins the wand's undo step.
MaskPlane* ensure_wand_mask_plane(Picture& document)
{
    if (const Mask* mask = find_wand_mask(document))
        return mask->plane;
    MaskPlane* plane = new_mask_plane(document, document, mtb_get_indexed_string(general_strings, wand_mask_name));
    if (!plane) {
        show_message(no_wand_mask);
        return nullptr;
    }
    plane->made_by_wand = true;
    add_mask_record(document, document, MaskKind::stored, plane->name, plane);
    note_mask_added(begin_undo(document, undo_mask_added, wand_undo_name), document, *plane);
    // Lets the first result join the undo record just begun. The empty rectangle tells
    // clear_last_result that the wand has written nothing here yet.
    wand.has_result = true;
    wand.result_rect = {};
    return plane;
}

// Shows the wand's mask only while the wand writes there.
void show_destination(Picture& document)
{
    Mask* mask = find_wand_mask(document);
    const bool into_mask = wand_settings.destination == WandDestination::mask;
    // When the wand writes to the selection, another current mask stays current; only the wand's
    // own gives way to the first in the list.
    if (mask && (into_mask || mask == get_current_mask(&document)))
        set_current_mask(document, into_mask ? mask : &document.masks.list.front());
    if (mask)
        set_mask_visible(document, *mask, into_mask);
}

// Returns the record that takes the changed tiles; null if there is none or none is needed.
UndoRecord* open_wand_undo_step(Picture& document, const FillTarget& target)
{
    UndoRecord* record = newest_undo_record(&document);
    // The newest record is continued only if it is the wand's, belongs to a result of this run,
    // and nothing has been undone since. This keeps a run of clicks one step.
    if (wand.has_result && record && record->name_index == wand_undo_name && document.history.redo.empty()) {
        if (record->code == undo_mask_added && target.plane)
            return nullptr;             // Undo takes the whole plane away
        if (record->code == undo_pixels && record->saved_plane == target.plane) {
            hold_undo_record(*record);
            return record;
        }
    }
    if (target.plane) {
        record = new_plane_undo_record(document, document, *target.plane, wand_undo_name);
        target.plane->made_by_wand = true;      // also after this change
    } else {
        record = new_image_undo_record(document, false, wand_undo_name);
    }
    keep_selection_in_undo(record);
    return record;
}

// Must run before write_result, which replaces wand.result_rect, the area to clear in a mask.
// Returns false when the user cancelled or a tile could not be changed.
bool clear_last_result(UndoRecord* record, const FillTarget& target)
{
    Picture& document = *target.picture;
    if (!target.plane) {
        save_rect_tiles_to_undo(record, document.selection.selection_bounds);
        if (!user_abort)
            clear_pixel_selection();
        return !user_abort;
    }
    // Without a result of this run the mask may hold anything, so the whole plane is reset;
    // otherwise the last rectangle is enough. Setting all bits gives a top byte of 255, not
    // selected.
    Rect area = whole_picture(document);
    if (wand.has_result)
        mtb_intersect_rect(area, wand.result_rect, area);
    bool complete = true;
    visit_tiles(area, [&](int, int, const Rect& part) {
        complete &= change_tile_part(record, target, part, [](int, int, std::span<uint32_t> pixels) {
            std::ranges::fill(pixels, ~0u);
        });
    });
    invalidate_picture_rect(document, area);
    return complete;
}

bool write_result(UndoRecord* record, const FillTarget& target)
{
    const Picture& document = *target.picture;
    const SoftCube cube = build_soft_cube(colors_of_all_clicks(), rounded(wand_settings.feather));
    MarkedRegion region(document.height, document.width);
    Rect limit = whole_picture(document);
    // With a rectangle, the point must still lie in the picture. If it doesn't, or if the
    // rectangle misses the picture, no pixel is marked.
    if (!wand.click.in_rectangle)
        seed_fill_region(region, wand.click.point, limit, cube_test(document, cube));
    else if (mtb_point_in_rect(wand.click.point, limit) && mtb_intersect_rect(limit, wand.click.rectangle, limit))
        mark_passing_pixels(region, limit, cube_test(document, cube));
    wand.has_result = true;
    wand.result_rect = region.bounds;
    return apply_wand_to_region(record, target, region, cube) &&
           (!wand_settings.antialias || antialias_wand_edge(record, target, region.bounds, cube));
}

void show_result(const FillTarget& target)
{
    Picture& document = *target.picture;
    invalidate_picture_rect(document, wand.result_rect);
    if (target.plane) {
        set_marquee_visible(false);
    } else if (!mtb_empty_rect(wand.result_rect)) {
        retrace_selection_marquee(&wand.result_rect);
        set_target_rect(document, wand.result_rect);
        set_and_record_frisket_draw_mode(MaskMode::inside);
    }
    finish_object_change(document);
    refresh_selection_controls();
}

bool apply_magic_wand()
{
    Picture& document = *current_picture;
    FillTarget target = {&document};
    // The plane comes first, because making one begins the undo step that open_wand_undo_step then
    // finds. For the selection target.plane stays null, and the functions below choose their way
    // by that.
    if (wand_settings.destination == WandDestination::mask && !(target.plane = ensure_wand_mask_plane(document)))
        return false;
    mtb_set_cursor(get_cursor(busy_cursor));
    UndoRecord* record = open_wand_undo_step(document, target);
    deselect_all_floaters(document);
    show_destination(document);
    // A cancel left over from earlier must not stop this run.
    user_abort = false;
    const bool done = clear_last_result(record, target) && write_result(record, target);
    if (done) {
        show_result(target);
    } else {
        // After a cancel no message appears, and the flag is cleared again.
        if (!std::exchange(user_abort, false))
            show_message(not_enough_memory);
        if (record)
            perform_undo(true);
        // The next attempt then doesn't continue an old undo step.
        wand.has_result = false;
        invalidate_picture_rect(document, whole_picture(document));
    }
    // Read last, since the work above can change the serial; with an earlier value the wand's own
    // step would end its run.
    wand.step = undo_step_serial;
    adjust_menus();
    mtb_init_cursor();
    return done;
}

}  // namespace

bool wand_run_goes_on() { return current_picture && wand.document == current_picture && wand.step == undo_step_serial; }

bool set_wand_options(const WandSettings& settings)
{
    // Asked before the settings are stored, because the answer depends on the old destination.
    const bool was_shown = result_is_shown();
    const WandSettings before = wand_settings;
    store_settings(settings);
    // The new place holds no result of this run, so the wand must open another undo step there and
    // can't rely on the old rectangle.
    if (wand_settings.destination != before.destination)
        wand.has_result = false;
    record_in_each(put_wand_options);
    // The comparison follows the rounding: 8.2 given when 8 is set changes nothing, and no new
    // selection is made.
    return !was_shown || wand_settings == before || apply_magic_wand();
}

void put_wand_options(Recording& recording)
{
    const WandSettings& now = wand_settings;
    put_command(recording, "magic_wand_options", {now.tolerance, now.feather, now.antialias, now.destination});
}

void show_wand_settings()
{
    announce_fixed("Wand Color Feather", wand_settings.feather);
    announce_fixed("Wand Tolerance", wand_settings.tolerance);
    announce_state("Wand Antialias", wand_settings.antialias);
    announce_int("Wand Destination", int(wand_settings.destination));
}

bool take_wand_click(const WandClick& click, const WandSettings& settings)
{
    if (!wand_run_goes_on())
        reset_magic_wand();
    // Must come before the new click and settings are stored, since it grows the previous click by
    // the previous tolerance. After a reset the previous click is empty and adds no colors.
    wand.picked = click.additive ? colors_of_all_clicks() : ColorCube{};
    wand.click = click;
    wand.document = current_picture;
    store_settings({settings.tolerance, settings.feather, settings.antialias, wand_settings.destination});
    // Follows store_settings, because the recorded block takes its tolerance, feather and
    // antialias from wand_settings.
    record_wand_down(click);
    return apply_magic_wand();
}

const WandClick* last_wand_click() { return result_is_shown() ? &wand.click : nullptr; }

void reset_magic_wand() { wand = {}; }

std::vector<uint8_t> store_wand_run()
{
    if (!wand_run_goes_on())
        return {};
    const std::vector<uint8_t> picked = pack_color_cube_cells(wand.picked);
    ByteWriter out;
    write_u32(out, uint32_t(picked.size()));
    write_bytes(out, picked);
    write_bytes(out, pack_wand_click(wand.click, wand_settings));
    return out.bytes;
}

void resume_wand_run(std::span<const uint8_t> stored)
{
    reset_magic_wand();
    ByteReader in{stored};
    const uint32_t size = read_u32(in);
    const std::optional<ColorCube> picked = unpack_color_cube_cells(read_bytes(in, size));
    WandClick click;
    WandSettings settings;              // they came back with the brush
    // has_result stays false, so the next click opens a new undo step and, in a mask, clears the
    // whole plane. Damaged bytes leave the wand reset.
    if (!in.failed && picked && unpack_wand_click(in.rest, click, settings))
        wand = {.document = current_picture, .step = undo_step_serial, .picked = *picked, .click = click, .result_rect = {}};
}

}  // namespace canvora
