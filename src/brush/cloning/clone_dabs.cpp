#include "brush/cloning/clone_dabs.h"

#include "brush/cloning/clone_mapping.h"
#include "brush/cloning/clone_rows.h"
#include "brush/cloning/clone_sampling.h"
#include "brush/dabs/dab_walk.h"
#include "brush/paper/paper.h"
#include "floaters/transforms/final_pixels.h"
#include "floaters/transforms/flattening.h"
#include "foundation/basics/memory_room.h"
#include "foundation/basics/random.h"
#include "foundation/dialogs/messages.h"
#include "picture/document/picture.h"
#include "platform/windows/cursors.h"
#include "script/recorder/playback.h"
#include "script/recorder/recording.h"
#include "shell/documents/document_keys.h"
#include "shell/preferences/preferences.h"
#include "shell/tools/brush_cursors.h"

#include <algorithm>
#include <vector>

namespace canvora {

DabPlace place_for_cloning(DabPlace in_target)
{
    if (clone_source_picture == clone_state.pattern)
        return in_target;
    return {in_target.row + (stroke.origin.y >> 16), in_target.column + (stroke.origin.x >> 16)};
}

// Of the source's transformed floaters, from stroke to stroke.
static std::shared_ptr<FinalRenderings> kept_renderings;

void forget_source_renderings() { kept_renderings = nullptr; }

static void render_source_floaters()
{
    stroke.source_floaters = kept_renderings ? kept_renderings : std::make_shared<FinalRenderings>();
    auto& renderings = stroke.source_floaters->of;
    const size_t known = renderings.size();
    FinalPixels pixels({clone_source_picture}, stroke.source_floaters.get());
    // Rendering has shown the busy cursor, and nothing else changes it while the pen is down.
    if (renderings.size() > known && stroke.is_open && !token_is_being_played())
        mtb_set_cursor(get_cursor(brush_cursor_id(general_prefs.brush_cursor)));
    pixels.forget_others();
    int64_t tiles = 0;
    for (const auto& [floater, rendering] : renderings)
        tiles += rendering ? int64_t(rendering->image.columns) * rendering->image.rows : 0;
    const bool leaves_room = tiles <= tile_pool_limit / 4;
    kept_renderings = pixels.complete && leaves_room ? stroke.source_floaters : nullptr;
}

FinalPixels final_clone_source()
{
    if (!clone_source_picture || list_is_empty(clone_source_picture->objects))
        return FinalPixels({});
    if (!stroke.source_floaters)
        render_source_floaters();
    return FinalPixels({clone_source_picture}, stroke.source_floaters.get());
}

// Where the source strays

static std::optional<int32_t> last_jump;        // in the time of the stroke's points
static bool told_of_no_room = false;            // once in a stroke

void reset_clone_offset()
{
    told_of_no_room = false;
    clone_state.offset = clone_state.base_offset;
    last_jump.reset();
}

void begin_clone_stroke(FixedPoint point)
{
    if (clone_state.type == clone_offset && clone_state.destination_pending > 0) {
        const DabPlace place = place_for_cloning({point.y >> 16, point.x >> 16});
        const Point destination = {to_coordinate(place.row), to_coordinate(place.column)};
        add_clone_dest_point(destination);
        // The stroke's points are recorded later, so a replay has this one in time.
        if (std::exchange(clone_state.record_destination, false))
            record_command("clone_dest_add", {destination.h, destination.v});
    }
    reset_clone_offset();
}

// For developers: the source trails behind the pen, by up to 10 pixels as it is pressed.
static DabPlace trailing_offset(Fixed pressure)
{
    const auto behind = [&](Fraction part) { return -((mtb_fraction_mul(10 * pressure, part) + 0x8000) >> 16); };
    return {behind(mtb_fraction_sin(stroke.direction)), behind(mtb_fraction_cos(stroke.direction))};
}

static void update_clone_offset(const StrokePoint& pen)
{
    const BrushMethodSettings& method = current_brush.method;
    if (pressure_clone_offset && stroke.direction != no_direction)
        clone_state.offset = trailing_offset(pen.pressure);
    const int range = method.clone_location_randomness;
    if (range <= 0 || (last_jump && int64_t(pen.time) - *last_jump <= method.clone_time_randomness))
        return;
    last_jump = pen.time;
    const auto stray = [range] { return (random_u16() * range >> 16) - range / 2; };
    const int across = stray();
    random_u16();                       // scripts count on three numbers for a jump
    clone_state.offset = {clone_state.base_offset.row + stray(), clone_state.base_offset.column + across};
}

// Returns the way from a pixel of the document to its pixel in the source.
static DabPlace source_offset(const DabMask& mask, const DabArea& area, const Picture& source)
{
    const bool random = current_brush.method.flags & method_random_clone_source;
    if (!random || mask.width >= source.width || mask.height >= source.height)
        return clone_state.offset;
    const int left = (source.width - mask.width) * random_u16() >> 16;
    const int top = (source.height - mask.height) * random_u16() >> 16;
    return {top - area.top, left - area.left};
}

// The dab

// The source's pixel for each byte of the dab's coverage.
static std::vector<uint32_t> source_pixels;

static bool make_room_for_source(const DabMask& mask)
{
    constexpr int dab_too_large_to_clone = 24;
    if (source_pixels.size() >= mask.coverage.size())
        return true;
    if (!make_room_for(int64_t(mask.coverage.size() * sizeof(uint32_t)))) {
        if (!std::exchange(told_of_no_room, true))
            show_message(dab_too_large_to_clone);
        return false;
    }
    source_pixels.resize(mask.coverage.size());
    return true;
}

// Flattens those tiles of the source under a part of it that weren't needed before.
static void flatten_source_part(const DabArea& part)
{
    const Picture& source = *clone_source_picture;
    Picture& flat = *stroke.flat_source;
    Rect area = whole_picture(source);
    const bool inside = part.top >= 0 && part.left >= 0 && part.bottom <= source.height && part.right <= source.width;
    if (inside || !source.tiling.on)        // else it may come back at any edge
        area = make_rect(std::max(part.top, 0), std::max(part.left, 0), std::min(part.bottom, source.height),
                         std::min(part.right, source.width));
    std::vector<DabPlace> missing;
    visit_tiles(area, [&](int column, int row, const Rect&) {
        if (!tile_entry(flat.image, column, row).has_content)
            missing.push_back({row, column});
    });
    if (missing.empty())
        return;
    const FinalPixels final_pixels = final_clone_source();
    for (const DabPlace tile : missing)
        (void)flatten_tile(source, flat, tile.column, tile.row, true);      // a failure on the disk ends the stroke
}

// Turned and bent clones sample a single image: the source's canvas, or where that doesn't show all and isn't being
// painted, the source as it was seen when the stroke began.
static SampledSource source_to_sample(const Picture& source, const Picture& target, const DabArea& dab_in_document)
{
    if (&source == &target || (list_is_empty(source.objects) && !source.wet.holds_paint))
        return {source};
    std::shared_ptr<Picture>& flat = stroke.flat_source;
    if (!flat || flat->height != source.height || flat->width != source.width) {    // a script may choose another one
        flat = new_picture(0, 0);
        flat->height = source.height;
        flat->width = source.width;
        flat->image = new_sparse_buffer(source.width, source.height);
        flat->tiling = source.tiling;
    }
    // A floater of the source may be painted: what is under the dab must be taken before.
    if (stroke.document == &source)
        flatten_source_part(dab_in_document);
    return {*flat, flatten_source_part};
}

static void read_source(const DabMask& mask, const DabArea& covered, const Picture& target, const Picture& source)
{
    CloneSampler* const sample = current_clone_sampler();
    const DabPlace corner = place_for_cloning({0, 0});
    const DabArea area = {covered.top + corner.row, covered.left + corner.column, covered.bottom + corner.row,
                          covered.right + corner.column};
    const DabPlace offset = source_offset(mask, area, source);
    const SampledSource sampled = sample ? source_to_sample(source, target, area) : SampledSource{source};
    if (sample && sample_clone_dab(sampled, mask, area, source_pixels.data()))
        return;
    const bool inside = area.top + offset.row >= 0 && area.bottom + offset.row <= source.height &&
                        area.left + offset.column >= 0 && area.right + offset.column <= source.width;
    const FinalPixels final_pixels = final_clone_source();
    // Where the source has no pixel, the target's own stands in.
    const bool has_gaps = sample || !(inside || source.tiling.on);
    for_each_run(mask, {covered.top, covered.left}, target.height, target.width, [&](const ClippedRun& run) {
        const std::span<uint32_t> pixels(&source_pixels[run.coverage], size_t(run.count));
        if (has_gaps)
            read_tiled_row(target.image, run.row, run.column, pixels);
        const DabPlace place = {run.row + corner.row, run.column + corner.column};
        if (sample)
            sample(sampled, place.column, place.row, pixels);
        else
            read_clone_source_composite_row(place.row + offset.row, place.column + offset.column, pixels);
    });
}

void write_dab_from_source(const DabMask& mask, DabPlace place, Picture& target, const DabPaintParams& params)
{
    if (!clone_source_picture || paints_a_mask() || !make_room_for_source(mask))
        return;
    update_clone_offset(params.pen);
    place_paper_grain();
    mark_document_changed();
    read_source(mask, dab_rect_at_point(mask, place), target, *clone_source_picture);
    for_each_dab_tile(mask, place, target, target.image,
                      [&](const DabTile& tile) { stroke.procs.drive_rows(mask, tile, params); });
}

void drive_rows_clone(const DabMask& mask, const DabTile& tile, const DabPaintParams& params)
{
    drive_rows<false>(mask, tile, params, source_pixels.data());
}

void drive_rows_clone_grain(const DabMask& mask, const DabTile& tile, const DabPaintParams& params)
{
    drive_rows<true>(mask, tile, params, source_pixels.data());
}

void drive_rows_none(const DabMask&, const DabTile&, const DabPaintParams&) {}

}  // namespace canvora
