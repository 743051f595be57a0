#pragma once
#include "platform/base/fixed.h"

#include <string_view>

// Palette controls that show a value of the program are bound to it by name. Who changes
// such a value below the palettes announces it here.

namespace canvora {

void announce_int(std::string_view name, int value);
void announce_fixed(std::string_view name, Fixed value, bool live = false);     // live: the user is still dragging it
// Only for read-outs, which print all 32 bits by a format of their own.
void announce_formatted(std::string_view name, uint32_t number);
void announce_text(std::string_view name, std::string_view text);
void announce_state(std::string_view name, bool on);
void announce_redraw(std::string_view name);
// The controls bound to the name, while what they change has no effect.
void enable_bound_controls(std::string_view name, bool on);

}  // namespace canvora
