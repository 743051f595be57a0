#pragma once
#include "platform/files/files.h"

#include <cstring>
#include <string>
#include <vector>

// Reads a file in small pieces at the speed of large ones. Small steps back are cheap too:
// file formats go back and forth. Any number of readers may work at once, also on one file.

namespace canvora {

struct BufferedReader {
    FileRef file = 0;
    std::vector<uint8_t> buffer;
    int64_t buffer_offset = 0;      // file position of buffer[0]
    size_t cursor = 0, filled = 0;  // next byte to hand out, end of the data
    int64_t length = 0;             // of the file
    FileResult error = file_good;   // the first error since the last seek; file_end: shorter than `length`
};

// Returns the file's length. The file stays the caller's.
int64_t begin_buffered_read(BufferedReader& reader, FileRef file, int64_t start = 0);

enum class ReadResult { good, cut_off, nothing };   // all bytes came, some, none

ReadResult refill_and_read(BufferedReader& reader, std::span<uint8_t> out);

inline ReadResult read_buffered(BufferedReader& reader, std::span<uint8_t> out)
{
    if (out.size() - 1 >= reader.filled - reader.cursor)       // an empty request wraps and goes there too
        return refill_and_read(reader, out);
    std::memcpy(out.data(), reader.buffer.data() + reader.cursor, out.size());
    reader.cursor += out.size();
    return ReadResult::good;
}

// The bytes from the position on, without a copy and without moving on: at least `count` unless
// the file ends first, and often more. Valid until the next call with this reader.
std::span<const uint8_t> peek_buffered(BufferedReader& reader, size_t count);
// Exactly `count` of them, and moves on. Empty when fewer are left.
std::span<const uint8_t> take_buffered(BufferedReader& reader, size_t count);

// Lines end at CR, LF, or both in any order; `line` comes without its end. A line of more
// than `max_length` bytes is handed out in pieces of that size, all but the last too_long.
enum class LineResult { good, too_long, end };
LineResult read_buffered_line(BufferedReader& reader, std::string& line, size_t max_length);

inline int64_t buffered_position(const BufferedReader& reader)
{
    return reader.buffer_offset + int64_t(reader.cursor);
}

// Positions beyond the end are allowed; reading there gives nothing. One before the start
// comes from a damaged file: `error` becomes file_refused and nothing more is read.
void seek_buffered(BufferedReader& reader, int64_t position);
bool skip_buffered(BufferedReader& reader, int64_t count);      // false when nothing is left behind it

}  // namespace canvora
