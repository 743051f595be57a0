#pragma once
#include "palettes/kit/palette.h"
#include "picture/feature_hooks.h"

#include <span>
#include <string_view>

// A control shows the value that is announced under the name of its binding; see
// shell/commands/announcements.h. An announcement changes no setting and runs no command: it
// stores the value in the controls and invalidates those that now look different.

namespace canvora {

void register_bindings();               // fills in what `palette_hooks` shows

// By the name in the control. Names that are not in binding_names.h bind nothing.
void bind_control(PaletteObject& control);
void unbind_control(PaletteObject& control);

std::span<PaletteObject* const> bound_controls(std::string_view binding);
// For code that reads a control, or builds a copy of it. The first of its kind, or null.
PaletteObject* find_bound_popup(std::string_view binding);
PaletteObject* find_bound_list(std::string_view binding);
PaletteObject* find_bound_check_box(std::string_view binding);
PaletteObject* find_bound_slider(std::string_view binding);
void refill_bound_popups(std::string_view binding);     // after what they list has changed

// Makes member n the current one, without running anything. For a drawer's slots, item n + 1.
void select_radio_item(RadioButtonGroup& group, int n);
void show_popup_item(PaletteObject& popup, int chosen);     // from 0; the check mark follows
void refresh_color_picker(PaletteObject& picker);
void refresh_list_scroll_bar(PaletteObject& bar);

bool control_can_run(const PaletteObject& control);        // false: nobody registered its command
// A control that can't run stays disabled. A radio button takes its whole group along.
void set_control_enabled(PaletteObject& control, bool enable);

}  // namespace canvora
