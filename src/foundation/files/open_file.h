#pragma once
#include "platform/files/files.h"

#include <memory>

// An open file with a position, for those who read or write it from front to back.

namespace canvora {

struct OpenFile {
    FileRef ref = 0;
    int64_t position = 0;               // of the next read or write
    FileResult result = file_good;      // of the last operation
    bool written = false;

    OpenFile() = default;
    OpenFile(const OpenFile&) = delete;
    OpenFile& operator=(const OpenFile&) = delete;
    ~OpenFile();                        // discards an unclosed file from create_typed_file
};

// Opens a file that the user named. Returns false after a message; else the caller closes it.
bool open_file_or_tell(const FileSpec& spec, bool writable, FileRef& out);

// Null on failure. A missing file is made when it is to be written.
std::unique_ptr<OpenFile> open_file_pb(const FileSpec& spec, bool writable);

// A new file that takes the place of an old one when close_file_pb succeeds, and not before.
// Its type is that of its extension.
FileResult create_typed_file(const FileSpec& spec, std::unique_ptr<OpenFile>& out);

void seek_file_pb(OpenFile& file, int64_t position);
FileResult read_file_pb(OpenFile& file, std::span<uint8_t> out);    // file_end when fewer bytes came
FileResult write_file_pb(OpenFile& file, std::span<const uint8_t> bytes);
FileResult set_file_pb_eof(OpenFile& file, int64_t length);

// Flushes to the disk and closes. Only this result tells that everything written has arrived.
[[nodiscard]] FileResult close_file_pb(std::unique_ptr<OpenFile> file);

}  // namespace canvora
