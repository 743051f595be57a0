#include "color/tone/correct_colors_dialog.h"

#include "color/active_colors.h"
#include "color/effects/effect_dialog.h"
#include "color/tone/curve_graph.h"
#include "foundation/basics/fixed_math.h"
#include "foundation/dialogs/dialog_tools.h"
#include "foundation/dialogs/messages.h"
#include "foundation/dialogs/number_fields.h"
#include "foundation/sliders/dialog_sliders.h"
#include "platform/controls/look.h"

namespace canvora {

namespace {

enum Item {
    graph = 3, mode_popup, first_channel_button, channel_name = 9, reset_button,
    radius_slider, apply_colors_button, shadow_button, highlight_button,
    pointer_readout, units_toggle,
    contrast_slider, brightness_slider,
    first_point_label, first_point_field = 27, last_point_field = 41,
};
enum Mode { sliders_mode = 1, drag_mode, draw_mode, points_mode };      // the items of the popup

// The items below the graph, by mode.
constexpr struct { int first, last; } bands[] = {
    {}, {contrast_slider, brightness_slider}, {radius_slider, highlight_button}, {pointer_readout, units_toggle},
    {first_point_label, last_point_field},
};

constexpr int16_t slider_labels = 2, radius_label = 135, contrast_label = 136, brightness_label = 137;
constexpr int16_t first_channel_name = 473, input_label = 477, output_label = 478;      // general strings
constexpr int16_t percent_picture = 2, levels_picture = 3;
constexpr int16_t drawing_cursor = 2, grab_cursor = 205;

// Kept from one use of the dialog to the next.
Fixed drag_radius = 128 * fixed_one;
uint32_t shadow_color = 0, highlight_color = 0xFFFFFF;
bool shows_percent = false;

struct Editor {
    TablePreview preview;
    Dialog* dialog = nullptr;
    ToneCurves curves = {};
    int channel = master_curve, mode = sliders_mode;
    Fixed contrast = 0, brightness = 0;             // of the sliders, -1.0 to 1.0
    std::optional<GraphPoint> last_drawn = {};
    GraphPoint pointer = {};

    ToneCurve& curve() { return curves[size_t(channel)]; }
    const Rect& frame() const { return dialog_item(dialog, graph).rect; }
};
Editor* editor = nullptr;               // while the dialog is open

void draw_cc_item(Dialog* dialog, int item)
{
    Rect rect = dialog_item(dialog, item).rect;
    if (item == graph)
        return draw_curve_graph(rect, editor->curves, editor->channel, editor->mode == points_mode);
    const int channel = item - first_channel_button;
    fill_rect(rect, look::line);
    mtb_inset_rect(rect, 1, 1);
    if (channel == editor->channel) {
        fill_rect(rect, look::white);
        mtb_inset_rect(rect, 2, 2);
    }
    fill_rect(rect,
              item == shadow_button ? shadow_color : item == highlight_button ? highlight_color : curve_colors[size_t(channel)]);
}

void show_curves()
{
    const PortScope port(editor->dialog);
    draw_cc_item(editor->dialog, graph);
    editor->preview.show(tone_curves_to_luts(editor->curves));
}

void show_pointer(GraphPoint point)
{
    editor->pointer = point;
    const auto text = [](int16_t label, int level) {
        return effect_string({general_strings, label}) + " " +
               (shows_percent ? std::to_string(level * 100 / 255) + "%" : std::to_string(level));
    };
    const std::string readout = text(input_label, point.x) + "     " + text(output_label, point.y);
    if (readout != mtb_get_dialog_item_text(editor->dialog, pointer_readout))
        mtb_set_dialog_item_text(editor->dialog, pointer_readout, readout);
}

void show_units()
{
    dialog_item(editor->dialog, units_toggle).resource = shows_percent ? percent_picture : levels_picture;
    invalidate_dialog_item(editor->dialog, units_toggle);
    show_pointer(editor->pointer);
}

int& offset_of_field(int item)
{
    const size_t index = size_t(item - first_point_field);
    return editor->curves[index / handle_levels.size()].point_offsets[index % handle_levels.size()];
}

void show_settings()
{
    set_slider_value(*dialog_slider(editor->dialog, contrast_slider), (editor->curve().contrast_value - 50) * fixed_one / 50);
    set_slider_value(*dialog_slider(editor->dialog, brightness_slider), (editor->curve().brightness_value - 50) * fixed_one / 50);
    for (int item = first_point_field; item <= last_point_field; ++item)
        set_item_text_int(editor->dialog, item, offset_of_field(item));
    mtb_set_dialog_item_text(editor->dialog, channel_name,
                             effect_string({general_strings, int16_t(first_channel_name + editor->channel)}));
    const PortScope port(editor->dialog);
    mtb_invalidate_rect(editor->dialog->port_rect);
}

void set_cc_mode(int mode)
{
    constexpr int bottom_margin = 12;
    Dialog* dialog = editor->dialog;
    editor->mode = mode;
    int bottom = 0;
    for (int item = radius_slider; item <= last_point_field; ++item) {
        if (item < bands[mode].first || item > bands[mode].last) {
            hide_dialog_item(dialog, item);
            continue;
        }
        show_dialog_item(dialog, item);
        bottom = std::max<int>(bottom, dialog_item(dialog, item).rect.bottom);
    }
    mtb_size_window(dialog, rect_width(dialog->port_rect), bottom + bottom_margin, true);
    show_settings();
}

void cc_slider_changed()
{
    editor->curve().contrast_value = fixed_mul(editor->contrast, 50) + 50;
    editor->curve().brightness_value = fixed_mul(editor->brightness, 50) + 50;
    build_slider_tone_curve(editor->curve());
    show_curves();
}

// A field that is still empty, or holds only the minus, is no mistake.
void read_point_fields(int edited)
{
    for (int item = first_point_field; item <= last_point_field; ++item) {
        const std::string text = mtb_get_dialog_item_text(editor->dialog, item);
        int32_t offset = 0;
        if (parse_long_in_range(text, offset)) {
            if (offset >= -100 && offset <= 100)
                offset_of_field(item) = offset;
        } else if (item == edited && !text.empty() && text != "-") {
            show_message(not_a_whole_number);
        }
    }
    for (size_t channel = 0; channel < master_curve; ++channel)
        rebuild_point_curve(editor->curves[channel]);
    show_curves();
}

void click_color_button(uint32_t& color, int item)
{
    if (current_modifiers() & option_key)
        return set_active_color(color);
    color = active_color().rgb;
    invalidate_dialog_item(editor->dialog, item);
    apply_color_points(editor->curves, shadow_color, highlight_color);
    show_curves();
}

// The graph

GraphPoint point_on_graph(Point local)
{
    const GraphPoint point = graph_point(editor->frame(), local);
    return {std::clamp(point.x, 0, 255), std::clamp(point.y, 0, 255)};
}

std::optional<int> hit_in_graph(Point local)
{
    const bool handles = editor->mode == points_mode;
    if (handles ? editor->channel == master_curve : editor->mode != drag_mode)
        return std::nullopt;
    return hit_tone_curve(editor->curve(), graph_point(editor->frame(), local), handles);
}

void drag_curve(Point start, int column)
{
    const ToneCurve before = editor->curve();
    follow_pointer(start, [&](Point now) {
        const int levels = graph_point(editor->frame(), now).y - before.curve_level[size_t(column)];
        drag_tone_curve(editor->curve(), before, column, (drag_radius + 0x8000) >> 16, levels);
        show_curves();
    });
}

void draw_curve(Point start)
{
    if (!(current_modifiers() & shift_key))
        editor->last_drawn.reset();
    const auto draw_to = [](Point local) {
        const GraphPoint to = point_on_graph(local), from = editor->last_drawn.value_or(to);
        set_tone_curve_point(editor->curve(), to.x, to.y);
        set_tone_curve_line(editor->curve(), from.x, from.y, to.x, to.y);
        editor->last_drawn = to;
        show_pointer(to);
        show_curves();
    };
    draw_to(start);
    follow_pointer(start, draw_to);
}

void drag_handle(Point start, int handle)
{
    const int item = first_point_field + editor->channel * int(handle_levels.size()) + handle;
    follow_pointer(start, [&](Point now) {
        const int levels = graph_point(editor->frame(), now).y - handle_levels[size_t(handle)];
        offset_of_field(item) = std::clamp(levels * 25 / 64, -100, 100);
        rebuild_point_curve(editor->curve());
        set_item_text_int(editor->dialog, item, offset_of_field(item));
        show_curves();
    });
}

void click_in_graph(Point local)
{
    if (editor->mode == sliders_mode)
        mtb_beep(1);
    else if (editor->mode == draw_mode)
        draw_curve(local);
    else if (const std::optional<int> hit = hit_in_graph(local))
        (editor->mode == drag_mode ? drag_curve : drag_handle)(local, *hit);
}

int16_t hover(Point local)
{
    if (!mtb_point_in_rect(local, editor->frame()))
        return 0;
    if (editor->mode != draw_mode)
        return hit_in_graph(local) ? grab_cursor : 0;
    show_pointer(point_on_graph(local));
    return drawing_cursor;
}

void handle_hit(int item)
{
    if (item == mode_popup) {
        set_cc_mode(mtb_get_popup_value(editor->dialog, item));
    } else if (item >= first_channel_button && item < channel_name) {
        editor->channel = item - first_channel_button;
        show_settings();
    } else if (item == reset_button) {
        editor->curves = {};
        show_settings();
        show_curves();
    } else if (item == apply_colors_button) {
        apply_color_points(editor->curves, shadow_color, highlight_color);
        show_curves();
    } else if (item == shadow_button || item == highlight_button) {
        click_color_button(item == shadow_button ? shadow_color : highlight_color, item);
    } else if (item == units_toggle) {
        shows_percent = !shows_percent;
        show_units();
    } else if (item >= first_point_field) {
        read_point_fields(item);
    }
}

}  // namespace

std::optional<ColorLookupTables> run_correct_colors_dialog(int16_t dialog_id, const Target& target)
{
    Editor state{TablePreview(target)};
    EffectDialog open(dialog_id, true);
    Dialog* dialog = state.dialog = open.dialog;
    if (!dialog)
        return std::nullopt;
    editor = &state;
    for (int item = first_channel_button; item < channel_name; ++item)
        dialog_item(dialog, item).draw = draw_cc_item;
    for (const int item : {graph, shadow_button, highlight_button})
        dialog_item(dialog, item).draw = draw_cc_item;
    dialog_item(dialog, units_toggle).type &= uint8_t(~item_disabled);
    open.click_item(graph, click_in_graph);
    open.cursor_at = hover;
    open.color_changed = [dialog] { invalidate_dialog_item(dialog, graph); };       // it marks the color on the curves
    new_dialog_slider(dialog, radius_slider, {&drag_radius, fixed_one, 256 * fixed_one, fixed_one, integer_readout, {},
                                              effect_string({slider_labels, radius_label})});
    const auto add_slider = [&](int item, Fixed& value, int16_t label) {
        new_dialog_slider(dialog, item, {.value = &value, .minimum = -fixed_one, .readout = percent_readout,
                                         .changed = cc_slider_changed, .label = effect_string({slider_labels, label})});
    };
    add_slider(contrast_slider, state.contrast, contrast_label);
    add_slider(brightness_slider, state.brightness, brightness_label);
    show_units();
    set_cc_mode(sliders_mode);
    show_curves();

    int item = 0;
    while ((item = open.next_hit()) > EffectDialog::cancel)
        handle_hit(item);
    return item == EffectDialog::ok ? std::optional(tone_curves_to_luts(state.curves)) : std::nullopt;
}

}  // namespace canvora
