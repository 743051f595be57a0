#pragma once
#include "platform/base/bytes.h"
#include "platform/files/files.h"

#include <memory>
#include <optional>

// The file of a library of floaters, patterns or nozzles. It consists of blocks, each of which is
// free, holds one tile of pixels, or holds tagged records; docs/file-formats.md has the layout.
// Writes are ordered so that a crash leaves at worst some unused space. Nothing here shows a message.

namespace canvora {

constexpr uint32_t attr_block_size = 57856;
constexpr size_t attr_tile_bytes = 57600;
constexpr int32_t no_block = -1;
constexpr uint32_t floater_tag = type_code("FLOT"), preview_tag = type_code("PICT");

// Where a record begins.
struct AttrRef {
    int32_t block = no_block;
    uint32_t offset = 0;
    explicit operator bool() const { return block != no_block; }
    auto operator<=>(const AttrRef&) const = default;
};
inline AttrRef read_attr_ref(ByteReader& in) { return {read_i32(in), read_u32(in)}; }
void write_attr_ref(ByteWriter& out, AttrRef place);

struct AttrFileHeader {
    uint32_t type = 0;
    int32_t free_block = no_block;      // the first of their list
    uint32_t free_blocks = 0;
    int32_t chain = no_block;           // the newest block of records; block 0 is not in the chain
    AttrRef free_record;
    uint32_t free_records = 0, items = 0, blocks = 1;
};

struct AttrItem {
    std::string name;
    AttrRef place, preview;             // the second may be none
};

struct AttrFile {
    FileSpec spec;
    FileRef file = 0;
    bool read_only = false;
    bool borrowed = false;              // it came with the program; the first change goes to a copy for the user
    AttrFileHeader header;
    std::vector<int32_t> record_blocks; // block 0, then the chain
    std::vector<AttrItem> items;        // in the order of the walk; kept by library_items.h

    AttrFile() = default;
    AttrFile(const AttrFile&) = delete;
    AttrFile& operator=(const AttrFile&) = delete;
    ~AttrFile();
};

// A file stays open as long as anyone holds it; opening it again gives the same one. Null if it is
// missing, damaged or of another type. One that another process has open is only read.
std::shared_ptr<AttrFile> open_attr_file(const FileSpec& spec, uint32_t type);
// Replaces any file of that name, unless it is open.
std::shared_ptr<AttrFile> create_attr_file(const FileSpec& spec, uint32_t type);
bool attr_file_is_open(const FileSpec& spec);

// Reads the file anew if another program has replaced or changed it, and then returns true; `items` is empty.
bool renew_attr_file(AttrFile& file);
// Call before any of the functions that write, and before looking up what is to be changed: it renews the
// file. Returns false if that can't be changed.
[[nodiscard]] bool begin_attr_changes(AttrFile& file);
bool write_attr_header(AttrFile& file);
bool flush_attr_file(AttrFile& file);

// Records. Their data is in its stored, big-endian form.
AttrRef add_attr_record(AttrFile& file, std::span<const uint8_t> data, uint32_t tag);      // none on failure
bool free_attr_record(AttrFile& file, AttrRef place);
bool has_attr_record(const AttrFile& file, AttrRef place, uint32_t tag);
std::optional<std::vector<uint8_t>> read_attr_record(const AttrFile& file, AttrRef place, uint32_t tag);
bool write_record_data(AttrFile& file, AttrRef place, std::span<const uint8_t> data);       // over the start of its data
// Walks the file. A damaged record hides those after it in its block.
std::vector<AttrRef> find_attr_records(const AttrFile& file, uint32_t tag);

// Tiles.
bool is_tile_block(const AttrFile& file, int32_t block);    // inside the file, and not one of records
bool reserve_free_blocks(AttrFile& file, uint32_t count);   // grows the file once for all that are missing
int32_t alloc_attr_block(AttrFile& file);                   // no_block on failure
bool free_attr_block(AttrFile& file, int32_t block);
bool read_tile_block(const AttrFile& file, int32_t block, std::span<uint8_t, attr_tile_bytes> bytes);
bool write_tile_block(AttrFile& file, int32_t block, std::span<const uint8_t, attr_tile_bytes> bytes);

}  // namespace canvora
