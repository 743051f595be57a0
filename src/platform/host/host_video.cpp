/*
 * Reads the frames of an AVI file with FFmpeg libraries that are loaded at run time and called
 * through the table `lib`. open_video opens the container over the caller's read function and
 * picks the video stream; start_video_decoder must follow and decodes the first frame;
 * read_video_frame then gives one frame for each number, repeating where the file has none. The
 * state of an open file is in its Video, whose address the input callbacks keep, and free_video
 * takes down however much of it was built.
 */
#include "platform/host/host_video.h"

extern "C" {
#include <libavcodec/avcodec.h>
#include <libavformat/avformat.h>
#include <libswscale/swscale.h>
}

#include <algorithm>
#include <dlfcn.h>
#include <optional>
#include <vector>

namespace canvora::host {

namespace {

// Each function called through `lib` must be in this list, which gives both its pointer and its
// lookup. One name that isn't found turns video off altogether.
#define LIBRARY_FUNCTIONS(X) \
    X(av_log_set_level) X(av_malloc) X(av_free) X(av_frame_alloc) X(av_frame_free) X(av_dict_set) X(av_dict_free) \
    X(av_packet_alloc) X(av_packet_free) X(av_packet_unref) X(avcodec_find_decoder) X(avcodec_alloc_context3) \
    X(avcodec_parameters_to_context) X(avcodec_open2) X(avcodec_free_context) X(avcodec_send_packet) \
    X(avcodec_receive_frame) X(avio_alloc_context) X(avio_context_free) X(av_find_input_format) \
    X(avformat_alloc_context) X(avformat_open_input) X(avformat_close_input) X(av_read_frame) \
    X(sws_getCachedContext) X(sws_getCoefficients) X(sws_setColorspaceDetails) X(sws_scale) X(sws_freeContext)

#define DECLARE(name) decltype(&::name) name = nullptr;
struct { LIBRARY_FUNCTIONS(DECLARE) } lib;

// Only the versions whose headers were compiled in will do. They stay loaded.
bool load_libraries()
{
    // The libraries that this one needs are searched with it.
    void* format = dlopen("libavformat.so." AV_STRINGIFY(LIBAVFORMAT_VERSION_MAJOR), RTLD_LAZY);
    void* scale = dlopen("libswscale.so." AV_STRINGIFY(LIBSWSCALE_VERSION_MAJOR), RTLD_LAZY);
    if (!format || !scale)
        return false;
    bool complete = true;
    const auto find = [&](const char* name) {
        void* address = dlsym(format, name);
        address = address ? address : dlsym(scale, name);
        complete &= address != nullptr;
        return address;
    };
#define LOAD(name) lib.name = reinterpret_cast<decltype(lib.name)>(find(#name));
    LIBRARY_FUNCTIONS(LOAD)
    if (complete)
        lib.av_log_set_level(AV_LOG_QUIET);
    return complete;
}

}  // namespace

struct Video {
    VideoSource source;
    int64_t position = 0;
    AVIOContext* input = nullptr;
    AVFormatContext* format = nullptr;
    AVStream* stream = nullptr;
    AVCodecContext* decoder = nullptr;
    AVPacket* packet = nullptr;
    SwsContext* converter = nullptr;
    std::vector<uint8_t> converted;

    // Frames are decoded one ahead, because only the next one tells how long this one stays.
    int frames = 0, delivered = 0;
    int64_t chunks = 0;                 // of the video that were met so far, empty ones too
    AVFrame *shown = nullptr, *ahead = nullptr;
    // Points into `shown` or `converted`, so it holds until the next frame replaces them.
    VideoFrame shown_pixels;
    bool has_ahead = false;
    // The number at which `ahead` is due. It starts at -1 so that the first decoding makes it 0.
    int64_t ahead_index = -1;
    std::optional<int64_t> first_chunk, delay;      // decoders stamp their frames late by a fixed number of chunks
};

namespace {

void free_video(Video* video)
{
    lib.sws_freeContext(video->converter);
    lib.av_frame_free(&video->shown);
    lib.av_frame_free(&video->ahead);
    lib.av_packet_free(&video->packet);
    lib.avcodec_free_context(&video->decoder);
    lib.avformat_close_input(&video->format);
    // Taken from the context, because the library may have replaced the buffer it was given.
    if (video->input)
        lib.av_free(video->input->buffer);
    lib.avio_context_free(&video->input);
    delete video;
}

int read_input(void* opaque, uint8_t* bytes, int size)
{
    Video& video = *static_cast<Video*>(opaque);
    const int64_t count = video.source.read(video.position, {bytes, size_t(size)});
    video.position += count;
    return count > 0 ? int(count) : AVERROR_EOF;
}

int64_t seek_input(void* opaque, int64_t offset, int whence)
{
    Video& video = *static_cast<Video*>(opaque);
    if (whence & AVSEEK_SIZE)
        return video.source.size;
    if ((whence & ~AVSEEK_FORCE) != SEEK_SET || offset < 0)
        return AVERROR(EINVAL);
    return video.position = offset;
}

// The file is read through us and as nothing but AVI, so that it can't name other files to be opened.
bool open_container(Video& video)
{
    constexpr int buffer_size = 1 << 16;
    auto* buffer = static_cast<uint8_t*>(lib.av_malloc(buffer_size));
    video.input = buffer ? lib.avio_alloc_context(buffer, buffer_size, 0, &video, read_input, nullptr, seek_input) : nullptr;
    // Without a context the buffer is still ours; with one, free_video frees it.
    if (!video.input)
        lib.av_free(buffer);
    const AVInputFormat* avi = lib.av_find_input_format("avi");
    if (!video.input || !avi || !(video.format = lib.avformat_alloc_context()))
        return false;
    video.format->pb = video.input;
    video.format->flags |= AVFMT_FLAG_NOPARSE | AVFMT_FLAG_NOFILLIN;        // each chunk as it is, empty ones too
    AVDictionary* options = nullptr;
    lib.av_dict_set(&options, "format_whitelist", "avi", 0);
    lib.av_dict_set(&options, "protocol_whitelist", "none", 0);
    // On failure the library frees the container and sets the pointer to null, so free_video
    // doesn't free it twice. The input stays ours.
    const int result = lib.avformat_open_input(&video.format, "", avi, &options);
    lib.av_dict_free(&options);
    return result >= 0;
}

// Gives the decoder the next chunk of the video, or tells it that none is left. False if it knows that already.
bool feed_decoder(Video& video)
{
    while (lib.av_read_frame(video.format, video.packet) >= 0) {
        // Empty chunks and other streams are passed over, but the video's empty ones count in
        // `chunks`, which lets read_video_frame repeat the last frame for them.
        const bool of_video = video.packet->stream_index == video.stream->index, wanted = of_video && video.packet->size > 0;
        video.chunks += of_video;
        if (wanted) {
            if (!video.first_chunk)
                video.first_chunk = video.packet->dts >= 0 && video.packet->dts < video.frames ? video.packet->dts : 0;
            lib.avcodec_send_packet(video.decoder, video.packet);       // a damaged chunk counts as left out
        }
        lib.av_packet_unref(video.packet);
        if (wanted)
            return true;
    }
    // A null packet makes the decoder hand out the frames it still holds; a second one gives
    // AVERROR_EOF.
    return lib.avcodec_send_packet(video.decoder, nullptr) != AVERROR_EOF;
}

// Asks the decoder first and feeds it only when no frame came, since a chunk needn't give its
// frame at once. A decoding error also moves on to the next chunk.
void decode_ahead(Video& video)
{
    int result;
    while ((result = lib.avcodec_receive_frame(video.decoder, video.ahead)) < 0 && result != AVERROR_EOF &&
           feed_decoder(video)) {}
    video.has_ahead = result >= 0;
    ++video.ahead_index;
    const int64_t stamp = video.ahead->pkt_dts;
    if (!video.has_ahead || stamp < 0)
        return;
    if (!video.delay)
        video.delay = stamp - video.first_chunk.value_or(0);
    // With a delay of 1, a stamp of 5 after number 2 gives 4, so frame 2 is also shown as 3. The
    // maximum keeps the numbers rising when stamps repeat or go back.
    video.ahead_index = std::max(video.ahead_index, stamp - *video.delay);
}

bool convert_shown_frame(Video& video)
{
    const AVFrame& frame = *video.shown;
    VideoFrame& out = video.shown_pixels;
    out = {frame.height, frame.width, 0, frame.data[0], frame.linesize[0], reinterpret_cast<const uint32_t*>(frame.data[1])};
    switch (frame.format) {
    case AV_PIX_FMT_PAL8: out.bit_count = 8; return true;
    case AV_PIX_FMT_RGB555LE: out.bit_count = 16; return true;
    case AV_PIX_FMT_BGR24: out.bit_count = 24; return true;
    }
    // Reuses the converter while size and format stay the same, otherwise frees it and makes
    // another, so the result must replace the old pointer.
    video.converter = lib.sws_getCachedContext(video.converter, frame.width, frame.height, AVPixelFormat(frame.format),
                                               frame.width, frame.height, AV_PIX_FMT_BGR24,
                                               SWS_BICUBIC | SWS_ACCURATE_RND | SWS_FULL_CHR_H_INT, nullptr, nullptr, nullptr);
    if (!video.converter)
        return false;
    if (frame.colorspace != AVCOL_SPC_UNSPECIFIED || frame.color_range == AVCOL_RANGE_JPEG) {
        constexpr int unchanged = 1 << 16;
        const int* matrix = lib.sws_getCoefficients(frame.colorspace);
        lib.sws_setColorspaceDetails(video.converter, matrix, frame.color_range == AVCOL_RANGE_JPEG,
                                     matrix, 1, 0, unchanged, unchanged);
    }
    // The converter writes a little past the end of each row.
    const int row_bytes[4] = {(frame.width * 3 + 127) & ~63};
    // The row length leaves at least 64 spare bytes: a width of 10 needs 30 and gets 128, a width
    // of 64 needs 192 and gets 256.
    video.converted.resize(size_t(row_bytes[0]) * size_t(frame.height));
    uint8_t* const planes[4] = {video.converted.data()};
    out = {frame.height, frame.width, 24, planes[0], row_bytes[0]};
    return lib.sws_scale(video.converter, frame.data, frame.linesize, 0, frame.height, planes, row_bytes) > 0;
}

}  // namespace

VideoResult open_video(VideoSource source, OwnedVideo& owned, VideoInfo& info)
{
    static const bool loaded = load_libraries();
    if (!loaded)
        return VideoResult::unsupported;
    // Handed to the caller before the file is touched, so each later return leaves the cleaning up
    // to `owned`.
    owned = OwnedVideo(new Video, free_video);
    Video& video = *owned;
    video.source = std::move(source);
    if (!open_container(video))
        return VideoResult::damaged;
    for (AVStream* stream : std::span(video.format->streams, video.format->nb_streams)) {
        if (!video.stream && stream->codecpar->codec_type == AVMEDIA_TYPE_VIDEO)
            video.stream = stream;
        else
            stream->discard = AVDISCARD_ALL;
    }
    if (!video.stream)
        return VideoResult::unsupported;
    video.stream->discard = AVDISCARD_NONE;     // else empty chunks are passed over
    constexpr int64_t smallest_chunk = 8;
    // A chunk has a header of 8 bytes, so a file of 8000 can't hold more than 1000 frames,
    // whatever count it gives.
    video.frames =
        int(std::clamp<int64_t>(video.stream->nb_frames, 0, std::min<int64_t>(video.source.size / smallest_chunk, INT32_MAX)));
    info = {video.stream->codecpar->height, video.stream->codecpar->width, video.frames};
    return info.height > 0 && info.width > 0 ? VideoResult::good : VideoResult::damaged;
}

// Call it once, after open_video gave `good`. True doesn't promise a frame: if none can be
// decoded, the first read returns false.
bool start_video_decoder(Video& video)
{
    const AVCodecParameters& format = *video.stream->codecpar;
    const AVCodec* codec = lib.avcodec_find_decoder(format.codec_id);
    video.decoder = codec ? lib.avcodec_alloc_context3(codec) : nullptr;
    video.packet = lib.av_packet_alloc();
    video.shown = lib.av_frame_alloc();
    video.ahead = lib.av_frame_alloc();
    if (!video.decoder || !video.packet || !video.shown || !video.ahead ||
        lib.avcodec_parameters_to_context(video.decoder, &format) < 0)
        return false;
    // The frames may be somewhat larger than the file says, but a damaged one must not take all memory.
    video.decoder->max_pixels = std::min<int64_t>(2 * int64_t(format.height) * format.width + 4096 * 4096, INT32_MAX);
    if (lib.avcodec_open2(video.decoder, codec, nullptr) < 0)
        return false;
    decode_ahead(video);
    return true;
}

bool read_video_frame(Video& video, VideoFrame& frame)
{
    // Only empty chunks repeat the last frame: a damaged count must not fill the disk with copies.
    const bool repeats_last = video.delivered > 0 && video.delivered < video.chunks;
    // When no frame is ahead, the last one is repeated up to the number of chunks met: with 60
    // chunks and 100 frames announced, it ends after 60.
    if (video.delivered >= video.frames || (!video.has_ahead && !repeats_last))
        return false;
    // The first frame is given at once, even if empty chunks came before it: with data from chunk
    // 2 on, it serves for 0, 1 and 2.
    if (video.has_ahead && (video.delivered == 0 || video.ahead_index <= video.delivered)) {
        // The frame shown before becomes the room for the next decoding, which leaves the pixels
        // handed out now untouched.
        std::swap(video.shown, video.ahead);
        if (!convert_shown_frame(video))
            return false;
        decode_ahead(video);
    }
    ++video.delivered;
    frame = video.shown_pixels;
    return true;
}

}  // namespace canvora::host
