#pragma once
#include "fileio/recovery/checkpoint.h"
#include "fileio/recovery/checkpoint_files.h"
#include "script/recorder/playback.h"
#include "script/recorder/recording.h"
#include "script/sessions/script_library.h"
#include "script/sessions/session_file.h"

#include "support/whole_program.h"

#include <csignal>
#include <sys/wait.h>
#include <unistd.h>

// A run of the program in a process of its own, which is killed. The next one, here or there, finds what it left.

namespace canvora {

struct Program : WholeProgram {
    void TestBody() override {}
};

// Returns false if something failed in `work`.
template <class Work> bool crash_after(Work&& work)
{
    std::fflush(stdout);
    const pid_t child = fork();
    if (child == 0) {
        const Program program;
        work();
        std::fflush(stdout);
        if (testing::Test::HasFailure())
            _exit(1);
        kill(getpid(), SIGKILL);
    }
    int status = 0;
    return child > 0 && waitpid(child, &status, 0) == child && WIFSIGNALED(status);
}

// The crashed run that began last, as its number in the script library; -1 if none is marked.
inline int crashed_run()
{
    int found = -1;
    for (const int slot : used_session_entries(*script_library.sessions)) {
        const SessionEntry& entry = *get_session_entry(*script_library.sessions, slot);
        if (entry.flags & crashed_session && slot > found)
            found = slot;
    }
    return found;
}

// As Playback Script does it. Returns whether a checkpoint was found.
inline bool recover(int run)
{
    EXPECT_TRUE(play_script(run));
    const bool from_checkpoint = current_playback() && current_playback()->after_checkpoint;
    while (playback_is_running())
        play_next_token();
    return from_checkpoint;
}

}  // namespace canvora
