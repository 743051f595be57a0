#pragma once
#include "platform/base/fixed.h"

#include <optional>
#include <string>
#include <string_view>

// A palette control as commands see it: what it holds, and what enables and names it. The
// palettes keep one in each of their controls.

namespace canvora {

// What the read-out of a slider shows of its value, and so what a number typed there means.
enum class SliderDisplay : int16_t {
    none = -1,
    degrees = 1,
    radius_as_size,                 // 2 e^value
    one_decimal, two_decimals, three_decimals,
    whole,
    percent,
    exponential, exponential_2,     // e^value with one and two decimals
    percent_above_one,              // 1.2 shows 20
};

struct CommandControl {
    enum Holds : uint8_t {
        nothing,
        slider,                 // `value`
        number,                 // `text`, from minimum to maximum
        item,                   // popups, radio buttons and lists: `chosen`
        state,                  // check boxes: `on`
    } holds = nothing;
    std::string command;        // the name that it runs; at most 63 bytes
    int32_t value = 0;          // in the slider's own unit, mostly 16.16
    SliderDisplay display = SliderDisplay::none;
    std::string text;           // of a number; of a slider what was typed for it, mostly empty
    int16_t minimum = 0, maximum = 0;
    int16_t chosen = 0;         // from 0
    bool on = false;
};

// For commands that take a value (16.16), an item (from 0) or a state. Without a control
// there is none of them.
bool command_arg_has_value(const CommandControl* control);
int32_t command_arg_value(CommandControl* control);     // first moves a slider to what was typed
bool command_arg_has_index(const CommandControl* control);
int16_t command_arg_index(const CommandControl* control);
bool command_arg_has_toggle(const CommandControl* control);
bool command_arg_toggle(const CommandControl* control);

// The value that a number typed for a slider stands for.
std::optional<int32_t> slider_value_from_text(std::string_view text, SliderDisplay display);

// Lets menu updates enable and name the control, until it is unbound.
void bind_command_control(CommandControl& control);
void unbind_command_control(CommandControl& control);

}  // namespace canvora
