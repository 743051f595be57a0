/*
 * Keeps each session as a run of resources: a named chunk of one type, then chunks of a second
 * type under the ids that follow. The first missing id ends the run, and both reading and deleting
 * rely on this. Storing therefore has to choose ids that keep runs apart. A run that is read
 * becomes a session in memory, with old token headers rewritten on the way.
 */
#include "script/sessions/session_stream.h"

#include "script/sessions/session_file.h"

#include <algorithm>
#include <set>

// Sessions in resource files, in chunks of 64 KB. Old ones have headers of 4 bytes: code,
// sub-code and a length with these 4 bytes, or 0xFFFF and a length of 32 bits. They can be
// told by their first byte, which else belongs to a code below 256.

namespace canvora {

static std::vector<uint8_t> with_long_headers(std::span<const uint8_t> old)
{
    std::vector<uint8_t> tokens;
    ByteReader in{old};
    while (!in.rest.empty()) {
        // Braces evaluate from left to right, so the code is read before the sub-code.
        Token token{read_u8(in), read_u8(in), {}};
        uint32_t length = read_u16(in);
        if (length == 0xFFFF)
            length = read_u32(in);
        // The length counts the 4 header bytes: 10 means a body of 6. A length below 4 would wrap
        // around in the subtraction, so it gets an empty body and is refused below.
        token.body = length < 4 ? std::span<const uint8_t>() : read_bytes(in, length - 4);
        if (in.failed || length < 4 || length % 2 != 0 || !append_token(tokens, token)) {
            tokens.insert(tokens.end(), token_header_size, 0xFF);       // reads as damaged from here on
            break;
        }
    }
    return tokens;
}

int find_session_chunks(ResFile library, ChunkTypes types, std::string_view name)
{
    if (library == no_res_file)
        return -1;
    ResFileScope scope(library);
    (void)mtb_renew_res_file(library);
    mtb_set_res_load(false);
    int id = -1;
    // Runs backwards without stopping, so that of several chunks with the same name the one with
    // the lowest index wins.
    for (int i = mtb_count_resources(types.first); i > 0; --i) {
        if (const Resource* chunk = mtb_get_indexed_resource(types.first, i); chunk->name == name)
            id = chunk->id;
    }
    mtb_set_res_load(true);
    return id;
}

std::unique_ptr<SessionStream> open_session_chunks(ResFile library, ChunkTypes types, int16_t first_id)
{
    ResFileScope scope(library);
    Resource* chunk = library == no_res_file ? nullptr : mtb_get_resource(types.first, first_id);
    if (!chunk)
        return nullptr;
    const std::string name = chunk->name;
    std::vector<uint8_t> tokens;
    // A first id of 5 is followed by 6, 7 and so on. The test against INT16_MAX keeps the id from
    // wrapping to a negative one.
    for (int id = first_id; chunk; chunk = id < INT16_MAX ? mtb_get_resource(types.next, int16_t(++id)) : nullptr) {
        tokens.insert(tokens.end(), chunk->data.begin(), chunk->data.end());
        mtb_release_resource(*chunk);
    }
    if (!tokens.empty() && tokens[0] != 0)
        tokens = with_long_headers(tokens);
    auto stream = open_memory_session(std::move(tokens));
    stream->name = name;
    return stream;
}

// The first of `count` ids after all that are in use or, when these have run out, in a gap.
static int free_ids(ChunkTypes types, int count)
{
    std::set<int> used;
    mtb_set_res_load(false);
    // Ids of both types count. If a run had ids 5 to 7 and a new first chunk got id 6, reading
    // that one would go on into chunk 7.
    for (uint32_t type : {types.first, types.next}) {
        for (int i = mtb_count_resources(type); i > 0; --i)
            used.insert(mtb_get_indexed_resource(type, i)->id);
    }
    mtb_set_res_load(true);
    const int lowest = types.first == script_chunks.first ? 0 : 1;
    int start = used.empty() ? lowest : std::max(lowest, *used.rbegin() + 1);
    if (start + count - 1 <= INT16_MAX)
        return start;
    // Looks for a gap in ascending order. With ids 0, 1 and 5 in use and a count of 3, start moves
    // to 2, and 5 >= 2 + 3 shows that 2 to 4 are free.
    start = lowest;
    for (int id : used) {
        if (id >= start + count)
            return start;
        start = std::max(start, id + 1);
    }
    return -1;
}

int store_session_chunks(ResFile library, ChunkTypes types, std::string_view name, std::span<const uint8_t> tokens)
{
    if (library == no_res_file || !mtb_renew_res_file(library))
        return -1;
    ResFileScope scope(library);
    // A length that is an exact multiple of the block size asks for one id more than it uses.
    const int first_id = free_ids(types, 1 + int(tokens.size() / session_block_size));
    if (first_id < 0)
        return -1;
    bool good = true;
    int id = first_id;
    // The body runs at least once, so an empty session still gets its named first chunk.
    do {
        const auto part = tokens.first(std::min<size_t>(tokens.size(), session_block_size));
        const uint32_t type = id == first_id ? types.first : types.next;
        good = mtb_add_resource({part.begin(), part.end()}, type, int16_t(id), id == first_id ? name : "");
        tokens = tokens.subspan(part.size());
        ++id;
    } while (good && !tokens.empty());
    if (good && mtb_update_res_file(library))
        return first_id;
    // Takes out the chunks already added, so no partial run stays behind.
    delete_session_chunks(library, types, int16_t(first_id));
    return -1;
}

void delete_session_chunks(ResFile library, ChunkTypes types, int16_t first_id)
{
    if (library == no_res_file)
        return;
    ResFileScope scope(library);
    mtb_set_res_load(false);
    Resource* chunk = mtb_get_resource(types.first, first_id);
    for (int id = first_id; chunk; chunk = id < INT16_MAX ? mtb_get_resource(types.next, int16_t(++id)) : nullptr)
        mtb_remove_resource(chunk);
    mtb_set_res_load(true);
}

}  // namespace canvora
