/*
 * Reads the pixel blocks of stored pictures and turns each row into 32-bit colors.
 * read_pixels_header has to come first: it fills a StoredPixels with size, depth, packing and
 * color table, and refuses combinations the rest can't handle. read_pixel_row then takes one row
 * per call from the same reader, unpacks it if needed and leaves the colors to convert_row. That
 * one checks no lengths and relies on the limits kept by the other two.
 */
#include "platform/drawing/stored_pixels.h"

namespace canvora {

uint32_t read_rgb(ByteReader& in)
{
    // Keeps the upper byte of each channel: 0xFFFF becomes 255.
    const uint32_t red = read_u16(in) >> 8, green = read_u16(in) >> 8, blue = read_u16(in) >> 8;
    return red << 16 | green << 8 | blue;
}

static void read_color_table(ByteReader& in, StoredPixels& out)
{
    skip_bytes(in, 4);
    const bool in_order = read_u16(in) & 0x8000;    // else each entry tells its index
    // The data holds the last index, so 255 means 256 entries.
    const int count = read_u16(in) + 1;
    // One color for every value a pixel can have, so that convert_row can look up without a check.
    // Those the table leaves out stay black.
    out.colors.assign(size_t(1) << out.depth, 0);
    for (int i = 0; i < count && !in.failed; ++i) {
        const size_t index = read_u16(in);
        const uint32_t rgb = read_rgb(in);
        const size_t place = in_order ? size_t(i) : index;
        // Entries past the depth are read, to get beyond them, but dropped.
        if (place < out.colors.size())
            out.colors[place] = rgb;
    }
}

bool read_pixels_header(ByteReader& in, bool direct, bool packed, StoredPixels& out)
{
    if (direct)
        skip_bytes(in, 4);
    const uint16_t row_bytes = read_u16(in);
    const bool has_record = row_bytes & 0x8000;     // else one bit a pixel
    out.row_bytes = row_bytes & 0x7FFF;
    out.bounds = read_rect(in);
    int packing = 0;
    if (has_record) {
        skip_bytes(in, 2);
        packing = read_u16(in);
        skip_bytes(in, 14);
        out.depth = read_u16(in);
        out.components = read_u16(in);
        skip_bytes(in, 14);
    }
    // Callers may divide by the width after this.
    if (in.failed || mtb_empty_rect(out.bounds))
        return false;
    const bool known_depth = direct ? has_record && (out.depth == 16 || out.depth == 32)
                                    : out.depth == 1 || out.depth == 2 || out.depth == 4 || out.depth == 8;
    // A row must have room for its pixels: 10 pixels of 4 bits need 5 bytes. The product is taken
    // in 64 bits so that it can't overflow.
    if (!known_depth || int64_t(rect_width(out.bounds)) * out.depth > int64_t(out.row_bytes) * 8 || packing > 4)
        return false;
    if (!direct && has_record)
        read_color_table(in, out);

    using Packing = StoredPixels::Packing;
    // Rows shorter than 8 bytes are stored unpacked, whatever the code or the header says.
    if (!direct)
        out.packing = packed && out.row_bytes >= 8 ? Packing::bytes : Packing::none;
    else if (out.row_bytes < 8 || packing == 1)
        out.packing = Packing::none;
    else if (out.depth == 16)
        out.packing = Packing::words;
    else
        out.packing = packing == 2 ? Packing::no_top_byte : Packing::planes;
    // convert_row shifts one byte per plane into a pixel, which makes a color only with 3 or 4 of
    // them.
    const bool known_planes = out.packing != Packing::planes || out.components == 3 || out.components == 4;
    return !in.failed && known_planes;
}

static void unpack_words(std::span<const uint8_t> in, std::span<uint8_t>& out)
{
    while (in.size() >= 3 && out.size() >= 2) {
        const uint8_t control = in[0];
        in = in.subspan(1);
        if (control == 0x80)
            continue;
        const bool repeated = control > 0x80;
        // Control 0x02 copies the next 3 words; 0xFE repeats the next word 257 - 254 = 3 times.
        const size_t words = repeated ? 257 - control : control + 1;
        // Cut to the room left and to the words at hand, so damaged data ends early. `out` shrinks
        // by what was written, which lets the caller see how much is missing.
        const size_t count = std::min({words, out.size() / 2, repeated ? words : in.size() / 2});
        for (size_t i = 0; i < count; ++i) {
            out[2 * i] = in[repeated ? 0 : 2 * i];
            out[2 * i + 1] = in[repeated ? 1 : 2 * i + 1];
        }
        in = in.subspan(repeated ? 2 : 2 * count);
        out = out.subspan(2 * count);
    }
}

static void convert_row(const StoredPixels& pixels, std::span<const uint8_t> bytes, std::span<uint32_t> row)
{
    using Packing = StoredPixels::Packing;
    const size_t width = row.size();
    const auto rgb = [](uint32_t red, uint32_t green, uint32_t blue) { return red << 16 | green << 8 | blue; };
    if (pixels.packing == Packing::planes) {
        const uint8_t* plane = bytes.data();
        std::fill(row.begin(), row.end(), 0);
        for (int i = 0; i < pixels.components; ++i, plane += width) {
            // The first plane ends up highest: four give 0xAARRGGBB, three leave the top byte 0.
            for (size_t x = 0; x < width; ++x)
                row[x] = row[x] << 8 | plane[x];
        }
    } else if (pixels.packing == Packing::no_top_byte) {
        for (size_t x = 0; x < width; ++x)
            row[x] = rgb(bytes[3 * x], bytes[3 * x + 1], bytes[3 * x + 2]);
    } else if (pixels.depth == 32) {
        const uint32_t kept = pixels.components == 4 ? 0xFFFFFFFF : 0xFFFFFF;
        for (size_t x = 0; x < width; ++x)
            row[x] = kept & (uint32_t(bytes[4 * x]) << 24 | rgb(bytes[4 * x + 1], bytes[4 * x + 2], bytes[4 * x + 3]));
    } else if (pixels.depth == 16) {
        // Repeats the upper bits below, so that 31 becomes 255 and not 248; 16 becomes 132.
        const auto wide = [](uint32_t five_bits) { return five_bits << 3 | five_bits >> 2; };
        for (size_t x = 0; x < width; ++x) {
            const uint32_t word = uint32_t(bytes[2 * x]) << 8 | bytes[2 * x + 1];
            row[x] = rgb(wide(word >> 10 & 31), wide(word >> 5 & 31), wide(word & 31));
        }
    } else {
        const size_t depth = size_t(pixels.depth), mask = (size_t(1) << depth) - 1;
        for (size_t x = 0; x < width; ++x) {
            const size_t bit = x * depth;
            // The leftmost pixel is in the highest bits: at depth 2, pixel 1 begins at bit 2 and
            // is shifted down by 4.
            row[x] = pixels.colors[bytes[bit / 8] >> (8 - depth - bit % 8) & mask];
        }
    }
}

bool read_pixel_row(ByteReader& in, const StoredPixels& pixels, std::span<uint32_t> row)
{
    using Packing = StoredPixels::Packing;
    if (pixels.packing == Packing::none || pixels.packing == Packing::no_top_byte) {
        // Takes the whole row with its padding, or the next row would start too early. Without the
        // top byte, 40 bytes shrink to 30.
        const int size = pixels.packing == Packing::none ? pixels.row_bytes : pixels.row_bytes / 4 * 3;
        const std::span<const uint8_t> bytes = read_bytes(in, size_t(size));
        if (in.failed)
            return false;
        convert_row(pixels, bytes, row);
        return true;
    }
    // The packed length comes first, as a word for rows over 250 bytes and as a single byte
    // otherwise.
    std::span<const uint8_t> packed = read_bytes(in, pixels.row_bytes > 250 ? read_u16(in) : read_u8(in));
    std::vector<uint8_t> bytes(pixels.packing == Packing::planes ? row.size() * size_t(pixels.components)
                                                                 : size_t(pixels.row_bytes));
    std::span<uint8_t> missing = bytes;
    if (pixels.packing == Packing::words)
        unpack_words(packed, missing);
    else
        mtb_unpack_runs(packed, missing);
    // Only the bytes that hold pixels must be there; padding may be missing. Planes lie one after
    // the other, so they are needed in full.
    const size_t needed = pixels.packing == Packing::planes ? bytes.size() : (row.size() * size_t(pixels.depth) + 7) / 8;
    if (in.failed || bytes.size() - missing.size() < needed)
        return false;
    convert_row(pixels, bytes, row);
    return true;
}

}  // namespace canvora
