#pragma once
#include <string>

// The file with everything that the user chose for the whole program. It lies in the user's
// data folder, a copy of the one that came with the program.

namespace canvora {

enum class PreferencesState {
    good,
    replaced,       // it was damaged: new ones are used, the old file is kept under another name
    unusable,       // nothing can be written there
};
// Needs no screen yet; whoever calls tells the user. `kept_as` is the new name of a damaged one.
PreferencesState open_preferences(std::string& kept_as);
std::string preferences_name();

// Renames a file of settings, never over another one. Returns the new name; empty if that failed.
std::string put_damaged_file_aside(const std::string& path);

// Changed records reach the disk. False after a message; the file is then as it was.
bool write_preferences(bool last_time = false);     // at Quit: nothing tries it again

}  // namespace canvora
