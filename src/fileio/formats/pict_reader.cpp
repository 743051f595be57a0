#include "fileio/formats/import.h"
#include "fileio/formats/readers.h"
#include "foundation/dialogs/messages.h"
#include "foundation/dialogs/pixmaps.h"
#include "picture/pixels/pic.h"
#include "platform/drawing/stored_pixels.h"

// A PICT file is a stored drawing, which the toolbox plays into one band of the picture after the other.

namespace canvora {

namespace {

constexpr int progress_title = 29, part_is_missing = 670;
constexpr int64_t drawing_offset = 512;
constexpr uint32_t blank = 0x00FFFFFF;

struct PictHeader {
    int height = 0, width = 0;
    float resolution = 72;
};

bool read_header(BufferedReader& file, PictHeader& header)
{
    seek_buffered(file, drawing_offset);
    ByteReader in{peek_buffered(file, 40)};
    skip_bytes(in, 2);
    Rect frame = read_rect(in);
    if (in.failed)
        return false;
    // Version 2 with an extended header has measures of its own.
    if (read_u32(in) == 0x001102FF && read_u32(in) == 0x0C00FFFE) {
        skip_bytes(in, 6);
        header.resolution = float(read_i32(in)) / fixed_one;
        frame = read_rect(in);
        if (in.failed)
            return false;
    }
    header.height = frame.bottom - frame.top;
    header.width = frame.right - frame.left;
    return true;
}

// Each band plays the whole drawing again, so there are few. Null when there is no room for one row.
std::unique_ptr<Pic> new_band(const Picture& document)
{
    constexpr int usual_pixels = 8'000'000, most_bands = 8;
    const int wanted = std::max(usual_pixels / document.width, document.height / most_bands + 1);
    for (int rows = std::min(wanted, document.height); rows > 0; rows = rows * 6 / 10) {
        if (std::unique_ptr<Pic> band = new_pic(rows, document.width))
            return band;
    }
    return nullptr;
}

// Returns false when a part of the drawing was left out.
bool draw_band(std::span<const uint8_t> drawing, const Picture& document, int top, Pic& band)
{
    std::ranges::fill(band.pixels, blank);
    PixMap map;
    set_pixmap_pixels(map, band.bounds.bottom, document.width, band.pixels.data());
    Port port;
    port.map = &map;
    port.port_rect = map.bounds;
    const PortScope scope(&port);
    return mtb_draw_picture(drawing, make_rect(-top, 0, document.height - top, document.width));
}

// The mask is made at the first row that has top bytes; the rows above it stay 0.
Outcome store_top_bytes(Picture& document, int y, std::span<const uint32_t> row, MaskPlane*& mask)
{
    if (!mask) {
        if (std::ranges::max(row) <= blank)
            return read_well;
        mask = add_stored_mask(document);
        if (!mask)
            return ends_quietly;
        clear_tiled_buffer(mask->plane);
    }
    return write_plane_row_from_alpha(mask->plane, y, 0, row) ? read_well : not_enough_memory;
}

Outcome read_pict(Import& import)
{
    // A drawing of a few bytes may be of any size, but a larger one than this is taken for damaged.
    constexpr int64_t pixels_of_any_file = 4096 * 4096, pixels_per_byte = 1024;
    PictHeader header;
    if (!read_header(import.reader, header))
        return damaged_file;
    if (header.height <= 1 || header.width <= 1)
        return ends_quietly;
    const bool long_enough = int64_t(header.height) * header.width <= pixels_of_any_file + import.reader.length * pixels_per_byte;
    if (const Outcome failure = make_document(import, header.height, header.width, long_enough, damaged_file))
        return failure;
    Picture& document = *import.document;
    document.resolution = header.resolution;
    const std::unique_ptr<Pic> band = new_band(document);
    if (!band)
        return not_enough_memory;

    const std::span<const uint8_t> drawing = peek_buffered(import.reader, size_t(bytes_left(import.reader)));
    MaskPlane* mask = nullptr;
    int y = 0;
    return fill_rows({document}, [&](std::span<uint32_t> row) {
        const int band_row = y % band->bounds.bottom;
        if (band_row == 0 && !draw_band(drawing, document, y, *band))
            import.caution = part_is_missing;
        const std::span<const uint32_t> drawn = std::span(band->pixels).subspan(band_row * row.size(), row.size());
        std::ranges::transform(drawn, row.begin(), [](uint32_t pixel) { return pixel | unselected; });
        return store_top_bytes(document, y++, drawn, mask);
    });
}

}  // namespace

FileContents read_pict_file(const FileSpec& spec, FileRef file)
{
    return import_picture(spec, file, progress_title, read_pict);
}

PictureInfo read_pict_info(FileRef file)
{
    BufferedReader reader = reader_at(file);
    PictHeader header;
    read_header(reader, header);
    return {header.height, header.width};
}

}  // namespace canvora
