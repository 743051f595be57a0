#pragma once
#include "picture/document/frisket.h"
#include "platform/base/bytes.h"

#include <optional>
#include <span>
#include <string_view>

// The block in which friskets travel to documents, libraries and scripts. It is big-endian in
// memory too; docs/file-formats.md has its layout. Outlines without points are left out.

namespace canvora {

constexpr uint32_t packed_friskets_tag = type_code("QVKT");
constexpr int max_frisket_levels = 128;         // of holes and groups inside each other
constexpr size_t max_frisket_name = 63;         // bytes

// With `skip`, an outline that has a path is stored without its polygon and flattened when it is read.
enum class Polygons { keep, skip };

// Packs the friskets that have one of the `flags`, themselves or in a member; all of them for 0.
std::vector<uint8_t> pack_frisket_list(const FrisketList& friskets, uint16_t flags, Polygons polygons);
std::vector<uint8_t> pack_frisket(const Frisket& frisket, Polygons polygons);

// Both return nothing for a damaged block, and show no message. `make_active` also selects them.
// Records of the older layout have no name and get `default_name`.
std::optional<FrisketList> unpack_frisket_list(std::span<const uint8_t> block, bool make_active,
                                               std::string_view default_name = {});
std::optional<Frisket> unpack_frisket(std::span<const uint8_t> block);     // the block must hold exactly one
// Exactly what the block holds: no polygons are made from paths, and no bounds computed.
std::optional<FrisketList> read_packed_friskets(std::span<const uint8_t> block, std::string_view default_name = {});

}  // namespace canvora
