#pragma once
#include <string>

// Adds the looks of the text to the resource file. They name brushes of Canvora.BRS, which must be built.
// Returns false after telling why.
bool write_looks(const std::string& library_path, const std::string& text_path);
