#pragma once
#include <string>

// The Script List page: one script of the library as an outline, which the user opens, selects
// and changes. It works on session files only. Its changes have no undo.

namespace canvora {

struct ScriptOutline;

extern ScriptOutline& shown_script;

// Opens a script of the library, with nothing selected, and brings the page into view.
void show_script_in_list(int number);
void close_script_in_list();
void close_script_if_gone();            // after the library has changed
void refresh_script_list();             // after `shown_script` has changed
std::string script_row_text(int row);

void register_script_list();
void register_script_list_commands();   // called by the former

}  // namespace canvora
