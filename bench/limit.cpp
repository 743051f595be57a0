#include "bench.h"

#include "platform/base/cpu.h"

#include <cstdint>
#include <cstring>
#include <vector>

// What the machine itself can do: the yardstick of the other figures.

namespace canvora::bench {

static constexpr int side = 4000;
static std::vector<uint32_t> from, to;

static bool make_buffers()
{
    from.assign(side * side, 0x123456);
    to.assign(side * side, 0);
    return true;
}

static void free_buffers()
{
    from = {};
    to = {};
}

static double copy_pixels()
{
    const double seconds = seconds_of([] { std::memcpy(to.data(), from.data(), from.size() * 4); });
    return side * side / seconds / 1e6;
}

// What compositing costs at the least: it reads two pictures, and its result stays in the cache.
CANVORA_WIDE_LOOPS static uint32_t sum_of_both()
{
    uint32_t sum = 0;
    for (size_t i = 0; i < from.size(); ++i)
        sum += from[i] ^ to[i];
    return sum;
}

static double read_two()
{
    return side * side / seconds_of([] { to[0] = sum_of_both(); }) / 1e6;
}

std::span<const Workload> limit_workloads()
{
    static constexpr Workload rows[] = {
        {"limit.copy", "Mpx/s", copy_pixels, make_buffers, free_buffers},
        {"limit.read_two", "Mpx/s", read_two, make_buffers, free_buffers},
    };
    return rows;
}

}  // namespace canvora::bench
