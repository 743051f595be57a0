/*
 * Writes the flattened picture as an uncompressed bitmap of 24 bits per pixel. It is composited in
 * bands one tile high, from the bottom band up, because the file stores its lowest row first; so
 * no more than one band is in memory at a time.
 */
#include "fileio/formats/bmp_writer.h"

#include "floaters/transforms/final_pixels.h"
#include "foundation/dialogs/messages.h"
#include "picture/compositing/compositing.h"
#include "picture/document/picture.h"

#include <cmath>

namespace canvora {

static std::vector<uint8_t> bmp_header(const Picture& document, uint32_t row_bytes)
{
    // Written low byte first, this one field becomes two of 16 bits: 1 plane, then 24 bits.
    constexpr uint32_t header_size = 54, info_size = 40, one_plane_of_24_bits = 24 << 16 | 1;
    const uint32_t height = uint32_t(document.height), width = uint32_t(document.width), data_size = row_bytes * height;
    // From pixels per inch to pixels per meter: 72 / 0.0254 is 2834.6, rounded to 2835.
    const uint32_t per_meter = uint32_t(std::lround(std::clamp(document.resolution / 0.0254, 0.0, double(INT32_MAX))));
    std::vector<uint8_t> bytes = {'B', 'M'};
    // The two letters and these 13 fields of 4 bytes make up the 54 bytes of header_size.
    for (const uint32_t field : {header_size + data_size, 0u, header_size,
                                 info_size, width, height, one_plane_of_24_bits, 0u, data_size, per_meter, per_meter, 0u, 0u}) {
        for (int shift = 0; shift < 32; shift += 8)
            bytes.push_back(uint8_t(field >> shift));
    }
    return bytes;
}

static void pack_row(const uint32_t* __restrict pixels, int count, uint8_t* __restrict bytes)
{
    for (int x = 0; x < count; ++x) {
        bytes[3 * x] = uint8_t(pixels[x]);
        bytes[3 * x + 1] = uint8_t(pixels[x] >> 8);
        bytes[3 * x + 2] = uint8_t(pixels[x] >> 16);
    }
}

SaveFailure write_bmp_file(Picture& document, OpenFile& file)
{
    const FinalPixels final_pixels({&document});
    if (!final_pixels.complete)
        return SaveFailure::cancelled;      // after a message
    const int width = document.width;
    const size_t row_bytes = (size_t(width) * 3 + 3) / 4 * 4;
    const uint32_t earlier_failures = tile_failure_count;
    std::vector<uint32_t> pixels(size_t(width) * tile_side);
    // The vector starts out as zeros and pack_row never touches the padding, so the padding is
    // written as 0.
    std::vector<uint8_t> bytes(row_bytes * tile_side);
    FileResult result = write_file_pb(file, bmp_header(document, uint32_t(row_bytes)));
    for (int bottom = document.height; bottom > 0 && result == file_good;) {
        // The bands end at tile borders, so only the first can be lower than a tile. With tiles of
        // 128, a height of 300 gives rows 256 to 299, then 128 to 255, then 0 to 127.
        const int top = (bottom - 1) / tile_side * tile_side, rows = bottom - top;
        composite_picture_rect(document, make_rect(top, 0, bottom, width), pixels.data(), width);
        // Compositing returns no result here; a tile that couldn't be loaded shows in the counter.
        if (tile_failure_count != earlier_failures)
            return SaveFailure::unreadable_pixels;
        for (int i = 0; i < rows; ++i)
            pack_row(&pixels[size_t(rows - 1 - i) * width], width, &bytes[i * row_bytes]);
        result = write_file_pb(file, std::span(bytes).first(rows * row_bytes));
        if (update_progress((document.height - top) * 0xFFFF / document.height))
            return SaveFailure::cancelled;
        bottom = top;
    }
    return result == file_good ? SaveFailure::none : result == file_disk_full ? SaveFailure::disk_full : SaveFailure::disk_error;
}

}  // namespace canvora
