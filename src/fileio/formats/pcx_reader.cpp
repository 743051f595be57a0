/*
 * Reads PCX pictures of 1, 2 or 8 bits in one or more planes. read_header, is_known_layout and
 * choose_palette settle the format before any row is read; the sizes that the later steps rely on
 * hold only after is_known_layout agreed. Each row then passes from the file into a ScanLine,
 * coded or plain, and through convert_line into pixels. Runs may cross the end of a row, so the
 * ScanLine carries the surplus from one call to the next.
 */
#include "fileio/formats/import.h"
#include "fileio/formats/pixel_rows.h"
#include "fileio/formats/readers.h"
#include "platform/base/cpu.h"

#include <bit>

namespace canvora {

namespace {

constexpr int progress_title = 114;
constexpr Outcome unknown_pcx = 145;
constexpr size_t header_size = 128, longest_run = 63;

struct PcxHeader {
    int version = 0, bits = 0, planes = 0;
    bool coded = true;
    int height = 0, width = 0, resolution = 0;
    size_t plane_bytes = 0;             // of one row
    Palette palette = gray_palette();
};

Outcome read_header(BufferedReader& file, PcxHeader& header)
{
    // Only peeks, so the reader stays where it was. A short file that has the right first byte
    // counts as damaged, not as unknown.
    const std::span<const uint8_t> bytes = peek_buffered(file, header_size);
    if (bytes.empty() || bytes[0] != 10)
        return unknown_pcx;
    if (bytes.size() < header_size)
        return damaged_file;
    header.version = bytes[1];
    header.coded = bytes[2] != 0;
    header.bits = bytes[3];
    // Both corners belong to the picture: 0 to 639 makes 640. Corners in the wrong order give 0 or
    // less, which is_known_layout refuses.
    header.width = int(little_u16(&bytes[8])) - int(little_u16(&bytes[4])) + 1;
    header.height = int(little_u16(&bytes[10])) - int(little_u16(&bytes[6])) + 1;
    header.resolution = int(little_u16(&bytes[12]));
    read_rgb_palette(bytes.subspan(16, 48), header.palette);
    header.planes = bytes[65];
    header.plane_bytes = little_u16(&bytes[66]);
    return read_well;
}

bool is_known_layout(const PcxHeader& header)
{
    const int bits = header.bits, planes = header.planes;
    const bool known = (bits == 1 && planes >= 1 && planes <= 4) || (bits == 2 && planes == 1)
                    || (bits == 8 && (planes == 1 || planes == 3));
    // A plane's row must hold all its pixels, as 80 bytes do for 640 pixels of 1 bit. The upper
    // limit keeps the row buffer in proportion to the width.
    return known && header.height > 1 && header.width > 1 && header.plane_bytes * 8 >= size_t(header.width) * bits
        && header.plane_bytes * planes <= size_t(header.width) * 4 + 64;
}

// Some files have other colors than those of their header.
void choose_palette(BufferedReader& file, PcxHeader& header)
{
    constexpr int version_without_palette = 3, version_with_end_palette = 5, end_palette_size = 769, end_palette_mark = 12;
    if (header.bits * header.planes > 8)
        return;
    if (header.version == version_without_palette && header.planes == 3) {
        // Each plane switches one argument fully on or off: index 5 has bits 0 and 2 and gives
        // pixel_of(255, 0, 255).
        for (uint32_t i = 0; i < 8; ++i)
            header.palette[i] = pixel_of(i & 4 ? 255 : 0, i & 2 ? 255 : 0, i & 1 ? 255 : 0);
    } else if (header.version == version_without_palette) {
        header.palette = gray_palette(1 << header.bits * header.planes);
    } else if (header.version == version_with_end_palette && header.bits == 8
               && file.length >= int64_t(header_size) + end_palette_size) {
        // 769 bytes are the mark and 256 colors of 3 bytes. Without the mark the header's colors
        // stay. The reader is left at the end of the file.
        seek_buffered(file, file.length - end_palette_size);
        const std::span<const uint8_t> bytes = take_buffered(file, end_palette_size);
        if (!bytes.empty() && bytes[0] == end_palette_mark)
            read_rgb_palette(bytes.subspan(1), header.palette);
    } else if (header.bits * header.planes == 1 && header.palette[0] == header.palette[1]) {
        header.palette = gray_palette(2);       // some programs leave the colors of black-and-white pictures out
    }
}

constexpr size_t block_size = 64;       // coded bytes that are decoded at once

// One row of all planes. What was decoded beyond its end begins the next row.
struct ScanLine {
    size_t size = 0, filled = 0;
    // Must stand after `size`, which it uses. A row's last block can hold 32 runs of 63 bytes,
    // which is 2,016, and the fixed copies reach up to 64 further; the room is 34 * 64 = 2,176.
    std::vector<uint8_t> bytes = std::vector<uint8_t>(size + (block_size / 2 + 2) * (longest_run + 1));
};

// Returns a bit for each byte of the block that begins a run.
uint64_t find_runs(const uint8_t* block)
{
    uint64_t high = 0;                  // bytes with both top bits set
    for (size_t i = 0; i < block_size; i += 8) {
        const uint64_t eight = little_u32(block + i) | uint64_t(little_u32(block + i + 4)) << 32;
        // The shift brings the second highest bit of each byte under the highest, and the product
        // gathers the eight results in its top byte, the lowest for the first byte.
        high |= (eight & eight << 1 & 0x8080808080808080) * 0x0002040810204081 >> 56 << i;
    }
    // Where such bytes follow each other they are counts and values in turn. Adding its first bit
    // clears each series that begins at an even place: its counts are the even ones.
    constexpr uint64_t even = 0x5555555555555555;
    // With bits 2, 3 and 4 set, adding bit 2 carries to bit 5, the series vanishes from
    // odd_series, and bits 2 and 4 remain as counts. With 3 and 4 set nothing is added, and only
    // bit 3 remains.
    const uint64_t odd_series = high & (high + (high & ~(high << 1) & even));
    return high & (odd_series ^ even);
}

// Goes from run to run: in a photograph nobody can predict which byte begins one. Copies have fixed
// lengths, so it reads and writes up to a block more than it uses. Returns the coded bytes used.
CANVORA_WIDE_LOOPS size_t decode_block(const uint8_t* block, uint8_t*& place)
{
    uint8_t* out = place;
    constexpr size_t usual_length = 16;
    size_t used = 0;
    for (uint64_t runs = find_runs(block); runs != 0; runs &= runs - 1) {
        // The bytes 05 C3 07 give plain = 1 and count = 3, so 5, 7, 7, 7 come out and `used`
        // becomes 3. The fill must follow the copy, because it overwrites what the copy brought
        // along beyond the plain bytes.
        const size_t run = size_t(std::countr_zero(runs)), plain = run - used, count = block[run] & longest_run;
        std::memcpy(out, block + used, usual_length);
        std::memset(out + plain, block[run + 1], usual_length);
        // Only longer pieces need the full lengths. The copy is repeated from its start, so the
        // fill has to be repeated too.
        if (plain > usual_length || count > usual_length) {
            std::memcpy(out, block + used, block_size);
            std::memset(out + plain, block[run + 1], longest_run + 1);
        }
        out += plain + count;
        used = run + 2;
    }
    // A run that begins at byte 63 has its value in the next block, so 65 bytes are used and no
    // plain ones remain. Otherwise the bytes after the last run are plain: used = 60 adds 4.
    const size_t end = std::max(used, block_size);
    std::memcpy(out, block + used, block_size);
    place = out + (end - used);
    return end;
}

bool decode_line(BufferedReader& file, ScanLine& line)
{
    uint8_t *const first = line.bytes.data(), *const last = first + line.size, *out = first;
    // With a size of 100 and 130 filled, 30 bytes move to the front. If the surplus covers a whole
    // row, the loop below reads nothing.
    if (line.filled > line.size)
        out = std::copy(last, first + line.filled, first);
    while (out < last) {
        // decode_block may copy 64 bytes from place 65 on, so it touches up to 129. It runs only
        // while that many lie ready.
        constexpr size_t block_reach = 2 * block_size + 1;
        const std::span<const uint8_t> coded = peek_buffered(file, block_reach);
        size_t used = 0;
        while (out < last && used + block_reach <= coded.size())
            used += decode_block(&coded[used], out);
        // Too little is left for a block, so one run or one plain byte is decoded at a time. A run
        // without its value ends the reading.
        if (used == 0) {                // near the end of the file
            const bool is_run = !coded.empty() && coded[0] >= 0xC0;
            used = is_run ? 2 : 1;
            if (coded.size() < used)
                return false;
            out = std::fill_n(out, is_run ? coded[0] & longest_run : 1, coded[used - 1]);
        }
        skip_buffered(file, int64_t(used));
    }
    line.filled = size_t(out - first);
    return true;
}

void convert_line(const PcxHeader& header, const uint8_t* bytes, std::span<uint32_t> row)
{
    const size_t plane = header.plane_bytes;
    if (header.planes == 1)
        return convert_indexed_row(bytes, header.bits, header.palette, row);
    if (header.bits == 8)
        return convert_planar_row(bytes, bytes + plane, bytes + 2 * plane, row);
    // What remains has 2 to 4 planes of 1 bit, the first giving the lowest bit of the index. Pixel
    // 10 is in byte 1 of each plane, shifted down by 5.
    for (size_t x = 0; x < row.size(); ++x) {
        size_t index = 0;
        for (int k = 0; k < header.planes; ++k)
            index |= size_t(bytes[k * plane + x / 8] >> (7 - x % 8) & 1) << k;
        row[x] = header.palette[index];
    }
}

Outcome read_pcx(Import& import)
{
    PcxHeader header;
    if (const Outcome failure = read_header(import.reader, header))
        return failure;
    if (!is_known_layout(header))
        return unknown_pcx;
    choose_palette(import.reader, header);
    // choose_palette may have gone to the end of the file, and the header was only peeked at, so
    // the rows' start is set here.
    seek_buffered(import.reader, header_size);
    ScanLine line{header.plane_bytes * header.planes};
    // Two coded bytes give at most 63. With 640 bytes a row and 480 rows, at least 9,753 must be
    // left.
    const bool long_enough = bytes_left(import.reader) * int64_t(longest_run) >= 2 * int64_t(line.size) * header.height;
    if (const Outcome failure = make_document(import, header.height, header.width, long_enough, damaged_file))
        return failure;
    import.document->resolution = float(header.resolution);
    return fill_rows({*import.document}, [&](std::span<uint32_t> row) {
        if (header.coded ? !decode_line(import.reader, line)
                         : read_buffered(import.reader, std::span(line.bytes).first(line.size)) != ReadResult::good)
            return damaged_file;
        convert_line(header, line.bytes.data(), row);
        return read_well;
    });
}

}  // namespace

FileContents read_pcx_file(const FileSpec& spec, FileRef file) { return import_picture(spec, file, progress_title, read_pcx); }

PictureInfo read_pcx_info(FileRef file)
{
    BufferedReader reader = reader_at(file);
    PcxHeader header;
    // If the header can't be read the size stays 0 by 0. The layout isn't checked here, so a size
    // may be told for a file that read_pcx refuses.
    read_header(reader, header);
    return {header.height, header.width};
}

}  // namespace canvora
