#pragma once
#include <cstdint>
#include <functional>
#include <memory>
#include <span>

// The desktop's JPEG decoder. Its operations return 0, or the library's number of an error;
// after one the decoder can only be freed.

namespace canvora::host {

struct JpegSource {
    // The next bytes of the file, valid until the next call; none at its end. Neither may throw.
    std::function<std::span<const uint8_t>()> read;
    std::function<bool()> cancelled = nullptr;      // asked now and then; true is an error
};

struct JpegInfo {
    int height = 0, width = 0, components = 0;
    float resolution = 72;          // pixels per inch
};

struct JpegDecoder;
using OwnedJpegDecoder = std::unique_ptr<JpegDecoder, void (*)(JpegDecoder*)>;
OwnedJpegDecoder new_jpeg_decoder(JpegSource source);

extern const int jpeg_ends_early;   // the error of a file that is too short

int read_jpeg_header(JpegDecoder& decoder, JpegInfo& info);     // also after an error `info` has the size, if it was read
int read_jpeg_row(JpegDecoder& decoder, uint32_t* pixels);      // the next one, as 0xFFRRGGBB

}  // namespace canvora::host
