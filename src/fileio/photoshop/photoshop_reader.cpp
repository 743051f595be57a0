/*
 * Turns a Photoshop file into a document. read_document first has read_structure note where
 * everything lies and refuse what can't be read, so that no picture is made for such a file.
 * Pixels then come from the layers, or from the composite when no layer has any. The remaining
 * channels become stored masks, and resolution, guides, grid and paths are handed over last.
 * read_photoshop_info takes a shortcut and reads just the header.
 */
#include "fileio/photoshop/photoshop_reader.h"

#include "fileio/photoshop/image_resources.h"
#include "fileio/photoshop/layers.h"
#include "foundation/dialogs/messages.h"
#include "platform/base/bytes.h"
#include "shell/documents/new_picture_dialog.h"

namespace canvora {

namespace {

constexpr int progress_title = 34;
constexpr Outcome unknown_color_mode = 33;

enum ColorMode { gray_mode = 1, rgb_mode = 3, multichannel_mode = 7 };

// Has to outlive the reading of pixels, because channel readers keep pointers to the channels in
// it.
struct PhotoshopFile {
    int64_t height = 0, width = 0;
    int channel_count = 0, bits = 0, mode = 0;
    ImageResources resources;
    Layers layers;
    std::vector<Channel> composite;     // the colors, then the extra channels
};

// A multichannel file is treated as gray: its first channel makes the picture, and the others
// become masks.
int color_count(const PhotoshopFile& file) { return file.mode == rgb_mode ? 3 : 1; }

// Leaves the sizes at 0 if the signature or the version doesn't match. Sizes are held in 64 bits,
// as the file gives them as unsigned 32-bit numbers.
bool read_header(BufferedReader& reader, PhotoshopFile& file)
{
    ByteReader in{take_buffered(reader, 26)};
    if (read_u32(in) != type_code("8BPS") || read_u16(in) != 1)
        return false;
    skip_bytes(in, 6);
    file.channel_count = read_u16(in);
    file.height = read_u32(in);
    file.width = read_u32(in);
    file.bits = read_u16(in);
    file.mode = read_u16(in);
    return file.height > 0 && file.width > 0;
}

// Reads the length that a section begins with. Returns -1 when the section is not inside the file.
int64_t read_section_end(BufferedReader& reader)
{
    ByteReader in{take_buffered(reader, 4)};
    const int64_t length = read_u32(in);
    // Leaves the reader behind the length, where the section's content begins.
    return in.failed || length > bytes_left(reader) ? -1 : buffered_position(reader) + length;
}

// Reads all but the pixels, and checks that those are there.
Outcome read_structure(BufferedReader& reader, PhotoshopFile& file)
{
    if (!read_header(reader, file))
        return damaged_photoshop;
    // Comes before the sizes are narrowed to int and used to measure rows.
    if (std::max(file.height, file.width) > longest_picture_side)
        return picture_too_large;
    const int64_t color_data_end = read_section_end(reader);
    seek_buffered(reader, color_data_end);
    const int64_t resources_end = read_section_end(reader);
    if (resources_end < 0 || !read_image_resources(take_buffered(reader, size_t(resources_end - buffered_position(reader))),
                                                   int(file.height), int(file.width), file.resources))
        return damaged_photoshop;
    // The order counts: the start is the position after the length has been read.
    const int64_t layers_end = read_section_end(reader), layers_start = buffered_position(reader);
    if (layers_end < 0)
        return damaged_photoshop;

    // The composite lies behind the layers but is examined first, so an unsupported file is
    // refused before its layers are gone through.
    seek_buffered(reader, layers_end);
    const Outcome composite = find_channels(reader, reader.length, file.channel_count, file.height, file.width, file.composite);
    if (composite == unknown_photoshop_compression)
        return composite;
    // Told before damage, because the rows are measured as bytes: a file with another depth may
    // fail that test without being damaged.
    if ((file.mode != rgb_mode && file.mode != gray_mode && file.mode != multichannel_mode) || file.bits != 8)
        return unknown_color_mode;
    // With enough channels for the colors, read_composite and read_extra_channels can index and
    // split the composite without further tests.
    if (composite != read_well || file.channel_count < color_count(file))
        return damaged_photoshop;
    seek_buffered(reader, layers_start);
    return find_layers(reader, layers_end, color_count(file), file.layers);
}

// Needs read_structure to have succeeded, which ensures a channel for each color.
Outcome read_composite(Import& import, const PhotoshopFile& file)
{
    std::vector<ChannelReader> colors;
    for (int i = 0; i < color_count(file); ++i)
        colors.push_back(begin_channel(import.reader.file, &file.composite[size_t(i)]));
    return fill_rows({*import.document}, [&](std::span<uint32_t> row) {
        return read_color_row(colors, row) ? read_well : damaged_photoshop;
    });
}

// Without a display, the new mask keeps its own color and opacity, and the bytes are stored as
// they are.
Outcome read_mask(Import& import, const Channel& channel, std::string_view name, const ImageResources::Display* display_or_null)
{
    MaskPlane* mask = add_stored_mask(*import.document, name);
    if (!mask)
        return ends_quietly;
    if (display_or_null) {
        mask->color = display_or_null->color;
        mask->opacity = display_or_null->opacity;
    }
    // Exclusive or with 255 turns a byte round: 200 becomes 55. With 0 it stays.
    const uint8_t inversion = display_or_null && display_or_null->inverted ? 255 : 0;
    ChannelReader reader = begin_channel(import.reader.file, &channel);
    std::vector<uint8_t> row(channel.width);
    for (int y = 0; y < import.document->height; ++y) {
        const uint8_t* bytes = read_channel_row(reader);
        if (!bytes)
            return damaged_photoshop;
        // Goes into a buffer of its own, as the bytes belong to the reader and can't be changed in
        // place.
        std::transform(bytes, bytes + row.size(), row.begin(), [&](uint8_t byte) { return byte ^ inversion; });
        if (!write_plane_row(mask->plane, y, 0, row))
            return no_memory_for_picture;
    }
    return update_progress(0xFFFF) ? ends_quietly : read_well;
}

Outcome read_extra_channels(Import& import, const PhotoshopFile& file)
{
    const std::span<const Channel> extras = std::span(file.composite).subspan(size_t(color_count(file)));
    // The composite's transparency comes first among the extras and doesn't become a mask.
    const size_t first = file.layers.composite_has_alpha ? 1 : 0;
    const auto& names = file.resources.channel_names;
    const auto& displays = file.resources.channel_displays;
    for (size_t i = first; i < std::min(extras.size(), first + max_mask_planes); ++i) {
        // Some programs list the composite's transparency with the others, and some don't.
        const size_t name = names.size() < extras.size() ? i - first : i;
        // Decided apart from the names, as the lists may differ in length. With three extras and
        // the transparency first, extra 1 takes display 0 from a list of two, but display 1 from a
        // list of three.
        const size_t display = displays.size() < extras.size() ? i - first : i;
        if (const Outcome failure = read_mask(import, extras[i], name < names.size() ? names[name] : "",
                                              display < displays.size() ? &displays[display] : nullptr))
            return failure;
    }
    return read_well;
}

void add_guides(std::vector<Guide>& guides, std::span<const Fixed> positions)
{
    for (const Fixed position : positions)
        guides.push_back({.position = position});
    // The whole list is sorted, the largest position first.
    std::ranges::sort(guides, std::greater(), &Guide::position);
}

void take_resources(Import& import, ImageResources& resources)
{
    Picture& document = *import.document;
    document.resolution = resources.resolution;
    // The number stays per inch in both cases; this just chooses the unit.
    document.resolution_unit = resources.per_centimeter ? 2 : 1;
    add_guides(document.guides.vertical_guides, resources.vertical_guides);
    add_guides(document.guides.horizontal_guides, resources.horizontal_guides);
    document.guides.shown = !resources.vertical_guides.empty() || !resources.horizontal_guides.empty();
    import.grid = resources.grid;
    import.paths = std::move(resources.paths);
}

// An exact match is asked for, so a background that reaches beyond the canvas doesn't count as
// covering it.
bool covers_canvas(const Layer& layer, const PhotoshopFile& file)
{
    const auto [top, left, height, width] = layer.area;
    return layer.background && top == 0 && left == 0 && height == file.height && width == file.width;
}

Outcome read_document(Import& import)
{
    PhotoshopFile file;
    if (const Outcome failure = read_structure(import.reader, file))
        return failure;
    if (const Outcome failure = make_document(import, file.height, file.width, true, damaged_photoshop))
        return failure;
    Picture& document = *import.document;
    const std::vector<Layer>& layers = file.layers.with_pixels;
    // Testing the first layer is enough, as find_layers marks no other as background. Canvas that
    // it leaves bare would have no pixels, so paper is laid down first. The composite needs none,
    // since it fills the picture's rows.
    if (!layers.empty() && !covers_canvas(layers[0], file))
        fill_all_tiles(document, unselected | usual_paper_color());
    if (const Outcome failure = layers.empty() ? read_composite(import, file) : read_layers(import, layers, color_count(file)))
        return failure;
    if (const Outcome failure = read_extra_channels(import, file))
        return failure;
    // Moves the paths out of `file`, so they are gone from it afterwards.
    take_resources(import, file.resources);
    return read_well;
}

}  // namespace

FileContents read_photoshop(const FileSpec& spec, FileRef file)
{
    return import_picture(spec, file, progress_title, read_document);
}

PictureInfo read_photoshop_info(FileRef file)
{
    BufferedReader reader = reader_at(file);
    PhotoshopFile header;
    // The result isn't needed: when the signature doesn't match, the sizes stay 0 by 0. Color
    // mode, depth and the size limit aren't tested here.
    read_header(reader, header);
    return {int(header.height), int(header.width)};
}

}  // namespace canvora
