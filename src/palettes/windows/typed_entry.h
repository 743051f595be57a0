#pragma once

// A number that is being typed into a slider's read-out or a numeric field. Its command runs when
// the entry is committed.

namespace canvora {

struct PaletteObject;

PaletteObject* pending_text_control();                  // null when nothing is typed
void set_pending_text_control(PaletteObject* control);
void commit_pending_text_entry();

}  // namespace canvora
