#include "floaters/canvas/resize.h"

#include "fileio/movies/frame_stack.h"
#include "floaters/canvas/canvas_change.h"
#include "floaters/geometry/planes.h"
#include "floaters/geometry/replacing.h"
#include "floaters/geometry/selected_floaters.h"
#include "floaters/transforms/transform_math.h"
#include "floaters/transforms/transformed_floater.h"
#include "foundation/basics/fixed_math.h"
#include "foundation/basics/scaling.h"
#include "foundation/dialogs/messages.h"
#include "picture/compositing/sampling.h"
#include "picture/document/object_selection.h"
#include "picture/document/picture.h"
#include "picture/pixels/resample.h"
#include "picture/undo/undo.h"
#include "platform/files/resources.h"
#include "platform/windows/cursors.h"
#include "script/recorder/playback.h"
#include "script/recorder/recording.h"
#include "script/tokens/command_registry.h"
#include "selection/state/selection_changes.h"
#include "shapes/paths/shape_changes.h"
#include "shell/commands/commands.h"
#include "shell/documents/document_edits.h"
#include "shell/tools/tools.h"

#include <cmath>
#include <utility>

namespace canvora {

constexpr int resize_step = 79, resizing_title = 156;
constexpr int16_t scale_label = 231;

static double scaled(double scale, int length) { return std::floor(scale * length + 0.5); }

static PointMap scaling_by(double scale)
{
    return [factor = real_to_fixed(scale)](FixedPoint& point) {
        point = {scaled_place(point.x, 0, factor), scaled_place(point.y, 0, factor)};
    };
}

static bool resample_plane(const Picture& picture, const Plane& from, const Plane& to)
{
    const bool repeats = picture.tiling.on;
    int rows_read = repeats ? -1 : 0, rows_written = 0;
    const auto read = [&](int row, int column, std::span<uint32_t> out) { read_run(from, row, column, out); };
    const RowSource source = [&](std::span<uint32_t> row) {
        if (repeats)
            read_repeated_run(picture, rows_read, -repeat_margin, row, read);
        else
            read(rows_read, 0, row);
        ++rows_read;
    };
    const RowSink sink = [&](std::span<const uint32_t> row) {
        update_progress(rows_written * fixed_one / to.height);
        return !write_run(to, rows_written++, 0, row);
    };
    begin_progress(mtb_get_indexed_string(general_strings, resizing_title));
    const ResampleResult result =
        (from.is_mask ? resample_top_bytes : resample_rows)(true, {from.height, from.width}, {to.height, to.width},
                                                            source, sink, false,
                                                            repeats ? ImageEdges::repeat : ImageEdges::end);
    end_progress();
    user_abort = false;
    return result == ResampleResult::done;
}

static Owned<Picture> resize_picture(Picture& picture, double scale, const Rect& bounds)
{
    Owned<Picture> result = new_successor(picture, bounds);
    const auto resample = [&](const Plane& from, const Plane& to) { return resample_plane(picture, from, to); };
    if (!result || !for_each_resampled_plane(picture, *result, resample))
        return nullptr;
    map_picture_points(*result, scaling_by(scale));
    scale_feathers(*result, scale);
    scaling_by(scale)(result->view.scroll_origin = picture.view.scroll_origin);
    return result;
}

Owned<Picture> resized_floater(Picture& floater, double scale, Point center)
{
    if (has_pending_transform(floater)) {
        TransformSettings settings = transform_settings_of(floater);
        TransformMatrix& matrix = settings.transform.forwards;
        for (Fixed* value : {&matrix.xx, &matrix.xy, &matrix.yx, &matrix.yy})
            *value = mtb_fixed_mul(*value, real_to_fixed(scale));
        FixedPoint& dest = settings.transform.dest;
        const FixedPoint origin = {center.h * fixed_one, center.v * fixed_one};
        dest = {fixed_add(dest.x, -int64_t(origin.x)), fixed_add(dest.y, -int64_t(origin.y))};
        scaling_by(scale)(dest);
        dest = {fixed_add(dest.x, origin.x), fixed_add(dest.y, origin.y)};
        update_backwards(settings.transform);
        return new_transformed_floater(floater, floater.pending.source, settings);
    }
    const double top = center.v + scaled(scale, floater.bounds.top - center.v);
    const double left = center.h + scaled(scale, floater.bounds.left - center.h);
    const std::optional<Rect> bounds = checked_bounds(top, left, top + std::max(scaled(scale, floater.height), 1.0),
                                                      left + std::max(scaled(scale, floater.width), 1.0));
    return bounds ? resize_picture(floater, scale, *bounds) : nullptr;
}

// Lines grow with what they outline, so that the picture looks the same at its new size.
static void scale_shapes(Picture& document, double scale, UndoRecord* record_or_null)
{
    map_shapes_in(document, document, scaling_by(scale), record_or_null);
    for_each_shape_in(document, [&](Shape& shape) {
        walk_shape(shape, [&](Shape& path) { path.stroke_width = scaled_place(path.stroke_width, 0, real_to_fixed(scale)); });
        compute_shape_bounds(shape);
    });
}

// The selection is hidden by now, but Reselect brings it back.
static void follow_selection(Picture& document)
{
    SelectionState& state = document.selection;
    state.selection_bounds = {};
    if (state.pixel_selection)
        retrace_selection_marquee(nullptr);
    else if (has_active_frisket(state.friskets))
        selection_restored(document, false);
}

static bool scale_document(Picture& document, double scale, float resolution)
{
    const std::optional<Rect> size = checked_bounds(0, 0, scaled(scale, document.height), scaled(scale, document.width));
    if (!size)
        return false;
    mtb_set_cursor(get_cursor(busy_cursor));
    std::vector<Succession> floaters;
    for (Picture* floater : images_in(document)) {
        floaters.push_back({floater, resized_floater(*floater, scale, {})});
        if (!floaters.back().successor)
            return false;
    }
    hide_brush_cursor();
    const UndoRecord* const step_before = newest_undo_record(&document);
    const SelectedNow selected = get_selected_now(document);
    const ShownSelection shown = document.selection;
    deselect_all_floaters(document);
    end_selection(document);
    if (wet_layer_is_in_use(document))
        set_wet_paint(document, false, true);
    Owned<Picture> canvas = resize_picture(document, scale, *size);
    if (!canvas) {
        // The paint becomes wet again, and the selection returns.
        while (newest_undo_record(&document) && newest_undo_record(&document) != step_before)
            perform_undo(true);
        static_cast<ShownSelection&>(document.selection) = shown;
        selection_restored(document, true);
        invalidate_picture_rect(document, whole_picture(document));
        return false;
    }

    UndoRecord* record = begin_undo(document, undo_resize, resize_step);
    if (record) {
        record->selected = selected;
        record->saved_resolution = document.resolution;
        record->shown_selection = shown;
    }
    document.resolution = resolution;
    exchange_canvas(document, std::move(canvas), {scale}, record);
    note_value(record, document, document.tiling.offset);
    document.tiling.offset = to_coordinate(std::lround(document.tiling.offset * scale));
    replace_floaters(document, std::move(floaters), record);
    scale_shapes(document, scale, record);
    follow_selection(document);
    show_new_canvas(document);
    return true;
}

bool resize_document(double scale, float resolution)
{
    if (is_movie(*current_picture))     // all its frames have one size
        return true;
    if (const RecordingPause pause; !scale_document(*current_picture, scale, resolution))
        return false;
    record_command("resize_image", {scale});
    return true;
}

void register_resize()
{
    static constexpr Command commands[] = {{"Resize", [](const CommandArgs&) { resize_image_dialog(); }}};
    static constexpr ScriptCommand script_commands[] = {
        {"resize_image", needs_document | leaves_object, "scale %8.5f",
         {{FieldType::real, {0.01, 100}, value_row(scale_label, 0.01, 100)}},
         [](const PlayedToken& token) { return resize_document(token.real(0), current_picture->resolution); }},
    };
    register_commands(commands);
    register_script_commands(script_commands);
}

}  // namespace canvora
