#pragma once
#include "platform/dialogs/dialogs.h"
#include "platform/windows/events.h"

// The one cooperative loop of the program. Every event goes to the window object it
// concerns; the time between is spent on single steps of whatever is going on: a stroke, a
// script, net painting, unsaved tiles. While a dialog is modal the same dispatch goes on
// through modal_event_filter.

namespace canvora {

extern bool in_foreground;
extern bool quit_in_progress;

void run_event_loop();                          // until quit_requested
void dispatch_mouse_down(Event& event);
void flush_mouse_events();                      // dispatches the queued presses and releases now
int adjust_cursor(Event& event);                // answers the ticks to sleep

// The events that a modal dialog does not take. `extra_update` also runs for the front document.
void modal_event_filter(Event& event, Dialog* dialog);
extern void (*modal_extra_update)(Event& event);
void repaint_window_object(Window* window);

// A tool that tracks the mouse in a document draws by itself; its updates wait until it ends.
extern bool (*document_tool_is_tracking)();
// Keys without Command.
extern void (*document_key_down)(Event& event);

void suspend_application();
void resume_application(bool clipboard_changed);

}  // namespace canvora
