#pragma once
#include "platform/base/geometry.h"

#include <string>

// A tip tells the name of the control on which the pointer rests. There is at most one.

namespace canvora {

struct Event;
struct PaletteObject;
struct PaletteRecord;
struct Window;

bool tips_enabled();
void toggle_tooltips();                 // and saves the choice

// Call whenever the pointer is seen over the palette; the event's point is local.
void follow_pointer_for_tips(PaletteRecord& palette, const Event& event);
bool palette_tip_is_due();              // the pointer has come to rest, and its time isn't up yet

std::string control_tip_text(const PaletteObject& control);
std::string tip_text_at(const PaletteRecord& palette, Point local);     // empty: no tip there
Window* palette_tip_window();           // null while none is shown
void close_palette_tip();

}  // namespace canvora
