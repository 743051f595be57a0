/*
 * Connects named values to the palette controls that display them. bind_control files a control
 * under its binding name in a shared table, and register_bindings installs callbacks in
 * palette_hooks. An announcement then runs from a hook through tell_controls to the controls of
 * that name, where a show function picks the treatment by kind. Most of these functions store the
 * new state and invalidate the control instead of drawing it. The table holds plain pointers, so a
 * control must be unbound before it is destroyed.
 */
#include "palettes/kit/bindings.h"

#include "foundation/basics/fixed_math.h"
#include "foundation/basics/rects.h"
#include "foundation/basics/text.h"
#include "foundation/dialogs/number_fields.h"
#include "foundation/sliders/palette_font.h"
#include "foundation/sliders/slider.h"
#include "palettes/drawers/drawer.h"
#include "palettes/kit/binding_names.h"
#include "palettes/kit/construction.h"
#include "palettes/kit/control_procs.h"
#include "palettes/kit/readout_text.h"
#include "picture/feature_hooks.h"
#include "platform/base/bytes.h"
#include "platform/controls/controls.h"
#include "platform/controls/text_edit.h"
#include "platform/controls/text_lines.h"
#include "shell/commands/command_table.h"
#include "shell/commands/commands.h"

#include <algorithm>
#include <unordered_map>

namespace canvora {

namespace {

using Kind = ControlKind;

// Like the palettes, never destroyed.
auto& binding_table = *new std::unordered_map<std::string_view, std::vector<PaletteObject*>>;

// Several controls of one kind can share a binding; the one bound first wins. The result is null
// if there is none.
PaletteObject* find_bound(std::string_view binding, Kind kind)
{
    const auto controls = bound_controls(binding);
    const auto found = std::ranges::find(controls, kind, &PaletteObject::kind);
    return found == controls.end() ? nullptr : *found;
}

// The second argument is a field of the control itself. Returning early when it already holds the
// value means that repeated announcements cause no redraw.
template <class Value> void show_change(PaletteObject& control, Value& shown, const Value& value)
{
    if (shown == value)
        return;
    shown = value;
    invalidate_control(control);
}

void invalidate_bounds(PaletteObject& control, const Rect& rect)
{
    if (control_is_shown(control))
        invalidate_palette_rect(*control.palette, rect);
}

void show_readout_text(PaletteObject& readout, std::string_view text)
{
    constexpr size_t longest_label = 31;
    PortScope port(readout.palette->window);
    // The font has to be set before the text is shortened, because the text is fitted to the width
    // of the readout in that font. The comparison in show_change is made on the shortened text, so
    // a change in the part cut off causes no redraw.
    set_control_font(readout.font, readout.font_size);
    show_change(readout, readout.label, shorten_text(cut_text(text, longest_label), rect_width(readout.bounds)));
}

void show_readout_number(PaletteObject& readout, double number)
{
    // Without a format the readout ignores numbers and keeps its label.
    if (!readout.format.empty())
        show_readout_text(readout, readout_text(readout.format, number));
}

void show_field_text(PaletteObject& field, std::string_view text)
{
    // Leaving early keeps the selection, which would otherwise be reset to the start of the text.
    if (field.edit->text == text)
        return;
    mtb_text_edit_set_text(text, *field.edit);
    mtb_text_edit_set_select(0, 0, *field.edit);
    field.text = field.edit->text;
    invalidate_control(field);
}

// The user's way of writing the number stays, and so does what isn't a number yet.
void show_field_fixed(PaletteObject& field, Fixed value)
{
    double shown = 0;
    // The field is compared as a number, not as text. If it reads "1.50" and 1.5 is announced,
    // both give the same Fixed and the text stays; if 2 is announced, it is replaced. An empty
    // field is always filled.
    if (field.edit->text.empty() ||
        (parse_real_in_range(field.edit->text, shown) && std::trunc(shown * fixed_one + 0.5) != value))
        show_field_text(field, real_text(fixed_to_real(value), 3));
}

void show_field_int(PaletteObject& field, int value)
{
    int32_t shown = 0;
    // Unlike in show_field_fixed, text that can't be parsed is replaced. The parse result is
    // tested as well as the number, since shown starts at 0 and would otherwise pass for an
    // announced 0.
    if (!parse_long_in_range(field.edit->text, shown) || shown != value)
        show_field_text(field, std::to_string(value));
}

void show_slider_value(PaletteObject& slider, Fixed announced)
{
    const SliderProcs* procs = slider_procs(slider);
    // A slider with a getter shows what the getter returns; the announced value then serves only
    // as the signal to refresh.
    show_change(slider, slider.value, procs && procs->get ? procs->get() : announced);
}

void show_int(PaletteObject& control, int value)
{
    switch (control.kind) {
    case Kind::icon_button:
    case Kind::radio_button:
        // A group counts from 0 but a stack goes by item number, hence the added 1: the value 0
        // selects the group's first item, or item 1 of the stack. A button that belongs to both
        // has both updated.
        if (control.group)
            select_radio_item(*control.group, value);
        if (control.stack)
            select_radio_item(*control.stack, value + 1);
        break;
    case Kind::picture_area: invalidate_bounds(control, control.bounds); break;
    case Kind::slider: show_slider_value(control, to_coordinate(value) * fixed_one); break;
    case Kind::popup: show_popup_item(control, value); break;
    case Kind::text_readout: show_readout_number(control, value); break;
    // Values out of range go to the nearest position: with 3 positions, 5 becomes 2 and -1 becomes
    // 0.
    case Kind::choice_control: show_change(control, control.chosen, int16_t(std::clamp(value, 0, control.positions - 1))); break;
    case Kind::check_box: show_change(control, control.on, value != 0); break;
    case Kind::numeric_field: show_field_int(control, value); break;
    default: break;
    }
}

void show_fixed(PaletteObject& control, Fixed value)
{
    switch (control.kind) {
    case Kind::color_picker: refresh_color_picker(control); break;
    case Kind::picture_area: invalidate_bounds(control, control.bounds); break;
    case Kind::slider: show_slider_value(control, value); break;
    case Kind::text_readout: show_readout_number(control, fixed_to_real(value)); break;
    case Kind::numeric_field: show_field_fixed(control, value); break;
    default: break;
    }
}

void show_formatted(PaletteObject& control, uint32_t number)
{
    // The number is read as signed, so 4294967295 is shown as -1.
    if (control.kind == Kind::text_readout)
        show_readout_number(control, int32_t(number));
}

void show_text(PaletteObject& control, std::string_view text)
{
    switch (control.kind) {
    case Kind::picture_area: invalidate_bounds(control, control.bounds); break;
    case Kind::text_readout: show_readout_text(control, text); break;
    case Kind::numeric_field: show_field_text(control, text); break;
    default: break;
    }
}

void show_state(PaletteObject& control, bool on)
{
    switch (control.kind) {
    case Kind::picture_toggle:
        // The raised look must be settled before show_change, which overwrites the old state that
        // this test needs and then requests the redraw.
        if (control.on != on)
            control.raised = !on;
        [[fallthrough]];
    case Kind::check_box: show_change(control, control.on, on); break;
    case Kind::picture_area: invalidate_bounds(control, control.bounds); break;
    default: break;
    }
}

void show_again(PaletteObject& control)
{
    switch (control.kind) {
    case Kind::color_picker: refresh_color_picker(control); break;
    case Kind::picture_area:
    case Kind::list: invalidate_bounds(control, control.bounds); break;
    case Kind::scroll_bar: refresh_list_scroll_bar(control); break;
    default: break;
    }
}

// Calls the show function given as template argument for each control of the binding; an unknown
// name does nothing. A show function must not bind controls under the same name, as the vector
// being walked could then be reallocated.
template <auto show, class... Value> void tell_controls(std::string_view binding, Value... value)
{
    for (PaletteObject* control : bound_controls(binding))
        show(*control, value...);
}

void mark_member(PaletteObject& member, bool current)
{
    if (member.kind == Kind::radio_button) {
        member.on = current;
    } else {
        member.selected = current;
        // The & binds tighter than &&: a member is raised only if it isn't current and has the
        // raised flag.
        member.raised = !current && member.flags & control_raised_look;
    }
    invalidate_control(member);
}

// Brings the member of a stack to the top.
void show_in_stack(RadioButtonGroup& stack, PaletteObject& member)
{
    stack.current_member = &member;
    stack.current_item = member.item_number;
    invalidate_control(member);
}

// Kinds left out, such as numeric fields and lists, are passed over by set_control_enabled.
bool has_disabled_look(Kind kind)
{
    constexpr Kind kinds[] = {Kind::color_picker, Kind::icon_button, Kind::picture_toggle, Kind::picture_area,
                              Kind::slider, Kind::popup, Kind::text_readout, Kind::push_button, Kind::picture_button,
                              Kind::check_box, Kind::radio_button};
    return std::ranges::find(kinds, kind) != std::end(kinds);
}

void set_disabled(PaletteObject& control, bool disabled)
{
    if (control.slider)
        control.slider->disabled = disabled;
    // The raised look follows only a real change of state, so this test comes before show_change
    // updates the disabled field.
    if (control.kind == Kind::push_button && control.disabled != disabled)
        control.raised = !disabled && control.flags & control_raised_look;
    show_change(control, control.disabled, disabled);
}

// The cast is unchecked, so the hooks may only be given controls that really are PaletteObjects.
PaletteObject& as_palette_object(CommandControl& control) { return static_cast<PaletteObject&>(control); }

}  // namespace

void bind_control(PaletteObject& control)
{
    // The table's keys must outlive the control, so they are taken from the list of names.
    const auto name = std::ranges::lower_bound(binding_names, std::string_view(control.binding));
    // A binding that isn't in the list is ignored without notice, and the control then receives no
    // announcements.
    if (name == std::end(binding_names) || *name != control.binding)
        return;
    std::vector<PaletteObject*>& controls = binding_table[*name];
    if (std::ranges::find(controls, &control) == controls.end())
        controls.push_back(&control);
}

// The control is looked up by its present binding, so that must not change between binding and
// unbinding, or the old list keeps the pointer.
void unbind_control(PaletteObject& control)
{
    if (const auto found = binding_table.find(control.binding); found != binding_table.end())
        std::erase(found->second, &control);
}

// The span stays valid until the list of this name changes. Adding other names doesn't disturb it,
// since an unordered_map keeps its elements in place when it grows.
std::span<PaletteObject* const> bound_controls(std::string_view binding)
{
    const auto found = binding_table.find(binding);
    return found == binding_table.end() ? std::span<PaletteObject* const>() : found->second;
}

PaletteObject* find_bound_popup(std::string_view binding) { return find_bound(binding, Kind::popup); }
PaletteObject* find_bound_list(std::string_view binding) { return find_bound(binding, Kind::list); }
PaletteObject* find_bound_check_box(std::string_view binding) { return find_bound(binding, Kind::check_box); }
PaletteObject* find_bound_slider(std::string_view binding) { return find_bound(binding, Kind::slider); }

void refill_bound_popups(std::string_view binding)
{
    for (PaletteObject* control : bound_controls(binding)) {
        if (control->kind == Kind::popup)
            refill_popup(*control);
    }
}

void select_radio_item(RadioButtonGroup& group, int n)
{
    if (group.drawer)
        return show_drawer_item(*group.drawer, n + 1);
    if (n == group.current_item || !group.current_member)
        return;
    const bool is_stack = group.flags & group_is_stack;
    // For a stack, n is the item number itself; for a group it is an offset: with first_item 10, n
    // = 2 finds item 12. The current member is needed to reach the page, which is why it is kept
    // even when no member is marked.
    PaletteObject* member = find_palette_object(page_of(*group.current_member), is_stack ? n : group.first_item + n);
    if (is_stack) {
        if (member && member->stack == &group)
            show_in_stack(group, *member);
        return;
    }
    mark_member(*group.current_member, false);
    if (!member || member->group != &group) {
        group.current_item = -1;        // so that the old member can be marked again
        return;
    }
    mark_member(*member, true);
    group.current_member = member;
    group.current_item = int16_t(n);
    // A group member that also sits in a stack is brought to the top there, so that the selected
    // button is the one on view.
    if (member->stack)
        show_in_stack(*member->stack, *member);
}

void show_popup_item(PaletteObject& popup, int chosen)
{
    int place = 0;
    // Places count from 0. A number outside the menu leaves every item unchecked but is still
    // stored as chosen.
    for (MenuItem& item : popup.menu->items)
        item.checked = place++ == chosen;
    show_change(popup, popup.chosen, to_coordinate(chosen));
}

void refresh_color_picker(PaletteObject& picker)
{
    const ControlProcedure place_marker = color_picker_update_proc(picker);
    if (!place_marker)
        return;
    // place_marker moves the marker bounds, so the old ones are copied first; both areas need
    // redrawing, or the old marker would stay on screen.
    const Rect before = picker.marker_bounds;
    place_marker(picker);
    if (picker.rebuilds_picture)
        invalidate_bounds(picker, picker.bounds);
    if (picker.marker_bounds != before) {
        invalidate_bounds(picker, before);
        invalidate_bounds(picker, picker.marker_bounds);
    }
    mtb_union_rect(picker.bounds, picker.marker_bounds, picker.visible_bounds);
}

void refresh_list_scroll_bar(PaletteObject& bar)
{
    const ListProcs* procs = find_list_procs(bar.binding);
    if (!procs || !procs->scroll)
        return;
    const ListScroll scroll = procs->scroll();
    // With 20 rows of which 8 are visible the range is 0 to 12. With 5 rows the difference is
    // negative, so the range becomes 0 to 0 and the bar inactive.
    const int hidden_rows = std::max(0, scroll.rows - scroll.visible_rows);
    PortScope port(bar.palette->window);
    if (!control_is_shown(bar) && bar.scroll_bar->visible)
        mtb_hide_control(bar.scroll_bar);
    set_control_range(bar.scroll_bar, 0, hidden_rows);
    mtb_highlight_control(bar.scroll_bar, hidden_rows ? int16_t(no_part) : control_inactive);
    mtb_set_control_value(bar.scroll_bar, scroll.first_row);
}

// A slider needs either procedures or a registered command. Other kinds without a command count as
// able to run, as there is nothing to look up.
bool control_can_run(const PaletteObject& control)
{
    if (control.kind == Kind::slider && slider_procs(control))
        return true;
    if (control.command.empty())
        return control.kind != Kind::slider;
    return command_is_registered(command_number(control.command));
}

void set_control_enabled(PaletteObject& control, bool enable)
{
    // Disabling always goes through for these kinds, but a disabled control that can't run is not
    // enabled again.
    if (!has_disabled_look(control.kind) || (enable && control.disabled && !control_can_run(control)))
        return;
    if (control.kind != Kind::radio_button || !control.group)
        return set_disabled(control, !enable);
    // One radio button stands for its whole group, so all members on the page change together.
    // Only the button passed in was tested for being able to run.
    for (const auto& member : page_of(control).objects) {
        if (member->group == control.group)
            set_disabled(*member, !enable);
    }
}

void register_bindings()
{
    palette_hooks.show_int = tell_controls<show_int, int>;
    // The hook passes a third argument that the controls don't use, so a lambda drops it.
    palette_hooks.show_fixed = [](std::string_view name, Fixed value, bool) { tell_controls<show_fixed>(name, value); };
    palette_hooks.show_formatted = tell_controls<show_formatted, uint32_t>;
    palette_hooks.show_text = tell_controls<show_text, std::string_view>;
    palette_hooks.show_state = tell_controls<show_state, bool>;
    palette_hooks.redraw_controls = tell_controls<show_again>;
    palette_hooks.enable_controls = tell_controls<set_control_enabled, bool>;

    palette_hooks.move_slider = [](CommandControl& control, int32_t value) {
        PaletteObject& slider = as_palette_object(control);
        // This hook dereferences the slider part, so it is meant only for controls that have one.
        set_slider_value_quietly(*slider.slider, value);
        invalidate_control(slider);
    };
    palette_hooks.enable_control = [](CommandControl& control, bool on) { set_control_enabled(as_palette_object(control), on); };
    palette_hooks.label_control = [](CommandControl& control, std::string_view label) {
        PaletteObject& button = as_palette_object(control);
        // The label is copied into a string, both to match the field's type and to outlive the
        // caller's text.
        show_change(button, button.label, std::string(label));
    };
}

}  // namespace canvora
