#include "bench.h"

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

std::span<const Workload> limit_workloads()
{
    static constexpr Workload rows[] = {
        {"limit.copy", "Mpx/s", copy_pixels, make_buffers, free_buffers},
    };
    return rows;
}

}  // namespace canvora::bench
