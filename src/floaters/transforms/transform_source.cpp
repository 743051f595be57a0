/*
 * Supplies the pixels a transformed floater is rendered from, at full size and at repeated
 * halvings. A source starts as a picture in memory, which can be halved into further levels, or as
 * a pyramid file, whose header gives the size and place of each level while the pixels stay on
 * disk. load_pyramid_level then reads a level's tiles on first demand and keeps the picture in the
 * source. sample_pyramid loads nothing itself, so the levels it blends must be there already.
 */
#include "floaters/transforms/transform_source.h"

#include "foundation/basics/fixed_math.h"
#include "foundation/dialogs/messages.h"
#include "foundation/files/open_file.h"
#include "picture/compositing/sampling.h"
#include "picture/document/picture.h"
#include "platform/base/bytes.h"
#include "platform/base/cpu.h"
#include "platform/files/resources.h"

namespace canvora {

constexpr int damaged_pyramid = 762, building_title = 464;
// Limits the level table of a file. Its entries take 12 bytes each from byte 16 on, so ten of them
// end at byte 136, before the resolution at 392.
constexpr int max_levels = 10;

TransformSource::~TransformSource()
{
    if (file)
        mtb_pb_close(file);
}

std::shared_ptr<TransformSource> new_transform_source(Owned<Picture> picture)
{
    auto source = std::make_shared<TransformSource>();
    source->levels.push_back({picture->height, picture->width, std::move(picture)});
    return source;
}

// Building

CANVORA_WIDE_LOOPS static void halve_rows(const uint32_t* __restrict upper, const uint32_t* __restrict lower,
                                          uint32_t* __restrict out, int count)
{
    for (int i = 0; i < count; ++i) {
        // Two bytes at a time lie in 16-bit halves, where the sum of four, at most 1020, can't run
        // into its neighbour. Adding 2 rounds: 1, 2, 2 and 2 make 7, and 9 >> 2 is 2. The last
        // mask drops bits shifted down from the upper half.
        const auto mean = [&](int shift) {          // of every second byte
            constexpr uint32_t bytes = 0x00FF00FF;
            const uint32_t sum = (upper[2 * i] >> shift & bytes) + (upper[2 * i + 1] >> shift & bytes) +
                                 (lower[2 * i] >> shift & bytes) + (lower[2 * i + 1] >> shift & bytes);
            return ((sum + 0x00020002) >> 2 & bytes) << shift;
        };
        out[i] = mean(0) | mean(8);
    }
}

// An odd last row or column is taken twice. The level's share of the progress begins at `done`.
static Owned<Picture> halve_picture(const Picture& picture, Fixed done, Fixed share)
{
    Owned<Picture> half = new_picture((picture.height + 1) / 2, (picture.width + 1) / 2);
    if (!half)
        return nullptr;
    const size_t width = size_t(picture.width);
    std::vector<uint32_t> rows[2] = {std::vector<uint32_t>(width + 1), std::vector<uint32_t>(width + 1)},
                          out(size_t(half->width));
    for (int y = 0; y < half->height; ++y) {
        for (int i = 0; i < 2; ++i) {
            read_tiled_row(picture.image, std::min(2 * y + i, picture.height - 1), 0, {rows[i].data(), width});
            // halve_rows reads pixels in pairs. From width 5 it makes 3 pixels and reads up to
            // index 5, which is this extra one.
            rows[i][width] = rows[i][width - 1];
        }
        halve_rows(rows[0].data(), rows[1].data(), out.data(), half->width);
        if (!write_tiled_row(half->image, y, 0, out))
            return nullptr;
        update_progress(done + share * y / half->height);
    }
    return half;
}

void build_image_pyramid(TransformSource& source)
{
    source.is_pyramid = true;
    begin_progress(mtb_get_indexed_string(general_strings, building_title));
    // A level has about a quarter of the pixels of the one before, so the shares 3/4, 3/16, 3/64
    // add up towards the whole bar.
    for (Fixed done = 0, share = fixed_one * 3 / 4;; done += share, share /= 4) {
        const Picture& last = *source.levels.back().picture;
        Owned<Picture> half = std::max(last.height, last.width) > tile_side ? halve_picture(last, done, share) : nullptr;
        if (!half)
            break;
        source.levels.push_back({half->height, half->width, std::move(half)});
    }
    end_progress();
    user_abort = false;
}

// Files

static int tiles_along(int pixels) { return (pixels + tile_side - 1) / tile_side; }

// Fills in sizes and file offsets, with no pictures. After false the source may already hold some
// levels, so callers discard it.
static bool read_pyramid_header(FileRef file, TransformSource& source)
{
    constexpr size_t header_size = 416, level_count_offset = 8, resolution_offset = 392;
    std::array<uint8_t, header_size> bytes;
    int64_t count = 0, length = 0;
    if (mtb_pb_read(file, 0, bytes, count) != file_good || mtb_pb_get_eof(file, length) != file_good)
        return false;
    ByteReader in{std::span(bytes).subspan(level_count_offset)};
    const int level_count = read_i16(in);
    skip_bytes(in, 2);
    source.tile_stride = read_i32(in);
    if (level_count < 1 || level_count > max_levels || source.tile_stride < tile_pixel_bytes)
        return false;
    for (int i = 0; i < level_count; ++i) {
        const int height = read_i16(in), width = read_i16(in), across = read_i16(in), down = read_i16(in);
        // The file gives the number of the level's first tile: 3 with a stride of 50000 is byte
        // 150000. The last tile needs room for its pixels, but not for a full stride.
        const int64_t offset = read_i32(in) * source.tile_stride;
        if (height < 1 || width < 1 || across != tiles_along(width) || down != tiles_along(height) || offset < 0 ||
            offset + (across * down - 1) * source.tile_stride + tile_pixel_bytes > length)
            return false;
        source.levels.push_back({height, width, nullptr, offset});
    }
    in = {std::span(bytes).subspan(resolution_offset)};
    const Fixed resolution = read_i32(in);
    const int16_t unit = read_i16(in);
    source.resolution = resolution > 0 ? resolution : 300 * fixed_one;
    source.resolution_unit = unit == 0 || unit == 1 ? 1 : 2;
    return true;
}

bool read_pyramid_size(FileRef file, int& height, int& width)
{
    // Its `file` stays 0, so its destructor leaves the caller's file open.
    TransformSource source;
    if (!read_pyramid_header(file, source))
        return false;
    height = source.levels[0].height;
    width = source.levels[0].width;
    return true;
}

std::shared_ptr<TransformSource> open_pyramid_file(const FileSpec& spec)
{
    FileRef file = 0;
    if (!open_file_or_tell(spec, false, file))
        return nullptr;
    auto source = std::make_shared<TransformSource>();
    // From here the source owns the file, so dropping it after a damaged header closes it too.
    source->file = file;
    source->spec = spec;
    source->is_pyramid = true;
    if (read_pyramid_header(file, *source))
        return source;
    show_message_with(damaged_pyramid, spec.name);
    return nullptr;
}

Picture* load_pyramid_level(TransformSource& source, size_t number)
{
    PyramidLevel& level = source.levels[number];
    if (level.picture)
        return level.picture.get();
    Owned<Picture> picture = new_picture(level.height, level.width);
    if (!picture) {
        show_message(no_memory_for_picture);
        return nullptr;
    }
    TiledBuffer& image = picture->image;
    std::vector<uint8_t> bytes(tile_pixel_bytes);
    for (int i = 0; i < image.columns * image.rows; ++i) {
        int64_t count = 0;
        if (mtb_pb_read(source.file, level.file_offset + i * source.tile_stride, bytes, count) != file_good) {
            show_message_with(damaged_pyramid, source.spec.name);
            return nullptr;
        }
        Tile* tile = load_tile_to_fill(image, i % image.columns, i / image.columns);
        if (!tile)
            return nullptr;
        const uint8_t* from = bytes.data();
        for (int k = 0; k < tile_pixels; ++k, from += 4)
            tile->pixels[k] = uint32_t(from[0]) << 24 | from[1] << 16 | from[2] << 8 | from[3];
    }
    // Set once every tile is in, so a failed read leaves the level unloaded and a later call
    // starts afresh.
    level.picture = std::move(picture);
    return level.picture.get();
}

uint32_t sample_pyramid(const TransformSource& source, Fixed x, Fixed y, Fixed level)
{
    // The highest level comes out with fraction 0, so whenever two levels are blended the next one
    // exists. Level 1.25 takes a quarter of level 2 and the rest of level 1.
    level = std::clamp(level, 0, int(source.levels.size() - 1) * fixed_one);
    const int whole = level >> 16, fraction = level & 0xFFFF;
    const auto center = [](Fixed value, int halvings) { return fixed_add(value >> halvings, 0x8000); };
    const Picture& finer = *source.levels[size_t(whole)].picture;
    if (fraction == 0)
        return sample_picture_bilinear_clamped(finer, center(x, whole), center(y, whole));
    const Picture& coarser = *source.levels[size_t(whole) + 1].picture;
    const FinePixel from = sample_picture_bilinear_fine_alpha(finer, center(x, whole), center(y, whole));
    const FinePixel to = sample_picture_bilinear_fine_alpha(coarser, center(x, whole + 1), center(y, whole + 1));
    uint32_t pixel = 0;
    for (size_t i = 0; i < 4; ++i) {
        // Channels carry four extra bits and are rounded to bytes once, after blending. From 160
        // to 320 at a quarter gives 200, and (200 + 8) >> 4 is 13, for 12.5.
        const int fine = from[i] + (((to[i] - from[i]) * fraction + 0x8000) >> 16);
        pixel |= uint32_t(std::clamp((fine + 8) >> 4, 0, 255)) << 8 * i;
    }
    return pixel;
}

}  // namespace canvora
