/*
 * Reads the first image of a GIF file into a new document, or only its size. Both ways go through
 * find_image, which takes the blocks in file order and stops in front of the code size, where
 * read_first_image goes on with the same reader. Sub-blocks then feed the LZW decoder, its bytes
 * are looked up in the palette, and fill_rows puts the rows into the tiles.
 */
#include "fileio/formats/import.h"
#include "fileio/formats/lzw.h"
#include "fileio/formats/pixel_rows.h"
#include "fileio/formats/readers.h"

namespace canvora {

namespace {

constexpr int progress_title = 406;
constexpr Outcome not_a_gif = 408, unknown_gif_version = 409, damaged_gif = 410;

enum Flags { has_color_table = 0x80, is_interlaced = 0x40 };

// The first image of a file.
struct GifImage {
    int height = 0, width = 0;
    bool interlaced = false;
    int transparent_index = -1;
    Palette palette = black_palette();
};

// Returns -1 at the end of the file.
int read_byte(BufferedReader& file)
{
    uint8_t byte;
    return read_buffered(file, {&byte, 1}) == ReadResult::good ? byte : -1;
}

// Empty at the end of the sub-blocks, and at that of the file.
std::span<const uint8_t> read_sub_block(BufferedReader& file)
{
    // The -1 of the file's end becomes 0 here; cast to size_t as it is, it would ask for a huge
    // block.
    return take_buffered(file, size_t(std::max(read_byte(file), 0)));
}

bool read_color_table(BufferedReader& file, uint8_t flags, Palette& palette)
{
    if (!(flags & has_color_table))
        return true;
    // Three bytes for each of 2 to 256 colors: a size field of 0 gives 6 bytes, one of 7 gives
    // 768.
    const std::span<const uint8_t> triples = take_buffered(file, size_t(6) << (flags & 7));
    read_rgb_palette(triples, palette);
    return !triples.empty();
}

void read_extension(BufferedReader& file, GifImage& image)
{
    constexpr int graphic_control = 0xF9;
    if (read_byte(file) != graphic_control) {
        while (!read_sub_block(file).empty()) {}
    } else if (const std::span<const uint8_t> bytes = take_buffered(file, 6); !bytes.empty() && bytes[1] & 1) {
        image.transparent_index = bytes[4];
    }
}

// Reads up to the image's code size.
Outcome find_image(BufferedReader& file, GifImage& image)
{
    constexpr int extension_block = 0x21, image_block = 0x2C;
    const std::span<const uint8_t> header = take_buffered(file, 13);
    const std::string_view text(reinterpret_cast<const char*>(header.data()), header.size());
    if (!text.starts_with("GIF"))
        return not_a_gif;
    if (!text.starts_with("GIF87a") && !text.starts_with("GIF89a"))
        return unknown_gif_version;
    if (!read_color_table(file, header[10], image.palette))
        return not_a_gif;
    int block;
    while ((block = read_byte(file)) == extension_block)
        read_extension(file, image);
    const std::span<const uint8_t> descriptor = take_buffered(file, 9);
    if (block != image_block || descriptor.empty())
        return not_a_gif;
    image.width = int(little_u16(&descriptor[4]));
    image.height = int(little_u16(&descriptor[6]));
    image.interlaced = descriptor[8] & is_interlaced;
    // A table of the image's own is read into the same palette, over the file's.
    return read_color_table(file, descriptor[8], image.palette) && image.height > 0 && image.width > 0 ? read_well : not_a_gif;
}

// Rows come in four passes. With 10 rows the first three hold 2, 1 and 2 of them: 0 and 8, then 4,
// then 2 and 6; the odd rows follow. Index 4 loses 2 and 1, and the remaining 1 gives 2 + 1 * 4 =
// row 6.
int interlaced_row(int index, int height)
{
    constexpr struct { int first, step; } passes[] = {{0, 8}, {4, 8}, {2, 4}};
    for (const auto& [first, step] : passes) {
        const int rows = (height - first + step - 1) / step;
        if (index < rows)
            return first + index * step;
        index -= rows;
    }
    return 1 + 2 * index;
}

Outcome read_first_image(Import& import)
{
    GifImage image;
    if (const Outcome failure = find_image(import.reader, image))
        return failure;
    const int code_size = read_byte(import.reader);
    if (code_size < 1 || code_size > 8)
        return not_a_gif;
    const bool long_enough = bytes_left(import.reader) * best_lzw_ratio >= int64_t(image.height) * image.width;
    if (const Outcome failure = make_document(import, image.height, image.width, long_enough, damaged_gif))
        return failure;
    // Each pixel gets its top byte from the palette, so marking the palette marks the picture:
    // pixels of the transparent color end up unselected, the others selected.
    if (image.transparent_index >= 0) {
        for (uint32_t& color : image.palette)
            color &= ~unselected;
        image.palette[size_t(image.transparent_index)] |= unselected;
        select_by_top_bytes(*import.document);
    }

    LzwDecoder decoder;
    begin_lzw(decoder, code_size);
    std::span<const uint8_t> block;
    const auto row_at = [&](int index) { return image.interlaced ? interlaced_row(index, image.height) : index; };
    return fill_rows({.picture = *import.document, .row_at = row_at}, [&](std::span<uint32_t> row) {
        // With no block yet, the first call decodes nothing and the first sub-block is read. A row
        // may span several sub-blocks, and what is left of a block serves the next row.
        while (decode_gif_lzw(decoder, block, row.size())) {
            if (const uint8_t* indexes = take_lzw_bytes(decoder, row.size())) {
                convert_indexed_row(indexes, 8, image.palette, row);
                return read_well;
            }
            block = read_sub_block(import.reader);
            if (block.empty())
                break;
        }
        return damaged_gif;
    });
}

}  // namespace

FileContents read_gif(const FileSpec& spec, FileRef file)
{
    return import_picture(spec, file, progress_title, read_first_image);
}

PictureInfo read_gif_info(FileRef file)
{
    BufferedReader reader = reader_at(file);
    GifImage image;
    // The outcome doesn't matter here: the size stays 0 by 0 unless the descriptor was reached.
    find_image(reader, image);
    return {image.height, image.width};
}

}  // namespace canvora
