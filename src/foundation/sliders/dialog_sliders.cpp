/*
 * Fits a slider into a dialog item by giving the item its draw, click and key procedures and a
 * share in the slider. The procedures first call follow_item, which derives the slider's place and
 * state from the item, so nothing has to tell the slider when its item changes. The draw procedure
 * also serves as the mark by which dialog_slider recognizes such an item.
 */
#include "foundation/sliders/dialog_sliders.h"

#include "foundation/sliders/palette_font.h"
#include "platform/controls/control_drawing.h"
#include "platform/dialogs/dialogs.h"

namespace canvora {

constexpr int slider_height = 15;       // gives a frame of 10
constexpr int readout_room = 42;        // six characters and the gap before them
constexpr int label_gap = 8;

static int label_room(Dialog* dialog, int left)
{
    // The dialog's port must be current before the font is set, as widths are measured in that
    // port's font.
    PortScope port(dialog);
    StyleScope style;
    set_dialog_label_font();
    int widest = 0;
    for (int item = 1; item <= dialog_item_count(dialog); ++item) {
        const Slider* slider = dialog_slider(dialog, item);
        // Only items with the same left edge count, so each column of sliders gets its own label
        // width.
        if (slider && !slider->label.empty() && dialog_item(dialog, item).rect.left == left)
            widest = std::max(widest, mtb_string_width(slider->label) + label_gap);
    }
    return widest;
}

// The item may have been moved, hidden or disabled since the slider was last used.
static Slider& follow_item(Dialog* dialog, int item)
{
    Slider& slider = *dialog_slider(dialog, item);
    const DialogItem& row = dialog_item(dialog, item);
    // Centers the slider's height and then lowers it by 2. In a row 18 high, top is 1 + 2 = 3
    // below the row's top.
    const int top = row.rect.top + (rect_height(row.rect) - slider_height) / 2 + 2;
    const int left = row.rect.left + 2 + (slider.label.empty() ? 0 : label_room(dialog, row.rect.left));
    const int right = row.rect.right - 2 - (slider.readout_proc ? readout_room : 0);
    place_slider(slider, make_rect(top, left, top + slider_height, right));
    slider.disabled = row.dimmed;
    return slider;
}

static void draw_slider_item(Dialog* dialog, int item) { redraw_slider(follow_item(dialog, item)); }

static bool click_slider_item(Dialog* dialog, int item, Point local)
{
    Slider& slider = follow_item(dialog, item);
    // A click on the label or the readout isn't a hit.
    if (!point_in_slider(local, slider))
        return false;
    track_slider(slider, local);
    return true;
}

// Returns true only when the value has changed, so a key pressed at the end of the range is
// neither a hit nor a call of change_proc.
static bool slider_item_key(Dialog* dialog, int item, const Event& event)
{
    constexpr int64_t steps_per_page = 10;
    Slider& slider = follow_item(dialog, item);
    const Fixed old = *slider.value;
    // In 64 bits, a page of ten steps can't overflow near the ends of Fixed. The clamp below
    // brings it back to 32 bits, and set_slider_value then applies the slider's own range.
    int64_t value = old;
    switch (event_character(event)) {
    case char_left: case char_down: value -= slider.step; break;
    case char_right: case char_up: value += slider.step; break;
    case char_page_down: value -= steps_per_page * slider.step; break;
    case char_page_up: value += steps_per_page * slider.step; break;
    case char_home: value = slider.minimum; break;
    case char_end: value = slider.maximum; break;
    default: return false;
    }
    set_slider_value(slider, Fixed(std::clamp<int64_t>(value, INT32_MIN, INT32_MAX)));
    if (*slider.value == old)
        return false;
    if (slider.change_proc)
        slider.change_proc();
    return true;
}

Slider* dialog_slider(Dialog* dialog, int item)
{
    const DialogItem& row = dialog_item(dialog, item);
    return row.draw == draw_slider_item ? static_cast<Slider*>(row.owned.get()) : nullptr;
}

Slider& new_dialog_slider(Dialog* dialog, int item, SliderOptions options)
{
    // The empty rectangle is provisional; follow_item at the end gives the real one.
    std::shared_ptr<Slider> slider = new_slider({}, options.minimum, options.maximum, options.value, dialog,
                                                std::move(options.changed), options.label, options.readout, options.step);
    slider->in_dialog = true;
    DialogItem& row = dialog_item(dialog, item);
    row.owned = slider;
    // Must be set before follow_item, which finds the slider through dialog_slider and would get
    // null without it.
    row.draw = draw_slider_item;
    row.click = click_slider_item;
    row.key = slider_item_key;
    invalidate_dialog_item(dialog, item);
    return follow_item(dialog, item);
}

}  // namespace canvora
