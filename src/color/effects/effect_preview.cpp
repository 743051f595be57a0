/*
 * Shows an effect's result in a box of its dialog: the visible part of the target is rendered into
 * an offscreen map, which is then copied to the screen. The functions share the single `preview`
 * state, where a null `picture` means that none is open. A stale preview is rendered when its item
 * is drawn: the effect's renderer fills source_map, and finish_preview_render makes result_map
 * from it. During a drag result_map is filled from the target itself, and the effect returns with
 * the next update. The registered hooks bring in clicks and changes of the palettes.
 */
#include "color/effects/effect_preview.h"

#include "brush/paper/paper_library.h"
#include "color/active_colors.h"
#include "foundation/dialogs/pixmaps.h"
#include "materials/gradations/gradation.h"
#include "picture/compositing/compositing.h"
#include "picture/compositing/wet_rows.h"
#include "picture/document/picture.h"
#include "picture/feature_hooks.h"
#include "picture/pixels/color_math.h"
#include "platform/dialogs/dialogs.h"
#include "platform/windows/cursors.h"

#include <algorithm>
#include <vector>

namespace canvora {

namespace {

constexpr int16_t hand_cursor = 205;
constexpr uint32_t white = 0xFFFFFF, gray = 0x808080;

// What an effect may take from the palettes.
struct Materials {
    uint32_t color = 0, background = 0;
    std::string paper_library, paper;
    Fixed paper_scale = 0;
    bool paper_inverted = false;
    decltype(gradation_changes) gradation = 0;
    bool operator==(const Materials&) const = default;
};

struct EffectPreview {
    Dialog* dialog = nullptr;
    Rect box;                           // in the dialog
    Picture* picture = nullptr;         // null: no preview is open
    const MaskPlane* plane = nullptr;   // that changes, in place of the colors
    Rect source_rect;
    // May be out of range after opening or during a drag; get_preview_source_rect clamps both
    // before they are used.
    int pan_h = 0, pan_v = 0;           // of the visible part inside source_rect
    PreviewRenderer render;
    bool renders_wet_paint = false;
    std::unique_ptr<PixMap> source_map, result_map;     // what the effect writes, and what the box shows
    bool stale = true;                  // result_map must be rendered before it is drawn
    bool failed = false;
    Materials before_click;
};
EffectPreview preview;

Materials current_materials()
{
    return {current_color(),   background_color(), paper_choice.library.name,
            paper_choice.name, paper_choice.scale, paper_choice.inverted, gradation_changes};
}

std::span<uint32_t> pixels_of(const PixMap& map)
{
    // Rows must follow one another without padding, as the span is simply width times height: 280
    // by 210 gives 58800 pixels.
    return {reinterpret_cast<uint32_t*>(map.pixels), size_t(rect_width(map.bounds)) * size_t(rect_height(map.bounds))};
}

std::span<uint32_t> visible_row(const PixMap& map, const Rect& visible, int row)
{
    // The map's first pixel stands for the top left of `visible`. With visible.top 40 and a map
    // 280 wide, row 42 starts at pixel 560.
    return pixels_of(map).subspan(size_t((row - visible.top) * rect_width(map.bounds)), size_t(rect_width(visible)));
}

bool shows_floater() { return preview.picture != current_picture; }

void composite_document(const Rect& visible, const EditedPixels& edited)
{
    // `visible` is in the floater's own pixels, so the floater's place is added: column 20 of a
    // floater at left 100 is column 120 of the document.
    Rect in_document = visible;
    offset_rect(in_document, preview.picture->bounds.left, preview.picture->bounds.top);
    composite_picture_rows_clipped(*current_picture, in_document, pixels_of(*preview.result_map).data(),
                                   rect_width(preview.box), edited);
}

// Shows the target without the effect, which is fast enough to follow the hand.
void copy_preview_source_rows(const Rect& visible)
{
    // A target smaller than the box leaves part of the map unwritten, which would otherwise keep
    // pixels of an earlier drawing.
    std::ranges::fill(pixels_of(*preview.result_map), white);
    const MaskPlane* plane = preview.plane;
    if (!plane && shows_floater())
        return composite_document(visible, {});
    for (int row = visible.top; row < visible.bottom; ++row) {
        const std::span<uint32_t> out = visible_row(*preview.result_map, visible, row);
        if (plane) {
            read_plane_row_to_alpha(plane->plane, row, visible.left, out);
            show_top_bytes_as_gray(out);
        } else {
            read_tiled_row(preview.picture->image, row, visible.left, out);
        }
    }
}

void finish_preview_render(const Rect& visible)
{
    std::ranges::fill(pixels_of(*preview.result_map), white);
    const bool mask_alone = preview.plane != nullptr;
    if (shows_floater() && !mask_alone)
        return composite_document(visible, {preview.picture, pixels_of(*preview.source_map).data()});
    // Wet paint is added here unless a mask is shown, the renderer has laid it already, or none of
    // it reaches the visible part.
    const WetLayer& wet = preview.picture->wet;
    const bool with_wet_paint = !mask_alone && !preview.renders_wet_paint && wet.plane.table && wet.holds_paint &&
                                rects_intersect(wet.active_rect, visible);
    for (int row = visible.top; row < visible.bottom; ++row) {
        const std::span<uint32_t> in = visible_row(*preview.source_map, visible, row);
        const std::span<uint32_t> out = visible_row(*preview.result_map, visible, row);
        // The result is copied out first because the source row then serves as the buffer for the
        // wet layer's row.
        std::ranges::copy(in, out.begin());
        if (with_wet_paint) {
            read_tiled_row(wet.plane, row, visible.left, in);
            composite_wet_layer_row(out.data(), in.data(), int(out.size()), 1);
        }
    }
}

void render_preview()
{
    const Rect visible = get_preview_source_rect();
    const NoisePlace noise = noise_place();
    // Starting from the same place for each render keeps the dither from changing between slider
    // steps. The old place is put back below, also after a failure.
    set_noise_place({});
    preview.failed = !preview.render(visible, pixels_of(*preview.source_map).data(), rect_width(preview.box));
    if (!preview.failed)
        finish_preview_render(visible);
    set_noise_place(noise);
    // Cleared after a failure too, so that redrawing the dialog shows gray without trying again;
    // the next update or invalidation does.
    preview.stale = false;
}

void draw_effect_preview()
{
    const PortScope port(preview.dialog);
    if (preview.failed)
        fill_rect(preview.box, gray);
    else
        copy_bits_to_port(*preview.result_map, preview.result_map->bounds, preview.box);
}

void draw_preview_item(Dialog* dialog, int item)
{
    // The frame is the item's rectangle grown by one pixel on each side. Filling it also grays the
    // whole box, which is all that shows without a preview.
    Rect frame = dialog_item(dialog, item).rect;
    mtb_inset_rect(frame, -1, -1);
    fill_rect(frame, gray);
    if (!preview.picture || dialog != preview.dialog)
        return;
    if (preview.stale)
        render_preview();
    draw_effect_preview();
}

bool is_in_box(Dialog* dialog, Point where)
{
    if (!preview.picture || dialog != preview.dialog)
        return false;
    const PortScope port(dialog);
    mtb_global_to_local(where);
    return mtb_point_in_rect(where, preview.box);
}

void pan_effect_preview(Dialog* dialog, Event& event)
{
    // The event's point is global here; is_in_box converts its own copy, so the conversion is done
    // again below.
    if (!is_in_box(dialog, event.where))
        return;
    const PortScope port(dialog);
    Point start = event.where;
    mtb_global_to_local(start);
    const int start_h = preview.pan_h, start_v = preview.pan_v;
    mtb_set_cursor(get_cursor(hand_cursor));
    for (Point last = start, now; mtb_still_down(); mtb_yield()) {
        mtb_get_mouse(now);
        if (now == last)
            continue;
        last = now;
        // The picture follows the hand: from pan 100, moving 30 to the right gives 70. Counting
        // from the start of the drag, not from the last place, keeps clamping at an edge from
        // adding up to a drift.
        preview.pan_h = start_h - (now.h - start.h);
        preview.pan_v = start_v - (now.v - start.v);
        copy_preview_source_rows(get_preview_source_rect());
        // These rows come straight from the target, so an earlier failure of the renderer must not
        // gray them.
        preview.failed = false;
        draw_effect_preview();
    }
    invalidate_effect_preview();
}

}  // namespace

bool update_preview_cursor(Dialog* dialog, Event& event)
{
    if (!is_in_box(dialog, event.where))
        return false;
    mtb_set_cursor(get_cursor(hand_cursor));
    return true;
}

bool open_effect_preview(Dialog* dialog, int item, Picture* picture_or_null, const Rect& source_rect,
                         const MaskPlane* plane_or_null, PreviewRenderer render, bool renders_wet_paint)
{
    // Closing first resets the state, so that a null picture or a failure below can't leave the
    // previous preview open.
    close_effect_preview();
    DialogItem& box = dialog_item(dialog, item);
    box.draw = draw_preview_item;
    box.type |= item_disabled;          // its clicks then go to the preview's hook
    if (!picture_or_null)
        return true;
    const int height = rect_height(box.rect), width = rect_width(box.rect);
    preview.result_map = new_offscreen_pixmap(height, width);
    preview.source_map = new_offscreen_pixmap(height, width);
    // One map may exist without the other; closing releases it.
    if (!preview.result_map || !preview.source_map) {
        close_effect_preview();
        return false;
    }
    preview.dialog = dialog;
    preview.box = box.rect;
    preview.picture = picture_or_null;
    preview.plane = plane_or_null;
    mtb_intersect_rect(source_rect, whole_picture(*picture_or_null), preview.source_rect);
    // Starts at the middle of the target: a width of 1000 in a box of 280 gives 500 - 140 = 360. A
    // width of 200 gives -40, which is clamped to 0 later.
    preview.pan_h = rect_width(preview.source_rect) / 2 - width / 2;
    preview.pan_v = rect_height(preview.source_rect) / 2 - height / 2;
    preview.render = std::move(render);
    preview.renders_wet_paint = renders_wet_paint;
    return true;
}

// Assigning a fresh state frees both maps and the renderer with whatever it captured.
void close_effect_preview() { preview = {}; }
bool effect_preview_open() { return preview.picture != nullptr; }

Rect get_preview_source_rect()
{
    const Rect& source = preview.source_rect;
    // Taking the smaller width keeps the upper limit of the pan from being negative, as clamp
    // requires. The clamped pan is stored, so this call also corrects the shared state.
    const int width = std::min(rect_width(source), rect_width(preview.box));
    const int height = std::min(rect_height(source), rect_height(preview.box));
    preview.pan_h = std::clamp(preview.pan_h, 0, rect_width(source) - width);
    preview.pan_v = std::clamp(preview.pan_v, 0, rect_height(source) - height);
    const int top = source.top + preview.pan_v, left = source.left + preview.pan_h;
    return make_rect(top, left, top + height, left + width);
}

void update_effect_preview()
{
    if (!preview.picture)
        return;
    // Renders even when nothing is marked stale, since a changed setting is not tracked here.
    render_preview();
    draw_effect_preview();
}

void invalidate_effect_preview()
{
    if (!preview.picture)
        return;
    preview.stale = true;
    const PortScope port(preview.dialog);
    mtb_invalidate_rect(preview.box);
}

void show_top_bytes_as_gray(std::span<uint32_t> pixels)
{
    // The multiplication repeats the byte in the three colors and leaves the top byte 0: 0x80
    // becomes 0x808080.
    for (uint32_t& pixel : pixels)
        pixel = (pixel >> 24) * 0x010101;
}

void register_effect_preview()
{
    // Comparing the materials before and after a click avoids a render for clicks that changed
    // none of them.
    color_hooks.before_dialog_click = [] { preview.before_click = current_materials(); };
    color_hooks.after_dialog_click = [] {
        if (current_materials() != preview.before_click)
            invalidate_effect_preview();
    };
    color_hooks.click_in_dialog = pan_effect_preview;
}

}  // namespace canvora
