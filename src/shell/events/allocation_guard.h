#pragma once
#include <new>

// A failed allocation ends the command, stroke or token that asked for the memory, not the
// program. The event loop and playback run their steps through run_guarded.

namespace canvora {

// Sets memory aside for the message and returns the number of modal dialogs that are open.
int begin_guarded_step();
// Ends what the step left unfinished, closes the dialogs that it opened, and shows message 11.
void recover_from_failed_allocation(int dialogs_before);

// Returns false, after the message, when an allocation failed.
template <class Step> bool run_guarded(Step&& step)
{
    const int dialogs = begin_guarded_step();
    try {
        step();
        return true;
    } catch (const std::bad_alloc&) {
    }
    recover_from_failed_allocation(dialogs);
    return false;
}

}  // namespace canvora
