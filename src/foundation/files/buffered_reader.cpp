/*
 * Serves reads, peeks and lines from one buffer that holds `filled` bytes of the file from
 * buffer_offset on. When the cursor has used them up, refill_buffered loads the block round the
 * position, while peek_buffered loads from the position itself. A seek inside the buffer only
 * moves the cursor. begin_buffered_read has to come first, as the others rely on the file and
 * length it sets.
 */
#include "foundation/files/buffered_reader.h"

#include <algorithm>

namespace canvora {

constexpr int64_t buffer_size = 65536;
constexpr int64_t block_size = 1024;        // loads begin at a multiple of it

// Makes `position` the next byte, with the data from `load_from` on in the buffer.
static void load(BufferedReader& reader, int64_t load_from, int64_t position, int64_t size = buffer_size)
{
    reader.buffer.resize(size_t(size));
    int64_t count = 0;
    const FileResult result = mtb_pb_read(reader.file, load_from, reader.buffer, count);
    // A short read is no error yet; refill_buffered decides whether bytes are missing.
    if (result != file_good && result != file_end && reader.error == file_good)
        reader.error = result;
    reader.buffer_offset = load_from;
    reader.filled = size_t(count);
    // After a short read this can lie beyond `filled`. refill_buffered and seek_buffered then call
    // go_to, because unsigned subtractions elsewhere need cursor <= filled.
    reader.cursor = size_t(position - load_from);
}

// Empties the buffer; the next read loads it.
static void go_to(BufferedReader& reader, int64_t position)
{
    reader.buffer_offset = position;
    reader.cursor = reader.filled = 0;
}

int64_t begin_buffered_read(BufferedReader& reader, FileRef file, int64_t start)
{
    reader.file = file;
    reader.error = mtb_pb_get_eof(file, reader.length);
    const int64_t length = reader.length;
    // Drops what the buffer may still hold of an earlier file.
    go_to(reader, 0);
    if (start != 0)
        seek_buffered(reader, start);
    return length;
}

// False when there is nothing at the position.
static bool refill_buffered(BufferedReader& reader)
{
    const int64_t position = buffered_position(reader);
    if (position >= reader.length)
        return false;
    // Position 70000 loads from 69632, which is 68 * 1024, and puts the cursor at 368.
    load(reader, position - position % block_size, position);
    if (reader.cursor < reader.filled)
        return true;
    // The length promised a byte here, but none came.
    go_to(reader, position);
    if (reader.error == file_good)
        reader.error = file_end;
    return false;
}

ReadResult refill_and_read(BufferedReader& reader, std::span<uint8_t> out)
{
    bool any = false;
    // A request may be larger than the buffer: 100000 bytes from the start of a long file come as
    // 65536 and 34464.
    while (!out.empty()) {
        if (reader.cursor == reader.filled && !refill_buffered(reader))
            return any ? ReadResult::cut_off : ReadResult::nothing;
        const size_t count = std::min(out.size(), reader.filled - reader.cursor);
        std::memcpy(out.data(), reader.buffer.data() + reader.cursor, count);
        reader.cursor += count;
        out = out.subspan(count);
        any = true;
    }
    return ReadResult::good;
}

std::span<const uint8_t> peek_buffered(BufferedReader& reader, size_t count)
{
    const int64_t position = buffered_position(reader), left = std::max<int64_t>(reader.length - position, 0);
    // Capped at what is left, so that asking for too much near the end doesn't load again each
    // time.
    const int64_t wanted = int64_t(std::min(count, size_t(left)));
    // What was not used up is loaded again, so a load is much larger than a request.
    if (wanted > int64_t(reader.filled - reader.cursor))
        load(reader, position, position, std::min(left, wanted + 2 * buffer_size));
    return std::span(reader.buffer).subspan(reader.cursor, reader.filled - reader.cursor);
}

std::span<const uint8_t> take_buffered(BufferedReader& reader, size_t count)
{
    const std::span<const uint8_t> bytes = peek_buffered(reader, count);
    // The position stays where it was, so the caller can still read the shorter rest.
    if (bytes.size() < count)
        return {};
    reader.cursor += count;
    return bytes.first(count);
}

LineResult read_buffered_line(BufferedReader& reader, std::string& line, size_t max_length)
{
    line.clear();
    uint8_t end = 0;
    // A line may run over several loads; `end` stays 0 until a CR or LF turns up.
    while (end == 0) {
        if (reader.cursor == reader.filled && !refill_buffered(reader))
            return line.empty() ? LineResult::end : LineResult::good;
        const uint8_t* from = reader.buffer.data() + reader.cursor;
        const uint8_t* data_end = reader.buffer.data() + reader.filled;
        const uint8_t* stop = std::find_if(from, data_end, [](uint8_t c) { return c == '\r' || c == '\n'; });
        const size_t count = std::min(size_t(stop - from), max_length - line.size());
        line.append(reinterpret_cast<const char*>(from), count);
        reader.cursor += count;
        // Only max_length can have stopped the copy before `stop`. The cursor stays inside the
        // line, and the next call hands out what follows.
        if (from + count != stop)
            return LineResult::too_long;
        if (stop != data_end) {
            end = *stop;
            ++reader.cursor;
        }
    }
    // The other half of a line end of two characters.
    if (reader.cursor < reader.filled || refill_buffered(reader)) {
        const uint8_t next = reader.buffer[reader.cursor];
        // CR LF is one line end, but of LF LF the second stays and gives an empty line next time.
        if (next != end && (next == '\r' || next == '\n'))
            ++reader.cursor;
    }
    return LineResult::good;
}

void seek_buffered(BufferedReader& reader, int64_t position)
{
    if (position < 0) {
        reader.error = file_refused;
        reader.length = 0;
        go_to(reader, 0);
        return;
    }
    // A refused seek stays on record; other errors are cleared, as the new position may be
    // readable.
    if (reader.error != file_refused)
        reader.error = file_good;
    const int64_t in_buffer = position - reader.buffer_offset;
    // A position right at `filled` counts as inside: the next read then loads from there.
    if (in_buffer >= 0 && in_buffer <= int64_t(reader.filled)) {
        reader.cursor = size_t(in_buffer);
    } else if (in_buffer > 0 || reader.filled == 0 || position >= reader.length) {
        // Loading waits until something is really read.
        go_to(reader, position);
    } else {
        // More steps back usually follow: most of what is loaded lies before the position.
        const int64_t load_from = std::max<int64_t>(0, position - buffer_size / 4 * 3);
        // Going back to 200000 gives 150848, rounded down to 150528, so the buffer still reaches
        // well past the position.
        load(reader, load_from - load_from % block_size, position);
        if (reader.cursor > reader.filled)
            go_to(reader, position);
    }
}

bool skip_buffered(BufferedReader& reader, int64_t count)
{
    const int64_t position = buffered_position(reader);
    // A negative count or a sum that would overflow becomes -1, which seek_buffered refuses.
    seek_buffered(reader, count < 0 || count > INT64_MAX - position ? -1 : position + count);
    return buffered_position(reader) < reader.length;
}

}  // namespace canvora
