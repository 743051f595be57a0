#include "platform/base/memory.h"

#include <algorithm>
#include <fstream>
#include <string>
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

int64_t mtb_free_mem()
{
    if (memory_budget.limit == 0)
        memory_budget.limit = memory_of_machine() / 2;
    return std::max<int64_t>(memory_budget.limit - memory_budget.used, 0);
}

}  // namespace canvora
