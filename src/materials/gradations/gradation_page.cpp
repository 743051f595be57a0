#include "materials/gradations/gradation_page.h"

#include "foundation/basics/directions.h"
#include "foundation/basics/fixed_math.h"
#include "foundation/basics/rects.h"
#include "foundation/dialogs/messages.h"
#include "foundation/sliders/readouts.h"
#include "materials/gradations/gradation_fill.h"
#include "materials/gradations/gradation_library.h"
#include "palettes/controls/control_drawing.h"
#include "palettes/drawers/drawer.h"
#include "palettes/kit/control_procs.h"
#include "palettes/pages/color_page.h"
#include "palettes/register_palettes.h"
#include "platform/base/time.h"
#include "platform/windows/windows.h"
#include "selection/fills/fill_source.h"
#include "shell/commands/announcements.h"

namespace canvora {

static std::optional<Fixed> spiral_drag_angle;      // of the mouse, while it winds a spiral
static Fixed spin = 0;                              // added to the angle of the swatch while it is animated

static void announce_grad_angle()
{
    constexpr int angle_format = 106;
    const Fixed degrees = Fixed(int64_t(current_gradation.angle % radians_per_turn) * 360 * fixed_one / radians_per_turn);
    const int whole = ((degrees + fixed_one / 2) >> 16) % 360;
    announce_fixed("Grad Spirality", current_gradation.spirality);
    announce_fixed("Grad Angle", degrees);
    announce_text("Grad Angle", spiral_drag_angle ? fixed1_readout(current_gradation.spirality, false).substr(0, 4)
                  : fill_format(mtb_get_indexed_string(interface_strings, angle_format), {std::to_string((whole + 360) % 360)}));
}

void redraw_gradation_swatches()
{
    announce_redraw("Grad Preview");
    announce_redraw("Linear Grad");
}

void refresh_grad_controls()
{
    announce_text("Grad Name", current_gradation_name);
    announce_int("Grad Type", int(current_gradation.type));
    announce_int("Grad Order", int(current_gradation.order));
    announce_grad_angle();
    redraw_gradation_swatches();
}

static void draw_current_grad_swatch(PaletteObject&, Pic& picture)
{
    const Gradation& now = current_gradation;
    build_gradation_ramp();
    draw_gradation_swatch({now.kind, now.type, now.order, fixed_add(now.angle, spin), now.spirality, {}, {}, {}}, grad_ramp,
                          picture);
}

static void draw_linear_grad_strip(PaletteObject&, Pic& picture)
{
    build_gradation_ramp();
    const size_t width = size_t(picture.bounds.right);
    for (size_t i = 0; i < picture.pixels.size(); ++i)
        picture.pixels[i] = grad_ramp[i % width * last_ramp_entry / width];
}

// The ring

static Fixed angle_on_ring(const Rect& ring, Point where)
{
    const Fixed angle = mtb_fixed_atan2(where.h - (ring.left + ring.right) / 2 + 1, (ring.top + ring.bottom) / 2 - where.v - 1);
    return angle < 0 ? angle + radians_per_turn : angle;
}

static void turn_ring_to(Fixed angle)
{
    if (spiral_drag_angle) {
        Fixed change = angle - std::exchange(*spiral_drag_angle, angle);
        if (std::abs(change) > radians_per_turn / 2)
            change += change < 0 ? radians_per_turn : -radians_per_turn;
        current_gradation.spirality = fixed_add(current_gradation.spirality, fixed_div(change, radians_per_turn));
    } else {
        current_gradation.angle = angle;
    }
    show_gradation();
}

static bool grad_angle_ring_click(PaletteObject& ring, Event& event)
{
    if (!hits_picker_picture(ring, event.where))
        return false;
    const Rect bounds = ring.bounds;
    Point last = event.where;
    if (event.modifiers & command_key && current_gradation.type == GradationType::spiral)
        spiral_drag_angle = angle_on_ring(bounds, last);
    set_fill_with(FillWith::gradation);
    turn_ring_to(angle_on_ring(bounds, last));
    for (bool down = true; down;) {
        repaint_palettes();
        down = mtb_still_down();
        Point mouse;
        mtb_get_mouse(mouse);
        if (std::exchange(last, mouse) != mouse)
            turn_ring_to(angle_on_ring(bounds, mouse));
    }
    spiral_drag_angle.reset();
    announce_grad_angle();
    record_gradation_options();
    return true;
}

static void place_grad_angle_knob(PaletteObject& ring)
{
    constexpr int from_rim = 6;
    const Fixed angle = spiral_drag_angle.value_or(current_gradation.angle);
    const auto along = [](Fraction share, int size) {
        return (fract_mul(share, (size / 2 - from_rim) * fixed_one) + 0x8000) >> 16;
    };
    const Rect &r = ring.bounds, &knob = ring.marker_bounds;
    const int h = (r.left + r.right) / 2 + along(mtb_fraction_cos(angle), rect_width(r));
    const int v = (r.top + r.bottom) / 2 - along(mtb_fraction_sin(angle), rect_height(r));
    offset_rect(ring.marker_bounds, h - rect_width(knob) / 2 - knob.left, v - rect_height(knob) / 2 - knob.top);
}

// The swatch spins, one step in each tick, until the next press or key.
static bool animate_grad_square_click(PaletteObject&, Event&)
{
    constexpr Fixed step_per_turn = 3072;
    constexpr uint16_t stopping = event_bit(mouse_down) | event_bit(key_down);
    Event event;
    while (!quit_requested && (mtb_still_down() || !mtb_wait_next_event(stopping | event_bit(mouse_up), event, 0, nullptr) ||
                               event.kind == mouse_up)) {
        spin = Fixed((int64_t(spin) + fixed_mul(current_gradation.spirality, step_per_turn)) % radians_per_turn);
        announce_redraw("Grad Preview");
        repaint_palettes();
        mtb_delay(1);
    }
    spin = 0;
    announce_redraw("Grad Preview");
    return true;
}

static std::vector<LibraryEntry> list_grad_library_items()
{
    std::vector<LibraryEntry> entries;
    for (const std::string& name : gradation_library.names)
        entries.push_back({name, library_item_icon(gradation_library.items(), name)});
    return entries;
}

void register_gradation_page()
{
    register_drawer_kind({"Grad", gradation_format.item_type, "Open Grad Library", list_grad_library_items,
                          [] { return current_item_index(gradation_library) + 1; },
                          [](int id) { choose_drawer_item(gradation_library, id); }});
    static constexpr AreaContent areas[] = {{"Current Grad", draw_current_grad_swatch}, {"Linear Grad", draw_linear_grad_strip}};
    static constexpr AreaClick clicks[] = {{"Animate Grad Square", animate_grad_square_click}};
    static constexpr PickerProcs pickers[] = {{"Grad Angle Ring", grad_angle_ring_click, place_grad_angle_knob}};
    register_area_contents(areas);
    register_area_clicks(clicks);
    register_pickers(pickers);
    announce_when_palettes_open(refresh_grad_controls);
}

}  // namespace canvora
