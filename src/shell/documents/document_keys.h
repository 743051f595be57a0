#pragma once

namespace canvora {

struct Event;

void document_key_down(Event& event);          // handles a key that no menu takes

// Escape gives some keys a meaning for those who work on the program.
extern bool developer_keys;
extern bool pressure_clone_offset;

}  // namespace canvora
