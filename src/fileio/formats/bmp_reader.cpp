/*
 * Reads uncompressed bitmaps of 4, 8 or 24 bits per pixel into a new document, and their size
 * alone for previews. The header is checked before anything is made from it; then the palette is
 * read, and the rows are converted one at a time from the bottom of the picture up.
 */
#include "fileio/formats/import.h"
#include "fileio/formats/pixel_rows.h"
#include "fileio/formats/readers.h"

namespace canvora {

namespace {

constexpr int progress_title = 113;
constexpr Outcome not_a_bitmap = 144, unknown_bitmap_kind = 147;

struct BmpHeader {
    int32_t height = 0, width = 0, pixels_per_meter = 0;
    uint32_t planes = 0, bits = 0, compression = 0;
    int64_t palette_offset = 0, rows_offset = 0;
};

Outcome read_header(BufferedReader& file, BmpHeader& header)
{
    constexpr size_t file_header_size = 14, info_size = 40;
    const std::span<const uint8_t> bytes = peek_buffered(file, file_header_size + info_size);
    // Without the two letters it is no bitmap at all; with them, a file too short for both headers
    // counts as damaged.
    if (bytes.size() < 2 || bytes[0] != 'B' || bytes[1] != 'M')
        return not_a_bitmap;
    if (bytes.size() < file_header_size + info_size)
        return damaged_file;
    const uint8_t* info = &bytes[file_header_size];
    header.rows_offset = little_u32(&bytes[10]);
    // The info header begins with its own size, and the palette follows it: for a size of 40 it
    // starts at 14 + 40 = 54.
    header.palette_offset = int64_t(file_header_size) + little_u32(info);
    header.width = int32_t(little_u32(info + 4));
    header.height = int32_t(little_u32(info + 8));
    header.planes = little_u16(info + 12);
    header.bits = little_u16(info + 14);
    header.compression = little_u32(info + 16);
    header.pixels_per_meter = int32_t(little_u32(info + 24));
    return read_well;
}

// In a small file the 256 entries may reach past the end.
Palette read_palette(BufferedReader& file, int64_t offset)
{
    Palette palette = black_palette();
    seek_buffered(file, offset);
    const std::span<const uint8_t> bytes = peek_buffered(file, 4 * palette.size());
    // Only whole entries are converted. If 100 bytes are left, the first 25 colors are set and the
    // others stay black.
    convert_bgr_row(bytes.data(), 4, std::span(palette).first(std::min(bytes.size() / 4, palette.size())));
    return palette;
}

Outcome read_bmp(Import& import)
{
    BmpHeader header;
    if (const Outcome failure = read_header(import.reader, header))
        return failure;
    // This also turns away negative heights, and it keeps row_bytes above 0 for the division
    // below.
    if (header.height <= 4 || header.width <= 4)
        return not_a_bitmap;
    if (header.planes != 1 || (header.bits != 4 && header.bits != 8 && header.bits != 24) || header.compression != 0)
        return unknown_bitmap_kind;
    const Palette palette = read_palette(import.reader, header.palette_offset);
    seek_buffered(import.reader, header.rows_offset);
    // Rows are padded to a multiple of 4 bytes: 5 pixels of 24 bits are 120 bits, and 151 / 32 * 4
    // gives 16 bytes.
    const int64_t row_bytes = (int64_t(header.width) * header.bits + 31) / 32 * 4;
    // Dividing avoids the product of row size and height, which could overflow with the sizes a
    // damaged header may claim.
    const bool long_enough = bytes_left(import.reader) / row_bytes >= header.height;
    if (const Outcome failure = make_document(import, header.height, header.width, long_enough, damaged_file))
        return failure;
    import.document->resolution = float(header.pixels_per_meter * 0.01 * 2.54);

    const auto bottom_up = [&](int index) { return header.height - 1 - index; };
    return fill_rows({.picture = *import.document, .row_at = bottom_up}, [&](std::span<uint32_t> row) {
        const std::span<const uint8_t> bytes = take_buffered(import.reader, size_t(row_bytes));
        if (bytes.empty())
            return damaged_file;
        if (header.bits == 24)
            convert_bgr_row(bytes.data(), 3, row);
        else
            convert_indexed_row(bytes.data(), int(header.bits), palette, row);
        return read_well;
    });
}

}  // namespace

FileContents read_bmp_file(const FileSpec& spec, FileRef file) { return import_picture(spec, file, progress_title, read_bmp); }

PictureInfo read_bmp_info(FileRef file)
{
    BufferedReader reader = reader_at(file);
    BmpHeader header;
    // The outcome isn't needed: if the header can't be read, height and width stay 0, which the
    // thumbnail browser takes as unknown.
    read_header(reader, header);
    return {header.height, header.width};
}

}  // namespace canvora
