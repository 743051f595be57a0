#pragma once

namespace canvora {

struct CommandArgs;
struct FileSpec;

// Cloning makes the current document the source that brushes clone from, and opens another
// one to paint on: a flat copy, or with the Command key a file that the user chooses.
void run_clone(const CommandArgs& args);
bool clone_document();                  // opens the flat copy; returns false on failure or cancel
bool open_as_clone(const FileSpec& file);

}  // namespace canvora
