/*
 * Composes controls into an offscreen, choosing the drawing by their kind. The first pass puts
 * down shadows, outlines and those faces that belong under other controls; the second adds the
 * remaining faces. Both ask face_is_drawn_first, so a face is drawn in one pass or the other and
 * not in both. Shadow offsets, texture and highlight color are read from the shared appearance at
 * each drawing. The knob's geometry is here too, since clicks must find it where it is drawn.
 */
#include "foundation/basics/rects.h"
#include "palettes/appearance.h"
#include "palettes/controls/button_pieces.h"
#include "palettes/controls/control_drawing.h"
#include "palettes/controls/control_looks.h"
#include "palettes/kit/control_procs.h"
#include "platform/controls/look.h"

// The two passes that are composed in the offscreen.

namespace canvora {

using look::black;
using look::white;

// Strengths are parts of 65536: 8192 is an eighth of it, 21845 a third and 43690 two thirds.
constexpr int32_t one_eighth = 8192, one_third = 21845, two_thirds = 43690;

static bool has(const PaletteObject& control, ControlFlag flag) { return control.flags & flag; }
static int32_t opacity_of(const PaletteObject& control) { return control.disabled ? half_strength : full_strength; }

// One-pixel lines; `right` and `bottom` lie outside.
static Rect row(int y, int left, int right) { return make_rect(y, left, y + 1, right); }
static Rect column(int x, int top, int bottom) { return make_rect(top, x, bottom, x + 1); }

static int soft_width() { return appearance.measures[4]; }

// Measures 0 and 2 move the shadow right and down, and measure 4 softens it: with the factory's
// values, 3 right, 6 down and a softness of 2.
static void draw_raised_look(Offscreen& to, const Rect& bounds)
{
    draw_soft_shadow(to, bounds, appearance.measures[0], appearance.measures[2], soft_width(), half_strength);
}

static void draw_pressed_look(const PaletteObject& control, Offscreen& to)
{
    if (!control.pressed)
        return;
    // The inset shades the edges, and the tint then darkens the whole control by an eighth.
    draw_soft_inset(to, control.bounds, soft_width(), half_strength);
    tint_offscreen(to, control.bounds, black, one_eighth);
}

// White without a picture. One that is too small continues in the color of its corner.
static void copy_picture(const PaletteObject& control, Offscreen& to, const Pic* picture)
{
    if (!picture || picture->pixels.empty())
        return tint_offscreen(to, control.bounds, white, opacity_of(control));
    // The corner's color goes down before the picture: 20 columns in a control 24 wide leave 4 in
    // the color of pixel 0. A picture that is large enough skips this, so a disabled control isn't
    // blended twice.
    if (picture->bounds.right < rect_width(control.bounds) || picture->bounds.bottom < rect_height(control.bounds))
        tint_offscreen(to, control.bounds, picture->pixels[0], opacity_of(control));
    copy_to_offscreen(to, control.bounds, *picture, opacity_of(control));
}

// Pictures

static void draw_color_picker(PaletteObject& picker, Offscreen& to)
{
    constexpr int32_t overlay_opacity = 39321;
    // This must come before the pictures are fetched below, so that what the procedure builds is
    // drawn in the same pass.
    if (const ControlProcedure build = picker.rebuilds_picture ? color_picker_draw_proc(picker) : nullptr)
        build(picker);
    // Fresh texture covers whatever was composed here before, so the transparent parts of the
    // picture show clean ground.
    if (has(picker, control_over_texture))
        tile_offscreen(to, picker.bounds, appearance.palette);
    if (const Pic* picture = picker.pictures[main_picture].get())
        composite_offscreen(to, picker.bounds, *picture, opacity_of(picker));
    if (const Pic* marker = picker.pictures[marker_picture].get(); marker && has(picker, control_has_marker))
        composite_offscreen(to, picker.marker_bounds, *marker);
    // The overlay lies above picture and marker with 39321 of 65536, three fifths, of its
    // strength.
    if (const Pic* overlay = picker.pictures[overlay_picture].get())
        composite_offscreen(to, picker.overlay_bounds, *overlay, overlay_opacity);
    draw_pressed_look(picker, to);
}

static void draw_icon_button(PaletteObject& button, Offscreen& to)
{
    constexpr uint32_t lock_color = 0x00FF00;
    const Rect& bounds = button.bounds;
    copy_picture(button, to, button.pictures[main_picture].get());
    draw_pressed_look(button, to);
    // The width is taken from the group's flags by mask, without a shift. A button without a group
    // gets 2.
    if (has(button, control_raised_outline))
        draw_raised_outline(to, bounds, button.group ? button.group->flags & group_outline_width : 2);
    if (button.selected) {
        Rect around = bounds;
        // Grown by one pixel on each side, so that the frame begins outside the icon.
        mtb_inset_rect(around, -1, -1);
        frame_offscreen(to, around, 2, appearance.highlight_color);
    }
    if (has(button, control_locked_slot)) {
        // A square of 2 by 2, centered, 4 pixels below the top: for a button from 10 to 40, left
        // is 50 / 2 - 1 = 24, and the square covers columns 24 and 25.
        const int top = bounds.top + 4, left = (bounds.left + bounds.right) / 2 - 1;
        fill_offscreen(to, make_rect(top, left, top + 2, left + 2), lock_color);
    }
}

static void draw_picture_toggle(PaletteObject& toggle, Offscreen& to)
{
    constexpr uint32_t blue = 0x0000FF;
    constexpr int32_t blue_amount = 20480;
    // A toggle that is on but has no picture for it falls back to the main one.
    const Pic* picture = toggle.pictures[toggle.on && toggle.pictures[on_picture] ? on_picture : main_picture].get();
    // Over the texture, pictures are blended with their own transparency. The blue tint, 20480 of
    // 65536 or five sixteenths, applies in this branch alone.
    if (picture && has(toggle, control_over_texture)) {
        tile_offscreen(to, toggle.bounds, appearance.palette);
        composite_offscreen(to, toggle.bounds, *picture, opacity_of(toggle));
        if (has(toggle, control_tinted_blue))
            tint_offscreen(to, toggle.bounds, blue, blue_amount);
    } else {
        copy_picture(toggle, to, picture);
    }
    if (const Pic* overlay = toggle.pictures[toggle.on ? on_overlay : off_overlay].get())
        composite_offscreen(to, toggle.bounds, *overlay);
    // Just the inset: draw_pressed_look would also darken the whole toggle.
    if (toggle.pressed)
        draw_soft_inset(to, toggle.bounds, soft_width(), half_strength);
}

static void draw_drawer_ground(PaletteObject& area, Offscreen& to)
{
    tile_offscreen(to, area.bounds, appearance.drawer);
    // The tint lies over the ground only. Icons on it are separate controls and fade by their own
    // `disabled`.
    if (area.disabled)
        tint_offscreen(to, area.bounds, look::palette, half_strength);
}

static void draw_picture_area(PaletteObject& area, Offscreen& to)
{
    const AreaContent* content = picture_area_draw_proc(area);
    // The content's callback paints into the area's main picture at every drawing, as the weave
    // preview does with the current weave. Without a callback the picture is passed over, even if
    // there is one, and copy_picture leaves the area white.
    Pic* picture = content && content->fill ? area.pictures[main_picture].get() : nullptr;
    if (picture)
        content->fill(area, *picture);
    copy_picture(area, to, picture);
}

static void draw_push_button(PaletteObject& button, Offscreen& to)
{
    if (const Pic* face = button.pictures[main_picture].get())
        composite_offscreen(to, button.bounds, *face, opacity_of(button));
    draw_pressed_look(button, to);
}

static void draw_color_fill(const PaletteObject& fill, Offscreen& to)
{
    fill_offscreen(to, fill.bounds, fill.color);
    if (!has(fill, control_marked))
        return;
    // `split` is a coordinate like the bounds, not an offset. For a fill from 10 to 50 with split
    // 30, the second color covers 10 to 29 and the first stays from 30 on. With -1 the second
    // covers it all.
    Rect second = fill.bounds;
    if (fill.split != -1)
        second.right = std::min(second.right, fill.split);
    fill_offscreen(to, second, fill.second_color);
}

// While it is dragged the knob follows the mouse, between its first and its last position.
static Rect shown_knob_rect(const PaletteObject& choice)
{
    Rect knob = choice_knob_rect(choice, choice.chosen);
    if (choice.dragging) {
        // The offset counts from the chosen position. If the last position has its top at 140, a
        // knob chosen at 120 and dragged by 35 would reach 155 and is held at 140.
        const int lowest = choice_knob_rect(choice, choice.positions - 1).top;
        const int top = std::max<int>(choice.bounds.top, std::min(knob.top + choice.drag_offset, lowest));
        offset_rect(knob, 0, top - knob.top);
    }
    return knob;
}

// Frames and rails

static void draw_groove(Offscreen& to, const Rect& dark, const Rect& light)
{
    // 0x9800 is 38912, about 59 percent of 65536.
    constexpr int32_t depth = 0x9800;
    tint_offscreen(to, dark, black, depth);
    tint_offscreen(to, light, white, depth);
}

static void draw_bevelled_frame(Offscreen& to, const Rect& bounds)
{
    const auto [t, l, b, r] = bounds;
    // The first four lines lie just outside the bounds, dark above and left, light below and
    // right, so the frame looks sunk into its ground. They share no pixel, which would otherwise
    // be tinted twice at the corners.
    tint_offscreen(to, row(t - 1, l, r + 1), black, one_third);
    tint_offscreen(to, column(l - 1, t, b + 1), black, one_third);
    tint_offscreen(to, row(b, l + 1, r + 1), white, one_third);
    tint_offscreen(to, column(r, t, b), white, one_third);
    frame_offscreen(to, bounds, 1, black);
    // Inside the black line the light is reversed, bright above and left and gray below and right,
    // so the inner face looks raised.
    tint_offscreen(to, row(t + 1, l + 1, r - 1), white, two_thirds);
    tint_offscreen(to, column(l + 1, t + 1, b - 1), white, two_thirds);
    tint_offscreen(to, row(b - 2, l + 2, r - 1), 0x666666, two_thirds);
    tint_offscreen(to, column(r - 2, t + 2, b - 1), 0x666666, two_thirds);
    tint_offscreen(to, row(t + 2, l + 2, r - 2), 0xAAAAAA, two_thirds);
    tint_offscreen(to, row(b - 3, l + 2, l + 3), 0xAAAAAA, two_thirds);
}

// Light above and left, dark below and right, one pixel inside the bounds. The ends are staggered
// so that no corner pixel is tinted twice.
static void draw_raised_border(Offscreen& to, const Rect& bounds)
{
    const auto [t, l, b, r] = bounds;
    tint_offscreen(to, row(t + 1, l + 1, r - 1), white, one_third);
    tint_offscreen(to, column(l + 1, t + 2, b - 1), white, one_third);
    tint_offscreen(to, row(b - 2, l + 2, r - 1), black, one_third);
    tint_offscreen(to, column(r - 2, t + 2, b - 2), black, one_third);
}

// Both rails use these across their 4 pixels, from left to right or from top to bottom.
constexpr uint32_t rail_colors[] = {0x808080, white, 0x808080, black};

static void draw_side_rail(Offscreen& to, const Rect& bounds)
{
    for (int i = 0; i < 4; ++i)
        fill_offscreen(to, column(bounds.left + i, bounds.top, bounds.bottom), rail_colors[i]);
}

static void draw_bottom_rail(Offscreen& to, const Rect& bounds)
{
    // Each line is a pixel longer at both ends than the one above: between 0 and 100 the first
    // runs from 3 to 97 and the last from 0 to 100, which gives slanted ends.
    for (int i = 0; i < 4; ++i)
        fill_offscreen(to, row(bounds.top + i, bounds.left + 3 - i, bounds.right - 3 + i), rail_colors[i]);
}

// The passes

static void draw_outline(const PaletteObject& control, Offscreen& to)
{
    constexpr int lower_list_bottom = 16;
    using enum ControlKind;
    if (!has(control, control_sunken_outline) || control.disabled)
        return;
    Rect bounds = control.bounds;
    // Just this copy of the bounds grows, by 16 pixels downward; the list itself keeps its size.
    if (control.kind == list && has(control, control_tall_outline))
        bounds.bottom = to_coordinate(bounds.bottom + lower_list_bottom);
    switch (control.kind) {
    case color_picker:
        // A picker with an overlay goes without the outline.
        if (!control.pictures[overlay_picture])
            draw_sunken_outline(to, bounds);
        break;
    case picture_area:
        draw_sunken_outline(to, bounds, 3);
        break;
    case icon_button: case picture_toggle: case push_button: case color_fill: case plain_picture_button: case list:
        draw_sunken_outline(to, bounds);
        break;
    default:
        break;
    }
}

static void draw_shadow(PaletteObject& control, Offscreen& to)
{
    using enum ControlKind;
    // Needs both the current state and the flag. Picture areas below go by `raised` alone.
    const bool casts_shadow = control.raised && has(control, control_raised_look);
    switch (control.kind) {
    case icon_button:
        if (casts_shadow && !control.disabled)
            draw_raised_look(to, control.bounds);
        break;
    case picture_toggle:
        if (casts_shadow)
            draw_raised_look(to, control.bounds);
        break;
    case picture_area:
        if (control.raised)
            draw_raised_look(to, control.bounds);
        break;
    case push_button:
        // A push button has a shade of its own, placed by marker_bounds, instead of the soft
        // rectangle. It is left out while the button is pressed, so the button seems to sink.
        if (control.shade && casts_shadow && !control.disabled && !control.pressed)
            darken_offscreen(to, control.marker_bounds, *control.shade, half_strength);
        break;
    case shade_picture:
        if (control.shade)
            darken_offscreen(to, control.bounds, *control.shade, full_strength);
        break;
    case choice_control:
        // The shadow returns when the knob is let go.
        if (!control.dragging)
            draw_raised_look(to, shown_knob_rect(control));
        break;
    default:
        break;
    }
}

// These faces serve as ground for other controls. Drawn in the second pass, they would cover the
// shadows that those controls have already cast on them.
static bool face_is_drawn_first(const PaletteObject& control)
{
    using enum ControlKind;
    if (control.kind == picture_area)
        return has(control, control_drawer_ground);
    return (control.kind == color_picker || control.kind == color_fill) && has(control, control_drawn_first);
}

static void draw_face(PaletteObject& control, Offscreen& to)
{
    using enum ControlKind;
    const auto [top, left, bottom, right] = control.bounds;
    switch (control.kind) {
    case color_picker: return draw_color_picker(control, to);
    case icon_button: return draw_icon_button(control, to);
    case vertical_groove: return draw_groove(to, column(left, top, bottom), column(right - 1, top, bottom));
    case horizontal_groove: return draw_groove(to, row(top, left, right), row(bottom - 1, left, right));
    case picture_toggle: return draw_picture_toggle(control, to);
    case picture_area:
        return has(control, control_drawer_ground) ? draw_drawer_ground(control, to) : draw_picture_area(control, to);
    case bevelled_frame: return draw_bevelled_frame(to, control.bounds);
    case push_button: return draw_push_button(control, to);
    case side_rail: return draw_side_rail(to, control.bounds);
    case top_shadow: return shade_top_edge(to, control.bounds, half_strength);
    case left_shadow: return shade_left_edge(to, control.bounds, half_strength);
    case raised_border: return draw_raised_border(to, control.bounds);
    case picture_button:
        copy_picture(control, to, control.pictures[main_picture].get());
        return draw_pressed_look(control, to);
    case color_fill: return draw_color_fill(control, to);
    case plain_picture_button: return copy_picture(control, to, control.pictures[main_picture].get());
    case choice_control:
        // Without the piece nothing is drawn, though the control still keeps its positions.
        if (const Pic* knob = choice_knob_piece())
            copy_to_offscreen(to, shown_knob_rect(control), *knob);
        return;
    case bottom_rail: return draw_bottom_rail(to, control.bounds);
    default: return;
    }
}

void draw_control_shadow(PaletteObject& control, Offscreen& to)
{
    draw_shadow(control, to);
    draw_outline(control, to);
    // After its own shadow and outline, but before the shadows of the controls that follow in the
    // list. A ground must therefore come ahead of what lies on it.
    if (face_is_drawn_first(control))
        draw_face(control, to);
}

void draw_control_face(PaletteObject& control, Offscreen& to)
{
    if (!face_is_drawn_first(control))
        draw_face(control, to);
}

Rect choice_knob_rect(const PaletteObject& choice, int position)
{
    const Pic* piece = choice_knob_piece();
    Rect knob = piece ? piece->bounds : Rect();
    // The knob's bounds start at 0, so its bottom is its height. A control 60 high with a knob of
    // 20 and 3 positions has steps of (60 - 20) / 2 = 20, so the last knob ends at the control's
    // bottom. A single position takes step 0 instead of dividing by zero, and a remainder of the
    // division is left below the last one.
    const int step = choice.positions > 1 ? (rect_height(choice.bounds) - knob.bottom) / (choice.positions - 1) : 0;
    offset_rect(knob, choice.bounds.left, choice.bounds.top + step * position);
    return knob;
}

}  // namespace canvora
