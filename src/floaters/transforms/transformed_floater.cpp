/*
 * Renders floaters through their pending transforms and puts the results into the document.
 * Starting, changing or committing a transform builds a successor from the shared source rather
 * than from the last rendering, so repeated changes don't add up their losses. The successor is
 * complete, with pixels, masks, points and outline, before an undo step begins, and a failure
 * leaves the document as it was. Callers give transforms in document coordinates, while a floater
 * stores its own relative to its top left. Rendering goes block by block: each floater pixel is
 * traced back to a source point, sampled there, and then given its coverage.
 */
#include "floaters/transforms/transformed_floater.h"

#include "floaters/geometry/planes.h"
#include "floaters/geometry/replacing.h"
#include "floaters/geometry/selected_floaters.h"
#include "floaters/transforms/transform_math.h"
#include "floaters/transforms/transform_scripts.h"
#include "floaters/transforms/transform_source.h"
#include "foundation/basics/fixed_math.h"
#include "foundation/dialogs/messages.h"
#include "picture/compositing/visible_colors.h"
#include "picture/document/object_selection.h"
#include "picture/document/picture.h"
#include "picture/undo/undo.h"
#include "platform/base/cpu.h"
#include "platform/windows/cursors.h"
#include "script/recorder/recording.h"
#include "selection/outlines/frisket_geometry.h"
#include "selection/outlines/frisket_tree.h"

namespace canvora {

// Wraps, so that moving there and back is exact.
static void move_dest(FloaterTransform& transform, int dh, int dv)
{
    transform.dest = {Fixed(transform.dest.x + int64_t(dh) * fixed_one), Fixed(transform.dest.y + int64_t(dv) * fixed_one)};
}

// Undoes the shift of set_pending_transform: with the floater's left at 40, a stored dest x of 10
// comes out as 50. Being relative, the stored transform stays right when the bounds move.
TransformSettings transform_settings_of(const Picture& floater)
{
    TransformSettings settings = floater.pending.settings;
    move_dest(settings.transform, floater.bounds.left, floater.bounds.top);
    return settings;
}

// The floater must have its final bounds by now, as they are what the shift is taken from.
void set_pending_transform(Picture& floater, std::shared_ptr<TransformSource> source, TransformSettings settings)
{
    move_dest(settings.transform, -floater.bounds.left, -floater.bounds.top);
    floater.pending = {std::move(source), settings};
}

// Level 0 gives its size even while its picture is still in the file.
static Rect bounds_from(const TransformSource& source, const FloaterTransform& transform)
{
    return transformed_bounds(source.levels[0].height, source.levels[0].width, transform);
}

bool is_possible_transform(const TransformSource& source, const FloaterTransform& transform)
{
    return is_invertible(transform) && !mtb_empty_rect(bounds_from(source, transform));
}

// Rendering. Transforms count from the floater's top left here.

// Returns the level of a pyramid to render from, and changes the transform to start from that level.
static size_t choose_level(const TransformSource& source, FloaterTransform& transform)
{
    TransformMatrix &forwards = transform.forwards, &backwards = transform.backwards;
    // The longer of the two steps that one source pixel makes on the floater, so that neither
    // direction is rendered from too few pixels.
    const Fixed scale = std::max(fixed_hypot(forwards.xx, forwards.yx), fixed_hypot(forwards.xy, forwards.yy));
    size_t level = 0;
    // With enough levels, a scale of 0.2 grows to 0.4, 0.8 and 1.6, which stops at level 3, and
    // level 2 is used at 0.8. A scale of 0.5 still uses level 0.
    while (level + 1 < source.levels.size() && scale << level < fixed_one)
        ++level;
    level -= level > 0;         // the one before is still reduced
    const int factor = 1 << level;
    // One pixel of the level stands for `factor` source pixels, so at level 2 a forward 0.2
    // becomes 0.8 and a backward 5 becomes 1.25. The dest lies on the floater and stays. The
    // products fit, since a level above 0 was chosen with its scale still below 1.
    forwards = {forwards.xx * factor, forwards.xy * factor, forwards.yx * factor, forwards.yy * factor};
    backwards = {backwards.xx >> level, backwards.xy >> level, backwards.yx >> level, backwards.yy >> level};
    transform.source = {transform.source.x >> level, transform.source.y >> level};
    return level;
}

// Walks from the center of the floater's first pixel.
CANVORA_WIDE_LOOPS static void find_source_points(FixedPoint first, TransformMatrix step, Block& block)
{
    const int width = rect_width(block.area);
    // Far points are held at the ends of the range, as wrapping could bring them back inside the
    // source.
    const auto limited = [](int64_t value) {
        return Fixed(std::min<int64_t>(std::max<int64_t>(value, lowest_block_point), INT32_MAX));
    };
    for (int row = 0; row < rect_height(block.area); ++row) {
        const int64_t left = block.area.left, top = block.area.top + row;
        // Each row is worked out from the floater's first pixel instead of from a neighbouring
        // block, so blocks don't depend on their order. With step.xx at 2, column 64 starts 128
        // source pixels further right.
        int64_t x = first.x + left * step.xx + top * step.xy, y = first.y + left * step.yx + top * step.yy;
        Fixed* __restrict xs = &block.x[size_t(row * width)];
        Fixed* __restrict ys = &block.y[size_t(row * width)];
        for (int column = 0; column < width; ++column, x += step.xx, y += step.yx) {
            xs[column] = limited(x);
            ys[column] = limited(y);
        }
    }
}

// Two opposite edges of an opaque source, which fade over one pixel of the floater.
struct SoftEdges {
    Fixed slope = 0;            // of the coverage, for each source pixel
    int64_t half = 0, length = 0;

    // `half` is half a floater pixel measured in source pixels. At scale 2 with square axes the
    // slope is 2 and `half` is 0.25. Slanted axes bring opposite edges closer together than the
    // scale tells, which `squareness` corrects.
    SoftEdges(Fixed scale, Fixed squareness, int pixels)
        : slope(mtb_fixed_mul(scale, squareness)), half(mtb_fixed_div(fixed_one, slope) / 2),
          length(int64_t(pixels) * fixed_one) {}

    Fixed coverage(Fixed at) const
    {
        // Coverage rises from 0 at -half through one half on the edge to full at +half, and falls
        // likewise at the far edge. With slope 2, a point 0.125 inside gets 2 * 0.375 = 0.75.
        const int64_t value = at < half ? (slope * (at + half) + 0x8000) >> 16
                            : at > length - half ? fixed_one - ((slope * (at - length + half) + 0x8000) >> 16) : fixed_one;
        return Fixed(std::clamp<int64_t>(value, 0, fixed_one));
    }
    bool covers(Fixed at) const { return at >= half && at <= length - half; }
};

static std::array<SoftEdges, 2> soft_edges_of(const Plane& source, const TransformMatrix& m)
{
    const Fixed x_scale = fixed_hypot(m.xx, m.yx), y_scale = fixed_hypot(m.xy, m.yy);
    // The cross product of the two axes at unit length. Any plain rotation gives 1, and axes 30
    // degrees apart give 0.5, which doubles the width of the fade in source pixels.
    const int64_t sine = int64_t(mtb_fixed_mul(mtb_fixed_div(m.xx, x_scale), mtb_fixed_div(m.yy, y_scale))) -
                         mtb_fixed_mul(mtb_fixed_div(m.yx, x_scale), mtb_fixed_div(m.xy, y_scale));
    const Fixed squareness = fixed_add(0, std::abs(sine));      // a mirror makes it negative
    return {SoftEdges(x_scale, squareness, source.width), SoftEdges(y_scale, squareness, source.height)};
}

// Gives each pixel the top byte of its coverage. `clear` is that of no coverage.
static void cover_block(const std::array<SoftEdges, 2>& edges, uint32_t clear, Block& block)
{
    const size_t count = size_t(block.count), width = size_t(rect_width(block.area));
    const uint32_t opaque = clear ^ top_byte_bits;
    const auto covers = [&](size_t i) { return edges[0].covers(block.x[i]) && edges[1].covers(block.y[i]); };
    // The points of a block form a parallelogram and the fully covered area is a rectangle, so
    // when the four corners are inside, all points between them are too.
    if (covers(0) && covers(width - 1) && covers(count - width) && covers(count - 1)) {
        for (size_t i = 0; i < count; ++i)
            block.pixels[i] = (block.pixels[i] & color_bits) | opaque;
        return;
    }
    for (size_t i = 0; i < count; ++i) {
        // Half coverage makes 128 and full coverage 255. The XOR turns this round where `clear`
        // has its top byte set: 128 becomes 127, and full coverage 0.
        const uint32_t coverage = uint32_t(fixed_mul(edges[0].coverage(block.x[i]), edges[1].coverage(block.y[i])));
        block.pixels[i] = (block.pixels[i] & color_bits) | ((coverage * 255 + 0x8000) >> 16 << 24 ^ clear);
    }
}

static void cover_block_sharply(const Plane& source, uint32_t clear, Block& block)
{
    const uint32_t width = uint32_t(source.width * fixed_one), height = uint32_t(source.height * fixed_one);
    for (size_t i = 0; i < size_t(block.count); ++i) {
        // A negative coordinate becomes a huge unsigned number, so one comparison checks both
        // ends.
        const bool inside = (uint32_t(block.x[i]) < width) & (uint32_t(block.y[i]) < height);
        block.pixels[i] = (block.pixels[i] & color_bits) | (inside ? clear ^ top_byte_bits : clear);
    }
}

static bool render_plane(const Plane& from, const Plane& to, const TransformSettings& settings, uint32_t clear)
{
    const FloaterTransform& transform = settings.transform;
    const FixedPoint first = inverse_transform_point(transform, {fixed_one / 2, fixed_one / 2});
    const bool bilinear = settings.interpolation != 0, soft = bilinear && !settings.retain_mask;
    const std::array<SoftEdges, 2> edges = soft_edges_of(from, transform.forwards);
    // The fade reaches `half` beyond the source, and pixels there need colors too. A source 10
    // pixels wide with `half` at 0.25 is sampled from -0.25 to 10.25.
    const int64_t beside = soft ? edges[0].half : 0, above = soft ? edges[1].half : 0;
    const Sampling sampling = {bilinear, -beside, -above, edges[0].length + beside, edges[1].length + above, clear};
    return render_blocks(to, false, [&](Block& block) {
        find_source_points(first, transform.backwards, block);
        const bool any_inside = sample_block(from, sampling, block);
        if (any_inside && soft)
            cover_block(edges, clear, block);
        else if (any_inside && !settings.retain_mask)
            cover_block_sharply(from, clear, block);
    });
}

// The source's masks are those of the floater, in their order, unless the user has deleted some since.
static bool render_masks(Picture& floater)
{
    Picture* source = floater.pending.source->levels[0].picture.get();
    // Taken afresh from the floater, because masks come from level 0 and the transform adapted by
    // choose_level would be wrong for them. Retaining keeps the sampled values from being replaced
    // by coverage.
    TransformSettings settings = floater.pending.settings;
    settings.retain_mask = true;
    size_t index = 0;
    for (MaskPlane& mask : floater.masks.planes) {
        const Plane to = {&mask.plane, floater.height, floater.width, true};
        std::list<MaskPlane> none;
        std::list<MaskPlane>& planes = source ? source->masks.planes : none;
        // Equal counts pair the masks by position, which still works after one was renamed.
        // Otherwise the name decides, and a mask that finds no partner is filled without a source.
        const auto original = planes.size() == floater.masks.planes.size() ? std::next(planes.begin(), long(index++))
                                                                           : std::ranges::find(planes, mask.name,
                                                                                               &MaskPlane::name);
        if (!(original == planes.end() ? copy_plane_shifted({}, to, 0, 0, unselected)
                                       : render_plane({&original->plane, source->height, source->width, true},
                                                      to, settings, unselected)))
            return false;
    }
    return true;
}

static bool render_transformed_floater(Picture& floater)
{
    mtb_set_cursor(get_cursor(busy_cursor));
    // Counted over the whole rendering, so that a tile failure fails it even if each call returned
    // true.
    const uint32_t failures = tile_failure_count;
    TransformSource& source = *floater.pending.source;
    // A copy, since choose_level changes the transform to suit the level, while the floater must
    // keep the one for level 0.
    TransformSettings settings = floater.pending.settings;
    Picture* level = load_pyramid_level(source, choose_level(source, settings.transform));
    return level && render_plane(image_plane(*level), image_plane(floater), settings, clear_top_byte(floater)) &&
           render_masks(floater) && failures == tile_failure_count;
}

static void rebuild_transformed_outline(Picture& floater)
{
    const auto& [source, settings] = floater.pending;
    const PyramidLevel& full = source->levels[0];
    SelectionState& state = floater.selection;
    state.pixel_selection = settings.retain_mask && full.picture && full.picture->selection.pixel_selection;
    // A single picture passes on its own outlines, moved point by point. A pyramid, or a mask that
    // isn't retained, gets the four corners of the source as a closed polygon instead.
    if (settings.retain_mask && !source->is_pyramid) {
        state.friskets = full.picture->selection.friskets;
        for (Frisket& frisket : state.friskets)
            for_each_frisket_point(frisket, [&](FixedPoint& point) {
                point = transform_point(floater.pending.settings.transform, point);
            });
        return;
    }
    const std::array<FixedPoint, 4> corners = transformed_corners(full.height, full.width, settings.transform);
    Frisket outline;
    outline.flags = frisket_active | frisket_selected;
    outline.polygon = {corners[0], corners[1], corners[2], corners[3], corners[0]};
    outline.name = new_frisket_name();
    update_frisket_bounds(outline);
    state.friskets = {outline};
}

Owned<Picture> new_transformed_floater(const Picture& model, std::shared_ptr<TransformSource> source,
                                       const TransformSettings& settings)
{
    if (!is_possible_transform(*source, settings.transform)) {
        show_message(is_invertible(settings.transform) ? impossible_size : impossible_transform);
        return nullptr;
    }
    Owned<Picture> floater = new_successor(model, bounds_from(*source, settings.transform));
    if (!floater)
        return nullptr;
    // Comes after the bounds are set and before rendering, which reads everything from `pending`.
    // The local `source` is empty afterwards.
    set_pending_transform(*floater, std::move(source), settings);
    floater->look.floater_mask_on = true;       // else the corners around it would be black
    if (!render_transformed_floater(*floater)) {
        user_abort = false;
        return nullptr;
    }
    // Annotations may have been added to the rendering, so they come from there.
    floater->selection.friskets.clear();
    // Each point goes back to the source through the model's transform and on through the new one.
    // For unscaled transforms with source point 0, whose dest x changes from 10 to 25, a point at
    // 12 goes to 2 and then to 27.
    map_picture_points(*floater, [&](FixedPoint& point) {
        point = transform_point(floater->pending.settings.transform,
                                inverse_transform_point(model.pending.settings.transform, point));
    });
    rebuild_transformed_outline(*floater);
    return floater;
}

// Renders once more, even if the preview used another interpolation. The source is let go last, as
// the rendering needs it.
Owned<Picture> new_committed_floater(const Picture& floater)
{
    TransformSettings settings = transform_settings_of(floater);
    settings.interpolation = 1;
    Owned<Picture> plain = new_transformed_floater(floater, floater.pending.source, settings);
    if (plain)
        plain->pending = {};
    return plain;
}

void render_inverted_mask(Picture& floater, UndoRecord* record)
{
    const std::shared_ptr<Picture> rendering =
        has_pending_transform(floater) ? new_transformed_floater(floater, floater.pending.source, transform_settings_of(floater))
                                       : nullptr;
    if (!rendering)
        return;
    // A swap is its own inverse, so the same call serves for undoing and redoing. The copied
    // pointer keeps the other pixels alive as long as the step does, but the floater is held by
    // reference.
    const auto exchange = [&floater, rendering] { std::swap(floater.image, rendering->image); };
    exchange();
    note_cruiser_exchange(record, floater, exchange);
}

// Commands

static bool replace_in_step(Picture& floater, Owned<Picture> successor_or_null, int step_name)
{
    // Checked before begin_object_undo, so a failed rendering leaves no empty undo step.
    if (!successor_or_null)
        return false;
    Picture& document = *current_picture;
    replace_floater(document, floater, std::move(successor_or_null), begin_object_undo(document, step_name));
    finish_object_change(document);
    return true;
}

bool start_free_transform()
{
    Picture* floater = current_picture ? image_of(current_picture->current_cruiser) : nullptr;
    if (!floater || has_pending_transform(*floater))
        return true;
    // Undo can bring the floater back to be painted on, while copies elsewhere still need their source.
    Owned<Picture> source = copy_floater(*floater);
    if (!source)
        return false;
    source->annotations.clear();
    // A floater that shows its mask keeps its shape; otherwise the whole rectangle becomes opaque.
    // The shift to the floater's corner makes the first rendering appear in place.
    TransformSettings settings{.transform = {}, .retain_mask = floater->look.floater_mask_on};
    move_dest(settings.transform, floater->bounds.left, floater->bounds.top);
    if (!replace_in_step(*floater, new_transformed_floater(*floater, new_transform_source(std::move(source)), settings),
                         free_transform_step))
        return false;
    record_command("free_transform");
    return true;
}

bool update_transformed_floater(Cruiser& object, const TransformSettings& settings, int step_name)
{
    // This check comes first because the object may not be an image at all.
    if (!has_pending_transform(object))
        return true;
    Picture& floater = *image_of(&object);
    if (!replace_in_step(floater, new_transformed_floater(floater, floater.pending.source, settings), step_name))
        return false;
    record_set_transform(settings);
    return true;
}

bool commit_free_transform(Cruiser& object)
{
    if (!has_pending_transform(object))
        return true;
    Picture& floater = *image_of(&object);
    if (!replace_in_step(floater, new_committed_floater(floater), commit_transform_step))
        return false;
    record_command("commit_transform");
    return true;
}

}  // namespace canvora
