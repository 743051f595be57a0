#pragma once
#include "script/recorder/playback.h"
#include "script/recorder/played_places.h"
#include "script/tokens/command_registry.h"

// What the script commands of the point tools share: fields that hold points of the picture, and how near is near.

namespace canvora {

constexpr int16_t press_x_label = 345, press_y_label = 346, point_x_label = 347, point_y_label = 348;
constexpr int16_t across_label = 591, down_label = 592;

constexpr ScriptField press_x_field = {FieldType::fixed, {}, value_row(press_x_label)};
constexpr ScriptField press_y_field = {FieldType::fixed, {}, value_row(press_y_label)};
constexpr ScriptField x_field = {FieldType::fixed, {}, value_row(point_x_label)};
constexpr ScriptField y_field = {FieldType::fixed, {}, value_row(point_y_label)};
// Ends the tokens of steps that look for what lies near their points: view_pixel().
constexpr ScriptField pixel_field = {FieldType::fixed, {0, 100}, {}, true};

inline FixedPoint played_point(const PlayedToken& token, size_t field)
{
    return played_corner(token.playback, {token.number(field), token.number(field + 1)});
}

}  // namespace canvora
