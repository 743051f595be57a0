#pragma once
#include "platform/base/fixed.h"

#include <cstdint>
#include <vector>

// The rulers of a document window and the lines pulled from them. Both are saved with the
// document.

namespace canvora {

struct RulerRecord {
    bool shown = false;
    int16_t units = 2;                  // DisplayUnit; 2 = inches
    Fixed origin_x = 0, origin_y = 0;   // picture pixels
    bool snap_to_rulers = false;
};

struct Guide {
    Fixed position = 0;                 // picture pixels
    uint32_t color = 0;
    bool locked = false;
};

struct GuideRecord {
    bool shown = false;
    bool snap_to_guides = false;
    std::vector<Guide> vertical_guides, horizontal_guides;     // largest position first
};

}  // namespace canvora
