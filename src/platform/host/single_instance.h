#pragma once
#include <span>
#include <string>

// One copy of the program runs for each folder of settings and libraries, whatever display it
// is on: each writes these files whole from what it has in memory. A lock in that folder tells
// who is first; the system frees it when that copy ends, however it ends. A later start gives
// its documents to the first through a socket beside the lock, says where that runs, and is done.

namespace canvora {

enum class Claim {
    first,          // go on; documents of later starts arrive as host events
    handed_over,    // the running copy has the documents and comes to the front
    failed,         // the running copy doesn't respond; the error was already shown
};

// Before the frame opens. Relative paths are read from the current folder.
Claim claim_program(const std::string& settings_folder, std::span<const std::string> documents);
void release_program();

}  // namespace canvora
