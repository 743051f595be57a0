#include "floaters/geometry/flip.h"

#include "floaters/geometry/planes.h"
#include "floaters/geometry/replacing.h"
#include "floaters/geometry/selected_floaters.h"
#include "foundation/basics/fixed_math.h"
#include "foundation/dialogs/adjust_menus.h"
#include "foundation/dialogs/messages.h"
#include "picture/document/object_list.h"
#include "picture/document/object_selection.h"
#include "picture/document/picture.h"
#include "picture/undo/undo.h"
#include "platform/base/cpu.h"
#include "platform/files/resources.h"
#include "script/recorder/playback.h"
#include "script/recorder/recording.h"
#include "script/tokens/command_registry.h"
#include "selection/floating/floating.h"
#include "selection/masks/mask_steps.h"
#include "shell/commands/commands.h"
#include "shell/documents/committing.h"

#include <utility>

namespace canvora {

namespace {

struct Flip {
    bool horizontal;
    int step_name, progress_title;
    TokenName token;
};
constexpr Flip sideways = {true, 46, 48, "flip_horizontal"}, upside_down = {false, 45, 49, "flip_vertical"};

// `out` gets the pixels of `mirrored`, but for the `kept` bits, which come from `own`.
CANVORA_WIDE_LOOPS void mirror_row(const uint32_t* own, const uint32_t* mirrored, uint32_t* __restrict out, int count,
                                   bool backwards, uint32_t kept)
{
    if (backwards) {
        for (int i = 0; i < count; ++i)
            out[i] = (own[i] & kept) | (mirrored[count - 1 - i] & ~kept);
    } else {
        for (int i = 0; i < count; ++i)
            out[i] = (own[i] & kept) | (mirrored[i] & ~kept);
    }
}

// The two planes may be the same one. Each row of tiles is saved just before it changes, so that
// it is fetched from memory only once.
bool flip_plane(const Plane& from, const Plane& to, const Flip& flip, uint32_t kept, UndoRecord* record_or_null = nullptr)
{
    std::vector<uint32_t> upper(size_t(from.width)), lower(upper), out(upper);
    const auto write = [&](int y, const std::vector<uint32_t>& own, const std::vector<uint32_t>& other) {
        mirror_row(own.data(), (flip.horizontal ? own : other).data(), out.data(), from.width, flip.horizontal, kept);
        return write_run(to, y, 0, out);
    };
    const auto save_tile_row = [&](int y) {
        for (int column = 0; record_or_null && column < to.buffer->columns; ++column)
            save_tile_before_write(record_or_null, *to.buffer, column, y / tile_side);
    };
    begin_progress(mtb_get_indexed_string(general_strings, flip.progress_title));
    bool good = true;
    for (int i = 0, j = from.height - 1; good && i <= j; ++i, --j) {
        if (i % tile_side == 0)
            save_tile_row(i);
        if (i == 0 || (j + 1) % tile_side == 0)
            save_tile_row(j);
        read_run(from, i, 0, upper);
        read_run(from, j, 0, lower);
        good = write(i, upper, lower) && write(j, lower, upper) && !update_progress(2 * i * fixed_one / from.height);
    }
    end_progress();
    return good;
}

PointMap mirror_in(const Rect& rect, const Flip& flip)
{
    const int64_t axis = int64_t(flip.horizontal ? rect.left + rect.right : rect.top + rect.bottom) * fixed_one;
    return [=](FixedPoint& point) {
        Fixed& coordinate = flip.horizontal ? point.x : point.y;
        coordinate = fixed_add(0, axis - coordinate);
    };
}

Owned<Picture> flip_floater(Picture& floater, const Flip& flip)
{
    Owned<Picture> flipped = new_successor(floater, floater.bounds);
    if (!flipped ||
        !for_each_plane(floater, *flipped, [&](const Plane& from, const Plane& to) { return flip_plane(from, to, flip, 0); }))
        return nullptr;
    map_picture_points(*flipped, mirror_in(whole_picture(floater), flip));
    return flipped;
}

// Each image about its own middle, all shapes together about theirs.
bool flip_objects(Picture& document, const Flip& flip)
{
    const std::vector<Picture*> images = selected_images();
    std::vector<Succession> flipped = make_successors(images, [&](Picture& floater) { return flip_floater(floater, flip); });
    if (flipped.size() < images.size())
        return false;
    Rect shapes;
    for_each_selected_object([&](Cruiser& object) {
        if (!group_is_all_images(object))
            mtb_union_rect(shapes, object.bounds, shapes);
    });
    UndoRecord* record = begin_object_undo(document, flip.step_name);
    replace_floaters(document, std::move(flipped), record);
    map_selected_shapes(document, mirror_in(shapes, flip), record);
    finish_object_change(document);
    return true;
}

bool flip_selection(Picture& document, bool rectangular, const Flip& flip)
{
    if (const RecordingPause pause; !float_selection_area(document, rectangular, false))
        return false;
    if (flip_objects(document, flip))
        return true;
    perform_undo(true);
    invalidate_picture_rect(document, whole_picture(document));
    return false;
}

bool flip_stored_mask(Picture& document, const Mask& mask, const Flip& flip)
{
    const MaskStep step = begin_mask_step(document, mask, flip.step_name);
    if (!step)
        return false;
    const Picture& owner = mask.floater ? *mask.floater : document;
    const Plane plane = {&mask.plane->plane, owner.height, owner.width, true};
    flip_plane(plane, plane, flip, 0);
    if (take_back_if_cancelled(document, step.record))
        return false;
    finish_mask_step(document, mask);
    return true;
}

// The top bytes stay, and with them a hidden selection.
bool flip_canvas(Picture& document, const Flip& flip)
{
    UndoRecord* record = new_image_undo_record(document, false, flip.step_name);
    keep_wet_layer_in_undo(record, whole_picture(document));
    if (std::exchange(user_abort, false))
        return false;
    flip_plane(image_plane(document), image_plane(document), flip, top_byte_bits, record);
    if (WetLayer& wet = document.wet; wet.plane.table && wet.holds_paint) {
        const Plane plane = {&wet.plane, document.height, document.width};
        flip_plane(plane, plane, flip, 0);
        Rect& painted = wet.active_rect;
        painted = flip.horizontal
            ? make_rect(painted.top, document.width - painted.right, painted.bottom, document.width - painted.left)
            : make_rect(document.height - painted.bottom, painted.left, document.height - painted.top, painted.right);
    }
    if (take_back_if_cancelled(document, record))
        return false;
    invalidate_picture_rect(document, whole_picture(document));
    document.changed = true;
    adjust_menus();
    return true;
}

bool flip_target(Picture& document, const Flip& flip)
{
    const Mask* mask = get_current_mask(&document);
    Cruiser* object = mask && mask->kind == MaskKind::stored ? nullptr : document.current_cruiser;
    if (object && has_pending_transform(*object) &&
        !(token_is_being_played() ? commit_to_image_floater(*object) : confirm_commit_before_edit(*object)))
        return false;
    mask = get_current_mask(&document);
    if (mask && mask->plane)
        return flip_stored_mask(document, *mask, flip);
    const EffectTarget target = get_effect_target(document);
    if (target.floating)
        return flip_objects(document, flip);
    return query_selection(&document) ? flip_selection(document, target.unmasked, flip) : flip_canvas(document, flip);
}

bool run_flip(const Flip& flip)
{
    if (!current_picture || !flip_target(*current_picture, flip))
        return false;
    record_command(flip.token);
    return true;
}

}  // namespace

bool flip_image_horizontally() { return run_flip(sideways); }
bool flip_image_vertically() { return run_flip(upside_down); }

void register_flip()
{
    static constexpr Command commands[] = {
        {"Flip Horizontal", [](const CommandArgs&) { flip_image_horizontally(); }},
        {"Flip Vertical", [](const CommandArgs&) { flip_image_vertically(); }},
    };
    static constexpr ScriptCommand script_commands[] = {
        {"flip_horizontal", needs_document, "", {}, [](const PlayedToken&) { return flip_image_horizontally(); }},
        {"flip_vertical", needs_document, "", {}, [](const PlayedToken&) { return flip_image_vertically(); }},
    };
    register_commands(commands);
    register_script_commands(script_commands);
}

}  // namespace canvora
