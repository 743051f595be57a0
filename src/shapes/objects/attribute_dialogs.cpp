#include "shapes/objects/attribute_dialogs.h"

#include "color/active_colors.h"
#include "foundation/dialogs/dialog_tools.h"
#include "foundation/dialogs/messages.h"
#include "foundation/sliders/dialog_sliders.h"
#include "picture/document/object_list.h"
#include "picture/undo/undo.h"
#include "platform/base/bytes.h"
#include "platform/base/time.h"
#include "platform/controls/look.h"
#include "platform/files/resources.h"
#include "shapes/objects/shape_attributes.h"
#include "shapes/painting/shape_drawing.h"
#include "shapes/paths/path_walk.h"
#include "shapes/shape_preferences.h"
#include "shell/commands/commands.h"

#include <utility>

namespace canvora {

namespace {

constexpr int16_t attributes_dialog = 305, preferences_dialog = 309;
constexpr int16_t stroke_prompt = 535, fill_prompt = 536, first_mark_prompt = 537;      // general strings
constexpr int16_t defaults_title = 555, attributes_title = 556, several_names = 877;
enum { ok = 1, cancel = 2 };

std::string general_string(int number) { return mtb_get_indexed_string(general_strings, number); }

// Color swatches. The current one follows the color palette; a double click opens the color picker.

struct Swatch {
    int item;
    int prompt;
    std::function<std::optional<uint32_t>()> get;       // none: the shapes differ
    std::function<void(uint32_t)> set;
};

struct Swatches {
    std::vector<Swatch> all;
    int current = 0;                    // its item
    uint32_t palette_color = 0;         // when it was last looked at
    std::optional<uint32_t> last_click = {};
} swatches;

const Swatch& swatch_of(int item) { return *std::ranges::find(swatches.all, item, &Swatch::item); }

void draw_swatch(Dialog* dialog, int item)
{
    Rect rect = dialog_item(dialog, item).rect;
    fill_rect(rect, item == swatches.current ? look::ink : look::panel);
    mtb_inset_rect(rect, 2, 2);
    fill_rect(rect, item == swatches.current ? look::white : look::edge);
    mtb_inset_rect(rect, 1, 1);
    const std::optional<uint32_t> color = swatch_of(item).get();
    fill_rect(rect, color.value_or(look::white));
    if (color)
        return;
    const float top = rect.top, left = rect.left, bottom = rect.bottom, right = rect.right;
    draw_smooth_line(std::array<SmoothPoint, 2>{{{left, top}, {right, bottom}}}, 1, look::black);
    draw_smooth_line(std::array<SmoothPoint, 2>{{{left, bottom}, {right, top}}}, 1, look::black);
}

bool click_swatch(Dialog* dialog, int item, Point)
{
    const Swatch& swatch = swatch_of(item);
    const std::optional<uint32_t> before = std::exchange(swatches.last_click, mtb_tick_count());
    const bool twice = item == swatches.current && before && *swatches.last_click - *before <= mtb_get_double_click_time();
    invalidate_dialog_item(dialog, std::exchange(swatches.current, item));
    if (uint32_t color = 0; twice && mtb_pick_color(general_string(swatch.prompt), swatch.get().value_or(0), color))
        swatch.set(color);
    if (const std::optional<uint32_t> color = swatch.get())
        set_active_color(*color);
    swatches.palette_color = active_color().rgb;
    invalidate_dialog_item(dialog, item);
    return false;
}

void install_swatches(Dialog* dialog, std::vector<Swatch> all, int current)
{
    swatches = {std::move(all), current, active_color().rgb};
    for (const Swatch& swatch : swatches.all) {
        dialog_item(dialog, swatch.item).draw = draw_swatch;
        dialog_item(dialog, swatch.item).click = click_swatch;
    }
}

int next_hit_with_swatches()
{
    int item = 0;
    mtb_modal_dialog([](Dialog* dialog, Event& event, int& hit) {
        if (std::exchange(swatches.palette_color, active_color().rgb) != active_color().rgb) {
            swatch_of(swatches.current).set(active_color().rgb);
            invalidate_dialog_item(dialog, swatches.current);
        }
        return dialog_key_filter(dialog, event, hit);
    }, item);
    return item;
}

// Attributes

enum {
    stroke_swatch = 3, stroke_box, stroke_opacity_slider, first_cap, first_join = 9, width_slider = 12, miter_slider, fill_swatch,
    fill_box, fill_opacity_slider, first_rule, flatness_slider = 19, name_field, make_default_button, name_label,
};

struct Editing {
    bool defaults = false;
    ShapeAttributes values = {};
    AttributeSet uniform = {}, changed = {};
} editing;

void change(int attribute, int32_t value)
{
    editing.values.values[size_t(attribute)] = value;
    editing.uniform[size_t(attribute)] = editing.changed[size_t(attribute)] = true;
    if (!editing.defaults)
        apply_shape_attribute(attribute, editing.values);
}

int32_t shown_value(int attribute) { return editing.uniform[size_t(attribute)] ? editing.values.values[size_t(attribute)] : 0; }

struct Choice {
    int attribute, value;
};

Choice choice_of(int item)
{
    return item >= first_rule   ? Choice{attr_even_odd_fill, item - first_rule}
           : item >= first_join ? Choice{attr_join, item - first_join} : Choice{attr_cap, item - first_cap};
}

// Each choice is shown by a small shape that has it, 40 x 28 pixels.
void draw_choice(Dialog* dialog, int item)
{
    constexpr int width = 40, height = 28;
    const auto [attribute, value] = choice_of(item);
    using Line = std::vector<Point>;
    const Line line = attribute == attr_cap    ? Line{{14, -8}, {14, 22}}
                      : attribute == attr_join ? Line{{36, 1}, {12, 20}, {36, 39}}
                                               : Line{{1, 20}, {26, 28}, {10, 7}, {10, 33}, {26, 12}};
    Shape sample;
    sample.flags = shape_open | (attribute == attr_even_odd_fill ? uint32_t(shape_filled) : uint32_t(shape_stroked));
    sample.stroke_width = 14 * fixed_one;
    sample.fill_color = sample.stroke_color = look::title;
    for (size_t i = 0; i < line.size(); ++i) {
        const auto at = [&](size_t k) { return FixedPoint{line[k % line.size()].h * fixed_one,
                                                          line[k % line.size()].v * fixed_one}; };
        sample.points.push_back({i + 1 < line.size() ? uint32_t(cubic_segment) : 0, at(i), at(i), at(i + 1)});
    }
    ShapeAttributes attributes;
    attributes.values.fill(value);
    set_attribute(sample, attribute, attributes);
    compute_shape_bounds(sample);
    const bool chosen = editing.uniform[size_t(attribute)] && shown_value(attribute) == value;
    std::vector<uint32_t> pixels(width * height, 0xFF000000 | (chosen ? look::pale : look::value));
    scan_convert_shape(sample, has_stroke(sample) ? ShapePart::stroke : ShapePart::fill, {0, 0, height, width}, 1,
                       pixels.data(), width);
    Rect rect = dialog_item(dialog, item).rect;
    const Point corner = {rect.top, rect.left};
    fill_rect(rect, chosen ? look::ink : look::panel);
    mtb_inset_rect(rect, 1, 1);
    fill_rect(rect, chosen ? look::ink : look::rule);
    draw_argb(pixels.data(), width, height, corner.h + 2, corner.v + 2);
}

constexpr int choice_items[] = {first_cap, first_cap + 1, first_cap + 2, first_join, first_join + 1, first_join + 2,
                                first_rule, first_rule + 1};

void install_attribute_items(Dialog* dialog)
{
    static constexpr struct { int item, attribute; Fixed maximum, step; ReadoutProc readout; } sliders[] = {
        {stroke_opacity_slider, attr_stroke_opacity, fixed_one,       fixed_one / 256, percent_readout},
        {width_slider,          attr_stroke_width,   50 * fixed_one,  fixed_one / 100, fixed1_readout},
        {miter_slider,          attr_miter_limit,    50 * fixed_one,  fixed_one / 10,  fixed1_readout},
        {fill_opacity_slider,   attr_fill_opacity,   fixed_one,       fixed_one / 256, percent_readout},
        {flatness_slider,       attr_flatness,       100 * fixed_one, fixed_one,       integer_readout},
    };
    static Fixed positions[shape_attribute_count];
    for (const auto& slider : sliders) {
        Fixed* position = &(positions[slider.attribute] = shown_value(slider.attribute));
        new_dialog_slider(dialog, slider.item, {position, 0, slider.maximum, slider.step, slider.readout, [&slider, position] {
            change(slider.attribute, slider.maximum == fixed_one ? std::min(*position, 0xFFFF) : *position);
        }});
    }
    for (const int item : choice_items) {
        dialog_item(dialog, item).draw = draw_choice;
        dialog_item(dialog, item).click = [](Dialog*, int, Point) { return true; };
    }
    const auto swatch = [](int item, int prompt, int attribute) {
        return Swatch{item, prompt,
                      [=] { return editing.uniform[size_t(attribute)] ? std::optional(uint32_t(shown_value(attribute)))
                           : std::nullopt; },
                      [=](uint32_t color) { change(attribute, int32_t(color)); }};
    };
    const bool fill_first = shown_value(attr_fill) || !shown_value(attr_stroke) || shown_value(attr_stroke_width) < 1;
    install_swatches(dialog, {swatch(stroke_swatch, stroke_prompt, attr_stroke_color),
                              swatch(fill_swatch, fill_prompt, attr_fill_color)},
                     fill_first ? fill_swatch : stroke_swatch);
    set_dialog_item_value(dialog, stroke_box, shown_value(attr_stroke));
    set_dialog_item_value(dialog, fill_box, shown_value(attr_fill));
    mtb_set_window_title(dialog, general_string(editing.defaults ? defaults_title : attributes_title));
    if (editing.defaults) {
        hide_dialog_item(dialog, make_default_button);
        enable_dialog_item(dialog, name_field, false);
        enable_dialog_item(dialog, name_label, false);
    } else {
        mtb_set_dialog_item_text(dialog, name_field, editing.uniform[attr_shape_name] ? editing.values.name
                                 : general_string(several_names));
        select_dialog_text(dialog, name_field);
    }
}

void handle_attribute_item(Dialog* dialog, int item)
{
    if (item == stroke_box || item == fill_box) {
        toggle_dialog_item(dialog, item);
        change(item == fill_box ? attr_fill : attr_stroke, dialog_item_value(dialog, item));
    } else if (item == make_default_button) {
        store_default_shape_attributes(editing.values);
    } else if (std::ranges::count(choice_items, item)) {
        change(choice_of(item).attribute, choice_of(item).value);
        for (const int other : choice_items)
            invalidate_dialog_item(dialog, other);
    }
}

}  // namespace

bool run_shape_attributes_dialog(bool defaults)
{
    Dialog* dialog = show_dialog(attributes_dialog);
    if (!dialog)
        return false;
    editing = {defaults, attributes_of(default_shape)};
    editing.uniform.fill(true);
    if (!defaults)
        editing.values = gather_shape_attributes(editing.uniform);
    const UndoRecord* record = defaults ? nullptr : note_selected_shape_attributes();
    const bool was_changed = !defaults && current_picture->changed;
    install_attribute_items(dialog);
    const std::string shown_name = mtb_get_dialog_item_text(dialog, name_field);
    int item = 0;
    while ((item = next_hit_with_swatches()) > cancel)
        handle_attribute_item(dialog, item);
    editing.values.name = cut_text(mtb_get_dialog_item_text(dialog, name_field), max_object_name);
    mtb_dispose_dialog(dialog);

    if (defaults) {
        if (item == ok)
            store_default_shape_attributes(editing.values);
    } else if (item == ok) {
        editing.changed[attr_shape_name] = editing.values.name != shown_name;
        if (editing.changed[attr_shape_name])
            apply_shape_attribute(attr_shape_name, editing.values);
        finish_shape_attributes(editing.changed, editing.values);
    } else if (record && record == newest_undo_record(current_picture)) {
        perform_undo(true);
        current_picture->changed = was_changed;
        invalidate_picture_rect(*current_picture, whole_picture(*current_picture));
    }
    return item == ok;
}

bool run_shapes_prefs_dialog()
{
    constexpr int first_swatch = 7;
    constexpr std::pair<int, PathToolOption> boxes[] = {
        {3, new_path_fill}, {4, new_path_stroke}, {5, closed_path_fill}, {6, closed_path_stroke}, {10, large_knobs}};
    Dialog* dialog = show_dialog(preferences_dialog);
    if (!dialog)
        return false;
    ShapePrefs chosen = shape_prefs;
    std::vector<Swatch> marks;
    for (uint32_t* color : {&chosen.path_color, &chosen.selected_anchor_color, &chosen.handle_mark_color}) {
        const int index = int(marks.size());
        marks.push_back({first_swatch + index, first_mark_prompt + index, [=] { return *color; },
                         [=](uint32_t rgb) { *color = rgb; }});
    }
    install_swatches(dialog, std::move(marks), first_swatch);
    for (const auto& [box, option] : boxes)
        set_dialog_item_value(dialog, box, (chosen.tool_options & option) != 0);
    int item = 0;
    while ((item = next_hit_with_swatches()) > cancel) {
        for (const auto& [box, option] : boxes) {
            if (box == item) {
                toggle_dialog_item(dialog, box);
                chosen.tool_options ^= option;
            }
        }
    }
    mtb_dispose_dialog(dialog);
    if (item != ok)
        return false;
    shape_prefs = chosen;
    save_shape_prefs();
    if (current_picture)
        invalidate_picture_rect(*current_picture, whole_picture(*current_picture));
    return true;
}

void register_attribute_dialogs()
{
    static constexpr Command commands[] = {
        {"Set Shape Attributes", [](const CommandArgs&) {
            const Cruiser* current = query_selection(current_picture).floating ? current_picture->current_cruiser : nullptr;
            run_shape_attributes_dialog(!current || !group_is_all_shapes(*current));
        }},
        {"Shapes Prefs", [](const CommandArgs&) { run_shapes_prefs_dialog(); }},
    };
    register_commands(commands);
}

}  // namespace canvora
