#pragma once
#include "platform/files/resources.h"
#include "script/tokens/tokens.h"

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

// A stored session, read token by token: an entry of a session file, chunks in a resource
// library, or tokens in memory. A session that is still being recorded can be read too, up
// to what was recorded last.

namespace canvora {

struct SessionFile;

// What a session is played for; it also tells the library that holds it.
enum class SessionKind : int16_t {
    script = 1,
    brush_look = 2,
    movie_script = 3,                   // a script, once for each frame of a movie
};

struct SessionStream {
    std::string name;
    int64_t position = 0;               // of the next token, in bytes from the session's start

    std::vector<uint8_t> buffer;        // the session's bytes from buffer_start on
    int64_t buffer_start = 0;
    std::shared_ptr<SessionFile> file;  // null when the buffer holds the whole session
    int slot = -1;
};

// Opens a session by its number in the library: the slot in a session file, or the id of its first chunk.
// Null when there is no such session.
std::unique_ptr<SessionStream> open_session_stream(int number, SessionKind kind);
std::unique_ptr<SessionStream> open_session_entry_for_reading(std::shared_ptr<SessionFile> file, int slot);
std::unique_ptr<SessionStream> open_memory_session(std::vector<uint8_t> tokens);

// The body stays valid until the next call for the stream. After `end` more tokens may come if
// the session is still being recorded; `damaged` is final.
TokenResult read_token(SessionStream& stream, Token& token);
TokenResult peek_token(SessionStream& stream, Token& token);        // doesn't advance
// `position` must be the start of a token, or the session's end.
void seek_session_stream(SessionStream& stream, int64_t position);
int64_t session_length(const SessionStream& stream);

// Sessions in resources: a first chunk with the session's name, then chunks with the
// following ids.
struct ChunkTypes {
    uint32_t first, next;
};
constexpr ChunkTypes script_chunks = {type_code("RECS"), type_code("RECC")};
constexpr ChunkTypes brush_look_chunks = {type_code("BLKS"), type_code("BLKC")};

// The id of the first chunk, or -1.
int find_session_chunks(ResFile library, ChunkTypes types, std::string_view name);
std::unique_ptr<SessionStream> open_session_chunks(ResFile library, ChunkTypes types, int16_t first_id);
// Returns the id of the first chunk, or -1: the library is as it was.
int store_session_chunks(ResFile library, ChunkTypes types, std::string_view name, std::span<const uint8_t> tokens);
void delete_session_chunks(ResFile library, ChunkTypes types, int16_t first_id);

}  // namespace canvora
