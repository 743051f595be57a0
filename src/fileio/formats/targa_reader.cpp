/*
 * Reads Targa pictures, plain or run-length coded, into a new document. The header is read and
 * checked first, then the identification is skipped and the color map taken, which leaves the
 * reader at the first row. From there the rows are read strictly in file order; coded ones pass
 * through a PackedRow, which carries surplus bytes from one row to the next. convert_row turns the
 * bytes into pixels, and the descriptor decides where a row lands and whether it is mirrored.
 */
#include "fileio/formats/import.h"
#include "fileio/formats/pixel_rows.h"
#include "fileio/formats/readers.h"

namespace canvora {

namespace {

constexpr int progress_title = 115;
constexpr Outcome unknown_targa = 146;
constexpr size_t header_size = 18, longest_packet = 128;

enum ImageType { color_mapped = 1, true_color = 2, gray = 3, run_length_coded = 8 };
enum Descriptor { right_to_left = 0x10, top_down = 0x20 };

struct TargaHeader {
    int type = 0;                   // without run_length_coded
    bool coded = false, has_map = false;
    uint32_t first_index = 0, map_length = 0;
    size_t identification_bytes = 0, entry_bytes = 0, pixel_bytes = 0;      // no pixel is smaller than a byte
    int height = 0, width = 0, descriptor = 0;
};

bool read_header(BufferedReader& file, TargaHeader& header)
{
    const std::span<const uint8_t> bytes = take_buffered(file, header_size);
    if (bytes.empty())
        return false;
    header.identification_bytes = bytes[0];
    header.has_map = bytes[1] != 0;
    // Type 10 becomes true_color with `coded` set, and 9 becomes color_mapped.
    header.type = bytes[2] & ~run_length_coded;
    header.coded = bytes[2] & run_length_coded;
    header.first_index = little_u16(&bytes[3]);
    header.map_length = little_u16(&bytes[5]);
    // Rounds bits up to whole bytes: 15 and 16 give 2, 24 gives 3.
    header.entry_bytes = size_t(bytes[7] + 7) / 8;
    header.width = int(little_u16(&bytes[12]));
    header.height = int(little_u16(&bytes[14]));
    // A depth below 8 bits becomes 0, which is_known_kind refuses for all types.
    header.pixel_bytes = bytes[16] < 8 ? 0 : size_t(bytes[16] + 7) / 8;
    header.descriptor = bytes[17];
    return true;
}

bool is_known_kind(const TargaHeader& header)
{
    const size_t bytes = header.pixel_bytes;
    if (header.width < 5 || header.height < 5 || header.map_length > 2048 || header.entry_bytes > 4)
        return false;
    // convert_colors reads two bytes for an entry even if its step is 1, so a map of one-byte
    // entries must not get that far.
    if (header.type == color_mapped && header.has_map && header.entry_bytes < 2)
        return false;
    return header.type == true_color ? bytes >= 2 && bytes <= 4
                                     : (header.type == color_mapped || header.type == gray) && (bytes == 1 || bytes == 2);
}

void convert_colors(const uint8_t* bytes, size_t step, std::span<uint32_t> row)
{
    if (step > 2)
        return convert_bgr_row(bytes, step, row);
    // Two bytes hold five bits per color, the highest bit being ignored. Multiplied by 8, the
    // largest value 31 gives 248, so 0x7FFF becomes a very light gray and not 255.
    for (size_t x = 0; x < row.size(); ++x) {
        const uint32_t word = little_u16(bytes + 2 * x);
        row[x] = pixel_of((word >> 10 & 31) * 8, (word >> 5 & 31) * 8, (word & 31) * 8);
    }
}

bool read_color_map(BufferedReader& file, const TargaHeader& header, std::vector<uint32_t>& map)
{
    constexpr uint32_t most_kept = 1024;
    // The map's bytes are taken even if the type makes no use of them, since the rows begin behind
    // them. Without a map the size is 0, which counts as success and leaves `map` empty.
    const size_t size = header.has_map ? header.map_length * header.entry_bytes : 0;
    const std::span<const uint8_t> bytes = take_buffered(file, size);
    if (!bytes.empty() && header.type == color_mapped) {
        // A map may have up to 2,048 entries, but those from 1,024 on are dropped, and convert_row
        // draws their indexes black.
        map.resize(std::min(header.map_length, most_kept));
        convert_colors(bytes.data(), header.entry_bytes, map);
    }
    return bytes.size() == size;
}

void convert_row(const TargaHeader& header, std::span<const uint32_t> map, const uint8_t* bytes, std::span<uint32_t> row)
{
    const size_t step = header.pixel_bytes;
    if (header.type == color_mapped) {
        for (size_t x = 0; x < row.size(); ++x) {
            // The subtraction is unsigned, so an index below first_index wraps to a huge number
            // and fails the same test as one beyond the map. With first_index 16, index 10 becomes
            // 4,294,967,290 and the pixel black.
            const uint32_t index = (step == 1 ? bytes[x] : little_u16(bytes + 2 * x)) - header.first_index;
            row[x] = index < map.size() ? map[index] : gray_pixel(0);
        }
    } else if (header.type == gray) {
        // Of a gray pixel of two bytes the first is the gray and the second is passed over.
        for (size_t x = 0; x < row.size(); ++x)
            row[x] = gray_pixel(bytes[x * step]);
    } else if (step == 4) {
        // Keeps the fourth byte as the top byte, unlike convert_bgr_row, which would set it to
        // 255.
        for (size_t x = 0; x < row.size(); ++x)
            row[x] = little_u32(bytes + 4 * x);
    } else {
        convert_colors(bytes, step, row);
    }
}

// A packet may reach beyond the end of a row, and begins the next rows then.
struct PackedRow {
    // Must be declared before `bytes`, whose length is computed from it. A packet begins at the
    // latest one byte before `size`, adds up to 512 bytes, and its last block writes up to 31
    // more.
    size_t size = 0, filled = 0;    // bytes
    std::vector<uint8_t> bytes = std::vector<uint8_t>(size + 4 * longest_packet + 32);     // with room for whole blocks
};

// Copies in blocks of a fixed size, which may write beyond the packet's end.
void unpack_packet(const uint8_t* in, size_t available, bool repeated, size_t step, uint8_t* out, size_t size)
{
    constexpr size_t block = 32;
    if (repeated) {
        // Four bytes are written at every step whatever the pixel's size, and the next pixel or
        // packet overwrites the surplus. Close to the end of the data just the pixel's own bytes
        // may be read.
        uint8_t pixel[4] = {};
        if (available >= sizeof pixel)
            std::memcpy(pixel, in, sizeof pixel);
        else
            std::memcpy(pixel, in, step);
        for (size_t i = 0; i < size; i += step)
            std::memcpy(out + i, pixel, sizeof pixel);
    } else if (available >= size + block) {
        // The last block reads up to 31 bytes past the packet, which the test above has made sure
        // exist.
        for (size_t i = 0; i < size; i += block)
            std::memcpy(out + i, in + i, block);
    } else {
        std::memcpy(out, in, size);
    }
}

bool unpack_row(BufferedReader& file, size_t step, PackedRow& row)
{
    uint8_t* const out = row.bytes.data();
    // Moves what the last packet wrote beyond the previous row to the front. With rows of 30
    // bytes, a packet of 384 leaves 354, so the following rows are served without reading the file
    // until fewer than 30 remain. The ranges can overlap, hence memmove.
    size_t filled = row.filled > row.size ? row.filled - row.size : 0;
    std::memmove(out, out + row.size, filled);
    // Enough for the worst row: packets of one pixel of one byte take two bytes for each byte they
    // yield, and the last packet may be a full one. Near the end of the file there can be less, so
    // the loop checks before it reads.
    const std::span<const uint8_t> packed = peek_buffered(file, 2 * row.size + 4 * longest_packet);
    size_t used = 0;
    while (filled < row.size) {
        if (used == packed.size())
            return false;
        const uint8_t head = packed[used++];
        const bool repeated = head & 0x80;
        // With 3 bytes per pixel, the head 0x82 means 3 equal pixels: 9 bytes out, 3 stored. The
        // head 0x02 means 3 different ones, with all 9 stored.
        const size_t size = ((head & 0x7F) + size_t(1)) * step, stored = repeated ? step : size;
        if (packed.size() - used < stored)
            return false;
        unpack_packet(&packed[used], packed.size() - used, repeated, step, out + filled, size);
        used += stored;
        filled += size;
    }
    row.filled = filled;
    // The bytes were just peeked at, so the reader moves on by exactly what the packets used.
    skip_buffered(file, int64_t(used));
    return true;
}

Outcome read_targa(Import& import)
{
    TargaHeader header;
    if (!read_header(import.reader, header))
        return damaged_file;
    if (!is_known_kind(header))
        return unknown_targa;
    skip_buffered(import.reader, int64_t(header.identification_bytes));
    std::vector<uint32_t> map;
    if (!read_color_map(import.reader, header, map))
        return damaged_file;
    PackedRow packed{header.width * header.pixel_bytes};
    // An upper bound, to refuse a file too short for its claimed size before the document is made.
    // A repeated packet yields 128 pixels from one pixel and a head, so 100 bytes can never give
    // more than 12,800.
    const int64_t most_bytes = bytes_left(import.reader) * int64_t(header.coded ? longest_packet : 1);
    const bool long_enough = most_bytes >= int64_t(packed.size) * header.height;
    if (const Outcome failure = make_document(import, header.height, header.width, long_enough, damaged_file))
        return failure;
    if (header.type == true_color && header.pixel_bytes == 4)
        select_by_top_bytes(*import.document);

    // Without top_down the file starts with the bottom row: at height 100 its first row goes to
    // row 99.
    const auto row_at = [&](int index) { return header.descriptor & top_down ? index : header.height - 1 - index; };
    return fill_rows({.picture = *import.document, .row_at = row_at}, [&](std::span<uint32_t> row) {
        if (header.coded && !unpack_row(import.reader, header.pixel_bytes, packed))
            return damaged_file;
        // The coded buffer is longer than a row, but convert_row reads no more than the row's
        // width asks for. A plain row comes back empty when the file has ended.
        const std::span<const uint8_t> bytes = header.coded ? packed.bytes : take_buffered(import.reader, packed.size);
        if (bytes.empty())
            return damaged_file;
        convert_row(header, map, bytes.data(), row);
        // Mirrors finished pixels, not bytes, so the order of the colors within a pixel is kept.
        if (header.descriptor & right_to_left)
            std::ranges::reverse(row);
        return read_well;
    });
}

}  // namespace

FileContents read_targa_file(const FileSpec& spec, FileRef file)
{
    return import_picture(spec, file, progress_title, read_targa);
}

PictureInfo read_targa_info(FileRef file)
{
    BufferedReader reader = reader_at(file);
    TargaHeader header;
    // A failed read leaves both measures at 0, and these are returned. The kind is not checked
    // here, so a picture that read_targa refuses still reports its size.
    read_header(reader, header);
    return {header.height, header.width};
}

}  // namespace canvora
