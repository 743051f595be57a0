#include "shell/documents/new_picture_dialog.h"

#include "foundation/basics/fixed_math.h"
#include "foundation/dialogs/adjust_menus.h"
#include "foundation/dialogs/dialog_tools.h"
#include "foundation/dialogs/messages.h"
#include "foundation/dialogs/number_fields.h"
#include "foundation/dialogs/size_info.h"
#include "foundation/files/program_files.h"
#include "picture/document/picture.h"
#include "picture/feature_hooks.h"
#include "platform/base/bytes.h"
#include "platform/controls/look.h"
#include "platform/files/resources.h"
#include "shell/documents/document_scripts.h"
#include "shell/preferences/preferences.h"
#include "shell/preferences/preferences_file.h"

#include <algorithm>
#include <cmath>

namespace canvora {

NewPictureChoice new_picture_choice;

namespace {

constexpr int16_t new_dialog = 9;
constexpr int color_prompt = 86, memory_label = 522, possible_sides = 817;
enum Item {
    ok_item = 1, cancel_item, width_field, height_field, resolution_field, width_units, height_units, resolution_units,
    picture_item = 12, movie_item, frames_field, frames_label, color_item, size_item
};
constexpr int16_t per_cm = 2;

NewPictureChoice edited;                // while the dialog is open

double field_value(Dialog* dialog, int item) { return get_item_real(dialog, item); }

double resolution_per_inch(Dialog* dialog)
{
    const double value = field_value(dialog, resolution_field);
    return edited.document.resolution_unit == per_cm ? inches_to_cm(value) : value;
}

// Of one of the two sides, in pixels.
double side(Dialog* dialog, int field, int unit)
{
    return std::round(units_to_pixels(field_value(dialog, field), unit, resolution_per_inch(dialog)));
}

std::string memory_text(double width, double height)
{
    return mtb_get_indexed_string(general_strings, memory_label) + memory_size_text(width * height * 4);
}

// Why OK is dim.
std::string possible_sides_text()
{
    return fill_format(mtb_get_indexed_string(general_strings, possible_sides), {std::to_string(longest_picture_side)});
}

void show_size(Dialog* dialog)
{
    const double width = side(dialog, width_field, edited.document.width_unit);
    const double height = side(dialog, height_field, edited.document.height_unit);
    const bool possible = std::min(width, height) >= 1 && std::max(width, height) <= longest_picture_side;
    enable_dialog_item(dialog, ok_item, possible);
    mtb_set_dialog_item_text(dialog, size_item, possible ? memory_text(width, height) : possible_sides_text());
}

void change_side_unit(Dialog* dialog, int field, int popup, int16_t& unit)
{
    const double pixels = units_to_pixels(field_value(dialog, field), unit, resolution_per_inch(dialog));
    unit = int16_t(dialog_item_value(dialog, popup));
    set_item_text_measure(dialog, field, pixels_to_units(pixels, unit, resolution_per_inch(dialog)), unit);
    select_dialog_text(dialog, field);
}

void show_resolution(Dialog* dialog, double per_inch)
{
    const bool metric = edited.document.resolution_unit == per_cm;
    set_item_text_real(dialog, resolution_field, metric ? cm_to_inches(per_inch) : per_inch);
}

void change_resolution_unit(Dialog* dialog)
{
    const double per_inch = resolution_per_inch(dialog);
    edited.document.resolution_unit = int16_t(dialog_item_value(dialog, resolution_units));
    show_resolution(dialog, per_inch);
    select_dialog_text(dialog, resolution_field);
}

void draw_color(Dialog* dialog, int item)
{
    const Rect& r = dialog_item(dialog, item).rect;
    draw_field_frame(r, true);
    fill_rect(make_rect(r.top + 1, r.left + 1, r.bottom - 1, r.right - 1), edited.document.paper_color);
}

void choose_color(Dialog* dialog)
{
    uint32_t& color = edited.document.paper_color;
    if (mtb_pick_color(mtb_get_indexed_string(general_strings, color_prompt), color, color))
        invalidate_dialog_item(dialog, color_item);
}

void choose_kind(Dialog* dialog, bool movie)
{
    edited.movie = movie;
    set_dialog_item_value(dialog, picture_item, !movie);
    set_dialog_item_value(dialog, movie_item, movie);
    for (const int item : {frames_label, frames_field})
        movie ? show_dialog_item(dialog, item) : hide_dialog_item(dialog, item);
}

bool take_fields(Dialog* dialog)
{
    constexpr double smallest = 0.2, largest_resolution = 10000;
    NewDocument& document = edited.document;
    double value = 0;
    if (!get_item_real_in_range(dialog, width_field, value, smallest, longest_picture_side) ||
        !get_item_real_in_range(dialog, height_field, value, smallest, longest_picture_side) ||
        !get_item_real_in_range(dialog, resolution_field, value, smallest, largest_resolution))
        return false;
    int16_t frames = 1;
    if (edited.movie && !get_item_short(dialog, frames_field, frames, 1, longest_picture_side))
        return false;
    document.width = int(side(dialog, width_field, document.width_unit));
    document.height = int(side(dialog, height_field, document.height_unit));
    document.resolution = resolution_per_inch(dialog);
    edited.frames = frames;
    return true;
}

// In the preferences, all numbers big-endian on disk: i32 width and height, i16 their units
// (always pixels), i32 resolution, i16 its unit, i32 color. Lengths and resolution are 16.16.
constexpr uint32_t stored_type = type_code("NEWP");
constexpr size_t stored_size = 22;

void load_stored_choice(NewDocument& document)
{
    ResFileScope file(prefs_res_file);
    const Resource* stored = mtb_get_resource(stored_type, 0);
    if (!stored || stored->data.size() != stored_size)
        return;
    const auto number = [&](size_t offset) { return get_field<int32_t>(stored->data, offset); };
    const int width = number(0) >> 16, height = number(4) >> 16;
    const double resolution = double(number(12)) / fixed_one;
    if (std::min(width, height) < 1 || resolution <= 0)
        return;
    document.width = width;
    document.height = height;
    document.resolution = resolution;
    document.resolution_unit = get_field<int16_t>(stored->data, 16) == per_cm ? per_cm : 1;
    document.paper_color = uint32_t(number(18)) & 0xFFFFFF;
}

void store_choice(const NewDocument& document)
{
    ResFileScope file(prefs_res_file);
    std::vector<uint8_t> data(stored_size);
    set_field<int32_t>(data, 0, document.width << 16);
    set_field<int32_t>(data, 4, document.height << 16);
    set_field<int16_t>(data, 8, unit_pixels);
    set_field<int16_t>(data, 10, unit_pixels);
    set_field<int32_t>(data, 12, real_to_fixed(document.resolution));
    set_field<int16_t>(data, 16, document.resolution_unit);
    set_field<int32_t>(data, 18, int32_t(document.paper_color));
    if (mtb_add_resource(std::move(data), stored_type, 0, {}))
        write_preferences();
}

void set_up(Dialog* dialog)
{
    NewDocument& document = edited.document;
    const DisplayUnit unit = general_prefs.size_unit;
    document.width_unit = document.height_unit = unit;
    const auto show_side = [&](int field, int popup, int pixels) {
        set_item_text_measure(dialog, field, pixels_to_units(pixels, unit, document.resolution), unit);
        set_dialog_item_value(dialog, popup, unit);
    };
    show_side(width_field, width_units, document.width);
    show_side(height_field, height_units, document.height);
    set_dialog_item_value(dialog, resolution_units, document.resolution_unit);
    show_resolution(dialog, document.resolution);
    set_item_text_int(dialog, frames_field, edited.frames);
    choose_kind(dialog, false);

    DialogItem& color = dialog_item(dialog, color_item);
    color.draw = draw_color;
    color.key = [](Dialog*, int, const Event& event) { return event_character(event) == ' '; };
    select_dialog_text(dialog, width_field);
    show_size(dialog);
}

void take_item(Dialog* dialog, int item)
{
    switch (item) {
    case width_units: return change_side_unit(dialog, width_field, item, edited.document.width_unit);
    case height_units: return change_side_unit(dialog, height_field, item, edited.document.height_unit);
    case resolution_units: return change_resolution_unit(dialog);
    case picture_item: case movie_item: return choose_kind(dialog, item == movie_item);
    case color_item: return choose_color(dialog);
    }
}

}  // namespace

uint32_t usual_paper_color()
{
    NewDocument document = new_picture_choice.document;
    load_stored_choice(document);
    return document.paper_color;
}

bool new_picture_dialog()
{
    edited = new_picture_choice;
    load_stored_choice(edited.document);
    Dialog* dialog = open_dialog(new_dialog);
    if (!dialog)
        return false;
    set_up(dialog);
    mtb_show_window(dialog);
    int item = 0;
    while (!quit_requested && item != cancel_item && !(item == ok_item && take_fields(dialog))) {
        mtb_modal_dialog(dialog_key_filter, item);
        take_item(dialog, item);
        show_size(dialog);
    }
    mtb_dispose_dialog(dialog);
    if (item != ok_item)
        return false;
    new_picture_choice = edited;
    store_choice(edited.document);
    return true;
}

bool make_new_picture()
{
    if (!new_picture_choice.movie)
        return new_untitled_document(new_picture_choice.document);
    return movie_hooks.make(new_picture_choice.document, new_picture_choice.frames);
}

void run_new_file()
{
    new_picture_choice.movie = false;
    if (new_picture_dialog() && make_new_picture())
        record_new_picture();
    adjust_menus();
}

}  // namespace canvora
