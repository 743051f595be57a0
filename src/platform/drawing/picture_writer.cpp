#include "platform/base/bytes.h"
#include "platform/drawing/drawing.h"

namespace canvora {

std::vector<uint8_t> make_stored_picture(std::span<const uint32_t> pixels, int height, int width)
{
    const auto write_frame = [&](ByteWriter& data) {
        write_u32(data, 0);
        write_i16(data, int16_t(height));
        write_i16(data, int16_t(width));
    };
    constexpr uint32_t one_dot_per_point = 72 << 16;

    ByteWriter data;
    write_u16(data, 0);                     // size, of no use to any reader
    write_frame(data);
    write_u32(data, 0x001102FF);            // version 2
    write_u16(data, 0x0C00);                // its header
    write_u32(data, 0xFFFE0000);
    write_u32(data, one_dot_per_point);
    write_u32(data, one_dot_per_point);
    write_frame(data);
    write_u32(data, 0);

    write_u16(data, 0x009A);                // pixels without a color table
    write_u32(data, 0xFF);
    write_u16(data, uint16_t(width * 4 | 0x8000));
    write_frame(data);
    write_u16(data, 0);
    write_u16(data, 1);                     // not packed
    write_u32(data, 0);
    write_u32(data, one_dot_per_point);
    write_u32(data, one_dot_per_point);
    write_u16(data, 16);                    // direct pixels
    write_u16(data, 32);
    write_u16(data, 3);                     // red, green and blue, after one unused byte
    write_u16(data, 8);
    write_zeros(data, 12);
    write_frame(data);                      // from
    write_frame(data);                      // to
    write_u16(data, 0);                     // copy
    for (const uint32_t pixel : pixels)
        write_u32(data, pixel & 0xFFFFFF);
    write_u16(data, 0x00FF);                // end
    return std::move(data.bytes);
}

}  // namespace canvora
