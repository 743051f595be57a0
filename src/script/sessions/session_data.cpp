/*
 * Moves session data between memory and 64 KB blocks, and manages which blocks and links are
 * taken. A recording collects tokens in the entry's tail, writes out each block that fills up, and
 * falls back to its stored length if a write fails. Changes that alter the length go into fresh
 * blocks, and the entry is switched over only when these are written. Functions that write call
 * renew_session_file first and look up the entry after it, because a pointer from before may no
 * longer hold.
 */
#include "script/sessions/session_blocks.h"

#include "platform/base/bytes.h"

#include <algorithm>
#include <array>
#include <utility>

// The data and the pictures of a session file's entries. Byte n of an entry lies in its block
// n / 64 KB. Of an entry in recording the last, unfinished block is in memory; on disk it is
// brought up to date now and then.

namespace canvora {

int alloc_session_block(SessionFile& file)
{
    auto& taken = file.blocks_taken;
    auto found = std::find(taken.begin(), taken.end(), false);
    // Freed blocks are still marked as taken. Writing the header can release them, so the search
    // is repeated after it.
    if (found == taken.end() && !file.freed_blocks.empty() && write_session_header(file))
        found = std::find(taken.begin(), taken.end(), false);
    // 0 means full to the callers, so block 0 must stay marked as taken.
    if (found == taken.end())
        return 0;
    *found = true;
    return int(found - taken.begin());
}

void free_session_block(SessionFile& file, int number)
{
    // The block is only queued, not marked free: the header on disk may still name it, and new
    // data in it would spoil the session stored there.
    file.freed_blocks.push_back(uint16_t(number));
    file.changed = true;
}

bool link_session_block(SessionFile& file, SessionBlock& block)
{
    const auto link = std::find(file.links_taken.begin(), file.links_taken.end(), false);
    // The link is marked only once a block has been found, so a failure leaves neither of them
    // taken.
    const int number = link == file.links_taken.end() ? 0 : alloc_session_block(file);
    if (number == 0)
        return false;
    *link = true;
    block = {uint16_t(link - file.links_taken.begin()), uint16_t(number)};
    return true;
}

void free_linked_blocks(SessionFile& file, std::span<const SessionBlock> blocks)
{
    for (const SessionBlock& block : blocks) {
        file.links_taken[block.link] = false;
        free_session_block(file, block.number);
    }
}

// One block of the entry; a new one follows those it has.
static bool store_block(SessionFile& file, SessionEntry& entry, size_t index, std::span<const uint8_t> bytes)
{
    // An index may be at most one past the last block. If the write below fails, the added block
    // stays in the entry, and the caller has to drop it.
    if (index == entry.blocks.size()) {
        SessionBlock block;
        if (!link_session_block(file, block))
            return false;
        entry.blocks.push_back(block);
        file.changed = true;
    }
    // A whole block, which takes all of its disk space now. Static, so that lack of memory
    // can't leave a token half recorded.
    static std::array<uint8_t, session_block_size> whole;
    // The rest of the block is filled with zeros, so nothing of the block written before gets into
    // the file.
    std::fill(std::copy_n(bytes.begin(), std::min(bytes.size(), whole.size()), whole.begin()), whole.end(), 0);
    return mtb_pb_write(file.file, block_offset(entry.blocks[index].number), whole) == file_good;
}

// Recording

static void give_up(SessionFile& file, SessionEntry& entry)
{
    // Goes back to the last length known to be on disk and ends the recording there. The block
    // count is rounded up: 65,536 bytes need one block, 65,537 need two. With the flag cleared,
    // write_session_data refuses further tokens.
    entry.length = entry.stored_length;
    const size_t needed = size_t((entry.length + session_block_size - 1) / session_block_size);
    free_linked_blocks(file, std::span(entry.blocks).subspan(needed));
    entry.blocks.resize(needed);
    entry.tail = {};
    entry.flags &= uint16_t(~session_in_recording);
    file.changed = true;
}

static bool takes_data(const SessionEntry* entry) { return entry && entry->flags & session_in_recording; }

bool write_session_data(SessionFile& file, int slot, std::span<const uint8_t> whole_tokens)
{
    SessionEntry* entry = get_session_entry(file, slot);
    if (!takes_data(entry))
        return false;
    const int64_t token_start = entry->length;
    entry->tail.insert(entry->tail.end(), whole_tokens.begin(), whole_tokens.end());
    entry->length += int64_t(whole_tokens.size());
    // Less than a block stays in memory, without touching the file.
    if (entry->tail.size() < session_block_size)
        return true;
    // Renewing may have replaced the entries or ended this recording, so the entry is looked up
    // and tested again.
    if (!renew_session_file(file) || !takes_data(entry = get_session_entry(file, slot)))
        return false;
    size_t stored = 0;
    // The tail begins on a block boundary, so this division has no remainder. The block may exist
    // already, if store_session wrote it unfinished; it is then written again in place.
    size_t index = (size_t(entry->length) - entry->tail.size()) / session_block_size;
    for (; entry->tail.size() - stored >= session_block_size; stored += session_block_size) {
        if (!store_block(file, *entry, index++, std::span(entry->tail).subspan(stored, session_block_size))) {
            give_up(file, *entry);
            return false;
        }
        // The old tail was shorter than a block, so the first block written covers all data before
        // this call. The new tokens may still be cut at the block's end, so they don't count yet.
        // With 60,000 bytes there and 10,000 added, block 0 takes 65,536, the tail keeps 4,464 and
        // the stored length is 60,000.
        entry->stored_length = token_start;
    }
    entry->tail.erase(entry->tail.begin(), entry->tail.begin() + std::ptrdiff_t(stored));
    // With nothing left in memory the new tokens are on disk as a whole and count too.
    if (entry->tail.empty())
        entry->stored_length = entry->length;
    file.changed = true;
    write_session_header(file);             // if this fails it is told, and tried again, when idle
    return true;
}

bool store_session(SessionFile& file, int slot)
{
    const bool may_write = renew_session_file(file);
    SessionEntry* entry = get_session_entry(file, slot);
    if (!may_write || !takes_data(entry))
        return false;
    // A recording without data gets a block too, since its blocks are still empty.
    if (entry->stored_length != entry->length || entry->blocks.empty()) {
        // The tail stays in memory after this, so recording can go on and write the same block
        // again when it is full.
        if (!store_block(file, *entry, size_t(entry->length) / session_block_size, entry->tail)) {
            give_up(file, *entry);
            return false;
        }
        entry->stored_length = entry->length;
        file.changed = true;
    }
    flush_session_header(file);
    return true;
}

bool end_session(SessionFile& file, int slot)
{
    // The recording ends even if storing fails; the result only tells whether it succeeded. An
    // entry that isn't in recording gives false.
    const bool good = store_session(file, slot);
    if (SessionEntry* entry = get_session_entry(file, slot)) {
        entry->tail = {};
        entry->flags &= uint16_t(~session_in_recording);
        file.changed = true;
    }
    flush_session_header(file);
    return good;
}

// Reading and changing

int64_t read_session(SessionFile& file, int slot, int64_t offset, std::span<uint8_t> out)
{
    const SessionEntry* entry = get_session_entry(file, slot);
    if (!entry || offset < 0)
        return 0;
    // Bytes before this point are read from disk, those after it from memory. Without a tail it
    // equals the length, and everything comes from disk.
    const int64_t tail_start = entry->length - int64_t(entry->tail.size());
    size_t done = 0;
    while (done < out.size() && offset < entry->length) {
        // Each pass stops at the end of a block, since the next one may lie anywhere in the file.
        // Reading 1,000 bytes at 65,000 takes 536 from block 0 and 464 from what follows.
        const int64_t end = offset < tail_start ? std::min(tail_start, (offset / session_block_size + 1) * session_block_size)
                                                : entry->length;
        const auto part = out.subspan(done, size_t(std::min<int64_t>(end - offset, int64_t(out.size() - done))));
        if (offset < tail_start) {
            const int number = entry->blocks[size_t(offset / session_block_size)].number;
            int64_t count = 0;
            // A failed read returns what has arrived so far, so callers must compare the count
            // with what they asked for.
            if (mtb_pb_read(file.file, block_offset(number) + offset % session_block_size, part, count) != file_good)
                return int64_t(done) + count;
        } else {
            std::copy_n(entry->tail.begin() + (offset - tail_start), part.size(), part.begin());
        }
        done += part.size();
        offset += int64_t(part.size());
    }
    return int64_t(done);
}

// As many bytes as were there, which may cross into another block.
static bool overwrite(SessionFile& file, SessionEntry& entry, int64_t offset, std::span<const uint8_t> bytes)
{
    const int64_t tail_start = entry.length - int64_t(entry.tail.size());
    while (!bytes.empty()) {
        const int64_t within = offset % session_block_size;
        const auto part = bytes.first(size_t(std::min<int64_t>(session_block_size - within, int64_t(bytes.size()))));
        const int number = entry.blocks[size_t(offset / session_block_size)].number;
        if (mtb_pb_write(file.file, block_offset(number) + within, part) != file_good)
            return false;
        // The tail must get the change as well, or the next writing of that block would bring the
        // old bytes back. A part can't straddle tail_start, which is a block boundary.
        if (offset >= tail_start)
            std::copy(part.begin(), part.end(), entry.tail.begin() + (offset - tail_start));
        offset += int64_t(part.size());
        bytes = bytes.subspan(part.size());
    }
    return true;
}

bool replace_in_session(SessionFile& file, int slot, int64_t offset, int64_t count, std::span<const uint8_t> bytes)
{
    const bool may_write = renew_session_file(file);
    SessionEntry* entry = get_session_entry(file, slot);
    // Written as a subtraction so that offset + count can't overflow. A count above the length
    // makes the right side negative and is refused too.
    if (!may_write || !entry || !file.writable || offset < 0 || count < 0 || offset > entry->length - count)
        return false;
    // Both ways below need the unfinished block to be on disk: overwrite looks up its number in
    // blocks.
    if (takes_data(entry) && !store_session(file, slot))
        return false;
    entry->flags |= edited_session;
    file.changed = true;
    if (int64_t(bytes.size()) == count)
        return overwrite(file, *entry, offset, bytes);

    // Everything from the first changed block on is written anew, into other blocks. Until
    // the header names these the session on disk is the old one.
    const size_t first = size_t(offset / session_block_size);
    // A change at 70,000 begins with block 1, at 65,536; block 0 is kept as it is.
    const int64_t start = int64_t(first) * session_block_size;
    std::vector<uint8_t> data(size_t(entry->length - start));
    if (read_session(file, slot, start, data) != int64_t(data.size()))
        return false;
    const auto at = data.begin() + (offset - start);
    // A count of 0 only inserts, and empty `bytes` only deletes.
    data.insert(data.erase(at, at + count), bytes.begin(), bytes.end());

    // Works on a copy that shares the blocks before `first`. If alloc_session_block has to write
    // the header meanwhile, that still describes the old entry.
    SessionEntry changed = *entry;
    changed.blocks.resize(first);
    bool good = true;
    std::span<const uint8_t> rest = data;
    for (size_t index = first; good && !rest.empty(); ++index) {
        const auto part = rest.first(std::min<size_t>(rest.size(), session_block_size));
        good = store_block(file, changed, index, part);
        rest = rest.subspan(part.size());
    }
    changed.length = changed.stored_length = start + int64_t(data.size());
    // A recording that goes on needs its unfinished block in memory again: a length of 70,000
    // gives a tail of 4,464 bytes.
    if (takes_data(entry))
        changed.tail.assign(data.end() - changed.length % session_block_size, data.end());
    // The header is written from the entries, so the new version has to be in place first. If a
    // block or the header failed, the second swap restores the old one.
    std::swap(*entry, changed);
    file.changed = true;
    good = good && write_session_header(file);
    if (!good)
        std::swap(*entry, changed);
    // `changed` now holds the version that lost: the old one after success, the new one after
    // failure. Its blocks before `first` belong to the other version too and must not be freed.
    free_linked_blocks(file, std::span(changed.blocks).subspan(first));
    return good;
}

bool copy_session_entry(SessionFile& from, int slot, SessionFile& to, std::string_view name)
{
    const SessionEntry* source = get_session_entry(from, slot);
    if (!source)
        return false;
    // Kept as a number, because opening an entry may move the one `source` points to.
    const int64_t length = source->length;
    // The old entry has to be looked up first; afterwards the copy bears the same name.
    const int old = find_session_entry(to, name), copy = open_session_entry_for_writing(to, name);
    std::vector<uint8_t> part(session_block_size);      // tokens may be cut: either all of them arrive or none stays
    int64_t offset = 0;
    for (int64_t count; (count = read_session(from, slot, offset, part)) > 0; offset += count) {
        if (!write_session_data(to, copy, std::span(part).first(size_t(count))))
            break;
    }
    // A failed write leaves the loop before offset advances, so this test catches it as well as a
    // short read.
    if (offset != length || !end_session(to, copy)) {
        delete_session_entry(to, copy);
        return false;
    }
    std::vector<uint32_t> pixels(session_thumbnail_pixels);
    const std::span<uint32_t, session_thumbnail_pixels> thumbnail(pixels);
    // A session without a thumbnail is copied all the same.
    if (read_session_thumbnail(from, slot, thumbnail))
        store_session_thumbnail(to, copy, thumbnail);
    // The entry of the same name goes only now, when the copy is complete.
    delete_session_entry(to, old);
    return flush_session_header(to);
}

}  // namespace canvora
