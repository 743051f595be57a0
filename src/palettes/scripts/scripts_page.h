#pragma once
#include <string_view>

// The Scripts page: the drawer of the script library, the current script, and the buttons that
// record and play. A script that is still being recorded is not listed.

namespace canvora {

// For controls that step through the scripts. Makes it the current script, which stops a playback. Returns
// false, after a message, when there is none of that name.
bool select_script_by_name(std::string_view name);
int current_script_index();             // among the drawer's items, from 0; -1 if there is none
void show_recorded_script(int number);  // makes it the current one
bool start_current_script();            // returns true when it plays
void show_changed_script_library();     // another one is open, or scripts came or went
void follow_new_script_name(std::string_view name, std::string_view new_name);      // before that

void register_scripts_page();
void register_script_buttons();         // called by the former

}  // namespace canvora
