#pragma once
#include "brush/settings/brush_settings.h"
#include "script/tokens/command_registry.h"

#include <span>
#include <string_view>

// The settings of a brush that are numbers. Palettes show each in a slider, and scripts have a
// word for each.

namespace canvora {

struct SliderSetting {
    Fixed (*get)(const BrushSettings& brush);
    void (*set)(BrushSettings& brush, Fixed value);     // limits the value to what is safe
};

struct BrushSlider {
    std::string_view command;           // run when the user has moved it
    std::string_view shown_as;          // announced under this name
    TokenName token;
    SliderSetting setting;
    std::string_view line;              // format of its line in text scripts
    FieldRow row;                       // its row in the script list, with the ends of the slider
    enum Effect : uint8_t { on_strokes, on_shape, on_bristles } effect = on_strokes;    // the latter two ask for new dabs
    bool whole = false;                 // shown as a whole number
};
std::span<const BrushSlider> brush_sliders();
const BrushSlider* find_brush_slider(std::string_view command);     // null if no slider has that command

void move_brush_slider(const BrushSlider& slider, Fixed value);     // while the user drags it
void set_brush_slider(const BrushSlider& slider, Fixed value);      // then also records it, and makes new dabs if need be
void announce_brush_slider(const BrushSlider& slider);

// Returns the slider values for the sizes. Logarithms are rounded, so the values that the sizes
// were set from are returned as they were: replays then get the very same dabs.
BrushSizeSliders brush_size_sliders(const BrushDabSettings& dab);
void set_brush_sizes(BrushDabSettings& dab, const BrushSizeSliders& sliders);

// The logarithm of the distance after which the brush is dry; 10.0 for one that never is.
constexpr Fixed never_dry = 10 * fixed_one;
Fixed dryout_log(const BrushMethodSettings& method);
void set_dryout(BrushMethodSettings& method, Fixed slider);

// Holds stored settings to what the sliders allow: a damaged variant could freeze the program.
void limit_brush_settings(BrushSettings& brush);

void register_brush_sliders();

}  // namespace canvora
