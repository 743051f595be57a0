#pragma once
#include "shell/events/window_object.h"

// What a document's window does with the events that the loop brings it.

namespace canvora {

struct Picture;
struct ToolActions;

struct DocumentWindow : WindowObject {
    Picture* picture = nullptr;
    bool wet_paint_chosen = false;      // see wet_paint_is_chosen
};
void init_document_window(DocumentWindow& object);

void redraw_document_now(Picture& document);        // draws all that is invalid, without stopping for input
void paint_outside_picture(const Picture& document);

// document_click.cpp
void document_window_click(WindowObject* self, Event& event);
int document_window_idle(WindowObject* self, Event& event);
void document_window_mouse_up(WindowObject* self, Event& event);
const ToolActions& action_for_press(const Picture& document, const Event& event);     // by tool and keys
void end_tool_drag();                               // ends it without a release, when its document is closed
bool document_tool_is_dragging();
bool document_tool_is_tracking();                   // a tool that draws by itself drags; updates wait for it
bool space_bar_is_held();                           // false while the text tool types spaces
bool picks_color_behind(uint16_t modifiers);        // only picking a color works in a window behind

// document_cursor.cpp
void document_window_cursor(WindowObject* self, Event& event);
MouseRegionUse document_window_mouse_region(WindowObject* self, Point local, bool under_mouse, Region& region);

}  // namespace canvora
