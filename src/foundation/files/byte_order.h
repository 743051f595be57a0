#pragma once
#include <cstdint>
#include <span>
#include <vector>

// Byte order of the program's own records. On disk, in the chunks of documents and in tokens
// they are big-endian; in memory their numbers are read with get_field. Fields that are no
// numbers, and a few that were never converted, stay as they are stored.

namespace canvora {

enum class RecordWay { to_memory, to_disk };

// Converts one record in place; types without numbers stay as they are. Nothing outside the
// data is touched: a record that was cut off is converted as far as its fields are whole.
void convert_record(uint32_t type, std::span<uint8_t> data, RecordWay way);

// For resource_byte_order.
void swap_resource_bytes(uint32_t type, int16_t id, std::vector<uint8_t>& data, bool to_disk);

}  // namespace canvora
