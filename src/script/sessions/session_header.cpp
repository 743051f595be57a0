/*
 * Turns the header's bytes into entries and back. Reading checks the sizes and places of the
 * tables first, then follows each entry's chain of links and last the thumbnails, marking in
 * `links_taken` and `blocks_taken` what is in use; a chain ends where it leads outside or to
 * something taken. Writing builds the whole header anew from the entries, so the free links and
 * the block bits need no upkeep in between. Blocks freed meanwhile become usable only after that
 * header is on disk.
 */
#include "platform/base/bytes.h"
#include "script/sessions/session_blocks.h"

#include <algorithm>
#include <set>

// The header is described in docs/file-formats.md. While the file is open only its entries
// and their links count. What is free follows from them, so damage elsewhere does no harm.

namespace canvora {

// 8192 bytes hold 65536 bits, one for each block number that fits in 16 bits.
static constexpr int fixed_part = 30, entry_size = 52, link_size = 4, bit_bytes = 8192;
static constexpr int max_block = 65536;

// In string list 32.
enum HeaderFault { bad_header_size = 3, header_unreadable = 5, bad_capacity = 6, bad_link_count = 8, bad_layout = 9 };

// The entry's chain, as far as it can be followed. What others hold is not taken twice.
static void follow_links(SessionFile& file, std::span<const uint8_t> header, int first_link,
                         int64_t file_size, SessionEntry& entry)
{
    for (int next = first_link; next != 0;) {
        // `next` counts from the header's start: with the table at 41422, 41430 is link 2. A link
        // already taken ends the chain, which also stops a circle.
        const int offset = next - file.link_table, link = offset / link_size;
        if (offset < 0 || offset % link_size != 0 || link >= file.link_count || file.links_taken[size_t(link)])
            return;
        ByteReader in{header.subspan(size_t(next), link_size)};
        next = read_u16(in);
        const int number = read_u16(in);
        // Any 16-bit number is a valid index here. The header's own blocks are marked from the
        // start, so no session can claim them.
        if (file.blocks_taken[size_t(number)] || block_offset(number) >= file_size)
            return;
        file.links_taken[size_t(link)] = file.blocks_taken[size_t(number)] = true;
        entry.blocks.push_back({uint16_t(link), uint16_t(number)});
        if (block_offset(number + 1) > file_size)       // the file was cut here
            return;
    }
}

// The blocks begin before the file's end, as follow_links saw to, so no term is negative. In a
// file of 200000 bytes block 1 counts in full and block 3, from 196608 on, with 3392.
static int64_t bytes_in_blocks(const SessionEntry& entry, int64_t file_size)
{
    int64_t bytes = 0;
    for (const SessionBlock& block : entry.blocks)
        bytes += std::min<int64_t>(session_block_size, file_size - block_offset(block.number));
    return bytes;
}

// The first byte is the length. If it is 40, say, the name goes up to the first zero byte or the
// field's end.
static std::string stored_name(ByteReader& in)
{
    auto field = read_bytes(in, 32);
    if (field.empty())
        return {};
    size_t length = field[0];
    if (length > 31)                                    // damaged: what looks like text
        length = size_t(std::find(field.begin() + 1, field.end(), 0) - field.begin() - 1);
    return std::string(cut_text(text_from_stored(field.subspan(1, length)), 31));
}

// A damaged offset must not keep a session from its block, so this follows the entries' links.
static void take_thumbnail_places(SessionFile& file, uint32_t first_free, int64_t file_size)
{
    std::set<uint32_t> places;
    // Takes a place only once, so two entries can't share a picture and a circular free chain
    // ends. 0 is refused, as it lies in the header, which fits its meaning of none.
    const auto take = [&](uint32_t place) {
        const uint32_t block = place / session_block_size, within = place % session_block_size;
        return within % session_thumbnail_size == 0 && within < thumbnails_in_block * session_thumbnail_size
            && int64_t(place) + session_thumbnail_size <= file_size && !file.blocks_taken[block] && places.insert(place).second;
    };
    for (SessionEntry& entry : file.entries) {
        if (!take(entry.thumbnail))
            entry.thumbnail = 0;
    }
    file.free_thumbnails.clear();
    for (uint32_t place = first_free; take(place);) {
        file.free_thumbnails.push_back(place);
        // A free place holds the offset of the next one in its first four bytes. If the read
        // brings nothing, this stays 0 and the chain ends.
        uint8_t next[4] = {};
        int64_t count = 0;
        mtb_pb_read(file.file, place, next, count);
        ByteReader in{next};
        place = read_u32(in);
    }
    std::ranges::reverse(file.free_thumbnails);
    // Marked only at the end, since take() refuses places in taken blocks and several places may
    // share one.
    for (uint32_t place : places)
        file.blocks_taken[place / session_block_size] = true;
}

static void read_entries(SessionFile& file, std::span<const uint8_t> header, int64_t file_size)
{
    file.entries.clear();
    file.links_taken.assign(size_t(file.link_count), false);
    file.blocks_taken.assign(max_block, false);
    std::fill_n(file.blocks_taken.begin(), file.header_blocks, true);
    for (int slot = 0; slot < file.capacity; ++slot) {
        ByteReader in{header.subspan(size_t(file.directory + slot * entry_size), entry_size)};
        SessionEntry entry;
        entry.name = stored_name(in);
        const int first_link = read_u16(in);
        read_u16(in);                                   // the last link
        const int32_t length = read_i32(in);
        entry.thumbnail = read_u32(in);
        read_u16(in);                                   // always 1
        entry.flags = read_u16(in);
        entry.created = read_u32(in);
        if (entry.created != 0 && entry.flags & session_in_recording) {
            // The program crashed. However long it had run, there are days to restore what was lost, also when the clock
            // is wrong today.
            entry.flags &= uint16_t(~session_in_recording);
            entry.created = std::max(entry.created, session_clock());
        }
        if (entry.created != 0) {
            follow_links(file, header, first_link, file_size, entry);
            const int64_t there = bytes_in_blocks(entry, file_size);
            // A negative length means all that the blocks hold. Otherwise a length of 100000 with
            // one full block left becomes 65536.
            entry.length = entry.stored_length = length < 0 ? there : std::min<int64_t>(length, there);
        }
        // Free slots are kept as empty entries, so that the index stays the slot number.
        file.entries.push_back(entry.created != 0 ? std::move(entry) : SessionEntry());
    }
    while (!file.entries.empty() && file.entries.back().created == 0)
        file.entries.pop_back();
}

int read_session_header(SessionFile& file)
{
    std::vector<uint8_t> header(fixed_part);
    int64_t count = 0, file_size = 0;
    if (mtb_pb_get_eof(file.file, file_size) != file_good || mtb_pb_read(file.file, 0, header, count) != file_good)
        return header_unreadable;
    ByteReader in{header};
    read_i16(in);
    file.capacity = read_i16(in);
    file.link_count = read_i16(in);
    file.header_blocks = read_i16(in);
    read_u16(in);
    const int32_t directory = read_i32(in), link_table = read_i32(in), bits = read_i32(in);
    read_i32(in);                                       // the first free link
    const uint32_t free_thumbnail_place = read_u32(in);
    if (file.header_blocks < 1 || file.header_blocks > 100)
        return bad_header_size;
    // One block leaves 65536 - 8192 - 30 = 57314 bytes for both tables. 796 entries take 41392 of
    // them, and the 15922 left allow 3980 links.
    const int size = file.header_blocks * session_block_size, room = size - bit_bytes - fixed_part;
    if (file.capacity < 1 || file.capacity > room / (entry_size + link_size))
        return bad_capacity;
    if (file.link_count < 1 || file.link_count > (room - entry_size * file.capacity) / link_size)
        return bad_link_count;
    // Both tables between the fixed part and the bits, apart, and the links where 16 bits reach.
    const int64_t directory_end = int64_t(directory) + entry_size * file.capacity;
    const int64_t links_end = int64_t(link_table) + link_size * file.link_count;
    const bool inside = directory >= fixed_part && link_table >= fixed_part
                     && std::max(directory_end, links_end) <= size - bit_bytes && links_end <= max_block;
    // Two ranges overlap when each begins before the other ends. Entries from 30 to 41422 and
    // links from 41422 on just touch, which is allowed.
    if (bits != size - bit_bytes || !inside || (directory < links_end && link_table < directory_end))
        return bad_layout;
    file.directory = directory;
    file.link_table = link_table;
    header.resize(size_t(size));
    if (mtb_pb_read(file.file, 0, header, count) != file_good)
        return header_unreadable;
    read_entries(file, header, file_size);
    take_thumbnail_places(file, free_thumbnail_place, file_size);
    // renew_session_file compares these bytes with the disk to find out whether another program
    // wrote there.
    file.header_on_disk = std::move(header);
    return 0;
}

static void place(std::vector<uint8_t>& header, int offset, const ByteWriter& part)
{
    std::copy(part.bytes.begin(), part.bytes.end(), header.begin() + offset);
}

std::vector<uint8_t> stored_session_header(const SessionFile& file)
{
    const int size = file.header_blocks * session_block_size;
    const auto link_offset = [&](int link) { return uint16_t(file.link_table + link * link_size); };
    std::vector<uint8_t> header(size_t(size), 0);

    struct Link { int next = -1; uint16_t block = 0; };
    std::vector<Link> links(size_t(file.link_count));
    ByteWriter entries;
    for (const SessionEntry& entry : file.entries) {
        if (entry.created == 0) {
            write_zeros(entries, entry_size);
            continue;
        }
        for (size_t i = 0; i < entry.blocks.size(); ++i) {
            const bool last = i + 1 == entry.blocks.size();
            // With the table at 41422, an entry on links 5 and 7 gets 41450 in link 5 and 0 in
            // link 7.
            links[entry.blocks[i].link] = {last ? 0 : link_offset(entry.blocks[i + 1].link), entry.blocks[i].number};
        }
        write_counted_string(entries, entry.name, 32);
        write_u16(entries, entry.blocks.empty() ? 0 : link_offset(entry.blocks.front().link));
        write_u16(entries, entry.blocks.empty() ? 0 : link_offset(entry.blocks.back().link));
        // Not `length`: bytes still in `tail` aren't in the file yet.
        write_i32(entries, int32_t(entry.stored_length));
        write_u32(entries, entry.thumbnail);
        write_u16(entries, 1);
        write_u16(entries, entry.flags);
        write_u32(entries, entry.created);
    }
    place(header, file.directory, entries);

    int first_free = 0;                                 // the free links are a chain, too
    // Backwards, so that the chain starts with the lowest free link. `next` is still -1 just for
    // links that no entry uses.
    for (int i = file.link_count - 1; i >= 0; --i) {
        if (links[size_t(i)].next < 0) {
            links[size_t(i)].next = first_free;
            first_free = link_offset(i);
        }
    }
    ByteWriter table;
    for (const Link& link : links) {
        write_u16(table, uint16_t(link.next));
        write_u16(table, link.block);
    }
    place(header, file.link_table, table);

    int block_mark = 0;
    const auto mark_block = [&](int block) {
        // Block 10 is bit 2 of byte 1.
        header[size_t(size - bit_bytes + block / 8)] |= uint8_t(1 << block % 8);
        // One past the highest block in use, kept at 65535 at most to fit 16 bits.
        block_mark = std::clamp(block + 1, block_mark, max_block - 1);
    };
    for (int block = 0; block < file.header_blocks; ++block)
        mark_block(block);
    for (const SessionEntry& entry : file.entries) {
        for (const SessionBlock& block : entry.blocks)
            mark_block(block.number);
        // Without a thumbnail this marks block 0, which the header has anyway.
        mark_block(int(entry.thumbnail / session_block_size));
    }
    for (uint32_t free_place : file.free_thumbnails)
        mark_block(int(free_place / session_block_size));
    ByteWriter fixed;
    // Five 16-bit and five 32-bit values fill the 30 bytes of the fixed part, in the order in
    // which read_session_header takes them.
    for (int value : {int(file.entries.size()), file.capacity, file.link_count, file.header_blocks, block_mark})
        write_u16(fixed, uint16_t(value));
    for (int value : {file.directory, file.link_table, size - bit_bytes, first_free, int(first_free_thumbnail(file))})
        write_i32(fixed, value);
    place(header, 0, fixed);
    return header;
}

bool write_session_header(SessionFile& file)
{
    if (!file.changed || !file.writable)
        return true;
    std::vector<uint8_t> header = stored_session_header(file);
    if (mtb_pb_write(file.file, 0, header) != file_good)
        return false;
    file.header_on_disk = std::move(header);
    file.changed = file.failure_told = false;
    // Not earlier: until the write has succeeded, the old header names these blocks, and new data
    // in them would spoil what a crash leaves. On failure they stay taken.
    for (uint16_t number : file.freed_blocks)
        file.blocks_taken[number] = false;
    file.freed_blocks.clear();
    return true;
}

}  // namespace canvora
