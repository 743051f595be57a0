#pragma once
#include <cstdint>

namespace canvora {

// Lets the user choose a script of the library. The dialog also deletes scripts, reads and writes
// them as text, and changes to another library. Returns the script's number, or -1.
// A `title`, an item of string list 1, replaces Choose on the button and means that
// the script is to be opened, not played: then the session of this run can be chosen too, but
// nothing in a library of older scripts.
int script_chooser_dialog(int title = -1);

// Lets the user open or create a library; `also_older` offers resource files too. False: the old one stays.
bool ask_for_script_library(bool also_older);
void make_blank_session_thumbnail(int number);  // for a script that has no picture before it is played

int64_t session_size(int number);        // stored bytes
void show_session_info(int number);      // shows who recorded it and when; beeps if that is missing

}  // namespace canvora
