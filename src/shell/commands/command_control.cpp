/*
 * Reads the argument of a command out of the palette control that ran it. Typed text is parsed,
 * turned into 16.16 by the meaning of the read-out and kept within limits. Each reader first asks
 * its has_ counterpart, so a null control or one of another kind gives a fixed fallback: -1.0, -1
 * or false.
 */
#include "shell/commands/command_control.h"

#include "foundation/dialogs/number_fields.h"
#include "picture/feature_hooks.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace canvora {

// This is -1.0 in 16.16, which a control may also hold; command_arg_has_value tells the two apart.
static constexpr int32_t no_value = -fixed_one;

static int32_t to_fixed(double value)
{
    // Rounds to the nearest step and clamps while still a double, since converting an out-of-range
    // double to int32_t is undefined.
    return int32_t(std::clamp(std::floor(value * fixed_one + 0.5), double(INT32_MIN), double(INT32_MAX)));
}

// A read-out shows its unit, so that may be typed too.
static std::string_view without_unit(std::string_view text, SliderDisplay display)
{
    const bool is_percent = display == SliderDisplay::percent || display == SliderDisplay::percent_above_one;
    const std::string_view unit = is_percent ? "%" : display == SliderDisplay::degrees ? "°" : "";
    if (text.ends_with(unit))
        text.remove_suffix(unit.size());
    // For text of spaces only the search gives npos, and npos + 1 wraps to 0, so the result is
    // empty.
    return text.substr(0, text.find_last_not_of(' ') + 1);
}

std::optional<int32_t> slider_value_from_text(std::string_view text, SliderDisplay display)
{
    double x = 0;
    if (!parse_real_in_range(without_unit(text, display), x))
        return std::nullopt;
    switch (display) {
    case SliderDisplay::none:
        return std::nullopt;
    case SliderDisplay::degrees:
        return to_fixed(x * std::numbers::pi / 180);
    case SliderDisplay::one_decimal:
    case SliderDisplay::two_decimals:
    case SliderDisplay::three_decimals:
        return to_fixed(x);
    case SliderDisplay::whole:
        return to_fixed(std::trunc(x));
    case SliderDisplay::percent:
        // Whole percents only: "20.9%" counts as 20 and gives 0.2.
        return to_fixed(std::trunc(x) / 100);
    case SliderDisplay::percent_above_one:
        return to_fixed(std::trunc(x) / 100 + 1);
    case SliderDisplay::radius_as_size:
        // The slider holds the logarithm of the radius, so a typed size of 20 becomes ln 10, about
        // 2.303.
        x /= 2;
        [[fallthrough]];
    case SliderDisplay::exponential:
    case SliderDisplay::exponential_2:
        // Zero and negative numbers have no logarithm and end as nullopt.
        if (x > 0)
            return to_fixed(std::log(x));
    }
    return std::nullopt;
}

static int32_t number_value(const CommandControl& number)
{
    double x = 0;
    if (!parse_real_in_range(number.text, x))
        return no_value;
    return std::clamp(to_fixed(x), number.minimum * fixed_one, number.maximum * fixed_one);
}

bool command_arg_has_value(const CommandControl* control)
{
    return control && (control->holds == CommandControl::slider || control->holds == CommandControl::number);
}

int32_t command_arg_value(CommandControl* control)
{
    if (!command_arg_has_value(control))
        return no_value;
    if (control->holds == CommandControl::number)
        return number_value(*control);
    const std::optional<int32_t> typed = slider_value_from_text(control->text, control->display);
    if (typed)
        palette_hooks.move_slider(*control, *typed);
    // Read after the hook has run, so a move that it stores in the control is what the command
    // gets.
    return control->value;
}

bool command_arg_has_index(const CommandControl* control)
{
    if (!control)
        return false;
    // Both limits at 0 mean that no range was set, and such a number can't serve as an index.
    const bool has_range = control->minimum || control->maximum;
    return control->holds == CommandControl::item || (control->holds == CommandControl::number && has_range);
}

int16_t command_arg_index(const CommandControl* control)
{
    if (!command_arg_has_index(control))
        return -1;
    if (control->holds == CommandControl::item)
        return control->chosen;
    int32_t number = 0;
    parse_long_in_range(control->text, number);
    // Limits are 16 bits wide, so clamping first makes the cast lossless: 50 with limits 1 to 20
    // gives 20.
    return int16_t(std::clamp<int32_t>(number, control->minimum, control->maximum));
}

bool command_arg_has_toggle(const CommandControl* control)
{
    return control && control->holds == CommandControl::state;
}

bool command_arg_toggle(const CommandControl* control)
{
    return command_arg_has_toggle(control) && control->on;
}

}  // namespace canvora
