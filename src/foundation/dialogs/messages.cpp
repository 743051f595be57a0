/*
 * Shows messages in alerts, fills in their formats and finds out whether the user wants to stop.
 * Texts end up in show_text, which hands them to the generic alert as its parameter, and
 * show_alert deals with an alert that can't be shown. The flag user_abort is shared with the
 * progress code: user_cancelled sets it, and begin_progress_ex clears it for new work.
 */
#include "foundation/dialogs/messages.h"

#include "foundation/dialogs/net_hooks.h"
#include "platform/base/bytes.h"
#include "platform/dialogs/dialogs.h"
#include "platform/files/resources.h"
#include "platform/windows/command_keys.h"
#include "platform/windows/input.h"

namespace canvora {

bool user_abort = false;

namespace {

constexpr int16_t code_formats = 25, report_formats = 27, fault_list = 32;
constexpr int16_t generic_alert = 6;        // "^0"
constexpr int not_implemented_format = 3;   // index in report_formats
constexpr int any_fault = 1;                // index in fault_list, for faults without a text of their own

// Net painting goes on while an alert waits. Keys and clicks are left to the alert.
bool alert_filter(Dialog*, Event& event, int&)
{
    const bool input = event.kind == key_down || event.kind == mouse_down || event.kind == mouse_up;
    if (!input)
        net_hooks.poll();
    // False leaves the event to the alert's own handling.
    return false;
}

int show_alert(int16_t alert, AlertStyle style)
{
    if (const int item = mtb_alert(alert, style, alert_filter); item >= 0)
        return item;
    // The generic alert reports the missing one; when that is missing itself, nothing can.
    if (style == AlertStyle::stop || alert == generic_alert)
        mtb_beep(1);
    else
        debug_message("ALRT not found");
    // A failed alert counts as item 2, so that a question isn't taken as answered with item 1.
    return 2;
}

int show_text(std::string_view text, AlertStyle style)
{
    mtb_set_param_text(text);
    return show_alert(generic_alert, style);
}

}  // namespace

std::string untitled_name()
{
    constexpr int untitled = 6;
    return mtb_get_indexed_string(general_strings, untitled);
}

int show_message(int message) { return show_text(mtb_get_indexed_string(general_strings, message), AlertStyle::stop); }

int show_note_message(int message) { return show_text(mtb_get_indexed_string(general_strings, message), AlertStyle::note); }

int show_caution_message(int message)
{
    return show_text(mtb_get_indexed_string(general_strings, message), AlertStyle::caution);
}

int show_message_with(int message, std::string_view p1, std::string_view p2, std::string_view p3)
{
    mtb_set_param_text({}, p1, p2, p3);
    // The names are put into the text here, because show_text sets the parameters anew with the
    // finished message as ^0.
    return show_text(replace_param_text(mtb_get_indexed_string(general_strings, message)), AlertStyle::stop);
}

void load_messages()
{
    mtb_get_indexed_string(general_strings, not_enough_memory);     // loads the whole list
    mtb_get_resource_any(type_code("ALRT"), generic_alert);
}

int show_alert_by_id(int16_t alert) { return show_alert(alert, AlertStyle::note); }
int show_stop_alert(int16_t alert) { return show_alert(alert, AlertStyle::stop); }
int show_caution_alert(int16_t alert) { return show_alert(alert, AlertStyle::caution); }

int show_code_message(int message, uint32_t code, std::string_view text)
{
    std::string shown = fill_format(mtb_get_indexed_string(code_formats, message), {type_code_text(code)});
    // Appended after the format is filled, so a percent sign in `text` stays as it is.
    return show_text(shown.append(text), AlertStyle::note);
}

uint32_t report_not_implemented(int message, uint32_t code, std::string_view routine)
{
    const std::string format = mtb_get_indexed_string(report_formats, not_implemented_format);
    show_code_message(message, code, fill_format(format, {std::string(routine)}));
    return type_code("!IMP");
}

void debug_message(std::string_view text) { show_text(text, AlertStyle::stop); }

void debug_message_by_index(int index)
{
    std::string text = mtb_get_indexed_string(fault_list, index);
    // An empty text means that the list has none for this number; the general one then shows the
    // number itself.
    if (text.empty())
        text = fill_format(mtb_get_indexed_string(fault_list, any_fault), {std::to_string(index)});
    debug_message(text);
}

// "%d of %s: 100%%" with "3" and "Sky" gives "3 of Sky: 100%". Placeholders without a value
// vanish, and spare values are ignored.
std::string fill_format(std::string_view format, std::initializer_list<std::string> values)
{
    std::string out;
    auto value = values.begin();
    for (size_t i = 0; i < format.size(); ++i) {
        // Stays 0 for ordinary characters and for a percent sign at the very end, which are copied
        // as they are.
        const char next = format[i] == '%' && i + 1 < format.size() ? format[i + 1] : '\0';
        if (next == 's' || next == 'd') {
            if (value != values.end())
                out += *value++;
        } else {
            out += format[i];
            if (next != '%')
                continue;
        }
        ++i;
    }
    return out;
}

bool user_cancelled()
{
    mtb_still_down();       // takes in what waits at the desktop
    for (const Event& event : mtb_get_event_queue()) {
        if (!stops_work(event))
            continue;
        drop_input(0);          // what was typed or clicked while the work ran was meant for it
        user_abort = true;
        break;
    }
    // The flag and not just this search: an earlier stop still counts.
    return user_abort;
}

}  // namespace canvora
