#include "foundation/files/record_fields.h"

namespace canvora {

void convert_record(uint32_t type, std::span<uint8_t> data, RecordWay way)
{
    for (const auto& layouts : {settings_layouts(), material_layouts(), picture_layouts(), effect_layouts()}) {
        for (const RecordLayout& layout : layouts) {
            if (layout.type != type)
                continue;
            RecordFields record{data, way};
            layout.convert(record);
            return;
        }
    }
}

void swap_resource_bytes(uint32_t type, int16_t, std::vector<uint8_t>& data, bool to_disk)
{
    // Tilings occur only as chunks of documents, so a resource of that type is not converted.
    if (type != type_code("WRAP"))
        convert_record(type, data, to_disk ? RecordWay::to_disk : RecordWay::to_memory);
}

}  // namespace canvora
