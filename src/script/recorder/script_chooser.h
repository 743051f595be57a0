#pragma once
#include <cstdint>

namespace canvora {

// The user chooses a script of the library. There he can also delete scripts, read and write
// them as text, and change to another library. Answers the script's number, or -1.
// A `title`, an item of string list 1, stands on the button in place of Choose. It tells that
// the script is opened, not played: then the session of this run can be chosen too, but
// nothing in a library of older scripts.
int script_chooser_dialog(int title = -1);

int64_t session_size(int number);        // stored bytes
void show_session_info(int number);      // who recorded it, and when; beeps when it doesn't tell

}  // namespace canvora
