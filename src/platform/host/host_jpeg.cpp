/*
 * Decodes a JPEG file row by row with libjpeg, which pulls its input through callbacks from the
 * caller's source. The header must be read first, since that creates the library's state; the
 * first row then starts the decompression. Each of these two operations sets its own return point,
 * and an error inside the library or a callback jumps back there and comes out as a number.
 */
#include "platform/host/host_jpeg.h"

#include <algorithm>
#include <bit>
#include <csetjmp>
#include <cstdio>

#include <jpeglib.h>
// After the other: its numbers depend on how the library was configured.
#include <jerror.h>

// The library leaves a failed call by longjmp. So no function of this file may hold an object with a
// destructor while it calls the library or `fail`.

namespace canvora::host {

const int jpeg_ends_early = JERR_INPUT_EOF;

// The library's state points to the other members and, through client_data, to the decoder itself,
// so a decoder must not be moved or copied.
struct JpegDecoder {
    JpegSource source;
    jpeg_decompress_struct state{};
    jpeg_error_mgr errors{};
    jpeg_source_mgr input{};
    jpeg_progress_mgr progress{};
    // Valid only while the function that set it is running, so each operation that calls the
    // library sets it again.
    std::jmp_buf failure;
    unsigned steps = 0;
    bool started = false;
};

static JpegDecoder& decoder_of(void* client_data) { return *static_cast<JpegDecoder*>(client_data); }

// The jump itself carries only a 1; the number travels in msg_code, where the setjmp branches pick
// it up.
[[noreturn]] static void fail(JpegDecoder& decoder, int error)
{
    decoder.errors.msg_code = error;
    std::longjmp(decoder.failure, 1);
}

static boolean fill_input(j_decompress_ptr state)
{
    JpegDecoder& decoder = decoder_of(state->client_data);
    const std::span<const uint8_t> bytes = decoder.source.read();
    if (bytes.empty())
        fail(decoder, jpeg_ends_early);
    decoder.input.next_input_byte = bytes.data();
    decoder.input.bytes_in_buffer = bytes.size();
    return TRUE;
}

// The count may exceed what is in the buffer: to skip 5000 bytes with 4096 there, it drops 4096,
// refills and drops 904. If the file ends on the way, fill_input leaves by its jump.
static void skip_input(j_decompress_ptr state, long count)
{
    jpeg_source_mgr& input = *state->src;
    while (count > 0) {
        if (input.bytes_in_buffer == 0)
            fill_input(state);
        const size_t step = std::min(size_t(count), input.bytes_in_buffer);
        input.next_input_byte += step;
        input.bytes_in_buffer -= step;
        count -= long(step);
    }
}

// A progressive file is read whole before its first row. Each scan may take long, however few bytes it has.
static void watch_scans(j_common_ptr state)
{
    constexpr int most_scans = 100;
    JpegDecoder& decoder = decoder_of(state->client_data);
    if (decoder.state.input_scan_number > most_scans)
        fail(decoder, JERR_BAD_SCAN_SCRIPT);
    // Asks at every 16th call, and only until the decompression has started.
    if (!decoder.started && ++decoder.steps % 16 == 0 && decoder.source.cancelled && decoder.source.cancelled())
        fail(decoder, JERR_CANT_SUSPEND);
}

OwnedJpegDecoder new_jpeg_decoder(JpegSource source)
{
    OwnedJpegDecoder decoder(new JpegDecoder, [](JpegDecoder* old) {
        jpeg_destroy_decompress(&old->state);
        delete old;
    });
    decoder->source = std::move(source);
    decoder->state.client_data = decoder.get();
    decoder->state.err = jpeg_std_error(&decoder->errors);
    // The library's own handler would end the whole program.
    decoder->errors.error_exit = [](j_common_ptr state) { fail(decoder_of(state->client_data), state->err->msg_code); };
    decoder->errors.output_message = [](j_common_ptr) {};
    decoder->input.init_source = decoder->input.term_source = [](j_decompress_ptr) {};
    decoder->input.fill_input_buffer = fill_input;
    decoder->input.skip_input_data = skip_input;
    decoder->input.resync_to_restart = jpeg_resync_to_restart;
    decoder->progress.progress_monitor = watch_scans;
    return decoder;
}

static int read_markers(JpegDecoder& decoder)
{
    if (setjmp(decoder.failure))
        return decoder.errors.msg_code;
    jpeg_create_decompress(&decoder.state);
    // Only now, because creating the state clears everything in it except err and client_data.
    decoder.state.src = &decoder.input;
    decoder.state.progress = &decoder.progress;
    jpeg_read_header(&decoder.state, TRUE);
    return 0;
}

int read_jpeg_header(JpegDecoder& decoder, JpegInfo& info)
{
    enum DensityUnit { per_inch = 1, per_centimeter = 2 };
    const int error = read_markers(decoder);
    const jpeg_decompress_struct& state = decoder.state;
    info = {int(state.image_height), int(state.image_width), state.num_components};
    // 118 dots per centimeter become 118 * 2.54 = 299.72 per inch. With any other unit the default
    // of 72 stays.
    if (state.density_unit == per_inch || state.density_unit == per_centimeter)
        info.resolution = float(state.X_density * (state.density_unit == per_inch ? 1 : 2.54));
    return error;
}

int read_jpeg_row(JpegDecoder& decoder, uint32_t* pixels)
{
    if (setjmp(decoder.failure))
        return decoder.errors.msg_code;
    if (!decoder.started) {
        // Reading the header chose a default, so this has to come after it and before the start.
        // On a little-endian machine the bytes B, G, R, A make the number 0xAARRGGBB.
        decoder.state.out_color_space = std::endian::native == std::endian::little ? JCS_EXT_BGRA : JCS_EXT_ARGB;
        jpeg_start_decompress(&decoder.state);
        decoder.started = true;
    }
    JSAMPROW row = reinterpret_cast<JSAMPROW>(pixels);
    // Past the last row the library delivers none, which is reported as a file that is too short.
    return jpeg_read_scanlines(&decoder.state, &row, 1) == 1 ? 0 : jpeg_ends_early;
}

}  // namespace canvora::host
