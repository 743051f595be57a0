/*
 * Makes single allocations fail, or limits the address space, and checks that the program tells
 * the user and keeps its pictures. The replaced forms of operator new go through allocate(), which
 * counts allocations_before_failure down. A test sets this counter right before a guarded call and
 * puts it back to -1 afterwards. Because the counter itself drops to -1 when the failure happens,
 * its value after the call tells whether there was one.
 */
#include "palettes/windows/torn_off_pages.h"
#include "shell/events/allocation_guard.h"

#include "fileio/movies/movie_fixture.h"

#include <array>
#include <cstdlib>
#include <deque>
#include <fstream>
#include <new>
#include <sys/resource.h>
#include <utility>

// The operators of this test program let one allocation fail when a test asks for it. What the program then gives back is
// enough for a small one.

static constexpr size_t large = 32 << 10;
static size_t smallest_to_fail = large;
static int allocations_before_failure = -1;     // of those that may fail; -1: none fails

static void* allocate(size_t size)
{
    // The counter moves only for a size that may fail and while it is 0 or more. Set to 1, it lets
    // the first such request through, fails the second and rests at -1, so one setting gives one
    // failure.
    bool fails = size >= smallest_to_fail && allocations_before_failure >= 0 && allocations_before_failure-- == 0;
    // After the handler has run, the pretended failure is lifted for a size below large, and the
    // retry reaches malloc. A large request goes on failing until the handler throws or is taken
    // away.
    for (;; fails = fails && size >= large) {
        // malloc may return null for 0 bytes, which would pass for exhausted memory here.
        if (void* block = fails ? nullptr : std::malloc(std::max<size_t>(size, 1)))
            return block;
        const std::new_handler handler = std::get_new_handler();
        if (!handler)
            throw std::bad_alloc();
        handler();
    }
}

static void* allocate_or_null(size_t size) noexcept
{
    try {
        return allocate(size);
    } catch (const std::bad_alloc&) {
        return nullptr;
    }
}

void* operator new(size_t size) { return allocate(size); }
void* operator new[](size_t size) { return allocate(size); }
void* operator new(size_t size, const std::nothrow_t&) noexcept { return allocate_or_null(size); }
void* operator new[](size_t size, const std::nothrow_t&) noexcept { return allocate_or_null(size); }
void operator delete(void* block) noexcept { std::free(block); }
void operator delete[](void* block) noexcept { std::free(block); }
void operator delete(void* block, size_t) noexcept { std::free(block); }
void operator delete[](void* block, size_t) noexcept { std::free(block); }

using namespace canvora;
using ExhaustedMemory = WholeProgram;

TEST_F(ExhaustedMemory, IsToldWhereADialogOrAPaletteCannotOpen)
{
    new_document(300, 200);
    ASSERT_TRUE(play("rectangle_selection top 20 left 20 bottom 90 right 120 style 0"));
    int failures = 0;
    bool opened = false, waiting = false;
    for (const char* const command : {"New File", "Rotate", "Auto Select", "Save As File", "Feather Select", "Canvas Size", "Fill"}) {
        SCOPED_TRACE(command);
        bool failed = true;
        for (int place = 0; failed; ++place) {
            // An answer that the last round did not use is still waiting; a second one would be
            // left over.
            if (!std::exchange(waiting, true))
                answer_dialog([&](Dialog*) { waiting = false; opened = true; return 2; });
            opened = false;
            allocations_before_failure = place;
            run_guarded([&] { run(command); });
            // A counter of 0 or more means that the command got all its large blocks, which ends
            // the loop: with two blocks and place 2 it stops at 0.
            failed = allocations_before_failure < 0;
            allocations_before_failure = -1;
            failures += failed;
            handle_events();
            EXPECT_TRUE(opened || !take_messages().empty()) << place;
            take_messages();
            ASSERT_TRUE(current_picture);
        }
    }
    EXPECT_GT(failures, 10);

    // A palette without a window leaves no trace.
    PaletteRecord& palette = *find_palette(art_materials_palette);
    const size_t palettes = palette_ring.size();
    allocations_before_failure = 0;
    run_guarded([&] { tear_off_palette_state(palette, palette.states.front()->state_number, make_rect(99, 99, 300, 300), false); });
    // The -1 proves that the failure really took place, without which the checks below would show
    // nothing.
    EXPECT_EQ(std::exchange(allocations_before_failure, -1), -1);
    handle_events();
    EXPECT_EQ(take_messages().size(), 1u);
    EXPECT_EQ(palette_ring.size(), palettes);
}

using ExhaustedMovie = MovieTest;

TEST_F(ExhaustedMovie, KeepsWhatWasPaintedWhilePlaybackStops)
{
    new_movie(2, "a.frm", {8});
    paint(red);
    allocations_before_failure = 0;
    run_guarded([] { play_for(3); });
    EXPECT_EQ(std::exchange(allocations_before_failure, -1), -1);
    EXPECT_EQ(take_messages().size(), 1u);
    EXPECT_EQ(pixel(1, 1), red);
}

TEST_F(ExhaustedMemory, DoesNotKeepPicturesFromBeingClosed)
{
    Owned<Picture> picture = new_picture(3000, 3000);
    fill_all_tiles(*picture, 0xFFFFFFFF);
    smallest_to_fail = 1;
    // Any size can fail now, but a small block is granted on the retry, so the guarded closing is
    // expected to succeed.
    EXPECT_TRUE(run_guarded([&] {
        allocations_before_failure = 0;
        picture = nullptr;
    }));
    EXPECT_EQ(std::exchange(allocations_before_failure, -1), -1);
}

#ifndef __SANITIZE_ADDRESS__        // which ends the program where this one goes on
TEST_F(ExhaustedMemory, IsToldWhenSmallPartsHaveTakenAllOfIt)
{
    rlim_t pages = 0;
    std::ifstream("/proc/self/statm") >> pages;
    // The first number in statm is the present size in pages, so 64 MiB are left to fill.
    const rlimit limit = {pages * 4096 + (64 << 20), RLIM_INFINITY};
    ASSERT_EQ(setrlimit(RLIMIT_AS, &limit), 0);
    // A deque does not move its elements into ever larger blocks as a vector would, so small
    // requests use up the memory.
    std::deque<std::array<char, 400>> parts;
    EXPECT_FALSE(run_guarded([&] {
        for (;;)
            parts.emplace_back();
    }));
    EXPECT_EQ(take_messages().size(), 1u);
}
#endif
