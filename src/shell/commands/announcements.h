#pragma once
#include "platform/base/fixed.h"

#include <string_view>

// Palette controls that show a value of the program are bound to it by name. Who changes
// such a value below the palettes announces it here.

namespace canvora {

// Filled by the palettes. `live`: the user is still dragging it.
struct Announcements {
    void (*integer)(std::string_view name, int value) = [](std::string_view, int) {};
    void (*fixed)(std::string_view name, Fixed value, bool live) = [](std::string_view, Fixed, bool) {};
    void (*formatted)(std::string_view name, uint32_t number) = [](std::string_view, uint32_t) {};
    void (*text)(std::string_view name, std::string_view text) = [](std::string_view, std::string_view) {};
    void (*state)(std::string_view name, bool on) = [](std::string_view, bool) {};
    void (*redraw)(std::string_view name) = [](std::string_view) {};
    void (*enable)(std::string_view name, bool on) = [](std::string_view, bool) {};
};
extern Announcements announcements;

inline void announce_int(std::string_view name, int value) { announcements.integer(name, value); }
inline void announce_fixed(std::string_view name, Fixed value, bool live = false)
{
    announcements.fixed(name, value, live);
}
// Only for read-outs, which print all 32 bits by a format of their own.
inline void announce_formatted(std::string_view name, uint32_t number) { announcements.formatted(name, number); }
inline void announce_text(std::string_view name, std::string_view text) { announcements.text(name, text); }
inline void announce_state(std::string_view name, bool on) { announcements.state(name, on); }
inline void announce_redraw(std::string_view name) { announcements.redraw(name); }
// The controls bound to the name, while what they change has no effect.
inline void enable_bound_controls(std::string_view name, bool on) { announcements.enable(name, on); }

}  // namespace canvora
