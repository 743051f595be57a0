/*
 * Reads the first full image of a TIFF file, as gray, palette or RGB color, into a new document.
 * The steps build on each other: read_kind fixes the layout, read_strips finds the data and rules
 * out zero measures, and the palette follows, all before the document is made. read_rows then
 * fetches row after row through one PlaneReader for each plane, or a single one for interleaved
 * samples. Each reader keeps its own file position and decoder between rows, so rows must be
 * fetched in order from 0. A fourth sample is inverted into a stored mask.
 */
#include "fileio/formats/lzw.h"
#include "fileio/formats/pixel_rows.h"
#include "fileio/formats/readers.h"
#include "fileio/formats/tiff_codings.h"
#include "fileio/formats/tiff_directory.h"
#include "foundation/dialogs/messages.h"
#include "platform/base/bytes.h"

#include <utility>

namespace canvora {

namespace {

constexpr int progress_title = 27, extra_samples_ignored = 584;
constexpr Outcome unknown_compression = 37, unknown_depth = 38, unknown_planes = 39, compression_32865 = 41,
                  damaged_tiff = 42, unknown_photometric = 211;
// read_strips refuses LZW strips that would decode to more.
constexpr int64_t largest_lzw_strip = 262144;       // decoded bytes

enum Compression : uint32_t {
    uncompressed = 1, ccitt = 2, lzw = 5, pack_bits = 32773, thunderscan = 32809, private_jpeg = 32865,
};
enum Photometric : uint32_t { white_is_zero = 0, black_is_zero = 1, rgb = 2, palette_colors = 3 };

struct TiffImage {
    int64_t height = 0, width = 0;
    uint32_t compression = 0, photometric = 0, bits = 0, samples = 0;
    bool planar = false, differenced = false;
    size_t step = 1;                // samples of a pixel that lie together
    size_t row_bytes = 0;           // of one plane
    int64_t rows_per_strip = 0;
    std::vector<uint32_t> strip_offsets, strip_sizes;   // plane after plane; sizes may be missing
    size_t strips_per_plane = 0;
    Palette palette = black_palette();
};

// Sets the fields that read_strips relies on, and refuses what the row functions cannot handle. A
// missing tag takes its default, so a file without most tags counts as uncompressed, with one
// sample of one bit.
Outcome read_kind(Import& import, const TiffDirectory& directory, TiffImage& image)
{
    const auto value = [&](TiffTag tag, uint32_t otherwise) { return tiff_value(import.reader, directory, tag, otherwise); };
    image.height = value(tag_height, 0);
    image.width = value(tag_width, 0);
    const uint32_t compression = image.compression = value(tag_compression, 1), predictor = value(tag_predictor, 1);
    const uint32_t bits = image.bits = value(tag_bits_per_sample, 1);
    image.photometric = value(tag_photometric, white_is_zero);
    image.samples = value(tag_samples_per_pixel, 1);

    if (compression == private_jpeg)
        return compression_32865;
    if (compression != uncompressed && compression != ccitt && compression != pack_bits && compression != thunderscan
        && (compression != lzw || predictor > 2))
        return unknown_compression;
    // The predictor matters for LZW alone; with the other compressions it is ignored.
    image.differenced = compression == lzw && predictor == 2;
    if (image.photometric > palette_colors)
        return unknown_photometric;
    const bool colored = image.photometric >= rgb;
    // Colors need 8 bits. Of the depths of several samples only the first is looked at.
    const bool known_bits = bits == 8 || (!colored && (bits == 1 || bits == 4 || bits == 6));
    const bool known_samples = image.photometric == rgb ? image.samples >= 3 && image.samples <= 0xFFFF : image.samples == 1;
    if (!known_bits || !known_samples || (compression == ccitt && bits != 1) || (compression == thunderscan && bits != 4))
        return unknown_depth;
    const uint32_t configuration = value(tag_planar_configuration, 1);
    image.planar = configuration == 2;
    constexpr uint32_t lowest_bit_first = 2;
    const bool tiled = directory.entries.contains(tag_tile_width), reversed = value(tag_fill_order, 1) == lowest_bit_first;
    // Separate planes are accepted for colored images only; a gray one has to say 1.
    if ((configuration != 1 && !(image.planar && colored)) || tiled || reversed)
        return unknown_planes;
    if (image.samples > 4)
        import.caution = extra_samples_ignored;
    // Extra samples are passed over by the step, or their planes are never read.
    image.step = image.planar ? 1 : image.samples;
    // Rows are padded to whole bytes: 10 pixels of 1 bit take 2 bytes. At 8 bits, 10 RGB pixels
    // take 30 bytes together, or 10 in each plane.
    image.row_bytes = size_t(image.width * bits + 7) / 8 * image.step;
    return read_well;
}

// Programs before 1992 wrote the codes with their lowest bit first. Each strip begins with the code 256 of 9 bits.
bool is_old_lzw(BufferedReader& file, int64_t strip_offset)
{
    // With the lowest bit first, that code gives the bytes 0x00 and then an odd one; with the
    // highest first, it would begin with 0x80.
    seek_buffered(file, strip_offset);
    const std::span<const uint8_t> start = take_buffered(file, 2);
    return !start.empty() && start[0] == 0 && (start[1] & 1);
}

Outcome read_strips(BufferedReader& file, const TiffDirectory& directory, TiffImage& image)
{
    const int64_t rows = tiff_value(file, directory, tag_rows_per_strip, 0);
    // Without a usable number, one strip holds all rows.
    image.rows_per_strip = rows == 0 ? image.height : std::min(rows, image.height);
    // The file's length as the limit keeps a false count from asking for more values than there
    // are bytes.
    image.strip_offsets = tiff_values(file, directory, tag_strip_offsets, file.length);
    // Without sizes, begin_strip lets a strip reach to the end of the file. Uncompressed rows have
    // a known length, and a single strip has no neighbor to run into.
    if (image.strip_offsets.size() > 1 && image.compression != uncompressed)
        image.strip_sizes = tiff_values(file, directory, tag_strip_byte_counts, file.length);
    // 12 offsets in 3 planes give 4 strips for each.
    image.strips_per_plane = image.strip_offsets.size() / (image.planar ? image.samples : 1);
    // Must precede the division below, and protects those in fetch_row and read_first_image:
    // rows_per_strip is 0 when the height is.
    if (image.strips_per_plane == 0 || image.height == 0 || image.width == 0)
        return damaged_tiff;
    if (image.compression == lzw && is_old_lzw(file, image.strip_offsets[0]))
        return unknown_compression;
    // Divides instead of multiplying, which could overflow. Rows of 3,000 bytes pass with 87 to a
    // strip and fail with 88. A picture with an overlong side is not refused for this and goes on
    // to make_document.
    const bool too_large = image.compression == lzw && int64_t(image.row_bytes) > largest_lzw_strip / image.rows_per_strip;
    return too_large && std::max(image.height, image.width) <= longest_picture_side ? unknown_compression : read_well;
}

bool read_palette(BufferedReader& file, const TiffDirectory& directory, TiffImage& image)
{
    if (image.photometric == palette_colors) {
        // The map holds 256 reds, then 256 greens, then 256 blues, each of 16 bits, of which the
        // high byte is kept.
        const std::vector<uint32_t> map = tiff_values(file, directory, tag_color_map, 3 * 256);
        if (map.size() < 3 * 256)
            return false;
        for (size_t i = 0; i < 256; ++i)
            image.palette[i] = pixel_of(uint8_t(map[i] >> 8), uint8_t(map[256 + i] >> 8), uint8_t(map[512 + i] >> 8));
        return true;
    }
    const uint32_t levels = 1u << image.bits;
    for (uint32_t level = 0; level < levels; ++level) {
        // When white is zero, the samples count down as the levels go up: with 4 bits, sample 0
        // gets level 15.
        const uint32_t sample = image.photometric == white_is_zero ? levels - 1 - level : level;
        // One bit is a case of its own, since 1 * 256 / 2 would make white a middle gray of 128.
        // With 4 bits the levels are 16 apart and end at 240.
        image.palette[sample] = gray_pixel(image.bits == 1 ? level * 255 : level * 256 / levels);
    }
    return true;
}

void read_resolution(BufferedReader& file, const TiffDirectory& directory, Picture& document)
{
    constexpr uint32_t inch = 2, centimeter = 3;
    const bool per_centimeter = tiff_value(file, directory, tag_resolution_unit, inch) == centimeter;
    const std::vector<uint32_t> fraction = tiff_values(file, directory, tag_x_resolution, 2);
    // A whole-number division: 720000/10000 gives 72, and a fraction is cut off. A missing tag, a
    // zero denominator or a result of 0 leaves the document's resolution as it was.
    const uint32_t value = fraction.size() == 2 && fraction[1] != 0 ? fraction[0] / fraction[1] : 0;
    // 118 per centimeter become about 299.7 per inch.
    if (value != 0)
        document.resolution = float(per_centimeter ? value * 2.54 : value);
    document.resolution_unit = per_centimeter ? 2 : 1;
}

// Reads the rows of one plane, or of all samples together.
struct PlaneReader {
    // A reader of its own, because planes lie in different parts of the file but are read in turn,
    // row by row.
    BufferedReader file;
    size_t first_strip = 0;
    int64_t strip_end = 0;          // position in the file
    LzwDecoder decoder;
    std::vector<uint8_t> row;
};

// `strip` counts through all planes. The decoder starts anew here, as LZW codes do not carry over
// from one strip to the next.
void begin_strip(const TiffImage& image, PlaneReader& plane, size_t strip)
{
    const int64_t offset = image.strip_offsets[strip];
    seek_buffered(plane.file, offset);
    plane.strip_end = strip < image.strip_sizes.size() ? offset + image.strip_sizes[strip] : plane.file.length;
    if (image.compression == lzw)
        begin_lzw(plane.decoder, 8);
}

// Returns null when the data is wrong or ends.
const uint8_t* decode_row(const TiffImage& image, PlaneReader& plane, std::span<const uint8_t>& in)
{
    // Every coding moves `in` past what it used, which is how fetch_row knows how far to skip. LZW
    // rows come from the decoder's bytes and uncompressed ones straight from the reader's buffer;
    // the others are built in plane.row.
    const size_t size = image.row_bytes;
    std::span<uint8_t> out = plane.row;
    switch (image.compression) {
    case ccitt: return decode_ccitt_row(in, int(image.width), out) ? out.data() : nullptr;
    case thunderscan: return decode_thunderscan_row(in, int(image.width), out) ? out.data() : nullptr;
    case lzw: return decode_lzw_strip(plane.decoder, in, size) ? take_lzw_bytes(plane.decoder, size) : nullptr;
    case pack_bits:
        mtb_unpack_runs(in, out);
        // Anything left of `out` means that the data ended before the row was full.
        return out.empty() ? plane.row.data() : nullptr;
    default: return in.size() >= size ? std::exchange(in, in.subspan(size)).data() : nullptr;
    }
}

// The sums stay in registers: reading back the byte that was just written is slow.
void undo_differences(const uint8_t* __restrict differences, size_t step, std::span<uint8_t> row)
{
    uint8_t* __restrict samples = row.data();
    if (step == 3) {        // the usual case, in one pass
        uint8_t red = 0, green = 0, blue = 0;
#pragma GCC unroll 4
        for (size_t i = 0; i < row.size(); i += 3) {
            samples[i] = red += differences[i];
            samples[i + 1] = green += differences[i + 1];
            samples[i + 2] = blue += differences[i + 2];
        }
        return;
    }
    for (size_t first = 0; first < step; ++first) {
        uint8_t sum = 0;
#pragma GCC unroll 4
        for (size_t i = first; i < row.size(); i += step)
            samples[i] = sum += differences[i];
    }
}

// Valid until the plane's next row.
const uint8_t* fetch_row(const TiffImage& image, PlaneReader& plane, int64_t y)
{
    const size_t strip = size_t(y / image.rows_per_strip);
    // An image with too few strips is not an error: its missing rows get 255 in all samples.
    if (strip >= image.strips_per_plane) {
        std::ranges::fill(plane.row, 255);
        return plane.row.data();
    }
    // Rows within a strip just continue from where the last one ended, so skipping a row would
    // upset all that follow.
    if (y % image.rows_per_strip == 0)
        begin_strip(image, plane, plane.first_strip + strip);
    // Coded rows can be longer than decoded ones. The width counts too, since a fax row has 8
    // pixels to a byte but its codes may need several bits for each: at 1,728 pixels a row is 216
    // bytes, and 3,520 are looked at. The view is then cut at strip_end, so that no row decodes
    // bytes of the next strip.
    const size_t worst_case = 2 * std::max(image.row_bytes, size_t(image.width)) + 64;
    std::span<const uint8_t> in = peek_buffered(plane.file, worst_case);
    in = in.first(size_t(std::clamp<int64_t>(plane.strip_end - buffered_position(plane.file), 0, int64_t(in.size()))));
    const size_t available = in.size();
    const uint8_t* bytes = decode_row(image, plane, in);
    skip_buffered(plane.file, int64_t(available - in.size()));
    if (!bytes || !image.differenced)
        return bytes;
    undo_differences(bytes, image.step, plane.row);
    return plane.row.data();
}

Outcome read_rows(Import& import, const TiffImage& image, MaskPlane* mask_or_null)
{
    // Planes from the fifth on are not read at all.
    std::vector<PlaneReader> planes(image.planar ? std::min(image.samples, 4u) : 1);
    for (size_t i = 0; i < planes.size(); ++i) {
        planes[i].file = reader_at(import.reader.file);
        // With 4 strips per plane, the third plane begins at strip 8.
        planes[i].first_strip = i * image.strips_per_plane;
        planes[i].row.resize(image.row_bytes);
    }
    std::vector<uint8_t> mask_row(size_t(image.width));
    int y = 0;
    return fill_rows({*import.document}, [&](std::span<uint32_t> row) {
        const uint8_t* bytes[4] = {};
        for (size_t i = 0; i < planes.size(); ++i) {
            bytes[i] = fetch_row(image, planes[i], y);
            if (!bytes[i])
                return damaged_tiff;
        }
        // Gray and palette images share this path, as read_palette has made a palette for both.
        if (image.photometric != rgb)
            convert_indexed_row(bytes[0], int(image.bits), image.palette, row);
        else if (image.planar)
            convert_planar_row(bytes[0], bytes[1], bytes[2], row);
        else
            convert_rgb_row(bytes[0], image.step, row);
        if (mask_or_null) {
            // A mask is passed only when there are four samples or more, so the fourth plane, or
            // the fourth byte of each pixel, exists.
            const uint8_t* alpha = image.planar ? bytes[3] : bytes[0] + 3;
            for (size_t x = 0; x < row.size(); ++x)
                mask_row[x] = uint8_t(255 - alpha[x * image.step]);
            if (!write_plane_row(mask_or_null->plane, y, 0, mask_row))
                return no_memory_for_picture;
        }
        ++y;
        return read_well;
    });
}

Outcome read_first_image(Import& import)
{
    TiffDirectory directory;
    TiffImage image;
    if (const Outcome failure = read_tiff_directory(import.reader, directory))
        return failure;
    // Comes before read_strips, which needs the compression, the planes and the bytes of a row.
    if (const Outcome failure = read_kind(import, directory, image))
        return failure;
    if (const Outcome failure = read_strips(import.reader, directory, image))
        return failure;
    if (!read_palette(import.reader, directory, image))
        return damaged_tiff;
    // The most decoded bytes that one byte of the file is credited with. The bound is generous and
    // serves to refuse a file far too short for its measures before the document is made.
    const int64_t best_ratio = image.compression == lzw ? best_lzw_ratio : image.compression == ccitt ? 300 : 64;
    // 10,000 bytes at a ratio of 64 and a height of 1,000 allow rows of up to 640 bytes. For
    // separate planes only one plane's row is counted.
    const bool long_enough = import.reader.length * best_ratio / image.height >= int64_t(image.row_bytes);
    if (const Outcome failure = make_document(import, image.height, image.width, long_enough, damaged_tiff))
        return failure;
    Picture& document = *import.document;
    // Has to wait for the document, which it writes to.
    read_resolution(import.reader, directory, document);
    if (image.samples < 4)
        return read_rows(import, image, nullptr);
    MaskPlane* mask = add_stored_mask(document);
    return mask ? read_rows(import, image, mask) : ends_quietly;
}

}  // namespace

FileContents read_tiff(const FileSpec& spec, FileRef file)
{
    return import_picture(spec, file, progress_title, read_first_image);
}

PictureInfo read_tiff_info(FileRef file)
{
    BufferedReader reader = reader_at(file);
    TiffDirectory directory;
    // No measures when there is no full image. The kind is not checked, so a file that read_tiff
    // refuses for its compression or depth still reports its size.
    if (read_tiff_directory(reader, directory) != read_well)
        return {};
    return {int(tiff_value(reader, directory, tag_height, 0)), int(tiff_value(reader, directory, tag_width, 0))};
}

}  // namespace canvora
