#pragma once
#include "fileio/movies/frame_pixels.h"
#include "foundation/files/open_file.h"
#include "platform/base/bytes.h"

#include <memory>
#include <optional>
#include <span>

// The file of a movie: a header, then frames of one size without compression. It is changed in
// place, and one frame at a time passes through its buffer. Frames count from 0. Unless it says
// otherwise, a function that returns false has shown a message.

namespace canvora {

struct Picture;

constexpr uint32_t frame_stack_type = type_code("QVFS");
constexpr int max_movie_frames = 32767;
constexpr int save_movie_prompt = 275, open_movie_prompt = 276;     // in general_strings
constexpr int damaged_movie = 17, movie_sizes_differ = 308;         // messages

struct FrameStackHeader {
    int frames = 0;
    int height = 0, width = 0;
    bool big_endian = false;            // of the header and the pixels; a file keeps its order
    FrameDepth depth = FrameDepth::full_color;
    int64_t header_size = 20;           // where frame 0 begins
};
inline int64_t frame_bytes(const FrameStackHeader& header)
{
    return int64_t(bytes_per_pixel(header.depth)) * header.width * header.height;
}

// Nothing if it is damaged. Counts only the frames that the file really holds. No message.
std::optional<FrameStackHeader> read_frame_stack_info(FileRef file);

// Whether a movie with the header's frames is allowed, and would fit on the volume.
[[nodiscard]] bool movie_fits(const FrameStackHeader& wanted, int16_t volume);
// Without frames. An old file of that name is replaced.
[[nodiscard]] bool create_frame_stack_file(const FileSpec& spec, int height, int width, FrameDepth depth);

struct FrameFile {
    FileSpec spec;
    OpenFile file;
    FrameStackHeader header;
    std::unique_ptr<uint32_t[]> frame_buffer;
};
[[nodiscard]] bool open_frame_file(FrameFile& movie, const FileSpec& spec, bool writable);
[[nodiscard]] bool flush_frame_file(FrameFile& movie);      // waits until the disk has all that was written
// False if it was deleted, moved or replaced since it was opened. Its frames can still be read. No message.
bool is_in_its_place(const FrameFile& movie);
[[nodiscard]] bool remake_frame_file(FrameFile& movie);     // all of it under its present name

// Between the file and its buffer.
std::span<uint8_t> buffered_frame(FrameFile& movie);
[[nodiscard]] bool read_frame(FrameFile& movie, int index);
[[nodiscard]] bool write_frame(FrameFile& movie, int index);
void decode_buffered_run(FrameFile& movie, int row, int column, std::span<uint32_t> out);

// Between the buffer and a picture of the same size, which is flattened on its way in. Both may evict.
[[nodiscard]] bool decode_buffered_frame(FrameFile& movie, Picture& picture);
[[nodiscard]] bool buffer_picture(FrameFile& movie, Picture& picture);

// Straight from the file.
[[nodiscard]] bool read_frame_row(FrameFile& movie, int index, int row, std::span<uint32_t> out);

// Between the file and a picture of the same size. Both clear its `changed`. May evict.
// A frame that can't be read leaves the picture as it is.
[[nodiscard]] bool load_frame(FrameFile& movie, int index, Picture& picture);
// Stores it flattened. An index equal to the number of frames appends one.
[[nodiscard]] bool store_frame(FrameFile& movie, int index, Picture& picture);

// Sets the count and the file's length. Added frames are zeros.
[[nodiscard]] bool set_frame_count(FrameFile& movie, int count);
[[nodiscard]] bool can_hold_frames(int count);

}  // namespace canvora
