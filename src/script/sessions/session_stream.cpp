/*
 * Gives out a session's tokens one after another, whether they lie in memory or in a session file.
 * With a file, the buffer is a window that read_ahead refills at `position`; without one it is the
 * whole session. Seeking moves only `position`, and peek_token works out anew what the buffer
 * still holds there.
 */
#include "script/sessions/session_stream.h"

#include "script/sessions/script_library.h"
#include "script/sessions/session_file.h"

#include <algorithm>

namespace canvora {

std::unique_ptr<SessionStream> open_memory_session(std::vector<uint8_t> tokens)
{
    auto stream = std::make_unique<SessionStream>();
    stream->buffer = std::move(tokens);
    return stream;
}

// The stream shares the file and so keeps it open. It remembers the slot, not the entry, whose
// address can change when the table grows.
std::unique_ptr<SessionStream> open_session_entry_for_reading(std::shared_ptr<SessionFile> file, int slot)
{
    const SessionEntry* entry = file ? get_session_entry(*file, slot) : nullptr;
    if (!entry)
        return nullptr;
    auto stream = std::make_unique<SessionStream>();
    stream->name = entry->name;
    stream->file = std::move(file);
    stream->slot = slot;
    return stream;
}

std::unique_ptr<SessionStream> open_session_stream(int number, SessionKind kind)
{
    if (kind == SessionKind::brush_look)
        return open_session_chunks(brush_look_library, brush_look_chunks, int16_t(number));
    if (script_library.sessions)
        return open_session_entry_for_reading(script_library.sessions, number);
    return open_session_chunks(script_library.resources, script_chunks, int16_t(number));
}

int64_t session_length(const SessionStream& stream)
{
    if (!stream.file)
        return int64_t(stream.buffer.size());
    const SessionEntry* entry = get_session_entry(*stream.file, stream.slot);
    return entry ? entry->length : 0;
}

void seek_session_stream(SessionStream& stream, int64_t position)
{
    stream.position = std::clamp<int64_t>(position, 0, session_length(stream));
}

// What the buffer holds from the position on.
static std::span<const uint8_t> bytes_in_hand(const SessionStream& stream)
{
    // With the buffer starting at 65536 and the position at 70000, the first 4464 bytes are
    // skipped. After a seek to outside the buffer nothing is in hand.
    const int64_t offset = stream.position - stream.buffer_start;
    if (offset < 0 || offset > int64_t(stream.buffer.size()))
        return {};
    return std::span(stream.buffer).subspan(size_t(offset));
}

// Overwrites the buffer, which ends the life of token bodies given out before.
static std::span<const uint8_t> read_ahead(SessionStream& stream, size_t size)
{
    stream.buffer.resize(std::max<size_t>(size, session_block_size));
    stream.buffer_start = stream.position;
    stream.buffer.resize(size_t(read_session(*stream.file, stream.slot, stream.position, stream.buffer)));
    return stream.buffer;
}

TokenResult peek_token(SessionStream& stream, Token& token)
{
    std::span<const uint8_t> bytes = bytes_in_hand(stream);
    TokenResult result = token_at(bytes, token);
    if (result != TokenResult::end || !stream.file)
        return result;
    if (bytes.size() < token_header_size)
        bytes = read_ahead(stream, token_header_size);
    result = token_at(bytes, token);
    // The header is there but not the whole body, so it is read again from the token's start, with
    // room for its full size.
    if (result == TokenResult::end && bytes.size() >= token_header_size)
        result = token_at(read_ahead(stream, stored_token_size(bytes.first(token_header_size))), token);
    return result;
}

TokenResult read_token(SessionStream& stream, Token& token)
{
    const TokenResult result = peek_token(stream, token);
    // After `end` the position stays, so a later call finds what was recorded since.
    if (result == TokenResult::good)
        stream.position += int64_t(token_header_size + token.body.size());
    return result;
}

}  // namespace canvora
