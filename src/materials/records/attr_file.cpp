/*
 * Stores tagged records and tile blocks in a file of equally large blocks. Block 0 begins with the
 * file header; it and the blocks on a chain hold records, and the rest are tile blocks, some of
 * them on a list of free ones. Free records form a second list. `begin_attr_changes` must succeed
 * before a change, as it renews what is known of the file and makes sure it can be written. New
 * blocks and links are written before the header that leads to them.
 */
#include "materials/records/attr_file.h"

#include "script/recorder/resuming.h"

#include <algorithm>
#include <array>
#include <utility>

namespace canvora {

namespace {

constexpr uint32_t header_size = 164, block_header_size = 24, record_header_size = 16, link_size = 8;
constexpr uint32_t free_tag = type_code("FREE");
constexpr uint32_t most_blocks = 1 << 23;
constexpr int most_free_records_searched = 9999;

std::vector<std::weak_ptr<AttrFile>> open_files;

struct AttrRecord {
    uint32_t length = 0, tag = 0;       // the length includes this header
};

// The remainder keeps the position from being negative for a block such as -1. Block 2 with offset
// 24 lies at 2 * attr_block_size + 24.
int64_t position_of(AttrRef place) { return int64_t(uint32_t(place.block) % most_blocks) * attr_block_size + place.offset; }
AttrRef data_of(AttrRef record) { return {record.block, record.offset + record_header_size}; }
uint32_t first_offset(int32_t block) { return block == 0 ? header_size : block_header_size; }
bool holds_records(const AttrFile& file, int32_t block) { return std::ranges::count(file.record_blocks, block) > 0; }

bool read_at(const AttrFile& file, AttrRef place, std::span<uint8_t> bytes)
{
    int64_t count = 0;
    return mtb_pb_read(file.file, position_of(place), bytes, count) == file_good;
}

bool write_at(AttrFile& file, AttrRef place, std::span<const uint8_t> bytes)
{
    return mtb_pb_write(file.file, position_of(place), bytes) == file_good;
}

bool write_words(AttrFile& file, AttrRef place, std::initializer_list<uint32_t> words)
{
    ByteWriter out;
    for (const uint32_t word : words)
        write_u32(out, word);
    return write_at(file, place, out.bytes);
}

// Returns the two words there.
std::optional<AttrRef> read_link(const AttrFile& file, AttrRef place)
{
    std::array<uint8_t, link_size> bytes;
    ByteReader in{bytes};
    return read_at(file, place, bytes) ? std::optional(read_attr_ref(in)) : std::nullopt;
}

// The link takes the first eight bytes of a free record's data, so a record needs at least 24
// bytes with its header to be on the list.
bool write_link(AttrFile& file, AttrRef record, AttrRef next)
{
    return write_words(file, data_of(record), {uint32_t(next.block), next.offset});
}

// A place may be damaged or outdated, so the block, the offset and then the length are checked. A
// length is at least 16 and stays within the block, which lets a walk from record to record move
// on and come to an end.
std::optional<AttrRecord> read_record_header(const AttrFile& file, AttrRef place)
{
    std::array<uint8_t, record_header_size> bytes;
    if (!holds_records(file, place.block) || place.offset < first_offset(place.block) ||
        place.offset > attr_block_size - record_header_size || !read_at(file, place, bytes))
        return {};
    ByteReader in{bytes};
    const AttrRecord header = {read_u32(in), read_u32(in)};
    if (header.length < record_header_size || header.length > attr_block_size - place.offset)
        return {};
    return header;
}

bool write_record_header(AttrFile& file, AttrRef place, AttrRecord header)
{
    return write_words(file, place, {header.length, header.tag, 0, 0});
}

// The order of these nine words is the file format, and `read_attr_header` must read them in the
// same order.
std::vector<uint8_t> header_bytes(const AttrFileHeader& h)
{
    ByteWriter out;
    for (const uint32_t word : {h.type, uint32_t(h.free_block), h.free_blocks, uint32_t(h.chain), uint32_t(h.free_record.block),
                                h.free_record.offset, h.free_records, h.items, h.blocks})
        write_u32(out, word);
    return std::move(out.bytes);
}

bool read_attr_header(AttrFile& file, uint32_t type)
{
    std::array<uint8_t, header_size> bytes;
    int64_t size = 0;
    if (!read_at(file, {0, 0}, bytes) || mtb_pb_get_eof(file.file, size) != file_good)
        return false;
    ByteReader in{bytes};
    // A braced list is evaluated from left to right, so the fields are read in file order. The
    // header is set even if the checks below fail; callers therefore pass a new object and drop it
    // on failure.
    const AttrFileHeader& h = file.header = {read_u32(in), read_i32(in), read_u32(in), read_i32(in),
                                             read_attr_ref(in), read_u32(in), read_u32(in), read_u32(in)};
    // A file may be longer than its header says, as after a growth whose header was not written. A
    // shorter one is refused.
    if (h.type != type || h.blocks < 1 || h.blocks > most_blocks || size < int64_t(h.blocks) * attr_block_size)
        return false;
    // For a chain of 7 and 3 the list becomes 0, 7, 3. It must grow during the walk, because
    // `is_tile_block` uses it to refuse a block that was already visited.
    file.record_blocks = {0};
    for (int32_t block = h.chain; block != no_block;) {
        const auto next = is_tile_block(file, block) ? read_link(file, {block, 0}) : std::nullopt;
        if (!next)
            return false;               // the chain loops, or leaves the file
        file.record_blocks.push_back(std::exchange(block, next->block));
    }
    return true;
}

// Gives 0 unless the file is both open for writing and locked. One that can't be locked is closed
// again.
FileRef open_and_lock(const std::string& path)
{
    FileRef file = 0;
    if (open_file(path, true, file) != file_good)
        return 0;
    if (lock_file(file))
        return file;
    mtb_pb_close(file);
    return 0;
}

std::shared_ptr<AttrFile> find_open_file(const FileSpec& spec)
{
    // Expired entries go first, as the loop relies on `lock` giving a file.
    std::erase_if(open_files, [](const std::weak_ptr<AttrFile>& file) { return file.expired(); });
    for (const std::weak_ptr<AttrFile>& open : open_files)
        if (std::shared_ptr<AttrFile> file = open.lock(); same_file(file->spec, spec))
            return file;
    return nullptr;
}

std::shared_ptr<AttrFile> open_path(const FileSpec& spec, uint32_t type, bool writable)
{
    const std::string path = file_path(spec);
    auto file = std::make_shared<AttrFile>();
    file->spec = spec;
    // A borrowed file lies in the program folder and not where a new file of this name would go.
    // `begin_attr_changes` changes over to a copy before anything is written.
    file->borrowed = path != new_file_path(spec) && path.starts_with(program_folder());
    file->file = writable ? open_and_lock(path) : 0;
    // If there is no locked file by now, the next step opens it for reading. That makes it
    // read-only, unless it is borrowed and may still get its copy.
    file->read_only = !file->file && !file->borrowed;
    if ((!file->file && open_file(path, false, file->file) != file_good) || !read_attr_header(*file, type))
        return nullptr;
    open_files.push_back(file);
    return file;
}

// Returns the first new block. The header is still to be written.
int32_t grow(AttrFile& file, uint32_t count)
{
    // Growing a file of 10 blocks by 3 returns 10 and makes 10 to 12 valid. The count goes up
    // after the new length is set and flushed, so that the header doesn't count blocks the file
    // lacks.
    const uint32_t first = file.header.blocks;
    if (count > most_blocks - first || mtb_pb_set_eof(file.file, int64_t(first + count) * attr_block_size) != file_good ||
        !flush_attr_file(file))
        return no_block;
    file.header.blocks += count;
    return int32_t(first);
}

// The header changes in memory alone, and the caller must write it. This lets
// `reserve_free_blocks` add many blocks with one header write.
bool push_free_block(AttrFile& file, int32_t block)
{
    if (!write_words(file, {block, 0}, {uint32_t(file.header.free_block)}))
        return false;
    file.header.free_block = block;
    ++file.header.free_blocks;
    return true;
}

bool add_record_block(AttrFile& file)
{
    AttrFileHeader& header = file.header;
    // The block gets its link to the old chain and one free record that fills it, and is flushed,
    // before the header makes it part of the chain.
    const AttrRef space = {alloc_attr_block(file), block_header_size};
    if (!space || !write_words(file, {space.block, 0}, {uint32_t(header.chain), attr_block_size, 0, 0, 0, 0}) ||
        !write_record_header(file, space, {attr_block_size - block_header_size, free_tag}) ||
        !write_link(file, space, header.free_records ? header.free_record : AttrRef{}) || !flush_attr_file(file))
        return false;
    header.chain = space.block;
    header.free_record = space;
    ++header.free_records;
    // The newest block goes right after block 0, where it would also be if the chain were read
    // from the file.
    file.record_blocks.insert(file.record_blocks.begin() + 1, space.block);
    return write_attr_header(file);
}

// What is left over must be able to hold a link, and a little more.
bool fits(uint32_t free_length, size_t length) { return free_length == length || free_length > length + 24; }

struct FreeSpace {
    AttrRef place, previous, next;      // in the list of free records; no place: none fits
    uint32_t length = 0;
};

// Returns nothing if the list is damaged.
std::optional<FreeSpace> find_free_space(const AttrFile& file, size_t length)
{
    FreeSpace space = {file.header.free_records ? file.header.free_record : AttrRef{}, {}, {}};
    // Takes the first record that fits and remembers the one before it, which `unlink_free_record`
    // needs. The limit on steps also ends a list that runs in a circle.
    for (int searched = 0; space.place; space.previous = std::exchange(space.place, space.next)) {
        const auto header = read_record_header(file, space.place);
        const auto next = read_link(file, data_of(space.place));
        if (++searched > most_free_records_searched || !header || header->tag != free_tag || !next)
            return {};
        space.next = *next;
        space.length = header->length;
        if (fits(space.length, length))
            break;
    }
    return space;
}

// The record is bypassed by its predecessor's link, or by the header if it was first. The count
// must go down too, since a count of 0 is what marks the list as empty.
bool unlink_free_record(AttrFile& file, const FreeSpace& space)
{
    if (space.previous && !write_link(file, space.previous, space.next))
        return false;
    if (!space.previous)
        file.header.free_record = space.next;
    --file.header.free_records;
    return write_attr_header(file);
}

}  // namespace

AttrFile::~AttrFile()
{
    if (file)
        mtb_pb_close(file);
}

void write_attr_ref(ByteWriter& out, AttrRef place)
{
    write_i32(out, place.block);
    write_u32(out, place.offset);
}

bool attr_file_is_open(const FileSpec& spec) { return find_open_file(spec) != nullptr; }

std::shared_ptr<AttrFile> open_attr_file(const FileSpec& spec, uint32_t type)
{
    if (const std::shared_ptr<AttrFile> open = find_open_file(spec)) {
        // Users of one file share one AttrFile, and so one header. `renew_attr_file` also returns
        // false for an unchanged file, hence the second test.
        const bool good = renew_attr_file(*open) || file_on_disk(open->file) == FileOnDisk::same;
        return good && open->header.type == type ? open : nullptr;
    }
    return open_path(spec, type, !file_path(spec).starts_with(program_folder()));
}

std::shared_ptr<AttrFile> create_attr_file(const FileSpec& spec, uint32_t type)
{
    // Block 0 is built in memory: the header, filled up to 164 bytes, then one free record over
    // the rest with an empty link.
    ByteWriter out{header_bytes({.type = type, .free_record = {0, header_size}, .free_records = 1})};
    out.bytes.resize(header_size);
    for (const uint32_t word : {attr_block_size - header_size, free_tag, 0u, 0u})
        write_u32(out, word);
    write_attr_ref(out, {});
    out.bytes.resize(attr_block_size);
    // The test for an open file must come before the replacement, or an AttrFile in use would be
    // left with the former file.
    return !attr_file_is_open(spec) && replace_file(new_file_path(spec), out.bytes) ? open_path(spec, type, true) : nullptr;
}

// True means that another file was found and read, so places known from before may no longer hold.
// False means either no change or a failure, and callers ask `file_on_disk` to tell these apart.
bool renew_attr_file(AttrFile& file)
{
    const FileOnDisk state = file_on_disk(file.file);
    const bool changed = state == FileOnDisk::replaced || state == FileOnDisk::overwritten;
    // On failure its destructor closes what was opened. After the exchange below it holds 0, so
    // the file now in use stays open.
    AttrFile newer;
    if (!changed || open_file(file_path(file.spec), !file.borrowed && !file.read_only, newer.file) != file_good ||
        !read_attr_header(newer, file.header.type))
        return false;
    mtb_pb_close(std::exchange(file.file, std::exchange(newer.file, 0)));       // the old one's lock goes first
    file.read_only = file.read_only || (!file.borrowed && !lock_file(file.file));
    file.header = newer.header;
    file.record_blocks = std::move(newer.record_blocks);
    file.items.clear();
    return true;
}

bool begin_attr_changes(AttrFile& file)
{
    if (!renew_attr_file(file) && file_on_disk(file.file) != FileOnDisk::same)
        return false;
    if (file.borrowed) {
        // A copy that has appeared meanwhile is another process's, and may hold other items.
        const bool copied_elsewhere = file_path(file.spec) == new_file_path(file.spec);
        const std::string path = copied_elsewhere ? "" : writable_file_path(file.spec);
        const FileRef copy = path.empty() || path.starts_with(program_folder()) ? 0 : open_and_lock(path);
        if (!copy)
            return false;
        // The header and record blocks in memory stay in use, so the copy must have the same
        // contents as the file it replaces.
        mtb_pb_close(std::exchange(file.file, copy));
        file.borrowed = false;
    }
    checkpoint_wanted = true;           // a replay would use the new item in earlier steps
    return !file.read_only;
}

bool write_attr_header(AttrFile& file) { return write_at(file, {0, 0}, header_bytes(file.header)); }
bool flush_attr_file(AttrFile& file) { return mtb_pb_flush(file.file) == file_good; }

// Walks pass over the record until the last write, which shortens the free record or changes its tag.
AttrRef add_attr_record(AttrFile& file, std::span<const uint8_t> data, uint32_t tag)
{
    const size_t length = data.size() + record_header_size;
    // The length is tested against an empty block, so that adding one is sure to help. The new
    // block's free record comes first in the list, and the second search finds it at once.
    if (!fits(attr_block_size - block_header_size, length))
        return {};
    std::optional<FreeSpace> space = find_free_space(file, length);
    if (space && !space->place && add_record_block(file))
        space = find_free_space(file, length);
    if (!space || !space->place)
        return {};
    const AttrRecord header = {uint32_t(length), tag}, left_over = {space->length - header.length, free_tag};
    // The record takes the end of the free one, which leaves the link at the start in place. A
    // free record of 1000 bytes at offset 200 and 84 bytes of data give a record of 100 at offset
    // 1100, with 900 left over.
    const AttrRef place = {space->place.block, space->place.offset + left_over.length};
    const bool whole = left_over.length == 0;
    // If nothing is left over, the free record must leave the list first, because the data
    // overwrites its link. Its tag still says free until the last write.
    const bool good = (whole ? unlink_free_record(file, *space) : write_record_header(file, place, header)) &&
                      write_record_data(file, place, data) && flush_attr_file(file) &&
                      write_record_header(file, space->place, whole ? header : left_over);
    return good ? place : AttrRef{};
}

bool free_attr_record(AttrFile& file, AttrRef place)
{
    const auto header = read_record_header(file, place);
    // A record that is already free is refused, as listing it twice would spoil the list, and so
    // is one too short for a link. The freed record becomes the first in the list and is not
    // joined with free neighbours.
    if (!header || header->tag == free_tag || header->length < record_header_size + link_size ||
        !write_record_header(file, place, {header->length, free_tag}) ||
        !write_link(file, place, file.header.free_records ? file.header.free_record : AttrRef{}))
        return false;
    file.header.free_record = place;
    ++file.header.free_records;
    return write_attr_header(file);
}

bool has_attr_record(const AttrFile& file, AttrRef place, uint32_t tag)
{
    const auto header = read_record_header(file, place);
    return header && header->tag == tag;
}

// The tag must match, which refuses a place that has since been freed or given to a record with
// another tag.
std::optional<std::vector<uint8_t>> read_attr_record(const AttrFile& file, AttrRef place, uint32_t tag)
{
    const auto header = read_record_header(file, place);
    if (!header || header->tag != tag)
        return {};
    std::vector<uint8_t> data(header->length - record_header_size);
    return read_at(file, data_of(place), data) ? std::optional(std::move(data)) : std::nullopt;
}

// The record's header is not consulted, since `add_attr_record` calls this before the record is
// complete. The caller must keep the data within the record's length.
bool write_record_data(AttrFile& file, AttrRef place, std::span<const uint8_t> data)
{
    return write_at(file, data_of(place), data);
}

std::vector<AttrRef> find_attr_records(const AttrFile& file, uint32_t tag)
{
    std::vector<AttrRef> found;
    for (const int32_t block : file.record_blocks) {
        AttrRef place = {block, first_offset(block)};
        // Free records are stepped over by their length like others. The walk ends where no valid
        // header can follow, normally at the end of the block.
        while (const auto header = read_record_header(file, place)) {
            if (header->tag == tag)
                found.push_back(place);
            place.offset += header->length;
        }
    }
    return found;
}

// The cast makes a negative number too large to pass. Free blocks do pass, as they count as tile
// blocks.
bool is_tile_block(const AttrFile& file, int32_t block)
{
    return uint32_t(block) < file.header.blocks && !holds_records(file, block);
}

bool reserve_free_blocks(AttrFile& file, uint32_t count)
{
    if (file.header.free_blocks >= count)
        return true;
    // With 2 free blocks and 5 wanted, the file grows by 3. The header is written once at the end,
    // even if a push has failed, so that it counts the blocks already gained.
    int32_t block = grow(file, count - file.header.free_blocks);
    while (block != no_block && uint32_t(block) < file.header.blocks && push_free_block(file, block))
        ++block;
    return write_attr_header(file) && file.header.free_blocks >= count;
}

int32_t alloc_attr_block(AttrFile& file)
{
    AttrFileHeader& header = file.header;
    int32_t block = header.free_block;
    if (block == no_block) {
        block = grow(file, 1);
    } else {
        const auto next = is_tile_block(file, block) ? read_link(file, {block, 0}) : std::nullopt;
        // The head of the list must be a tile block that doesn't link to itself, and the count
        // must agree that a block is there. Otherwise the list is damaged, and no block is given.
        if (!next || next->block == block || header.free_blocks == 0)
            return no_block;
        // When the count reaches 0 the list ends, whatever the last link says.
        header.free_block = --header.free_blocks ? next->block : no_block;
    }
    // The header is written before the caller gets the block, so the file no longer lists it as
    // free when it is filled.
    return write_attr_header(file) ? block : no_block;
}

// The link overwrites the block's first word, so the tile in it is lost at once.
bool free_attr_block(AttrFile& file, int32_t block)
{
    return is_tile_block(file, block) && push_free_block(file, block) && write_attr_header(file);
}

bool read_tile_block(const AttrFile& file, int32_t block, std::span<uint8_t, attr_tile_bytes> bytes)
{
    return read_at(file, {block, 0}, bytes);
}

// A tile starts at the very beginning of its block, where the link is while the block is free. The
// block must therefore be off the free list before it is written.
bool write_tile_block(AttrFile& file, int32_t block, std::span<const uint8_t, attr_tile_bytes> bytes)
{
    return write_at(file, {block, 0}, bytes);
}

}  // namespace canvora
