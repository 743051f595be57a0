#pragma once
#include "platform/base/bytes.h"
#include "platform/host/host.h"

// Where the frame stands on the desktop. That is kept for each size of the display, in the header
// of the layout that also tells where the palettes are; see palettes/kit/layouts.h.

namespace canvora {

constexpr uint32_t layout_type = type_code("PLOC");
constexpr size_t layout_header_size = 34, layout_entry_size = 106;

int16_t palette_layout_id();            // of the layout for this display
bool layout_is_valid(std::span<const uint8_t> data);    // of this version, and with all its entries
std::vector<uint8_t> new_layout_record(int entries);    // with the frame's place, and zeros for the rest

host::Area load_frame_place();          // empty: it fills the display

}  // namespace canvora
