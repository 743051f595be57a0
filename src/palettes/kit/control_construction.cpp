#include "palettes/kit/construction.h"

#include "foundation/dialogs/messages.h"
#include "foundation/sliders/palette_font.h"
#include "foundation/sliders/slider.h"
#include "palettes/controls/button_pieces.h"
#include "palettes/controls/control_drawing.h"
#include "palettes/drawers/drawer.h"
#include "palettes/kit/bindings.h"
#include "palettes/kit/control_procs.h"
#include "palettes/kit/palette_files.h"
#include "palettes/kit/readout_text.h"
#include "platform/controls/controls.h"
#include "platform/controls/text_edit.h"

#include <algorithm>

namespace canvora {

namespace {

using Kind = ControlKind;

bool fail(std::string_view reason)
{
    debug_message(reason);
    return false;
}

CommandControl::Holds what_it_holds(Kind kind)
{
    switch (kind) {
    case Kind::slider: return CommandControl::slider;
    case Kind::numeric_field: return CommandControl::number;
    case Kind::icon_button: case Kind::popup: case Kind::choice_control: case Kind::radio_button: case Kind::list:
        return CommandControl::item;
    case Kind::picture_toggle: case Kind::check_box: return CommandControl::state;
    default: return CommandControl::nothing;
    }
}

Rect place_of_picture(const PaletteObject& control, int role)
{
    if (control.kind != Kind::color_picker || role == main_picture)
        return control.bounds;
    return role == marker_picture ? control.marker_bounds : control.overlay_bounds;
}

bool same_size(const Rect& a, const Rect& b) { return rect_width(a) == rect_width(b) && rect_height(a) == rect_height(b); }

// A picture that is missing is told and left out; one that doesn't fit its place fails the control.
bool load_pictures(PaletteObject& control)
{
    const ResFile file = control.palette->source_file;
    for (int role = 0; role < picture_role_count; ++role) {
        const int16_t id = control.picture_ids[role];
        if (id == no_picture)
            continue;
        const Rect* bounds = nullptr;
        if (control.kind == Kind::shade_picture && (control.shade = load_palette_shade(file, id)))
            bounds = &control.shade->bounds;
        else if (control.kind != Kind::shade_picture && (control.pictures[role] = load_palette_picture(file, id)))
            bounds = &control.pictures[role]->bounds;

        if (bounds && same_size(*bounds, place_of_picture(control, role)))
            continue;
        debug_message(fill_format("K3PC loaded failed, id = %d", {std::to_string(id)}));
        if (bounds || control.kind == Kind::picture_area || control.palette->is_custom)
            return false;
    }
    return true;
}

bool make_own_picture(PaletteObject& control)
{
    control.pictures[main_picture] = new_pic(rect_height(control.bounds), rect_width(control.bounds));
    return control.pictures[main_picture] != nullptr;
}

// An icon button may be in two: a stack, and the group in which one is chosen.
bool join_groups(PaletteObject& control)
{
    for (const auto& group : page_of(control).groups) {
        if (control.item_number < group->first_item || control.item_number >= group->first_item + group->item_count)
            continue;
        RadioButtonGroup*& joined = group->flags & group_is_stack ? control.stack : control.group;
        if (!joined)
            joined = group.get();
    }
    if (!control.group && (!control.stack || control.kind == Kind::radio_button))
        return fail("rb group not found for standard object");

    if (control.stack && !control.stack->current_member) {
        control.stack->current_member = &control;
        control.stack->current_item = control.item_number;
    }
    if (control.group && (control.selected || control.on || !control.group->current_member))
        control.group->current_member = &control;
    control.command = (control.group ? control.group : control.stack)->command;
    control.chosen = control.index;
    return true;
}

bool build_icon_button(PaletteObject& button)
{
    if (button.palette->is_custom)
        button.picture_ids[main_picture] = no_picture;      // the picture is its own from now on
    else if (!join_groups(button))
        return false;
    if (button.library_rec_id == -1)
        return true;
    button.library_rec = load_library_rec(button.palette->source_file, std::exchange(button.library_rec_id, -1));
    return button.library_rec || fail("allocate_library_rec failed");
}

bool build_slider(PaletteObject& control)
{
    constexpr int room_for_thumb = 3;
    const SliderProcs* procs = slider_procs(control);
    const auto follow = [&control, procs] {
        if (procs && procs->move)
            procs->move(control.value);
        repaint_palettes();
    };
    Rect rect = control.bounds;
    rect.bottom += room_for_thumb;
    control.value = procs && procs->get ? procs->get() : control.slider_minimum;
    control.slider = new_slider(rect, control.slider_minimum, control.slider_maximum, nullptr, control.palette->window,
                                follow, control.label, readout_formatter(int(control.display)), control.slider_step);
    attach_slider(control);
    control.slider->disabled = control.disabled;
    return true;
}

bool build_push_button(PaletteObject& button)
{
    constexpr int shadow_margin = 8;
    constexpr uint32_t tint = 0xFF0000;
    constexpr int32_t one_eighth = 0x2000;
    if (!button_pieces_are_loaded())
        return fail("standard button pieces haven't been loaded");
    if (!make_own_picture(button))
        return fail("not enough memory for push button pic");
    Pic& face = *button.pictures[main_picture];
    build_standard_button(face);
    if (button.tinted)
        tint_pic_rect(face, face.bounds, tint, one_eighth);
    if (button.flags & control_raised_look) {       // also while it is disabled and shows none
        button.shade = new_gray_pic(face.bounds.bottom + shadow_margin, face.bounds.right + shadow_margin);
        if (!button.shade || !same_size(button.shade->bounds, button.marker_bounds))
            return fail("not enough memory for push button shadow pic");
        build_standard_button_shadow(*button.shade);
    }
    bind_command_control(button);
    return true;
}

void make_scroll_bar(PaletteObject& bar, int32_t value, int32_t maximum)
{
    bar.scroll_bar = mtb_new_control(bar.palette->window, bar.bounds, {}, false, value, 0, maximum, scroll_bar_proc, nullptr);
    bar.scroll_bar->highlight = maximum ? int16_t(no_part) : control_inactive;
}

void build_numeric_field(PaletteObject& field)
{
    constexpr int longest_line = 256;
    Rect view = field.bounds;
    mtb_inset_rect(view, 1, 2);
    set_control_font(field.font, field.font_size);
    field.edit = mtb_text_edit_new(make_rect(view.top, view.left + 2, view.bottom, view.left + longest_line), view);
}

bool build_parts(PaletteObject& control)
{
    switch (control.kind) {
    case Kind::icon_button: return build_icon_button(control);
    case Kind::radio_button: return join_groups(control);
    case Kind::picture_area:
        return control.pictures[main_picture] || make_own_picture(control) || fail("not enough memory for rect program pict");
    case Kind::slider: return build_slider(control);
    case Kind::push_button: return build_push_button(control);
    case Kind::popup: refill_popup(control); break;
    case Kind::scroll_bar: make_scroll_bar(control, 0, 0); break;
    case Kind::numeric_field: build_numeric_field(control); break;
    case Kind::text_readout:
        if (control.label.empty())
            control.label = readout_text(control.format, 0);
        break;
    case Kind::color_picker: refresh_color_picker(control); break;
    default: break;
    }
    return true;
}

void join_drawer(PaletteObject& control)
{
    Drawer* drawer = page_of(control).drawer.get();
    if (drawer && control.kind == Kind::picture_toggle && control.item_number == drawer_toggle_item)
        drawer->toggle = &control;
    if (drawer && control.kind == Kind::popup && control.item_number == drawer_popup_item)
        drawer->name_popup = &control;
}

// Slots are chosen through their drawer, whatever their group's command is.
void disable_if_it_cannot_run(PaletteObject& control)
{
    if (!control_can_run(control) && !(control.group && control.group->drawer))
        set_control_enabled(control, false);
}

}  // namespace

PaletteObject* build_palette_object(const ControlDefinition& definition, PaletteRecord& palette, PaletteState* state)
{
    PaletteObject& control = add_palette_object(palette, state, std::make_unique<PaletteObject>(definition));
    control.holds = what_it_holds(control.kind);
    PortScope port(palette.window);
    if (!load_pictures(control) || !build_parts(control)) {
        take_palette_object(control);
        return nullptr;
    }
    join_drawer(control);
    disable_if_it_cannot_run(control);
    if (control.kind != Kind::picture_button || control.has_procedures)
        bind_control(control);
    return &control;
}

void move_control_to_its_window(PaletteObject& control)
{
    Window* window = control.palette->window;
    if (control.slider)
        control.slider->window = window;
    if (control.edit)
        control.edit->port = window;
    if (Control* old = control.scroll_bar; old && old->owner != window) {
        make_scroll_bar(control, old->value, old->max);
        mtb_dispose_control(old);
    }
}

void refill_popup(PaletteObject& popup)
{
    std::unique_ptr<Menu> fresh = popup.menu_id == -1 ? nullptr : copy_menu_resource(popup.menu_id);
    if (!popup.menu)
        popup.menu = std::make_unique<Menu>();
    const std::string shown = mtb_get_menu_item_text(popup.menu.get(), popup.chosen + 1);
    *popup.menu = fresh ? *fresh : Menu();
    if (popup.menu_source == MenuSource::reversed)
        std::ranges::reverse(popup.menu->items);
    if (const ControlProcedure fill = popup.menu_source == MenuSource::filled ? popup_fill_proc(popup) : nullptr)
        fill(popup);
    show_popup_item(popup, popup.chosen);
    if (mtb_get_menu_item_text(popup.menu.get(), popup.chosen + 1) != shown)
        invalidate_control(popup);
}

}  // namespace canvora
