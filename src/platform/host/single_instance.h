#pragma once
#include <span>
#include <string>

// One copy of the program runs for each user and display. A lock file tells who is first;
// the system frees it when that copy ends, however it ends. A later start gives its
// documents to the first through a socket beside the lock, and is done.

namespace canvora {

enum class Claim {
    first,          // go on; documents of later starts arrive as host events
    handed_over,    // the running copy has the documents and comes to the front
    failed,         // the running copy doesn't respond; the error was already shown
};

// Before the frame opens. Relative paths are read from the current folder.
Claim claim_program(std::span<const std::string> documents);
void release_program();

}  // namespace canvora
