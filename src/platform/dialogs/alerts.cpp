/*
 * Shows a message with its buttons and waits until one is chosen. mtb_alert reads the resource,
 * fills in the four shared parameter texts and first offers the result to alert_answer, which can
 * reply without a window. Otherwise plan_alert lays the alert out, move_beside keeps it off the
 * field being typed into, and a modal loop runs until a button is hit. The parameter texts stay
 * until they are set again, so they must be set before the alert that uses them.
 */
#include "platform/base/bytes.h"
#include "platform/controls/control_drawing.h"
#include "platform/dialogs/dialog_plan.h"
#include "platform/dialogs/dialogs.h"
#include "platform/files/resources.h"
#include "platform/windows/cursors.h"

#include <algorithm>
#include <array>

// An 'ALRT' resource, big-endian: u16 length and the text, u16 number of buttons, then for
// each u16 length and its title. The first is the default button, the second the one that
// Escape presses, further ones are helpers at the left.

namespace canvora {

// When set, it is asked with the filled-in text. A nonzero reply is returned by mtb_alert as it
// is, without a check against the number of buttons; 0 lets the alert appear.
int (*alert_answer)(int16_t id, const std::string& text);

static std::array<std::string, 4> param_texts;

void mtb_set_param_text(std::string_view p0, std::string_view p1, std::string_view p2, std::string_view p3)
{
    param_texts = {std::string(p0), std::string(p1), std::string(p2), std::string(p3)};
}

// Inserted text isn't searched again, so a name that holds "^1" stays as it is. With "Map" as the
// first text, "Save ^0?" becomes "Save Map?", while "^4" and a caret at the end are kept.
std::string replace_param_text(std::string_view text)
{
    std::string out;
    for (size_t i = 0; i < text.size(); ++i) {
        if (text[i] == '^' && i + 1 < text.size() && text[i + 1] >= '0' && text[i + 1] <= '3')
            out += param_texts[size_t(text[++i] - '0')];
        else
            out += text[i];
    }
    return out;
}

namespace {

struct Alert {
    std::string text;
    std::vector<std::string> buttons;
};

std::optional<Alert> read_alert(std::span<const uint8_t> stored)
{
    ByteReader in{stored};
    Alert alert;
    alert.text = read_text(in);
    const int count = read_u16(in);
    for (int i = 0; i < count && !in.failed; ++i)
        alert.buttons.push_back(read_text(in));
    // Without a button nothing could end the loop in mtb_alert, so such an alert counts as
    // unreadable too.
    if (in.failed || count == 0)
        return std::nullopt;
    return alert;
}

DialogPart placed(PartKind kind, int item, int top, int left, int height, int width)
{
    DialogPart part;
    part.kind = kind;
    part.item = int16_t(item);
    part.top = int16_t(top);
    part.left = int16_t(left);
    part.height = int16_t(height);
    part.width = int16_t(width);
    return part;
}

// Grows with its text: the messages of the program share one alert.
DialogPlan plan_alert(const Alert& alert, AlertStyle style)
{
    constexpr int text_left = 64, margin = 16, narrow = 340, wide = 440, many_lines = 4;
    // Line breaks and button widths depend on the font, so it is set before anything is measured.
    StyleScope scope;
    mtb_text_font(0);
    mtb_text_size(0);
    text_bold(false);
    const auto lines = [&](int width) { return int(find_lines(alert.text, width - text_left - margin).size()); };
    DialogPlan plan;
    plan.proc = dialog_proc;
    // Starts one gap of 10 short, as each button adds a gap behind it and the last needs none. Two
    // short titles give 22 + 94 + 94 = 210, so the narrow width of 340 stands.
    int buttons = 2 * margin - 10;
    for (const std::string& title : alert.buttons)
        buttons += std::max(84, mtb_string_width(title) + 32) + 10;
    plan.width = int16_t(std::max(lines(narrow) > many_lines ? wide : narrow, buttons));
    const int text_bottom = 14 + lines(plan.width) * text_line_height;
    // One line ends at 14 + 18 = 32 and gives the least height, 78 + 24 + 12 = 114. Three lines
    // end at 68 and give 86 + 36 = 122.
    plan.height = int16_t(std::max(78, text_bottom + 18) + 24 + 12);

    const int count = int(alert.buttons.size());
    plan.cancel_item = int16_t(std::min(count, 2));     // Escape presses the only button
    // Icon and text are numbered behind the buttons, so that 1 to count stay the buttons' own
    // numbers, which mtb_alert returns.
    plan.parts.push_back(placed(PartKind::icon, count + 1, 16, 16, 32, 32));
    plan.parts.back().resource = int16_t(style);
    const int text_width = plan.width - text_left - margin;
    plan.parts.push_back(placed(PartKind::text, count + 2, 14, text_left, text_bottom - 14, text_width));
    plan.parts.back().text = alert.text;
    plan.parts.emplace_back().kind = PartKind::buttons;
    for (int item = count; item >= 1; --item) {     // the default button stands last
        DialogPart& button = plan.parts.emplace_back();
        button.kind = PartKind::button;
        button.item = int16_t(item);
        button.text = alert.buttons[size_t(item - 1)];
        button.flags = item > 2 ? part_left : 0;
    }
    return plan;
}

// Returns the field that is being typed into, as a global rectangle.
std::optional<Rect> active_field(const Window* front)
{
    const auto* dialog = front && front->kind == dialog_kind ? static_cast<const Dialog*>(front) : nullptr;
    if (!dialog || dialog->edit_field < 0)
        return {};
    // edit_field counts from 0, like the list of items, and the item's rectangle is local to the
    // dialog until its origin is added.
    const Rect& field = dialog->items[size_t(dialog->edit_field)].rect;
    const int down = dialog->origin.v, across = dialog->origin.h;
    return make_rect(field.top + down, field.left + across, field.bottom + down, field.right + across);
}

// The alert may speak of what stands in the field. Where there is no room beside it, the alert stays in the middle.
void move_beside(Dialog& alert, const Rect& field)
{
    constexpr int gap = 24, title_bar = 28;
    const int height = rect_height(alert.port_rect), width = rect_width(alert.port_rect);
    const Rect desktop = mtb_get_desktop_region().bounds;
    const int top = alert.origin.v, left = alert.origin.h;
    // Tried in order: where it stands, right, left, below and above the field. `top` is that of
    // the content, so the place below leaves room for the title bar: under a field that ends at
    // 300 the content starts at 352 and the bar at 324.
    const struct { int top, left; } places[] = {
        {top, left}, {top, field.right + gap}, {top, field.left - gap - width},
        {field.bottom + gap + title_bar, left}, {field.top - gap - height, left},
    };
    for (const auto& place : places) {
        const Rect covered = make_rect(place.top - title_bar, place.left, place.top + height, place.left + width);
        Rect common;
        // The common part equals the covered one only when the alert and its title bar lie wholly
        // on the desktop.
        const bool has_room = mtb_intersect_rect(covered, desktop, common) && common == covered;
        if (has_room && !mtb_intersect_rect(covered, field, common))
            return mtb_move_window(&alert, place.left, place.top, false);
    }
}

// Palettes work beside dialogs, but not beside an alert: what it asks about must stay as it is.
DialogFilter alerts_filter = nullptr;

bool keep_clicks_inside(Dialog* dialog, Event& event, int& item)
{
    Window* hit = nullptr;
    if (event.kind == mouse_down)
        mtb_find_window(event.where, hit);
    // The press is turned into a null event, so neither the caller's filter nor the dialog loop
    // acts on it.
    if (event.kind == mouse_down && hit != dialog) {
        mtb_beep(1);
        event.kind = null_event;
    }
    return alerts_filter && alerts_filter(dialog, event, item);
}

}  // namespace

int mtb_alert(int16_t id, AlertStyle style, DialogFilter filter)
{
    const Resource* resource = mtb_get_resource_any(type_code("ALRT"), id);
    std::optional<Alert> alert = resource ? read_alert(resource->data) : std::nullopt;
    if (!alert)
        return -1;
    alert->text = replace_param_text(alert->text);
    for (std::string& title : alert->buttons)
        title = replace_param_text(title);
    if (alert_answer) {
        if (const int item = alert_answer(id, alert->text))
            return item;
    }
    const int count = int(alert->buttons.size());
    PortScope port(mtb_get_port());
    mtb_init_cursor();
    // Found before the alert is made, while the window with the field is still the front one.
    const std::optional<Rect> field = active_field(mtb_front_window());
    Dialog* dialog = new_dialog_from_plan(plan_alert(*alert, style), nullptr);
    if (!dialog)
        return -1;
    if (field)
        move_beside(*dialog, *field);
    mtb_show_window(dialog);
    int item = 0;
    // The filter is kept outside the call because keep_clicks_inside has no other way to reach it.
    // The old one is put back, so an alert raised while another is open leaves that one's filter
    // in place.
    const DialogFilter outer_filter = std::exchange(alerts_filter, filter);
    // A click on the text comes back as count + 2 and doesn't end the alert.
    while (!quit_requested && (item < 1 || item > count))
        mtb_modal_dialog(keep_clicks_inside, item);
    alerts_filter = outer_filter;
    mtb_dispose_dialog(dialog);
    // When the program quits in the meantime, the answer is the one Escape would give.
    return item >= 1 && item <= count ? item : std::min(count, 2);
}

}  // namespace canvora
