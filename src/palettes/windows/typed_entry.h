#pragma once

// A number that is being typed into a slider's read-out or a numeric field. Its command runs when
// the entry is committed.

namespace canvora {

struct Event;
struct PaletteObject;
struct PaletteRecord;

PaletteObject* pending_text_control();                  // null when nothing is typed
void set_pending_text_control(PaletteObject* control);
void commit_pending_text_entry();
void commit_entry_in(const PaletteRecord& palette);     // if it is typed there; call before its control goes out of sight

// Clicks that begin an entry. The event's point is local.
void start_slider_entry(PaletteObject& slider, const Event& event);
bool numeric_field_click(PaletteObject& field, Event& event);

void type_in_pending_entry(Event& key);                 // Tab commits and goes to the next one, Escape drops the entry
void blink_entry_caret();

}  // namespace canvora
