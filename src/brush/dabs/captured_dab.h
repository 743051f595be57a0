#pragma once
#include "platform/base/bytes.h"
#include "platform/base/fixed.h"

#include <vector>

// A gray picture that serves as the shape of the dab. A library keeps it under the id of its variant.

namespace canvora {

constexpr uint32_t captured_dab_type = type_code("PPIC");

struct CapturedDab {
    int rows = 0, columns = 0;
    std::vector<uint8_t> data;          // coverage, row by row; empty: nothing is captured
};
extern CapturedDab captured_dab;
extern uint32_t captured_dab_changes;   // how often another one took its place
void take_captured_dab(CapturedDab dab);

// Convert from and to the data of the resource. Damaged data gives an empty dab.
CapturedDab unpack_captured_dab(std::span<const uint8_t> data);
std::vector<uint8_t> pack_captured_dab(const CapturedDab& dab);

// Returns the coverage at a place in 16.16 pixels of the dab, which must not be empty.
uint8_t sample_captured_dab(int64_t x, int64_t y, const CapturedDab& dab = captured_dab);

void register_capture_brush();

}  // namespace canvora
