#pragma once
#include "platform/files/files.h"

// The current color set and its file. It is saved only when the user is about to lose changes and
// agrees. All return false after a message or a Cancel, and the set then stays as it was.

namespace canvora {

// Null asks for the file. A named one that can't be opened is replaced by the default set beside it.
bool read_color_set_file(const FileSpec* file_or_null, bool report_missing);
void read_default_color_set();
bool write_color_set_file();

// Whoever changes the set calls this. A script asks only about changes that the user made.
void mark_color_set_changed();
bool ask_save_changed_color_set();      // true: go on

// Asks for a settings file, and writes a color set for each one of the old form in it.
void convert_old_color_sets();

}  // namespace canvora
