/*
 * Runs the dialogs for ruler units, for a single guide and for a grid. Each opens its dialog,
 * fills the items, loops over hits until OK or Cancel, and then writes the results back and
 * disposes of the dialog. They differ in when changes take effect: units are applied at every hit
 * and put back on Cancel, while guides and grids are edited in copies that are stored at the end.
 * Lengths are kept in pixels, and units serve for display and typing.
 */
#include "palettes/rulers/ruler_dialogs.h"

#include "foundation/basics/fixed_math.h"
#include "foundation/dialogs/dialog_tools.h"
#include "foundation/dialogs/messages.h"
#include "foundation/dialogs/number_fields.h"
#include "foundation/dialogs/units.h"
#include "palettes/rulers/grid.h"
#include "palettes/rulers/guide_lines.h"
#include "picture/document/picture.h"
#include "platform/files/resources.h"
#include "shell/documents/document_window.h"
#include "shell/preferences/preferences.h"

#include <utility>

namespace canvora {

namespace {

constexpr int16_t guide_dialog = 142, ruler_dialog = 149, delete_guides_alert = 143;
constexpr int16_t unit_names = 6, undo_names = 17;      // string lists
constexpr int grid_paper_name = 74;
constexpr int line_color_prompt = 396, background_prompt = 397, vertical_guide_text = 493, horizontal_guide_text = 494,
              guide_color_prompt = 495;
enum { ok = 1, cancel = 2 };

// Quitting counts as Cancel.
int next_hit()
{
    const int item = next_dialog_hit();
    return item == 0 ? cancel : item;
}

void select_field(Dialog* dialog, int item) { select_dialog_text(dialog, item); }

// A swatch is a user item that holds its own color.

uint32_t& swatch_color(Dialog* dialog, int item) { return *static_cast<uint32_t*>(dialog_item(dialog, item).owned.get()); }

void make_swatch(Dialog* dialog, int item, uint32_t color)
{
    DialogItem& swatch = dialog_item(dialog, item);
    // The color lives as long as something shares it with the item, so it must be read before the
    // dialog is disposed of. The top byte is dropped.
    swatch.owned = std::make_shared<uint32_t>(color & 0xFFFFFF);
    swatch.key = [](Dialog*, int, const Event& event) { return event_character(event) == ' '; };
    // Nothing is captured: the item is looked up again by its number, so drawing shows the color
    // it holds now.
    swatch.draw = [](Dialog* owner, int number) {
        Rect rect = dialog_item(owner, number).rect;
        draw_field_frame(rect, true);
        mtb_inset_rect(rect, 1, 1);
        fill_rect(rect, swatch_color(owner, number));
    };
}

void choose_swatch_color(Dialog* dialog, int item, int prompt)
{
    uint32_t& color = swatch_color(dialog, item);
    // The picker writes into a separate variable, so the swatch keeps its color if nothing is
    // chosen.
    if (uint32_t chosen = 0; mtb_pick_color(mtb_get_indexed_string(general_strings, prompt), color, chosen))
        color = chosen;
    invalidate_dialog_item(dialog, item);
}

// A length with a popup of units. Its text is rounded, so it is read only if the user changed it.
struct LengthField {
    Dialog* dialog = nullptr;
    int field = 0, popup = 0;
    // The exact length and its upper limit, both in pixels whatever the unit is.
    double pixels = 0, largest = 0;
    int unit = unit_pixels;
    // The text as last written by show or accepted by take. A different text means that the user
    // has typed something.
    std::string shown = {};

    // Both conversions also work without a current document, as ruler_resolution then falls back
    // to 72.
    double in_unit(double length) const { return pixels_to_units(length, unit, ruler_resolution(current_picture)); }
    double in_pixels(double length) const { return units_to_pixels(length, unit, ruler_resolution(current_picture)); }
    bool is_changed() const { return mtb_get_dialog_item_text(dialog, field) != shown; }

    void show()
    {
        set_item_text_measure(dialog, field, in_unit(pixels), unit);
        set_dialog_item_value(dialog, popup, unit);
        // Read back from the field rather than formatted again, so that it matches the rounded
        // text exactly.
        shown = mtb_get_dialog_item_text(dialog, field);
    }
    void change_unit()
    {
        // The typed number still belongs to the old unit, so it must be converted before the unit
        // changes. At 72 pixels per inch, a typed 1 inch becomes 72 pixels and is then shown as
        // 2.54 cm. An unusable text is replaced by the last good length.
        if (double typed = 0; is_changed() && get_item_real_in_range(dialog, field, typed))
            pixels = in_pixels(typed);
        unit = dialog_item_value(dialog, popup);
        show();
        // edit_field counts from 0 and items count from 1.
        if (dialog->edit_field == field - 1)
            select_field(dialog, field);
    }
    // Returns false after a message.
    bool take()
    {
        constexpr double smallest = 0.9;
        double typed = 0;
        // Untouched text keeps the exact length, which rounding would otherwise shift a little
        // with each OK. A stored length outside the range doesn't get through this way and must be
        // corrected in the field.
        if (!is_changed() && pixels >= smallest && pixels <= largest)
            return true;
        // The limits are converted too, so they are compared in the unit in which the number was
        // typed.
        if (!get_item_real_in_range(dialog, field, typed, in_unit(smallest), in_unit(largest)))
            return false;
        pixels = in_pixels(typed);
        // If a later field is refused, the dialog stays open and take runs again; this length then
        // counts as unchanged.
        shown = mtb_get_dialog_item_text(dialog, field);
        return true;
    }
};

}  // namespace

void ruler_options()
{
    enum { units_popup = 3 };
    Dialog* dialog = current_picture ? open_dialog(ruler_dialog) : nullptr;
    if (!dialog)
        return;
    Picture& document = *current_picture;
    const int16_t before = document.rulers.units;
    set_dialog_item_value(dialog, units_popup, before);
    mtb_show_window(dialog);
    int item = 0;
    do {
        item = next_hit();
        // The document takes the unit at once, so the rulers behind the dialog show it. Cancel
        // ends the loop only after the old unit has been put back and drawn.
        document.rulers.units = item == cancel ? before : int16_t(dialog_item_value(dialog, units_popup));
        invalidate_window(document.window);
        redraw_document_now(document);
    } while (item > cancel);
    document.changed |= item == ok;
    mtb_dispose_dialog(dialog);
}

void guide_options(Ruler ruler, size_t index)
{
    enum { kind_text = 3, position_field, unit_text, swatch, locked_box, color_all_box, delete_all_button };
    // Keeps its value from one dialog to the next while the program runs. Only OK changes it.
    static bool apply_color_to_all = false;
    Dialog* dialog = open_dialog(guide_dialog);
    if (!dialog)
        return;
    Picture& document = *current_picture;
    const int units = document.rulers.units;
    const double resolution = ruler_resolution(&document),
                 largest = pixels_to_units(guide_limit(document, ruler), units, resolution);
    // A copy: the guide in the document stays as it is until OK.
    Guide guide = guides_of(document, ruler)[index];
    mtb_set_dialog_item_text(dialog, kind_text,
                             mtb_get_indexed_string(general_strings,
                                                    ruler == Ruler::top ? vertical_guide_text : horizontal_guide_text));
    mtb_set_dialog_item_text(dialog, unit_text, mtb_get_indexed_string(unit_names, units));
    set_item_text_measure(dialog, position_field, pixels_to_units(fixed_to_real(guide.position), units, resolution), units);
    // Must be built after the field is filled, because it starts with the text that stands there.
    // Every call compares with the text of the call before, so a hit without an edit leaves the
    // exact position alone.
    auto is_changed = [&, text = mtb_get_dialog_item_text(dialog, position_field)]() mutable {
        const std::string now = mtb_get_dialog_item_text(dialog, position_field);
        return std::exchange(text, now) != now;
    };
    make_swatch(dialog, swatch, guide.color);
    set_dialog_item_value(dialog, locked_box, guide.locked);
    set_dialog_item_value(dialog, color_all_box, apply_color_to_all);
    select_field(dialog, position_field);
    mtb_show_window(dialog);

    int item = 0;
    double typed = 0;
    // OK and Cancel end the loop, and so does the delete button once the alert is confirmed. If
    // the alert is declined, the loop goes on and the position field is selected again.
    while ((item = next_hit()) > cancel && !(item == delete_all_button && show_caution_alert(delete_guides_alert) == ok)) {
        if (item == swatch)
            choose_swatch_color(dialog, swatch, guide_color_prompt);
        else if (item == locked_box || item == color_all_box)
            toggle_dialog_item(dialog, item);
        else if (item != position_field)
            select_field(dialog, position_field);
        else if (is_changed() && get_item_real_in_range(dialog, position_field, typed) && typed >= 0 && typed <= largest)
            guide.position = real_to_fixed(units_to_pixels(typed, units, resolution));      // the last valid one counts
    }
    if (item == ok) {
        guide.color = swatch_color(dialog, swatch);
        guide.locked = dialog_item_value(dialog, locked_box);
        guides_of(document, ruler)[index] = guide;
        // The new position may belong elsewhere in the list, so the index must not be used after
        // this.
        resort_guide(document, ruler, index);
        apply_color_to_all = dialog_item_value(dialog, color_all_box);
    }
    // Runs after every ending. Deleting empties both lists; OK with the box checked gives all
    // guides the new color; otherwise each guide gets its own color again and nothing changes.
    for (const Ruler each : both_rulers) {
        if (item == delete_all_button)
            guides_of(document, each).clear();
        for (Guide& other : guides_of(document, each))
            other.color = item == ok && apply_color_to_all ? guide.color : other.color;
    }
    document.changed |= item != cancel;
    mtb_dispose_dialog(dialog);
    invalidate_window(document.window);
}

bool grid_options(GridSettings& settings, GridUse use)
{
    enum { kind_popup = 3, first_field = 4, first_popup = 7, line_swatch = 10, background_swatch, transparent_box };
    Dialog* dialog = open_dialog(grid_dialog);
    if (!dialog)
        return false;
    // The fields open in the unit from the preferences, not in the units stored with the grid.
    // Clamping keeps it within the popup's choices.
    const int unit = std::clamp<int>(general_prefs.size_unit, unit_pixels, unit_columns);
    LengthField lengths[] = {{dialog, first_field, first_popup, settings.spacing_x, 16383, unit},
                             {dialog, first_field + 1, first_popup + 1, settings.spacing_y, 16383, unit},
                             {dialog, first_field + 2, first_popup + 2, settings.thickness, 1638.3, unit}};
    for (LengthField& length : lengths)
        length.show();
    if (use == GridUse::paper)
        mtb_set_window_title(dialog, mtb_get_indexed_string(undo_names, grid_paper_name));
    set_dialog_item_value(dialog, kind_popup, std::clamp<int>(settings.kind, grid_both_ways, grid_blocks));
    make_swatch(dialog, line_swatch, settings.line_color);
    make_swatch(dialog, background_swatch, settings.background_color);
    set_dialog_item_value(dialog, transparent_box, use == GridUse::layout && settings.transparent);
    // Grid paper shows the box unchecked and disabled, so the settings come back as not
    // transparent.
    enable_dialog_item(dialog, transparent_box, use == GridUse::layout);
    select_field(dialog, first_field);
    mtb_show_window(dialog);

    int item = 0;
    // OK takes the fields in order and stops at the first bad one, which keeps the dialog open.
    // Cancel takes nothing.
    while ((item = next_hit()) != cancel && !(item == ok && std::ranges::all_of(lengths, &LengthField::take))) {
        if (item >= first_popup && item < line_swatch)
            lengths[item - first_popup].change_unit();
        else if (item == line_swatch || item == background_swatch)
            choose_swatch_color(dialog, item, item == line_swatch ? line_color_prompt : background_prompt);
        else if (item == transparent_box)
            toggle_dialog_item(dialog, item);
    }
    if (item == ok) {
        // The offsets have no field in the dialog and are carried over. This must happen before
        // the dialog goes, since the swatches and boxes are read from it.
        settings = {settings.offset_x, settings.offset_y,
                    float(lengths[0].pixels), float(lengths[1].pixels), float(lengths[2].pixels),
                    swatch_color(dialog, line_swatch), swatch_color(dialog, background_swatch),
                    int16_t(dialog_item_value(dialog, kind_popup)),
                    int16_t(lengths[0].unit), int16_t(lengths[1].unit), int16_t(lengths[2].unit),
                    dialog_item_value(dialog, transparent_box) != 0};
    }
    mtb_dispose_dialog(dialog);
    return item == ok;
}

}  // namespace canvora
