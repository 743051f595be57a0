/*
 * Generates, feathers, inverts and clears a mask or the selection, each as one command on
 * current_picture. A command takes a copy of its mask from mask_to_edit, which first commits a
 * pending transform, then begins an undo step, changes the bytes and finishes and records the
 * step. Where the work can be cancelled, that is checked before finishing, because rows already
 * written have to be taken back through the step's record. The dialogs and the commands share
 * mask_settings, so a choice made once stays for the next run.
 */
#include "selection/masks/mask_edits.h"

#include "brush/cloning/clone_rows.h"
#include "brush/paper/paper.h"
#include "color/active_colors.h"
#include "foundation/dialogs/messages.h"
#include "picture/document/object_selection.h"
#include "picture/document/picture.h"
#include "picture/pixels/luminance.h"
#include "picture/undo/undo.h"
#include "platform/files/resources.h"
#include "script/recorder/recording.h"
#include "selection/floating/floating.h"
#include "selection/masks/mask_dialogs.h"
#include "selection/masks/mask_list.h"
#include "selection/masks/mask_planes.h"
#include "selection/masks/mask_steps.h"
#include "selection/outlines/byte_rows.h"
#include "selection/state/frisket_rendering.h"
#include "selection/state/selection_changes.h"

#include <cstdlib>
#include <optional>
#include <utility>

namespace canvora {

MaskSettings mask_settings;

// Names of undo steps.
constexpr int auto_mask_step = 104, feather_step = 112, clear_mask_step = 142, invert_mask_step = 143;
// These index general_strings, for the progress display.
constexpr int generating_title = 228, inverting_title = 393;

// The mask that a command works on; nothing after a message. It is a copy, since the commands rebuild the list.
static std::optional<Mask> mask_to_edit(Picture& document, bool selection)
{
    // With `selection`, a floater's own transparency goes before the image's selection. If the
    // search or the current mask gives null, the commands go on with a default Mask. An empty
    // optional means that the commit failed, and the callers then return false.
    const Mask* mask = selection ? find_mask_by_kind_index(document, MaskKind::floater, 1) : document.masks.current;
    if (!mask)
        return Mask{};
    mask = commit_owner_of_mask(document, *mask);
    return mask ? std::optional(*mask) : std::nullopt;
}

// Calls `make_row(row, bytes)` for each row of the plane and writes the bytes, until the user cancels.
template <class MakeRow>
static void write_all_rows(const BytePlane& plane, int title, MakeRow&& make_row)
{
    // One buffer serves all rows, so make_row has to fill it completely; what it holds on entry is
    // left from the row before.
    std::vector<uint8_t> bytes(size_t(plane.width));
    begin_progress(mtb_get_indexed_string(general_strings, title));
    for (int row = 0; row < plane.height; ++row) {
        // Progress is a 16.16 fraction: row 32 of 128 gives 0x4000, a quarter. Stopping here
        // leaves the rows above already written and returns nothing, so callers must go on to
        // take_back_if_cancelled.
        if (row % 32 == 0 && update_progress(row * 0x10000 / plane.height))
            break;
        make_row(row, std::span(bytes));
        write_byte_row(plane, row, 0, bytes);
    }
    end_progress();
}

static void invert_bytes(std::span<uint8_t> bytes)
{
    // The same as 255 - byte, so 200 becomes 55, and a second pass restores the row.
    for (uint8_t& byte : bytes)
        byte ^= 255;
}

// Auto Mask and Auto Select

bool mask_source_is_available(MaskSource source)
{
    // The clone's selection counts as a source only while that picture has a pixel selection or an
    // active frisket. Difference and clone luminance need just an open clone source; paper,
    // luminance and current color need none.
    const Picture* clone = clone_source_picture;
    if (source == MaskSource::clone_selection)
        return clone && (clone->selection.pixel_selection || has_active_frisket(clone->selection.friskets));
    return clone || (source != MaskSource::difference && source != MaskSource::clone_luminance);
}

// A null plane writes the selection bytes of `target` itself instead of a stored mask.
static void generate_mask_values(Picture& target, MaskPlane* plane_or_null)
{
    std::vector<uint32_t> own(size_t(target.width)), clone(own.size());
    write_all_rows(bytes_of(target, plane_or_null), generating_title, [&](int row, std::span<uint8_t> bytes) {
        // The result is cut to a byte without clamping, so each value_of must stay within 0 to 255
        // by itself.
        const auto set_all = [&](auto value_of) {
            const uint32_t *pixels = own.data(), *others = clone.data();
            for (size_t x = 0; x < bytes.size(); ++x)
                bytes[x] = uint8_t(value_of(pixels[x], others[x]));
        };
        // Read before this row's bytes are written, since with a null plane they go into the same
        // picture.
        read_tiled_row(target.image, row, 0, own);
        switch (mask_settings.source) {
        case MaskSource::paper:
            read_paper_grain_row(row, 0, bytes);
            break;
        case MaskSource::difference:
            read_clone_source_row(row, 0, clone);
            set_all([](uint32_t pixel, uint32_t other) { return color_distance(pixel, other) / 3; });
            break;
        case MaskSource::clone_selection:
            read_clone_source_row(row, 0, clone);
            // The top byte of the clone's pixel is its mask value: 0x80123456 gives 0x80.
            set_all([](uint32_t, uint32_t other) { return other >> 24; });
            break;
        case MaskSource::luminance:
            set_all([](uint32_t pixel, uint32_t) { return luminance_hundredths(pixel) / 100; });
            break;
        case MaskSource::clone_luminance:
            read_clone_source_pixels(row, 0, clone);
            set_all([](uint32_t, uint32_t other) { return luminance_hundredths(other) / 100; });
            break;
        case MaskSource::current_color:
            // The color is fetched once for each row, not for each pixel. The distance is
            // multiplied by 10 and capped: 12 gives 120, and 26 or more gives 255, so only close
            // matches keep low values.
            set_all([color = current_color()](uint32_t pixel, uint32_t) {
                return std::min(10 * color_distance(pixel, color), 255);
            });
            break;
        }
        // Done after the switch so that it also covers paper grain, which fills the bytes without
        // set_all.
        if (mask_settings.inverted)
            invert_bytes(bytes);
    });
}

// The step of a new plane holds the plane itself, so taking it back removes the plane.
static MaskStep begin_generating(Picture& document, Mask& mask, bool new_plane)
{
    // Overwriting `mask` points the caller's copy at the new plane, so the values are written
    // there. add_stored_mask returns no record, so the newest one is fetched for a later cancel.
    if (new_plane) {
        Mask* added = add_stored_mask(document, document, new_mask_step);
        if (!added)
            return {};
        mask = *added;
        return {true, newest_undo_record(&document)};
    }
    const MaskStep step = begin_mask_step(document, mask, auto_mask_step);
    // A false step means that the user cancelled. A step that goes on without a record is refused
    // here, though inverting and feathering accept it.
    if (!step || step.record)
        return step;
    report_no_room_for_undo();
    return {};
}

bool generate_auto_mask(bool ask, bool selection)
{
    Picture& document = *current_picture;
    // The clone source may be gone since the last run. Falling back before the dialog opens means
    // that it starts from a source that can be used.
    if (!mask_source_is_available(mask_settings.source))
        mask_settings.source = MaskSource::luminance;
    if (ask && !ask_for_mask_source(selection))
        return false;
    std::optional<Mask> edited = mask_to_edit(document, selection);
    if (!edited)
        return false;
    Mask& mask = *edited;
    // Without `selection`, the image's selection is not overwritten; a new stored mask receives
    // the values.
    const MaskStep step = begin_generating(document, mask, !selection && mask.kind == MaskKind::image_selection);
    if (!step)
        return false;
    generate_mask_values(owner_of_mask(document, mask), mask.plane);
    if (take_back_if_cancelled(document, step.record))
        return false;
    if (mask.kind == MaskKind::stored) {
        // `mask` is a copy, so the list's own record is looked up by its plane.
        set_current_mask(document, find_mask_of_plane(document, *mask.plane));      // also deselects
    } else if (mask.kind == MaskKind::image_selection) {
        // Reached only with `selection`, as begin_generating otherwise replaced this kind by a
        // stored mask. Paths and marquee of the former selection don't match the new bytes, so the
        // paths are freed and the marquee is traced anew.
        free_object_paths(document);
        deselect_all_floaters(document);
        retrace_selection_marquee(nullptr);
        set_frisket_draw_mode(MaskMode::inside);
        refresh_selection_controls();
    }
    finish_mask_step(document, mask);
    record_command(selection ? TokenName("generate_selection") : TokenName("generate_mask"),
                   {mask_settings.source, mask_settings.inverted});
    return true;
}

// Feather

static bool feather_selected_pixels(Picture& document)
{
    // Feathering reaches past the old bounds, so undo must save the larger rectangle.
    const Rect bounds = document.selection.selection_bounds, reach = feathered_rect(bounds, mask_settings.feather);
    UndoRecord* record = save_undo_rect_and_paths(document, &reach, feather_step);
    // Reading the flag also clears it, or the next command would take this cancel for its own.
    if (std::exchange(user_abort, false))
        return false;
    const Rect changed = feather_selection_rect(bytes_of(document, nullptr), bounds, mask_settings.feather, true);
    if (take_back_if_cancelled(document, record))
        return false;
    free_object_paths(document);
    clear_floater_target(document);
    retrace_selection_marquee(&changed);
    refresh_selection_controls();
    return true;
}

static bool feather_mask_plane(Picture& document, const Mask& mask)
{
    const MaskStep step = begin_mask_step(document, mask, feather_step);
    if (!step)
        return false;
    Picture& owner = owner_of_mask(document, mask);
    feather_selection_rect(bytes_of(owner, mask.plane), whole_picture(owner), mask_settings.feather, true);
    return !take_back_if_cancelled(document, step.record);
}

bool run_feather_mask(bool ask, bool selection)
{
    Picture& document = *current_picture;
    if (ask && !ask_for_feather(selection))
        return false;
    const std::optional<Mask> edited = mask_to_edit(document, selection);
    if (!edited)
        return false;
    const Mask& mask = *edited;
    const bool of_image = mask.kind == MaskKind::image_selection;
    // Feathering a mask leaves the image's selection alone, and an empty selection has nothing to
    // feather. Both count as success, but no step is made and nothing is recorded.
    if (of_image && (!selection || mtb_empty_rect(document.selection.selection_bounds)))
        return true;
    if (!(of_image ? feather_selected_pixels(document) : feather_mask_plane(document, mask)))
        return false;
    finish_mask_step(document, mask);
    record_command(selection ? TokenName("feather_selection") : TokenName("feather_mask"), {mask_settings.feather});
    return true;
}

// Invert and Clear

bool invert_mask()
{
    Picture& document = *current_picture;
    const std::optional<Mask> edited = mask_to_edit(document, false);
    if (!edited)
        return false;
    const Mask& mask = *edited;
    if (mask.kind == MaskKind::image_selection)
        return true;
    const MaskStep step = begin_mask_step(document, mask, invert_mask_step);
    if (!step)
        return false;
    const BytePlane plane = bytes_of(owner_of_mask(document, mask), mask.plane);
    write_all_rows(plane, inverting_title, [&](int row, std::span<uint8_t> bytes) {
        // The row is read into the buffer that write_all_rows writes back, so it is inverted in
        // place.
        read_byte_row(plane, row, 0, bytes);
        invert_bytes(bytes);
    });
    if (take_back_if_cancelled(document, step.record))
        return false;
    finish_mask_step(document, mask);
    record_command("invert_the_mask");
    return true;
}

bool clear_mask()
{
    Picture& document = *current_picture;
    const std::optional<Mask> edited = mask_to_edit(document, false);
    if (!edited)
        return false;
    const Mask& mask = *edited;
    if (!begin_mask_step(document, mask, clear_mask_step))
        return false;
    // The plane is tested first because a mask stored with a floater has both pointers, and
    // clearing it must not touch the floater's transparency.
    if (mask.plane) {
        clear_stored_mask_rect(mask, whole_picture(owner_of_mask(document, mask)));
    } else if (mask.floater) {
        make_floater_opaque(document);
        load_object_settings();
    } else {
        deselect_all_floaters(document);
        clear_pixel_selection();
        refresh_selection_controls();
    }
    finish_mask_step(document, mask);
    record_command("clear_the_mask");
    return true;
}

}  // namespace canvora
