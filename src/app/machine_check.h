#pragma once
#include <cstdint>

namespace canvora {

struct Machine {
    int depth = 32;                 // bits for each pixel of the display
    int planes = 1;
    bool has_palette = false;
    int64_t free_memory = 0;        // bytes
};

// 0 when the program can run, else the code that start_up_error_text explains.
int check_display_and_memory(const Machine& machine);

}  // namespace canvora
