#include "script/sessions/session_blocks.h"

#include "platform/base/bytes.h"

#include <algorithm>
#include <set>
#include <utility>

namespace canvora {

// Pictures, three to a block. Each is a rectangle and its pixels.

void free_thumbnail(SessionFile& file, SessionEntry& entry)
{
    const uint32_t block = std::exchange(entry.thumbnail, 0) / session_block_size;
    const bool shared = std::any_of(file.entries.begin(), file.entries.end(),
                                    [&](const SessionEntry& other) { return other.thumbnail / session_block_size == block; });
    if (block != 0 && !shared)
        free_session_block(file, int(block));
}

// A free place in a block that already holds pictures, else in a new one. 0: there is none.
static uint32_t alloc_session_thumbnail(SessionFile& file)
{
    std::set<uint32_t> taken;
    for (const SessionEntry& entry : file.entries)
        taken.insert(entry.thumbnail);
    for (uint32_t place : taken) {
        const uint32_t block = place - place % session_block_size;
        for (uint32_t i = 0; block != 0 && i < thumbnails_in_block; ++i) {
            if (!taken.contains(block + i * session_thumbnail_size))
                return block + i * session_thumbnail_size;
        }
    }
    return uint32_t(block_offset(alloc_session_block(file)));
}

bool read_session_thumbnail(SessionFile& file, int slot, std::span<uint32_t, session_thumbnail_pixels> pixels)
{
    const SessionEntry* entry = get_session_entry(file, slot);
    std::vector<uint8_t> bytes(session_thumbnail_size);
    int64_t count = 0;
    if (!entry || entry->thumbnail == 0 || mtb_pb_read(file.file, entry->thumbnail, bytes, count) != file_good)
        return false;
    ByteReader in{bytes};
    skip_bytes(in, 8);
    for (uint32_t& pixel : pixels)
        pixel = read_u32(in);
    return true;
}

bool store_session_thumbnail(SessionFile& file, int slot, std::span<const uint32_t, session_thumbnail_pixels> pixels)
{
    SessionEntry* entry = get_session_entry(file, slot);
    if (!entry || !file.writable)
        return false;
    const uint32_t place = entry->thumbnail != 0 ? entry->thumbnail : alloc_session_thumbnail(file);
    if (place == 0)
        return false;
    ByteWriter out;
    for (int side : {0, 0, session_thumbnail_side, session_thumbnail_side})
        write_u16(out, uint16_t(side));
    for (uint32_t pixel : pixels)
        write_u32(out, pixel);
    const bool good = mtb_pb_write(file.file, place, out.bytes) == file_good;
    entry->thumbnail = place;
    file.changed = true;
    if (!good)
        free_thumbnail(file, *entry);
    return good;
}

}  // namespace canvora
