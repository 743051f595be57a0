/*
 * Keeps a movie as a header followed by uncompressed frames of one size, and moves frames between
 * that file and a picture. Loading reads a frame into the movie's single buffer and decodes it
 * into the picture's tiles; storing flattens the picture into the same buffer and writes it out.
 * Reading, storing or buffering another frame therefore replaces what the buffer held. The header
 * in memory gives the offsets and the frame count, and set_frame_count keeps it in step with the
 * length of the file. Failed reads and writes of frames show their message here, so callers just
 * pass on the false.
 */
#include "fileio/movies/frame_file.h"

#include "floaters/transforms/final_pixels.h"
#include "foundation/basics/memory_room.h"
#include "foundation/dialogs/messages.h"
#include "foundation/files/volumes.h"
#include "picture/compositing/compositing.h"
#include "picture/document/picture.h"
#include "picture/pixels/color_math.h"
#include "platform/files/resources.h"

#include <algorithm>
#include <array>
#include <utility>
#include <vector>

namespace canvora {

namespace {

enum Message {
    no_room_for_frames = 353, unreadable_pixels = 651, write_protected = 657, disk_failed = 674, disk_full = 676,
    movie_in_use = 677,
};

using StoredHeader = std::array<uint8_t, 20>;
// The field follows 4 + 2 + 2 bytes. Zero reads the same in either byte order, so it can be tested
// before the order is known.
constexpr size_t byte_order_offset = 8;
// The header stores the size of a frame in a signed 32-bit field.
constexpr int64_t largest_frame = INT32_MAX;    // bytes

// From big-endian to little-endian, or back.
void swap_header_fields(StoredHeader& bytes)
{
    auto field = bytes.begin();
    // The sizes follow the order in which stored_header writes the fields, and add up to the 20
    // bytes.
    for (const int size : {4, 2, 2, 2, 2, 4, 4}) {
        std::reverse(field, field + size);
        field += size;
    }
}

// All fields are written big-endian, then turned together for a little-endian file, which is
// marked with -1. They take 4 + 4 * 2 + 2 * 4 = 20 bytes, just what the array holds.
StoredHeader stored_header(const FrameStackHeader& header)
{
    ByteWriter out;
    write_i32(out, header.frames);
    for (const int field : {header.height, header.width, header.big_endian ? 0 : -1, int(header.depth)})
        write_i16(out, int16_t(field));
    write_i32(out, int32_t(header.header_size));
    write_i32(out, int32_t(frame_bytes(header)));
    StoredHeader bytes;
    std::copy_n(out.bytes.begin(), bytes.size(), bytes.begin());
    if (!header.big_endian)
        swap_header_fields(bytes);
    return bytes;
}

// With a header of 20 bytes and frames of 20,000, frame 3 starts at 60,020. An index equal to the
// count gives the place behind the last frame, where the next one is appended.
int64_t frame_offset(const FrameStackHeader& header, int index) { return header.header_size + index * frame_bytes(header); }

// Turns a result into a bool and tells the user about a failure, so callers must not show a second
// message.
bool was_written(FileResult result, const FileSpec& spec)
{
    const bool refused = result == file_refused || result == file_not_found;
    if (result != file_good)
        show_message_with(result == file_disk_full ? disk_full : refused ? write_protected : disk_failed, spec.name);
    return result == file_good;
}

bool read_at(FrameFile& movie, int64_t offset, std::span<uint8_t> out)
{
    seek_file_pb(movie.file, offset);
    if (read_file_pb(movie.file, out) == file_good)
        return true;
    show_message(damaged_movie);
    return false;
}

bool write_at(FrameFile& movie, int64_t offset, std::span<const uint8_t> bytes)
{
    seek_file_pb(movie.file, offset);
    return was_written(write_file_pb(movie.file, bytes), movie.spec);
}

// Always false, so that it can stand behind `||` as the failing side of a check.
bool refuse_frames(int64_t those_that_fit)
{
    show_message_with(no_room_for_frames, mtb_get_indexed_string(general_strings, save_movie_prompt),
                      std::to_string(those_that_fit));
    return false;
}

bool has_frame_size(const FrameStackHeader& header, const Picture& picture)
{
    if (picture.height == header.height && picture.width == header.width)
        return true;
    show_message(movie_sizes_differ);
    return false;
}

// The row is widened before it is multiplied, as a large frame could overflow an int. In a movie
// 320 wide with 2 bytes per pixel, row 2, column 10 is at (640 + 10) * 2 = 1300.
uint8_t* buffered_pixel(FrameFile& movie, int row, int column)
{
    return buffered_frame(movie).data() + (int64_t(row) * movie.header.width + column) * bytes_per_pixel(movie.header.depth);
}

void flatten_into_buffer(FrameFile& movie, const Picture& picture)
{
    const FrameStackHeader& header = movie.header;
    // Little-endian full color is laid out like the pixels in memory, so it needs no scratch tile
    // and no encoding.
    if (header.depth == FrameDepth::full_color && !header.big_endian)
        return composite_picture_rect(picture, whole_picture(picture), movie.frame_buffer.get(), header.width);
    std::vector<uint32_t> tile(tile_pixels);
    visit_tiles(whole_picture(picture), [&](int, int, const Rect& part) {
        // The rows of the scratch tile are tile_side apart even where a part at the picture's edge
        // is narrower, so the loop below steps by tile_side too.
        composite_picture_rect(picture, part, tile.data(), tile_side);
        for (int y = part.top; y < part.bottom; ++y)
            encode_frame_pixels(header.depth, header.big_endian, &tile[size_t(y - part.top) * tile_side], rect_width(part),
                                buffered_pixel(movie, y, part.left));
    });
}

// Writes the buffer behind the last frame, and counts it only when all of it is there.
bool append_frame(FrameFile& movie)
{
    const int count = movie.header.frames;
    if (!can_hold_frames(count + 1))
        return false;
    if (write_frame(movie, count) && set_frame_count(movie, count + 1))
        return true;
    // Cuts off whatever was written of the new frame. The count in memory is still the old one,
    // even if set_frame_count was what failed.
    set_file_pb_eof(movie.file, frame_offset(movie.header, count));
    return false;
}

}  // namespace

// Shows no message; an empty result means that the file can't be read or its header contradicts
// itself.
std::optional<FrameStackHeader> read_frame_stack_info(FileRef file)
{
    StoredHeader bytes;
    int64_t count = 0, file_size = 0;
    if (mtb_pb_read(file, 0, bytes, count) != file_good || mtb_pb_get_eof(file, file_size) != file_good)
        return std::nullopt;
    if (get_field<int16_t>(bytes, byte_order_offset) != 0)
        swap_header_fields(bytes);
    ByteReader in{bytes};
    FrameStackHeader header;
    header.frames = read_i32(in);
    header.height = read_i16(in);
    header.width = read_i16(in);
    header.big_endian = read_i16(in) == 0;
    header.depth = FrameDepth(read_i16(in));
    header.header_size = read_i32(in);
    // The last field, the size of a frame, is read within this condition, and must match what
    // height, width and depth give. A header_size within the file keeps the subtraction below from
    // going negative.
    const bool sound = header.depth >= FrameDepth::full_color && header.depth <= FrameDepth::gray
                    && header.height > 0 && header.width > 0 && read_i32(in) == frame_bytes(header)
                    && header.header_size >= int64_t(bytes.size()) && header.header_size <= file_size
                    && header.frames >= 0 && header.frames <= max_movie_frames;
    if (!sound)
        return std::nullopt;
    // A file that was cut short counts its whole frames only: if the header says 10 frames of
    // 20,000 bytes but 150,000 bytes follow it, 7 remain.
    header.frames = int(std::min<int64_t>(header.frames, (file_size - header.header_size) / frame_bytes(header)));
    return header;
}

bool can_hold_frames(int count) { return count <= max_movie_frames || refuse_frames(max_movie_frames); }

bool movie_fits(const FrameStackHeader& wanted, int16_t volume)
{
    const int64_t bytes = frame_bytes(wanted);
    // A frame too large for its header field leaves room for none. Otherwise 1,000,000 free bytes
    // hold 3 frames of 300,000, so a wish for 4 is refused with a message that names 3.
    const int64_t room = bytes > largest_frame ? 0 : std::min<int64_t>(volume_free_bytes(volume) / bytes, max_movie_frames);
    // A movie without frames is checked as if it had one, so it isn't begun where not even its
    // first frame would fit.
    return std::max(wanted.frames, 1) <= room || refuse_frames(room);
}

bool create_frame_stack_file(const FileSpec& spec, int height, int width, FrameDepth depth)
{
    std::unique_ptr<OpenFile> file;
    FileResult result = create_typed_file(spec, file);
    if (result == file_good)
        result = write_file_pb(*file, stored_header({.height = height, .width = width, .depth = depth}));
    // Closing can fail as well, so its result counts as part of the writing.
    return was_written(result == file_good ? close_file_pb(std::move(file)) : result, spec);
}

bool open_frame_file(FrameFile& movie, const FileSpec& spec, bool writable)
{
    if (!open_file_or_tell(spec, writable, movie.file.ref))
        return false;
    // Each copy of the program counts the frames by itself, so one would cut off what another has added.
    if (writable && !lock_file(movie.file.ref)) {
        show_message_with(movie_in_use, spec.name);
        return false;
    }
    const std::optional<FrameStackHeader> header = read_frame_stack_info(movie.file.ref);
    if (!header) {
        show_message(damaged_movie);
        return false;
    }
    if (!make_room_for(frame_bytes(*header))) {
        show_message(not_enough_memory);
        return false;
    }
    // The spec, header and buffer are set only after all checks have passed.
    movie.spec = spec;
    movie.header = *header;
    // Rounds up to whole 32-bit units, so 5 bytes take 2 of them. The contents are undefined until
    // a frame is read or buffered.
    movie.frame_buffer = std::make_unique_for_overwrite<uint32_t[]>(size_t(frame_bytes(*header) + 3) / 4);
    return true;
}

bool flush_frame_file(FrameFile& movie)
{
    // After a failure the mark stays, so the next call tries again.
    if (movie.file.written && !was_written(mtb_pb_flush(movie.file.ref), movie.spec))
        return false;
    movie.file.written = false;
    return true;
}

// Tells whether the movie's name still leads to the file that is open. It is false if nothing has
// that name or another file has taken it.
bool is_in_its_place(const FrameFile& movie)
{
    // Where its disk is gone, no file can be made anew from it either.
    if (!same_open_file(movie.file.ref, movie.file.ref))
        return true;
    FileRef found = 0;
    const FileResult result = mtb_pb_open(movie.spec, false, found);
    // Any other failure to open leaves the question undecided, and the file then counts as being
    // in its place.
    if (result != file_good)
        return result != file_not_found;
    const bool same = same_open_file(found, movie.file.ref);
    mtb_pb_close(found);
    return same;
}

// Writes the movie to a new file under the same name, reading the frames through the ref that is
// still open, then goes on with the new file.
bool remake_frame_file(FrameFile& movie)
{
    FrameStackHeader header = movie.header;
    // The new file gets the default header size, whatever the old one had. movie.header must keep
    // the old size during the loop, since read_frame finds its offsets with it.
    header.header_size = FrameStackHeader().header_size;
    std::unique_ptr<OpenFile> file;
    FileResult result = create_typed_file(movie.spec, file);
    if (result == file_good)
        result = write_file_pb(*file, stored_header(header));
    for (int i = 0; result == file_good && i < header.frames; ++i) {
        // read_frame has shown its own message by then.
        if (!read_frame(movie, i))
            return false;
        result = write_file_pb(*file, buffered_frame(movie));
    }
    FileRef remade = 0;
    if (result == file_good)
        result = close_file_pb(std::move(file));
    if (result == file_good)
        result = mtb_pb_open(movie.spec, true, remade);
    if (!was_written(result, movie.spec))
        return false;
    (void)lock_file(remade);            // nobody else can have found it yet
    // The old file is given up only now that the new one is complete and open, so a failure before
    // this leaves the movie on the file it had.
    mtb_pb_close(std::exchange(movie.file.ref, remade));
    movie.file.written = false;
    movie.header = header;
    return true;
}

// The length is that of the frame, without the bytes that rounding up added to the buffer.
std::span<uint8_t> buffered_frame(FrameFile& movie)
{
    return {reinterpret_cast<uint8_t*>(movie.frame_buffer.get()), size_t(frame_bytes(movie.header))};
}

bool read_frame(FrameFile& movie, int index) { return read_at(movie, frame_offset(movie.header, index), buffered_frame(movie)); }
// Checks no index and leaves the count alone. append_frame relies on that to write behind the last
// frame before counting it.
bool write_frame(FrameFile& movie, int index)
{
    return write_at(movie, frame_offset(movie.header, index), buffered_frame(movie));
}

void decode_buffered_run(FrameFile& movie, int row, int column, std::span<uint32_t> out)
{
    decode_frame_pixels(movie.header.depth, movie.header.big_endian, buffered_pixel(movie, row, column),
                        int(out.size()), out.data());
}

// The row lands at the start of the buffer, so it is decoded from row 0 there, and a frame that
// was buffered before is no longer intact.
bool read_frame_row(FrameFile& movie, int index, int row, std::span<uint32_t> out)
{
    const int64_t row_bytes = frame_bytes(movie.header) / movie.header.height;
    if (!read_at(movie, frame_offset(movie.header, index) + row * row_bytes, buffered_frame(movie).first(size_t(row_bytes))))
        return false;
    decode_buffered_run(movie, 0, 0, out);
    return true;
}

bool decode_buffered_frame(FrameFile& movie, Picture& picture)
{
    if (!has_frame_size(movie.header, picture))
        return false;
    // Tiles that fail to load are noticed by the rise of this count. The others are still decoded,
    // so after a false the picture may be partly changed.
    const uint32_t earlier_failures = tile_failure_count;
    visit_tiles(whole_picture(picture), [&](int column, int row, const Rect& part) {
        const size_t width = size_t(rect_width(part));
        // A tile that the frame covers entirely needs none of its old pixels. One at the edge is
        // only partly overwritten, so it is loaded for a change.
        const bool whole = width == tile_side && rect_height(part) == tile_side;
        Tile* tile = whole ? load_tile_to_fill(picture.image, column, row) : load_tile_to_change(picture.image, column, row);
        for (int y = part.top; tile && y < part.bottom; ++y)
            decode_buffered_run(movie, y, part.left, {tile->pixels + (y - part.top) * tile_side, width});
    });
    return tile_failure_count == earlier_failures;
}

bool buffer_picture(FrameFile& movie, Picture& picture)
{
    // Lives until the function returns, so it spans the flattening below.
    const FinalPixels final_pixels({&picture});
    if (!final_pixels.complete || !has_frame_size(movie.header, picture))
        return false;
    const uint32_t earlier_failures = tile_failure_count;
    const NoisePlace place = noise_place();
    set_noise_place({});                // what looks the same is stored as the same bytes
    flatten_into_buffer(movie, picture);
    set_noise_place(place);
    // Nothing has gone to the file yet, so a picture with unreadable tiles doesn't overwrite the
    // stored frame.
    if (tile_failure_count == earlier_failures)
        return true;
    show_message(unreadable_pixels);
    return false;
}

bool load_frame(FrameFile& movie, int index, Picture& picture)
{
    if (index < 0 || index >= movie.header.frames || !read_frame(movie, index) || !decode_buffered_frame(movie, picture))
        return false;
    // The picture now equals the stored frame, so nothing in it waits to be saved.
    picture.changed = false;
    return true;
}

bool store_frame(FrameFile& movie, int index, Picture& picture)
{
    // Unlike in load_frame, an index equal to the count is allowed, and appends. An index out of
    // range fails without a message.
    if (index < 0 || index > movie.header.frames || !buffer_picture(movie, picture))
        return false;
    if (!(index == movie.header.frames ? append_frame(movie) : write_frame(movie, index)))
        return false;
    picture.changed = false;
    return true;
}

// The length of the file changes before its header, so growing never makes the header count frames
// that the file has no room for.
bool set_frame_count(FrameFile& movie, int count)
{
    FrameStackHeader header = movie.header;
    header.frames = count;
    if (!can_hold_frames(count) || !was_written(set_file_pb_eof(movie.file, frame_offset(header, count)), movie.spec))
        return false;
    // Frames that were cut off are gone, whatever becomes of the header.
    movie.header.frames = std::min(movie.header.frames, count);
    if (!write_at(movie, 0, stored_header(header)))
        return false;
    movie.header = header;
    return true;
}

}  // namespace canvora
