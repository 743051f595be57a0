#pragma once
#include "materials/records/attr_file.h"
#include "picture/pixels/pic.h"

#include <array>
#include <functional>

// The items of a record file as they are stored: a 'FLOT' record with its preview, outlines and tiles,
// or with the records of its members. See item_pictures.h for their pixels.

namespace canvora {

enum FloaterAttrFlag : uint32_t {
    attr_group = 0x01,
    attr_mask_on = 0x02,                // of a nozzle: adds to the mask
    attr_mask_inverted = 0x04,
    attr_brush_grid = 0x08,             // of a nozzle
    attr_top_level = 0x10,              // an item, not a member of one
    attr_hidden = 0x20,                 // a member of a group
};

struct FloaterAttrs {
    uint32_t flags = 0;
    int16_t height = 0, width = 0;
    uint32_t resolution = 0;            // 16.16
    // Floater: left, top, composite method. Pattern: mode, offset and two more. Nozzle: three counts, ranks.
    std::array<int16_t, 4> kind_words = {};
    uint32_t opacity = 0;               // of a nozzle: the width of a cell in the high half, its height in the low
    int32_t feather = 0;                // 16.16
    AttrRef outlines, preview, further;
    std::string name;
    std::vector<int32_t> tiles;         // row by row; no_block: never painted
    std::vector<FloaterAttrs> members;
    AttrRef place;                      // of this record
};

// Opens the file and lists its items. Null as for open_attr_file.
std::shared_ptr<AttrFile> open_item_file(const FileSpec& spec, uint32_t type);
bool renew_item_file(AttrFile& file);           // as renew_attr_file, and lists the items again
const AttrItem* find_item_ref(const AttrFile& file, std::string_view name);     // valid until the file changes
// With all members. Nothing if it is missing, or any size, list or block in it can't be right.
std::optional<FloaterAttrs> find_item_record(const AttrFile& file, std::string_view name);

constexpr int item_preview_side = 32;
std::unique_ptr<Pic> read_item_preview(const AttrFile& file, const AttrItem& item);     // the preview without its rim, or null

// One record that is to be stored. The places, tiles and members in `attrs` don't count.
struct NewRecord {
    FloaterAttrs attrs;
    std::vector<uint8_t> preview, outlines;
    std::vector<bool> painted;          // for each tile
    std::function<bool(size_t tile, std::span<uint8_t, attr_tile_bytes> bytes)> read_tile;
    std::vector<NewRecord> members;
};

// These return false after a message, and have then lost no item. Storing and copying replace an
// item of the same name once the new one is on the disk; renaming refuses to.
bool store_attr_item(AttrFile& file, const NewRecord& item);
bool copy_attr_item(const AttrFile& from, AttrFile& to, std::string_view name);
bool rename_attr_item(AttrFile& file, std::string_view name, std::string_view new_name);
bool delete_named_item(AttrFile& file, std::string_view name);

}  // namespace canvora
