/*
 * Wraps a file reference with a position, so that reads and writes follow one another while each
 * platform call is told where to work. open_file_pb and create_typed_file make the object, and
 * close_file_pb ends it and reports what went wrong. An object destroyed without that call
 * discards its file.
 */
#include "foundation/files/open_file.h"

#include "foundation/dialogs/messages.h"

#include <utility>

namespace canvora {

OpenFile::~OpenFile()
{
    if (ref != 0)
        discard_file(ref);
}

bool open_file_or_tell(const FileSpec& spec, bool writable, FileRef& out)
{
    constexpr int too_many_files = 18, could_not_open = 347, write_protected = 657;
    const FileResult result = mtb_pb_open(spec, writable, out);
    if (result != file_good) {
        // A refusal means write protection only if writing was asked for; otherwise the general
        // message appears.
        const bool locked = writable && result == file_refused;
        show_message_with(result == file_too_many_open ? too_many_files : locked ? write_protected : could_not_open, spec.name);
    }
    return result == file_good;
}

std::unique_ptr<OpenFile> open_file_pb(const FileSpec& spec, bool writable)
{
    auto file = std::make_unique<OpenFile>();
    FileResult result = mtb_pb_open(spec, writable, file->ref);
    // Only a missing file is created, and only for writing; after other failures nothing is made.
    if (result == file_not_found && writable) {
        result = mtb_pb_create(spec);
        if (result == file_good)
            result = mtb_pb_open(spec, writable, file->ref);
    }
    return result == file_good ? std::move(file) : nullptr;
}

FileResult create_typed_file(const FileSpec& spec, std::unique_ptr<OpenFile>& out)
{
    out = std::make_unique<OpenFile>();
    const FileResult result = open_replacement(new_file_path(spec), out->ref);
    // The caller never gets an object without an open file.
    if (result != file_good)
        out.reset();
    return result;
}

void seek_file_pb(OpenFile& file, int64_t position) { file.position = position; }

FileResult read_file_pb(OpenFile& file, std::span<uint8_t> out)
{
    int64_t count = 0;
    file.result = mtb_pb_read(file.ref, file.position, out, count);
    // Moves by the bytes that came, even if the result is not file_good.
    file.position += count;
    return file.result;
}

FileResult write_file_pb(OpenFile& file, std::span<const uint8_t> bytes)
{
    // Set before the outcome is known, so that close_file_pb flushes after a failed write too.
    file.written = true;
    file.result = mtb_pb_write(file.ref, file.position, bytes);
    if (file.result == file_good)
        file.position += int64_t(bytes.size());
    return file.result;
}

FileResult set_file_pb_eof(OpenFile& file, int64_t length)
{
    file.written = true;
    // The position stays, even if it now lies beyond the end.
    return file.result = mtb_pb_set_eof(file.ref, length);
}

FileResult close_file_pb(std::unique_ptr<OpenFile> file)
{
    const FileResult flushed = file->written ? mtb_pb_flush(file->ref) : file_good;
    // Taking the reference out keeps the destructor from discarding the file just closed. The
    // close happens even if the flush failed, whose error then goes first.
    const FileResult closed = mtb_pb_close(std::exchange(file->ref, 0));
    return flushed != file_good ? flushed : closed;
}

}  // namespace canvora
