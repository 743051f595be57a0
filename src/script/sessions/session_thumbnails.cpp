/*
 * Draws the current picture in small and keeps such images in places of a session file, which are
 * handed out and taken back through a free chain. The chain exists twice: file.free_thumbnails
 * holds it in memory with the head at the back, and each unused place on disk links to the next.
 * An entry names its place by file offset, where 0 means that it has none. Storing takes a new
 * place just when the entry lacks one.
 */
#include "script/sessions/session_blocks.h"

#include "picture/document/picture.h"
#include "picture/pixels/pic.h"
#include "picture/view/reduced_view.h"
#include "platform/base/bytes.h"

#include <algorithm>
#include <utility>

namespace canvora {

// Thumbnails, three to a block. Each is a rectangle and its pixels. Unused places form a chain:
// each begins with the offset of the next.

static void add_free_place(SessionFile& file, uint32_t place)
{
    ByteWriter next;
    // The link names the former head, so it is written before the push below changes the chain.
    write_u32(next, first_free_thumbnail(file));
    mtb_pb_write(file.file, place, next.bytes);         // a failure only ends the chain on disk early
    file.free_thumbnails.push_back(place);
    file.changed = true;
}

void free_thumbnail(SessionFile& file, SessionEntry& entry)
{
    // Clearing the offset as it is handed over keeps a second call from putting the same place
    // into the chain twice.
    if (entry.thumbnail != 0)
        add_free_place(file, std::exchange(entry.thumbnail, 0));
}

// Returns the head of the chain, which gets a new block when it is empty. 0: there is no room.
static uint32_t alloc_session_thumbnail(SessionFile& file)
{
    if (file.free_thumbnails.empty()) {
        const int block = alloc_session_block(file);
        if (block == 0)
            return 0;
        if (mtb_pb_write(file.file, block_offset(block), std::vector<uint8_t>(session_block_size)) != file_good) {
            free_session_block(file, block);
            return 0;
        }
        // Each place added becomes the head, so of places 0, 1 and 2 the last is handed out first.
        for (int i = 0; i < thumbnails_in_block; ++i)
            add_free_place(file, uint32_t(block_offset(block) + i * session_thumbnail_size));
    }
    const uint32_t place = file.free_thumbnails.back();
    file.free_thumbnails.pop_back();
    return place;
}

bool draw_session_thumbnail(std::span<uint32_t, session_thumbnail_pixels> pixels)
{
    const std::unique_ptr<Pic> pic = current_picture ? new_pic(session_thumbnail_side, session_thumbnail_side) : nullptr;
    if (!pic)
        return false;
    std::ranges::fill(pic->pixels, 0xFFFFFFFF);
    const int longer_side = std::max(current_picture->height, current_picture->width);
    // The longer side decides the scale: a picture of 400 by 200 is scaled by side / 400, and the
    // strip it doesn't cover keeps the fill from above.
    render_reduced_view(*current_picture, pic->bounds, *pic, session_thumbnail_side * fixed_one / longer_side);
    std::ranges::copy(pic->pixels, pixels.begin());
    return true;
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
    // Set even after a failed write, so that free_thumbnail can put the place back into the chain.
    // An entry that had a thumbnail before loses it then, since the write went to its old place.
    entry->thumbnail = place;
    file.changed = true;
    if (!good)
        free_thumbnail(file, *entry);
    return good;
}

}  // namespace canvora
