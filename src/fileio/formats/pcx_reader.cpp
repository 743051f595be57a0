#include "fileio/formats/import.h"
#include "fileio/formats/pixel_rows.h"
#include "fileio/formats/readers.h"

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
    const std::span<const uint8_t> bytes = peek_buffered(file, header_size);
    if (bytes.empty() || bytes[0] != 10)
        return unknown_pcx;
    if (bytes.size() < header_size)
        return damaged_file;
    header.version = bytes[1];
    header.coded = bytes[2] != 0;
    header.bits = bytes[3];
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
        for (uint32_t i = 0; i < 8; ++i)
            header.palette[i] = pixel_of(i & 4 ? 255 : 0, i & 2 ? 255 : 0, i & 1 ? 255 : 0);
    } else if (header.version == version_without_palette) {
        header.palette = gray_palette(1 << header.bits * header.planes);
    } else if (header.version == version_with_end_palette && header.bits == 8
               && file.length >= int64_t(header_size) + end_palette_size) {
        seek_buffered(file, file.length - end_palette_size);
        const std::span<const uint8_t> bytes = take_buffered(file, end_palette_size);
        if (!bytes.empty() && bytes[0] == end_palette_mark)
            read_rgb_palette(bytes.subspan(1), header.palette);
    }
}

// One row of all planes. A run may reach beyond its end, and begins the next row then.
struct ScanLine {
    size_t size = 0, filled = 0;
    std::vector<uint8_t> bytes = std::vector<uint8_t>(size + longest_run + 1);
};

bool decode_line(BufferedReader& file, ScanLine& line)
{
    uint8_t *const first = line.bytes.data(), *const last = first + line.size, *out = first;
    if (line.filled > line.size)
        out = std::copy(last, first + line.filled, first);
    while (out < last) {
        const std::span<const uint8_t> coded = peek_buffered(file, 2);
        const uint8_t *in = coded.data(), *const end = in + coded.size();
        if (coded.empty() || (coded.size() == 1 && *in >= 0xC0))
            return false;
        if (coded.size() == 1)
            *out++ = *in++;
        while (out < last && end - in >= 2) {
            // Up to eight plain bytes at once: those before the first with both top bits set.
            if (last - out > 8 && end - in >= 10) {
                const uint64_t eight = little_u32(in) | uint64_t(little_u32(in + 4)) << 32;
                const int plain = std::countr_zero(eight & eight << 1 & 0x8080808080808080) / 8;
                std::memcpy(out, in, 8);
                out += plain;
                in += plain;
            }
            // Without a branch: in a photograph nobody can predict whether a run comes.
            const size_t is_run = (size_t(in[0]) + 0x40) >> 8, count = 1 + (-is_run & (size_t(in[0]) - 0xC1));
            const uint8_t value = in[is_run];
            std::memset(out, value, 8);
            if (count > 8)
                std::memset(out, value, longest_run + 1);
            out += count;
            in += 1 + is_run;
        }
        skip_buffered(file, in - coded.data());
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
    if (const Outcome failure = read_header(import.file, header))
        return failure;
    if (!is_known_layout(header))
        return unknown_pcx;
    choose_palette(import.file, header);
    seek_buffered(import.file, header_size);
    ScanLine line{header.plane_bytes * header.planes};
    const bool long_enough = bytes_left(import.file) * int64_t(longest_run) >= 2 * int64_t(line.size) * header.height;
    if (const Outcome failure = make_document(import, header.height, header.width, long_enough, damaged_file))
        return failure;
    import.document->resolution = float(header.resolution);
    return fill_rows({*import.document}, [&](std::span<uint32_t> row) {
        if (header.coded ? !decode_line(import.file, line)
                         : read_buffered(import.file, std::span(line.bytes).first(line.size)) != ReadResult::good)
            return damaged_file;
        convert_line(header, line.bytes.data(), row);
        return read_well;
    });
}

}  // namespace

Owned<Picture> read_pcx_file(const FileSpec& spec, FileRef file) { return import_picture(spec, file, progress_title, read_pcx); }

bool read_pcx_info(FileRef file, int& height, int& width)
{
    BufferedReader reader = reader_at(file);
    PcxHeader header;
    read_header(reader, header);
    height = header.height;
    width = header.width;
    return height > 0 && width > 0;
}

}  // namespace canvora
