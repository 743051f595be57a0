/*
 * Paints a rectangle of a palette, either with its controls or as bare texture. The rectangle is
 * cut to the window, composed in a reusable buffer and copied over in one go. Repainting wraps
 * this in the window's update and limits it to what is invalid. Sliders call back into the
 * background drawing, so the two entry points keep separate buffers.
 */
#include "palettes/controls/control_drawing.h"

#include "foundation/basics/random.h"
#include "foundation/dialogs/pixmaps.h"
#include "foundation/sliders/slider.h"
#include "palettes/appearance.h"
#include "palettes/controls/control_looks.h"
#include "picture/pixels/color_math.h"
#include "platform/base/bytes.h"
#include "platform/windows/windows.h"

namespace canvora {

namespace {

// Draws in the window within `rect` only, and leaves the port and the random numbers of strokes
// as they were: a replay must paint the same whatever the palettes showed meanwhile.
struct DrawingScope {
    DrawingScope(Window* window, const Rect& rect) : port(window)
    {
        // `port` is constructed before this runs, so it is the window's clip that is saved.
        mtb_get_clip(clip);
        mtb_clip_rect(rect);
    }
    ~DrawingScope()
    {
        // The members are destroyed after this body, so the window's port is still current when
        // its clip is put back.
        mtb_set_clip(clip);
        set_random_state(seed);
        set_noise_place(noise);
    }

    PortScope port;
    Region clip;
    int32_t seed = random_seed();
    NoisePlace noise = noise_place();
};

// Cuts the rectangle to the window. False when nothing is to be drawn.
bool cut_to_content(const PaletteRecord& palette, Rect& rect)
{
    // A palette with a state number but no state has no page to show yet; with number 0 its own
    // controls are enough.
    if (!palette.window || !palette.window->visible || (palette.current_state_number != 0 && !palette.current_state))
        return false;
    return mtb_intersect_rect(rect, palette.window->port_rect, rect);
}

// Filled with the texture. `pixels` grows as needed and is kept from one drawing to the next.
Offscreen begin_offscreen(Pic& pixels, const Rect& rect)
{
    // The buffer starts at 0, 0, while the Offscreen keeps `rect` as its place in the window. Old
    // pixels needn't be cleared, because the tiling covers the whole rectangle. The Offscreen
    // refers to `pixels`, which must outlive it.
    pixels.bounds = make_rect(0, 0, rect_height(rect), rect_width(rect));
    pixels.pixels.resize(size_t(rect_height(rect)) * size_t(rect_width(rect)));
    Offscreen offscreen{pixels, rect};
    tile_offscreen(offscreen, rect, appearance.palette);
    return offscreen;
}

void show_offscreen(const Offscreen& offscreen)
{
    Pic& picture = offscreen.picture;
    PixMap map;
    set_pixmap_pixels(map, picture.bounds.bottom, picture.bounds.right, picture.pixels.data());
    copy_bits_to_port(map, picture.bounds, offscreen.clip);
}

bool is_seen_in(const PaletteObject& control, const Rect& rect, const Window& window)
{
    // Of the controls in a stack, just the current member is seen.
    if (control.scrolled_out || (control.stack && control.stack->current_member != &control))
        return false;
    Rect part;
    // During an update the control must also touch the region being updated, not merely the
    // rectangle around it.
    return mtb_intersect_rect(control.visible_bounds, rect, part)
        && (!window.updating || mtb_rect_in_region(part, window.update_clip));
}

// From the bottom up: the palette's own controls, then those of its page.
std::vector<PaletteObject*> controls_seen_in(const PaletteRecord& palette, const Rect& rect)
{
    std::vector<PaletteObject*> seen;
    for (const PageContent* page : std::initializer_list<const PageContent*>{&palette, palette.current_state}) {
        for (size_t i = 0; page && i < page->objects.size(); ++i) {
            if (is_seen_in(*page->objects[i], rect, *palette.window))
                seen.push_back(page->objects[i].get());
        }
    }
    return seen;
}

void draw_grow_box(const Rect& content)
{
    constexpr int16_t grow_box_picture = 500, side = 10;
    if (const Resource* picture = mtb_get_resource_any(type_code("PICT"), grow_box_picture))
        mtb_draw_picture(picture->data, make_rect(content.bottom - side, content.right - side, content.bottom, content.right));
}

}  // namespace

void draw_control(PaletteRecord& palette, const Rect& wanted)
{
    static Pic scratch;
    Rect rect = wanted;
    if (!cut_to_content(palette, rect))
        return;
    const DrawingScope scope(palette.window, rect);
    // Each pass runs over all controls before the next begins. Otherwise the shadow of one control
    // could fall on the face of a neighbor drawn earlier, and the copy to the window would cover
    // texts already there.
    const std::vector<PaletteObject*> controls = controls_seen_in(palette, rect);
    Offscreen offscreen = begin_offscreen(scratch, rect);
    for (PaletteObject* control : controls)
        draw_control_shadow(*control, offscreen);
    for (PaletteObject* control : controls)
        draw_control_face(*control, offscreen);
    show_offscreen(offscreen);
    for (PaletteObject* control : controls)
        draw_control_text(*control);
    if (palette.resizable)
        draw_grow_box(palette.window->port_rect);
}

void draw_palette_background(PaletteRecord& palette, const Rect& wanted)
{
    static Pic scratch;
    Rect rect = wanted;
    if (!cut_to_content(palette, rect))
        return;
    // The caller's clip stays in force here, unlike in draw_control.
    const PortScope port(palette.window);
    show_offscreen(begin_offscreen(scratch, rect));
}

void attach_slider(PaletteObject& control)
{
    Slider& slider = *control.slider;
    // The slider points at the control's value and the callback holds a reference to the control,
    // so the control must not move while the slider is in use. `disabled` is copied, so a later
    // change has to be passed on separately.
    slider.value = &control.value;
    slider.disabled = control.disabled;
    slider.boxed_readout = true;
    slider.background_proc = [&control](const Rect& rect) {
        // Checked at each call, because the control may not belong to a palette.
        if (control.palette)
            draw_palette_background(*control.palette, rect);
    };
    sync_slider_thumb(slider);
}

void repaint_palette(PaletteRecord& palette)
{
    Window* window = palette.window;
    // A window that is already updating is left alone, so that updates don't nest.
    if (!window || window->updating || mtb_empty_region(window->update_region))
        return;
    mtb_begin_update(window);
    // Must lie between begin and end, as update_clip describes the update under way.
    draw_control(palette, window->update_clip.bounds);
    mtb_end_update(window);
}

void repaint_palettes()
{
    for (PaletteRecord* palette : all_palettes())
        repaint_palette(*palette);
}

}  // namespace canvora
