#include "platform/base/memory.h"

#include <algorithm>
#include <fstream>
#include <string>
#include <sys/resource.h>
#include <unistd.h>

namespace canvora {

MemoryBudget memory_budget;

static int64_t memory_of_machine()
{
    int64_t bytes = int64_t(sysconf(_SC_PHYS_PAGES)) * sysconf(_SC_PAGE_SIZE);
    for (const char* path : {"/sys/fs/cgroup/memory.max", "/sys/fs/cgroup/memory/memory.limit_in_bytes"}) {
        int64_t limit = 0;
        if (std::ifstream(path) >> limit && limit > 0)      // "max" is no number
            bytes = std::min(bytes, limit);
    }
    return bytes;
}

// What the limits of this process leave of its address space.
static int64_t free_address_space()
{
    int64_t bytes = INT64_MAX, pages = 0;
    std::ifstream("/proc/self/statm") >> pages;
    for (const auto resource : {RLIMIT_AS, RLIMIT_DATA}) {
        rlimit limit;
        if (getrlimit(resource, &limit) == 0 && limit.rlim_cur < rlim_t(INT64_MAX))
            bytes = std::min(bytes, int64_t(limit.rlim_cur) - (resource == RLIMIT_AS ? pages * sysconf(_SC_PAGE_SIZE) : 0));
    }
    return bytes;
}

int64_t mtb_free_mem()
{
    // The tile pool reserves twice its budget of addresses, and must leave as many to the rest.
    if (memory_budget.limit == 0)
        memory_budget.limit = std::clamp<int64_t>(free_address_space() / 4, 1, memory_of_machine() / 2);
    return std::max<int64_t>(memory_budget.limit - memory_budget.used, 0);
}

}  // namespace canvora
