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
int adjust_cursor(Event& event);                // returns the ticks to sleep

// Handles the events that a modal dialog does not take.
void modal_event_filter(Event& event, Dialog* dialog);
extern bool dialog_takes_document_clicks;       // set by its own filter, so that the pointer stays an arrow there
void repaint_window_object(Window* window);

void suspend_application();
void resume_application(bool clipboard_changed);

}  // namespace canvora
