#pragma once
#include <cstdint>
#include <functional>
#include <memory>
#include <span>

// The desktop's video decoders, for AVI files. Their libraries are loaded when the first file is
// opened, since that takes longer than the start of the whole program.

namespace canvora::host {

struct VideoSource {
    std::function<int64_t(int64_t offset, std::span<uint8_t> out)> read;    // returns how many bytes came; must not throw
    int64_t size = 0;
};

struct VideoInfo {
    int height = 0, width = 0, frames = 0;      // of the first video stream; both sides are positive
};

// Rows run from the top down.
struct VideoFrame {
    int height = 0, width = 0;
    int bit_count = 0;                  // 8: indices; 16: little-endian 1-5-5-5; 24: blue, green, red
    const uint8_t* pixels = nullptr;
    int64_t row_bytes = 0;
    const uint32_t* palette = nullptr;  // with 8 bits: 256 colors
};

struct Video;
using OwnedVideo = std::unique_ptr<Video, void (*)(Video*)>;

enum class VideoResult { good, damaged, unsupported };      // unsupported: no libraries, or no video in the file
VideoResult open_video(VideoSource source, OwnedVideo& video, VideoInfo& info);
bool start_video_decoder(Video& video);         // false if there is none for this video
// The next frame, valid until the next call. One that the file leaves out repeats the one before.
// False after the last, and where the file breaks off.
bool read_video_frame(Video& video, VideoFrame& frame);

}  // namespace canvora::host
