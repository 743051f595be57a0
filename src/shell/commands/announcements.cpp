/*
 * Hands what code below the palettes reports about a named value to the matching call in
 * palette_hooks. Nothing is stored or compared here, so announcing the same value twice reaches
 * the hook twice, and callers decide when an announcement is due.
 */
#include "shell/commands/announcements.h"

#include "picture/feature_hooks.h"

namespace canvora {

void announce_int(std::string_view name, int value) { palette_hooks.show_int(name, value); }
void announce_fixed(std::string_view name, Fixed value, bool live) { palette_hooks.show_fixed(name, value, live); }
void announce_formatted(std::string_view name, uint32_t number) { palette_hooks.show_formatted(name, number); }
void announce_text(std::string_view name, std::string_view text) { palette_hooks.show_text(name, text); }
void announce_state(std::string_view name, bool on) { palette_hooks.show_state(name, on); }
void announce_redraw(std::string_view name) { palette_hooks.redraw_controls(name); }
void enable_bound_controls(std::string_view name, bool on) { palette_hooks.enable_controls(name, on); }

}  // namespace canvora
