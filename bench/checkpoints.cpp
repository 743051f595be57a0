/*
 * Runs the whole program with a painted document and asks for a checkpoint by setting
 * checkpoint_wanted before the idle steps. One workload lets the copy finish; the other has a
 * timer inject a button press midway and measures how long the idle steps go on after it. The flag
 * then tells whether the copy reached its end.
 */
#include "bench.h"

#include "picture/document/picture.h"
#include "platform/host/host.h"
#include "platform/windows/events.h"
#include "script/recorder/resuming.h"
#include "shell/documents/documents.h"
#include "shell/events/idle_steps.h"

#include <cstdio>
#include <sys/timerfd.h>
#include <unistd.h>

// The copies for the case of a crash: what a rest costs, and how soon one that is being made gives way to the user.

namespace canvora::bench {

static bool open_painted_document()
{
    if (!start_whole_program() || !new_untitled_document({.width = 4000, .height = 3000}))
        return false;
    paint_all_over(*current_picture);
    return true;
}

static double make_copies()
{
    return 1000 * seconds_of([] {
        checkpoint_wanted = true;
        run_idle_steps(0);
        if (checkpoint_wanted)
            std::fputs("checkpoint.write: not written\n", stderr);
    });
}

// The timer doesn't block, so read returns no bytes unless it has run out, and then no press is
// injected.
static void press_button(int timer)
{
    uint64_t count = 0;
    if (read(timer, &count, sizeof count) > 0)
        host::inject({.kind = host::Kind::down, .button = 1});
}

// From a press in the middle of the copy.
static double interrupt_copies()
{
    constexpr int64_t press_after = 20'000'000;     // nanoseconds
    const int timer = timerfd_create(CLOCK_MONOTONIC, TFD_NONBLOCK | TFD_CLOEXEC);
    host::watch(timer, press_button);
    const double seconds = seconds_of([&] {
        // Fires once. It is armed inside the clock so that press_after can be subtracted: 23 ms in
        // all mean 3 ms after the press.
        const itimerspec time = {{}, {0, press_after}};
        timerfd_settime(timer, 0, &time, nullptr);
        checkpoint_wanted = true;
        run_idle_steps(0);
    });
    if (!checkpoint_wanted)
        std::fputs("checkpoint.interrupted: written to its end\n", stderr);
    host::unwatch(timer);
    close(timer);
    // The press is dropped and a release follows, so the next run doesn't begin with the button
    // down.
    mtb_flush_events(every_event, 0);
    host::inject({.kind = host::Kind::up, .button = 1});
    mtb_flush_events(every_event, 0);
    return 1000 * seconds - press_after * 1e-6;
}

static constexpr Workload workloads[] = {
    {"checkpoint.write", "ms", make_copies, open_painted_document, end_whole_program},
    {"checkpoint.interrupted", "ms", interrupt_copies, open_painted_document, end_whole_program},
};

std::span<const Workload> checkpoint_workloads() { return workloads; }

}  // namespace canvora::bench
