/*
 * Copies the video of an AVI file frame by frame into a movie that the user names. open_avi opens
 * the file, gives the video reader a callback into it and checks the frame size; read_avi_info
 * stops there, while import_avi_movie goes on to start the decoder. Each frame is converted row by
 * row into the picture of the new movie's document and appended to the movie from there, so that
 * picture is a work area until frame 0 is shown.
 */
#include "fileio/movies/avi_import.h"

#include "brush/settings/method_choice.h"
#include "fileio/documents/open_document.h"
#include "fileio/formats/import.h"
#include "fileio/movies/frame_stack.h"
#include "fileio/movies/movie_documents.h"
#include "foundation/basics/memory_room.h"
#include "foundation/dialogs/messages.h"
#include "picture/document/picture.h"
#include "platform/files/resources.h"
#include "platform/host/host_video.h"
#include "shell/documents/document_scripts.h"
#include "shell/documents/documents.h"

#include <algorithm>

namespace canvora {

namespace {

constexpr int avi_title = 362, video_not_decoded = 366;

// Members are destroyed in reverse order, so the video goes before the file whose bare ref its
// read callback holds.
struct AviFile {
    std::unique_ptr<OpenFile> file;
    host::OwnedVideo video = {nullptr, nullptr};
    host::VideoInfo info;
};

// Returns 0, or the message that tells why it can't be read.
int open_avi(const FileSpec& spec, AviFile& avi)
{
    int64_t size = 0;
    avi.file = open_file_pb(spec, false);
    if (!avi.file || mtb_pb_get_eof(avi.file->ref, size) != file_good)
        return damaged_movie;
    // The result code is dropped, so the count alone tells the video reader how much arrived.
    const auto read = [file = avi.file->ref](int64_t offset, std::span<uint8_t> out) {
        int64_t count = 0;
        mtb_pb_read(file, offset, out, count);
        return count;
    };
    switch (host::open_video({read, size}, avi.video, avi.info)) {
    case host::VideoResult::good: break;
    case host::VideoResult::damaged: return damaged_movie;
    case host::VideoResult::unsupported: return video_not_decoded;
    }
    // Both sides are limited first, then the area by the file's size: 1,000 bytes may claim up to
    // 16,777,216 + 512,000 pixels.
    if (std::max(avi.info.height, avi.info.width) > longest_picture_side)
        return picture_too_large;
    // A few bytes must not ask for a huge picture.
    return int64_t(avi.info.height) * avi.info.width > 4096 * 4096 + 512 * size ? damaged_movie : 0;
}

void convert_row(const host::VideoFrame& frame, int y, std::span<uint32_t> out)
{
    const uint8_t* row = frame.pixels + y * frame.row_bytes;
    if (frame.bit_count == 16)
        return decode_frame_pixels(FrameDepth::high_color, false, row, int(out.size()), out.data());
    if (frame.bit_count == 8) {
        for (size_t x = 0; x < out.size(); ++x)
            out[x] = frame.palette[row[x]] & 0xFFFFFF;
        return;
    }
    // The bytes come as blue, green, red: 10 20 30 (hex) becomes 0xFF302010.
    for (size_t x = 0; x < out.size(); ++x, row += 3)
        out[x] = 0xFF000000 | uint32_t(row[2] << 16 | row[1] << 8 | row[0]);
}

// A frame that is smaller than the movie shrinks the area that it and all later ones are written to.
// Returns false if not one frame could be decoded.
bool store_video_frames(AviFile& avi, FrameStack& stack)
{
    int height = avi.info.height;
    std::vector<uint32_t> row(size_t(avi.info.width));
    bool decodes = false;
    for (host::VideoFrame frame; host::read_video_frame(*avi.video, frame);) {
        decodes = true;
        height = std::min(height, frame.height);
        row.resize(std::min(row.size(), size_t(frame.width)));
        for (int y = 0; y < height; ++y) {
            // Of a frame that is higher than the area, the last rows are taken: with a height of
            // 100, a frame of 120 rows gives its rows 20 to 119.
            convert_row(frame, frame.height - height + y, row);
            write_tiled_row(stack.document->image, y, 0, row);
        }
        // The index equals the count, so store_frame appends and raises header.frames before the
        // progress is worked out: 25 of 100 frames give 16383 of 65535. From 32,769 frames on, the
        // product needs 64 bits.
        if (!store_frame(stack, stack.header.frames, *stack.document)
            || update_progress(int(0xFFFF * int64_t(stack.header.frames) / avi.info.frames)))
            break;
    }
    return decodes;
}

}  // namespace

PictureInfo read_avi_info(const FileSpec& spec)
{
    AviFile avi;
    return open_avi(spec, avi) == 0 ? PictureInfo{avi.info.height, avi.info.width, avi.info.frames} : PictureInfo{};
}

bool import_avi_movie(const FileSpec& spec)
{
    if (uint32_t type; !get_openable_file_type(spec, type))
        return false;
    AviFile avi;
    int failure = open_avi(spec, avi);
    if (!failure && !make_room_for(4 * int64_t(avi.info.height) * avi.info.width))
        failure = not_enough_memory;
    // These failures are told before the user is asked for a name and a movie is made.
    if (failure) {
        show_message(failure);
        return false;
    }
    NewMovie movie;
    if (!ask_new_movie_file(movie.file))
        return false;
    FrameStack* stack = begin_movie_document(movie, {.width = avi.info.width, .height = avi.info.height}, 1);
    if (!stack)
        return false;
    bool decodes = host::start_video_decoder(*avi.video);
    if (decodes) {
        begin_progress(mtb_get_indexed_string(general_strings, avi_title));
        decodes = store_video_frames(avi, *stack);
        end_progress();
        // A cancel has done its work by ending the copying, and must not count for what follows.
        user_abort = false;
    }
    show_frame(*stack, 0);
    record_stand_in();
    ensure_wet_layer();
    if (!decodes)
        show_message(video_not_decoded);
    return decodes;
}

}  // namespace canvora
