#include "color/effects/effect_dialog.h"

#include "color/active_colors.h"
#include "color/effects/effect_preview.h"
#include "color/effects/using_sources.h"
#include "foundation/basics/fixed_math.h"
#include "foundation/dialogs/dialog_tools.h"
#include "foundation/dialogs/messages.h"
#include "foundation/dialogs/number_fields.h"
#include "foundation/sliders/dialog_sliders.h"
#include "picture/document/picture.h"
#include "picture/feature_hooks.h"
#include "picture/view/canvas_redraw.h"
#include "platform/windows/cursors.h"
#include "selection/masks/mask_list.h"

#include <cmath>
#include <utility>

namespace canvora {

namespace {

constexpr int no_item = -1;

EffectDialog* open_one = nullptr;

std::optional<Point> point_in_document(Point where)
{
    Window* window = nullptr;
    if (mtb_find_window(where, window) != in_content || !current_picture || window != current_picture->window)
        return std::nullopt;
    const PortScope port(window);
    mtb_global_to_local(where);
    return mtb_point_in_rect(where, picture_area(*current_picture)) ? std::optional(where) : std::nullopt;
}

bool adjust_cursor(Dialog* dialog, Event& event)
{
    const bool is_own = open_one && dialog == open_one->dialog;
    int16_t cursor = 0;
    if (is_own && point_in_document(event.where)) {
        cursor = open_one->picture_cursor;
    } else if (is_own && open_one->cursor_at) {
        const PortScope port(dialog);
        Point local = event.where;
        mtb_global_to_local(local);
        cursor = open_one->cursor_at(local);
    }
    if (cursor == 0)
        return update_preview_cursor(dialog, event);
    mtb_set_cursor(get_cursor(cursor));
    return true;
}

bool filter_event(Dialog*, Event& event, int& item)
{
    if (open_one->color_changed && std::exchange(open_one->shown_color, current_color()) != current_color())
        open_one->color_changed();
    const auto point = event.kind == mouse_down && open_one->click_in_picture ? point_in_document(event.where) : std::nullopt;
    if (!point)
        return false;
    const PortScope port(current_picture->window);
    open_one->click_in_picture(*point);
    item = no_item;
    return true;
}

// The knobs of an open dialog.
struct Panel {
    const Effect& effect;
    Values& values;
    const Target& target;
    const std::function<void()>& show;
    Dialog* dialog = nullptr;
    std::vector<Fixed> slider_values = std::vector<Fixed>(values.size());       // by field

    FieldType type_of(const Knob& knob) const { return effect.token.fields.begin()[knob.field].type; }
};

Fixed nearest_fixed(double value) { return round_double(std::clamp(value, -32767.0, 32767.0) * fixed_one); }

Fixed slider_value(const Panel& panel, const Knob& knob, const FieldValue& value)
{
    const FieldType type = panel.type_of(knob);
    const Fixed wanted = type == FieldType::fixed  ? value.number
                         : type == FieldType::word ? mtb_fixed_ratio(value.number, 100)
                                                   : nearest_fixed(value.real);
    return std::clamp(wanted, nearest_fixed(knob.minimum), nearest_fixed(knob.maximum));
}

void read_sliders(Panel& panel)
{
    for (const Knob& knob : panel.effect.knobs) {
        if (knob.kind != Knob::slider)
            continue;
        const Fixed value = panel.slider_values[knob.field];
        const FieldType type = panel.type_of(knob);
        panel.values[knob.field] = type == FieldType::fixed  ? FieldValue(value)
                                   : type == FieldType::word ? FieldValue(fixed_mul(value, 100))
                                                             : FieldValue(fixed_to_real(value));
    }
}

// A script exported as text is to give the same pixels.
void round_as_in_text(Panel& panel)
{
    const double scale = std::pow(10, panel.effect.decimals);
    size_t index = 0;
    for (const ScriptField& field : panel.effect.token.fields) {
        FieldValue& value = panel.values[index++];
        if (field.type == FieldType::fixed)
            value.number = nearest_fixed(std::round(value.number * scale / fixed_one) / scale);
        else if (field.type == FieldType::real)
            value.real = std::round(value.real * scale) / scale;
        else if (field.type == FieldType::float32)
            value.real = float(std::round(value.real * scale) / scale);
    }
}

void show_values(Panel& panel, bool at_once)
{
    read_sliders(panel);
    round_as_in_text(panel);
    if (panel.show)
        panel.show();
    if (at_once)
        update_effect_preview();
    else
        invalidate_effect_preview();
}

void set_up_using_popup(Panel& panel, const Knob& knob)
{
    int32_t& chosen = panel.values[knob.field].number;
    if (!names_a_source(*panel.target.document, chosen))
        chosen = knob.without_mask;
    std::unique_ptr<Menu> menu = copy_menu_resource(panel.effect.token.fields.begin()[knob.field].row.label);
    if (!clone_source_picture)
        mtb_disable_menu_item(menu.get(), using_clone_source);
    build_mask_menu(*panel.target.document, *menu);
    mtb_build_popup_control(panel.dialog, knob.item, std::move(menu), chosen);
}

void set_up_knob(Panel& panel, const Knob& knob)
{
    const FieldValue& value = panel.values[knob.field];
    switch (knob.kind) {
    case Knob::slider:
        panel.slider_values[knob.field] = slider_value(panel, knob, value);
        new_dialog_slider(panel.dialog, knob.item,
                          {.value = &panel.slider_values[knob.field], .minimum = nearest_fixed(knob.minimum),
                           .maximum = nearest_fixed(knob.maximum), .step = nearest_fixed(knob.step), .readout = knob.readout,
                           .changed = [&panel] { show_values(panel, true); }});
        break;
    case Knob::check_box: set_dialog_item_value(panel.dialog, knob.item, value.number != 0); break;
    case Knob::radio_pair: choose_dialog_radio(panel.dialog, knob.item, knob.item + 1, knob.item + value.number); break;
    case Knob::popup: mtb_set_popup_value(panel.dialog, knob.item, value.number); break;
    case Knob::using_popup: set_up_using_popup(panel, knob); break;
    case Knob::number_field:
        set_item_text_int(panel.dialog, knob.item, value.number);
        select_dialog_text(panel.dialog, knob.item);
        break;
    case Knob::reset_button: break;
    }
}

// False, and the value stays, when the field holds no number of its range.
bool read_number_field(Panel& panel, const Knob& knob)
{
    int32_t number = 0;
    if (!get_item_long(panel.dialog, knob.item, number) || number < knob.minimum || number > knob.maximum)
        return false;
    panel.values[knob.field] = number;
    return true;
}

void reset_sliders(Panel& panel)
{
    const Values start = start_values(panel.effect);
    for (const Knob& knob : panel.effect.knobs) {
        if (knob.kind == Knob::slider)
            set_slider_value(*dialog_slider(panel.dialog, knob.item), slider_value(panel, knob, start[knob.field]));
    }
}

void handle_hit(Panel& panel, const Knob& knob, int item)
{
    if (item != knob.item && !(knob.kind == Knob::radio_pair && item == knob.item + 1))
        return;
    FieldValue& value = panel.values[knob.field];
    switch (knob.kind) {
    case Knob::slider: return;          // shown while it moved
    case Knob::check_box:
        toggle_dialog_item(panel.dialog, item);
        value = dialog_item_value(panel.dialog, item);
        break;
    case Knob::radio_pair:
        choose_dialog_radio(panel.dialog, knob.item, knob.item + 1, item);
        value = item - knob.item;
        break;
    case Knob::popup:
    case Knob::using_popup: value = mtb_get_popup_value(panel.dialog, item); break;
    case Knob::number_field: read_number_field(panel, knob); break;
    case Knob::reset_button: reset_sliders(panel); break;
    }
    show_values(panel, false);
}

// Returns false, with the field selected, at the first one that is wrong.
bool read_number_fields(Panel& panel)
{
    for (const Knob& knob : panel.effect.knobs) {
        if (knob.kind == Knob::number_field && !read_number_field(panel, knob)) {
            select_dialog_text(panel.dialog, knob.item);
            return false;
        }
    }
    return true;
}

}  // namespace

EffectDialog::EffectDialog(int16_t id, bool clear_of_picture)
    : dialog(open_dialog_at(id, nullptr, clear_of_picture ? 85 : 50))
{
    open_one = this;
}

EffectDialog::~EffectDialog()
{
    open_one = nullptr;
    close_effect_preview();
    if (dialog)
        mtb_dispose_dialog(dialog);
}

int EffectDialog::next_hit()
{
    if (!dialog->visible) {
        mtb_init_cursor();
        mtb_show_window(dialog);
    }
    int item = no_item;
    while (item == no_item)
        mtb_modal_dialog(filter_event, item);
    return item == 0 ? cancel : item;
}

void EffectDialog::click_item(int item, std::function<void(Point)> follow)
{
    item_clicked = std::move(follow);
    dialog_item(dialog, item).click = [](Dialog* clicked, int, Point local) {
        const PortScope port(clicked);
        open_one->item_clicked(local);
        return false;
    };
}

void follow_pointer(Point start, const std::function<void(Point)>& moved)
{
    for (bool down = true; down; mtb_yield()) {
        down = mtb_still_down();
        Point now;
        mtb_get_mouse(now);
        if (now != std::exchange(start, now))
            moved(now);
    }
}

Values start_values(const Effect& effect)
{
    Values values;
    for (const double start : effect.start) {
        const bool has_field = values.size() < effect.token.fields.size();
        const FieldType type = has_field ? effect.token.fields.begin()[values.size()].type : FieldType::whole;
        values.push_back(type == FieldType::fixed     ? FieldValue(nearest_fixed(start))
                         : type == FieldType::float32 ? FieldValue(float(start))
                         : type == FieldType::real    ? FieldValue(start)
                                                      : FieldValue(int32_t(start)));
    }
    return values;
}

bool run_effect_dialog(const Effect& effect, Values& values, const Target& target, const std::function<void()>& show)
{
    Panel panel{effect, values, target, show};
    EffectDialog open(effect.dialog, effect.click_in_picture || show);
    if (!(panel.dialog = open.dialog))
        return false;
    if (effect.dialog_title.item != 0)
        mtb_set_window_title(open.dialog, effect_string(effect.dialog_title));
    for (const Knob& knob : effect.knobs)
        set_up_knob(panel, knob);
    TiledBuffer multiplied;
    if (!make_colors_for_effect(effect, target, multiplied)) {
        show_message(not_enough_memory);
        return false;
    }
    const auto render = [&](const Rect& visible, uint32_t* pixels, int row_width) {
        const Engine engine = effect.prepare(values, target);
        if (engine)
            render_effect(effect, engine, target, {visible, pixels, row_width}, multiplied);
        return bool(engine);
    };
    if (effect.preview_item &&
        !open_effect_preview(open.dialog, effect.preview_item, target.picture, target.rect,
                             target.mask ? target.mask->plane : nullptr, render, target.wet)) {
        show_message(not_enough_memory);
        return false;
    }
    if (effect.click_in_picture) {
        open.picture_cursor = effect.picture_cursor;
        open.click_in_picture = [&](Point point) {
            effect.click_in_picture(values, target, point);
            show_values(panel, false);
        };
    }
    show_values(panel, false);
    for (;;) {
        const int item = open.next_hit();
        if (item == EffectDialog::cancel || (item == EffectDialog::ok && read_number_fields(panel)))
            return item == EffectDialog::ok;
        for (const Knob& knob : effect.knobs)
            handle_hit(panel, knob, item);
    }
}

void register_effect_dialogs() { color_hooks.adjust_dialog_cursor = adjust_cursor; }

}  // namespace canvora
