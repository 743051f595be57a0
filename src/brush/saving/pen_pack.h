#pragma once
#include "brush/dabs/dab_set.h"
#include "platform/base/bytes.h"

// A built variant: the settings as the user changed them, and their dabs. A library keeps it under the
// id of its variant, and it is chosen in place of that one until Restore Default Variant removes it.

namespace canvora {

constexpr uint32_t built_dabs_type = type_code("PBDF");

std::vector<uint8_t> pack_built_variant(BrushVariant variant, const DabSet& set);
// Nothing if the block is too short, or of the old layout.
std::optional<BrushVariant> unpack_pen_pack_head(std::span<const uint8_t> block);
// Only their phases and masks. Empty if any is damaged.
std::vector<Nib> unpack_pen_pack_nibs(std::span<const uint8_t> block);

// The block of that variant of the open library; empty if it has none. Valid until the library changes.
std::span<const uint8_t> find_pen_pack(int16_t id);

}  // namespace canvora
