/*
 * Reads JPEG pictures through the host's decoder, which pulls its bytes from a BufferedReader by
 * way of callbacks. read_image checks the header's claims before it makes the document, then lets
 * the decoder write each row straight into the band of fill_rows. The callbacks refer to locals
 * and to the reader, so these must outlive the decoder.
 */
#include "fileio/formats/import.h"
#include "fileio/formats/readers.h"
#include "foundation/dialogs/messages.h"
#include "platform/host/host_jpeg.h"

namespace canvora {

namespace {

constexpr int progress_title = 444;
constexpr Outcome decoder_error = 445, unknown_color_space = 453;

host::JpegSource source_of(BufferedReader& file)
{
    // Peeking at one byte makes the reader fill its buffer if need be; the call then takes
    // whatever lies ready. At the end of the file that is nothing.
    return {.read = [&file] { return take_buffered(file, peek_buffered(file, 1).size()); }};
}

Outcome read_image(Import& import)
{
    // The usual coding needs at least one bit for 64 pixels. The arithmetic one may need less for a plain picture.
    constexpr int64_t pixels_of_any_file = 4096 * 4096, pixels_per_byte = 512;
    bool cancelled = false;
    host::JpegSource source = source_of(import.reader);
    source.cancelled = [&] {
        return cancelled = update_progress(int(buffered_position(import.reader) * 0xFFFF / import.reader.length));
    };
    const host::OwnedJpegDecoder decoder = host::new_jpeg_decoder(source);
    const auto outcome_of = [&](int error) {
        if (error == 0)
            return read_well;
        import.detail = std::to_string(error);
        // A cancelled decoder reports an error like any other, so only the flag set by the
        // callback tells the two apart.
        return cancelled ? ends_quietly : decoder_error;
    };

    host::JpegInfo info;
    const int error = host::read_jpeg_header(*decoder, info);
    // Comes before the error, so that a size beyond the limit gets its own message even if the
    // decoder refused the header.
    if (std::max(info.height, info.width) > longest_picture_side)
        return picture_too_large;
    if (error != 0)
        return outcome_of(error);
    if (info.components != 1 && info.components != 3)
        return unknown_color_space;
    // This stands in for the length check of make_document, which is passed `true` below. 10,000
    // by 10,000 pixels, for example, need a file of at least 162,545 bytes.
    if (int64_t(info.height) * info.width > pixels_of_any_file + import.reader.length * pixels_per_byte)
        return outcome_of(host::jpeg_ends_early);
    if (const Outcome failure = make_document(import, info.height, info.width, true, damaged_file))
        return failure;
    import.document->resolution = info.resolution;
    return fill_rows({*import.document}, [&](std::span<uint32_t> row) {
        return outcome_of(host::read_jpeg_row(*decoder, row.data()));
    });
}

}  // namespace

FileContents read_jpeg(const FileSpec& spec, FileRef file) { return import_picture(spec, file, progress_title, read_image); }

PictureInfo read_jpeg_info(FileRef file)
{
    BufferedReader reader = reader_at(file);
    host::JpegInfo info;
    const int error = host::read_jpeg_header(*host::new_jpeg_decoder(source_of(reader)), info);
    return error == 0 ? PictureInfo{info.height, info.width} : PictureInfo{};
}

}  // namespace canvora
