/*
 * Brings one set of files at a time to the disk with fsync on a thread, and tells which files must
 * stay. The name lists belong to the callers' side; the thread answers through two atomics alone.
 * A finished set moves from under_way to arrived at the next call that looks for it.
 */
#include "fileio/recovery/flushing.h"

#include <algorithm>
#include <atomic>
#include <chrono>
#include <fcntl.h>
#include <system_error>
#include <thread>
#include <unistd.h>
#include <utility>

namespace canvora {

static constexpr std::chrono::seconds interval(30);

static std::vector<std::string> under_way, arrived;
static std::atomic<bool> busy = false, failed = false;
static std::jthread flusher;            // reads nothing but its own copy of the names

static bool flush(const std::string& path)
{
    const int file = open(path.c_str(), O_RDONLY | O_CLOEXEC);
    const bool good = file >= 0 && fsync(file) == 0;
    if (file >= 0)
        close(file);
    return good;
}

static void note_arrival()
{
    if (!busy && !failed && !under_way.empty())
        arrived = std::exchange(under_way, {});
}

void flush_when_due(const std::vector<std::string>& files)
{
    static std::chrono::steady_clock::time_point next;
    if (busy)
        return;
    note_arrival();
    const auto now = std::chrono::steady_clock::now();
    if (now < next)
        return;
    next = now + interval;
    under_way = files;
    busy = true;
    failed = false;
    try {
        flusher = std::jthread([files] {
            // The result is set before busy is cleared, so note_arrival, which tests busy first,
            // never takes a failed set for an arrived one.
            failed = !std::ranges::all_of(files, flush);
            busy = false;
        });
    } catch (const std::system_error&) {        // no memory for a thread: the next interval tries again
        failed = true;
        busy = false;
    }
}

bool is_kept_for_power_cuts(const std::string& file)
{
    note_arrival();
    // Until the new set has arrived whole, the older one is the last that did.
    return std::ranges::count(under_way, file) || std::ranges::count(arrived, file);
}

}  // namespace canvora
