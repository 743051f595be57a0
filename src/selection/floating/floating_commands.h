#pragma once

namespace canvora {

struct Picture;

// Gives another document copies of the current one's selected objects, at the same places. Recorded. Returns false, and
// changes nothing, after a message or a cancel.
bool copy_selected_objects_into(Picture& other);

// The menu commands and script commands that float, move, duplicate, delete and drop.
void register_floating_commands();

}  // namespace canvora
