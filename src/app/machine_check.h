#pragma once
#include <cstdint>

namespace canvora {

struct Machine {
    int depth = 32;                 // bits for each pixel of the display
    int planes = 1;
    bool has_palette = false;
    int64_t free_memory = 0;        // bytes
};

enum MachineFault { unusable_depth = 100, no_color_palette, too_little_memory };

// Returns 0 if the program can run, else a MachineFault.
int check_display_and_memory(const Machine& machine);

}  // namespace canvora
