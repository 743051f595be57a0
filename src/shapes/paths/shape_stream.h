#pragma once
#include "platform/base/bytes.h"
#include "shapes/paths/shape.h"

#include <optional>
#include <span>
#include <vector>

// Shapes as bytes, in tokens and in documents; docs/file-formats.md has the layout. What is
// read is checked, and its bounds are computed anew.

namespace canvora {

constexpr int damaged_shapes = 549;         // message

// A list as tokens hold it: a count, and each shape followed by the list of its sub-paths.
std::vector<uint8_t> pack_shape_list(std::span<const Shape* const> shapes);
// None, after the message, when anything in it is damaged.
std::optional<std::vector<Owned<Shape>>> unpack_shape_list(std::span<const uint8_t> bytes);

// One shape as documents hold it, without counts of lists. `depth` is 1 in the document's own list.
void write_shape_record(ByteWriter& out, const Shape& shape, int depth);
Owned<Shape> read_shape_record(ByteReader& in);             // null when it is damaged; no message

}  // namespace canvora
