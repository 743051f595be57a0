/*
 * Measures the milliseconds of a step from one movie frame to the next. make_movie starts the
 * program, begins a frame stack in the cache folder and walks it to its last frame; step then goes
 * back to the first frame, untimed, and times the way forward again.
 */
#include "bench.h"

#include "fileio/movies/frame_navigation.h"
#include "fileio/movies/frame_stack.h"
#include "fileio/movies/movie_documents.h"
#include "picture/document/picture.h"
#include "picture/view/canvas_overlays.h"
#include "shell/documents/documents.h"

// A movie of 1920 x 1080 in full color with two layers: a changed frame is stored, and the next one loaded.

namespace canvora::bench {

constexpr int frames = 8;

template <bool traced> static bool make_movie()
{
    if (!start_whole_program())
        return false;
    FrameStack* stack = begin_movie_document({path_to_spec(user_cache_folder() + "bench.frm")},
                                             {.width = 1920, .height = 1080}, frames);
    tracing_paper_on = traced;
    while (stack && stack->current < frames && next_frame(*stack, false)) {}
    return stack && stack->header.frames == frames;
}

static double step()
{
    FrameStack& stack = *current_frame_stack();
    first_frame(stack);
    const double seconds = seconds_of([&] {
        for (int i = 1; i < frames; ++i) {
            // Marks the frame as changed, so that leaving it includes storing it.
            stack.document->changed = true;
            next_frame(stack, false);
        }
    });
    // Eight frames make seven steps: 0.35 s gives 50 ms.
    return seconds * 1000 / (frames - 1);
}

static constexpr Workload workloads[] = {
    {"movie.step", "ms", step, make_movie<false>, end_whole_program},
    {"movie.step.traced", "ms", step, make_movie<true>, end_whole_program},
};

std::span<const Workload> movie_workloads() { return workloads; }

}  // namespace canvora::bench
