#pragma once

namespace canvora {

// The commands of the Edit menu; they record what they did.
void run_undo();
void run_redo();
void run_new_floater();     // over the selection, or the whole picture
bool create_floater(int x, int y, int width, int height);      // in the current document; false after a message

void register_picture_commands();       // Undo, Redo and New Floater

}  // namespace canvora
