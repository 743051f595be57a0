#pragma once
#include <cstdint>

// The memory budget: how much the program may use for pictures and other large blocks.
// By default half of the smaller of physical memory and the control group's limit, and at most a
// quarter of the address space that the process's limits leave.

namespace canvora {

struct MemoryBudget {
    int64_t limit = 0;      // bytes the program may take in all; 0 = ask the system at first use
    int64_t used = 0;       // bytes taken by tiles and large blocks
};

extern MemoryBudget memory_budget;

int64_t mtb_free_mem();     // limit - used, never below 0

}  // namespace canvora
