#include "bench.h"

#include "platform/host/host.h"
#include "platform/windows/windows.h"

#include <algorithm>
#include <csignal>
#include <cstdio>
#include <cstdlib>

// How fast pixels reach the display and input reaches the program. Measured on whatever
// display the environment names; tests/program/with_display starts one of its own.

namespace canvora::bench {

static bool open_frame()
{
    const char* display = getenv("DISPLAY");
    if (!display || !*display || getenv("QT_QPA_PLATFORM")) {
        std::fputs("present and event need an X display: tests/program/with_display canvora_bench ...\n", stderr);
        return false;
    }
    if (!host::open({0, 0, 1600, 1000}, "Canvora"))
        return false;
    host::Event event;
    while (host::next_event(event, 200)) {}     // until it is shown and quiet
    return true;
}

// An area of a large document window, composed and shown. Presenting waits until the display
// has taken the area before, so a row of them takes as long as they need to be seen.
static double present_area(int width, int height)
{
    constexpr int times = 20;
    Window* window = mtb_new_window(screen_rect(), "", true, document_proc, nullptr, true, nullptr);
    present_screen();
    const double seconds = seconds_of([&] {
        for (int i = 0; i < times; ++i) {
            note_damage(*window, make_rect(0, 0, height, width));
            present_screen();
        }
    });
    mtb_close_window(window);
    return seconds * 1000 / times;
}

static FILE* hand = nullptr;                    // moves the pointer from outside

static bool take_hand()
{
    signal(SIGPIPE, SIG_IGN);
    if (!open_frame())
        return false;
    hand = popen("xdotool -", "w");
    return hand != nullptr;
}

static void release_hand()
{
    pclose(hand);
    host::close();
}

// From the wish to move the pointer to the event in the program: another process, the
// display server and our queue.
static double move_pointer()
{
    constexpr int times = 20;
    static int position = 0;
    const double seconds = seconds_of([] {
        for (int i = 0; i < times; ++i) {
            position = position % 500 + 1;
            std::fprintf(hand, "mousemove %d 100\n", position);
            std::fflush(hand);
            host::Event event;
            while (host::next_event(event, 1000) && int(event.x) != position) {}
        }
    });
    return seconds * 1000 / times;
}

std::span<const Workload> screen_workloads()
{
    static constexpr Workload rows[] = {
        {"present.rect", "ms", [] { return present_area(200, 200); }, open_frame, host::close},
        {"present.frame", "ms", [] { return present_area(1600, 1000); }, open_frame, host::close},
        {"event.latency", "ms", move_pointer, take_hand, release_hand},
    };
    return rows;
}

}  // namespace canvora::bench
