/*
 * Keeps the items of a library file, each a tree of floater records that refer to tile blocks,
 * outlines and a preview. A change begins with may_change, which brings the file and its list up
 * to date, and once something was attempted it ends in finish_changes, which lists the items again
 * and writes the header. Parts are written before the record that refers to them, and an old item
 * goes only after its successor is flushed. Rebuilding file.items makes earlier AttrItem pointers
 * invalid.
 */
#include "materials/records/library_items.h"

#include "foundation/dialogs/messages.h"
#include "materials/library_kinds.h"
#include "picture/document/object_list.h"
#include "picture/tiles/tile_pool.h"
#include "selection/outlines/packed_friskets.h"

#include <algorithm>
#include <set>

namespace canvora {

namespace {

constexpr int item_not_stored = 246;
// The name follows 32 bytes of plain fields and three references of 8 bytes, which makes 56.
// rename_attr_item writes there directly, so a change of layout must change this too.
constexpr size_t name_offset = 56, name_size = 64, reserved_size = 124;

// Rounds up: one pixel more than tile_side takes two tiles.
int16_t tiles_for(int pixels) { return int16_t((pixels + tile_side - 1) / tile_side); }

// Of the members only the places are filled in. Returns false if the list doesn't fit the size or the record.
bool parse_attrs(std::span<const uint8_t> data, FloaterAttrs& attrs)
{
    // Must read the fields in the order in which attrs_bytes writes them.
    ByteReader in{data};
    attrs.flags = read_u32(in);
    attrs.height = read_i16(in);
    attrs.width = read_i16(in);
    const int rows = read_i16(in), columns = read_i16(in);
    attrs.resolution = read_u32(in);
    attrs.kind_words[0] = read_i16(in);
    attrs.kind_words[1] = read_i16(in);
    attrs.opacity = read_u32(in);
    attrs.feather = read_i32(in);
    skip_bytes(in, 4);
    for (AttrRef* place : {&attrs.outlines, &attrs.preview, &attrs.further})
        *place = read_attr_ref(in);
    attrs.name = read_counted_string(in, name_size);
    attrs.kind_words[2] = read_i16(in);
    attrs.kind_words[3] = read_i16(in);
    skip_bytes(in, reserved_size);
    if (attrs.flags & attr_group) {
        // For a group the row count is the number of members. Stopping at the first failed read
        // keeps a wrong count from growing the list far beyond the data.
        for (int i = 0; i < rows && !in.failed; ++i)
            attrs.members.emplace_back().place = read_attr_ref(in);
        return rows > 0 && !in.failed;
    }
    // read_tiles finds a tile's column and row from its index alone, so the list has to match the
    // size exactly.
    if (attrs.height < 1 || attrs.width < 1 || rows != tiles_for(attrs.height) || columns != tiles_for(attrs.width))
        return false;
    for (int i = 0; i < rows * columns && !in.failed; ++i)
        attrs.tiles.push_back(read_i32(in));
    return !in.failed;
}

// The references of the parts and members must be filled in by now, since their values go into the
// bytes. A group of 3 members writes 3 and 0 where an image writes its rows and columns of tiles.
std::vector<uint8_t> attrs_bytes(const FloaterAttrs& attrs)
{
    const bool group = attrs.flags & attr_group;
    ByteWriter out;
    write_u32(out, attrs.flags);
    write_i16(out, attrs.height);
    write_i16(out, attrs.width);
    write_i16(out, group ? int16_t(attrs.members.size()) : tiles_for(attrs.height));
    write_i16(out, group ? 0 : tiles_for(attrs.width));
    write_u32(out, attrs.resolution);
    write_i16(out, attrs.kind_words[0]);
    write_i16(out, attrs.kind_words[1]);
    write_u32(out, attrs.opacity);
    write_i32(out, attrs.feather);
    // parse_attrs skips these four bytes.
    write_u32(out, 0x10000);
    for (const AttrRef place : {attrs.outlines, attrs.preview, attrs.further})
        write_attr_ref(out, place);
    write_counted_string(out, attrs.name, name_size);
    write_i16(out, attrs.kind_words[2]);
    write_i16(out, attrs.kind_words[3]);
    write_zeros(out, reserved_size);
    for (const int32_t block : attrs.tiles)
        write_i32(out, block);
    for (const FloaterAttrs& member : attrs.members)
        write_attr_ref(out, member.place);
    return std::move(out.bytes);
}

// `seen` holds the records and tiles of the item so far: none may come twice.
bool read_tree(const AttrFile& file, FloaterAttrs& attrs, int depth, std::set<AttrRef>& seen)
{
    const auto data = read_attr_record(file, attrs.place, floater_tag);
    // The depth limit and `seen` end the walk when a damaged record leads back to itself. A member
    // marked as top level is an item in its own right, and deleting this one would take it along.
    if (depth >= max_walk_levels || !data || !seen.insert(attrs.place).second || !parse_attrs(*data, attrs) ||
        (depth > 1 && attrs.flags & attr_top_level))
        return false;
    // A tile is noted as offset 0 of its block. That can't be confused with a record, as
    // is_tile_block turns down blocks of records.
    const auto tile_is_good = [&](int32_t block) {
        return block == no_block || (is_tile_block(file, block) && seen.insert({block, 0}).second);
    };
    // parse_attrs gave the members just their places; this fills in the rest, and the first bad
    // one ends it.
    return std::ranges::all_of(attrs.tiles, tile_is_good) &&
           std::ranges::all_of(attrs.members, [&](FloaterAttrs& member) { return read_tree(file, member, depth + 1, seen); });
}

// One bad tile or member anywhere in the tree makes the whole item unreadable.
std::optional<FloaterAttrs> read_item(const AttrFile& file, AttrRef place)
{
    FloaterAttrs attrs;
    attrs.place = place;
    std::set<AttrRef> seen;
    return read_tree(file, attrs, 1, seen) ? std::optional(std::move(attrs)) : std::nullopt;
}

// Damaged items are listed too, so that they can be deleted.
void list_items(AttrFile& file)
{
    file.items.clear();
    for (const AttrRef place : find_attr_records(file, floater_tag)) {
        FloaterAttrs attrs;
        // The result is ignored on purpose: when a later check fails, the flags and name read
        // before it are still there to list.
        if (const auto data = read_attr_record(file, place, floater_tag))
            parse_attrs(*data, attrs);
        // Members lack this flag and are not listed. A preview reference that doesn't lead to a
        // preview record is replaced by none.
        if (attrs.flags & attr_top_level)
            file.items.push_back({attrs.name, place,
                                  has_attr_record(file, attrs.preview, preview_tag) ? attrs.preview : AttrRef{}});
    }
}

// Frees what the record refers to.
void free_parts(AttrFile& file, const FloaterAttrs& attrs)
{
    // Works from the attributes in memory, so it doesn't matter that the records they came from
    // are already freed. The record of `attrs` itself is left to the caller.
    for (const FloaterAttrs& member : attrs.members) {
        free_attr_record(file, member.place);
        free_parts(file, member);
    }
    for (const AttrRef place : {attrs.outlines, attrs.preview, attrs.further})
        if (place && !has_attr_record(file, place, floater_tag))
            free_attr_record(file, place);
    for (const int32_t block : attrs.tiles)
        free_attr_block(file, block);
}

// The parts of a damaged item can't be trusted to be its own, and stay.
bool delete_floater_record(AttrFile& file, AttrRef place)
{
    // Read before the record is freed, because it alone tells which parts belong to it.
    const std::optional<FloaterAttrs> attrs = read_item(file, place);
    // Flushing before the parts are freed means that a crash in between leaves unused space, and
    // not a record whose tiles may hold something else.
    if (!free_attr_record(file, place) || !flush_attr_file(file))
        return false;
    if (attrs)
        free_parts(file, *attrs);
    return true;
}

bool store_tiles(AttrFile& file, const NewRecord& record, std::vector<int32_t>& blocks)
{
    // Getting the space first lets a lack of it show before a tile is written.
    if (!reserve_free_blocks(file, uint32_t(std::ranges::count(record.painted, true))))
        return false;
    const auto bytes = std::make_unique<std::array<uint8_t, attr_tile_bytes>>();
    for (size_t tile = 0; tile < record.painted.size(); ++tile) {
        // The block goes into the list before it is filled, so that after a failure the caller can
        // free it.
        const int32_t block = blocks.emplace_back(record.painted[tile] ? alloc_attr_block(file) : no_block);
        if (record.painted[tile] &&
            (block == no_block || !record.read_tile(tile, *bytes) || !write_tile_block(file, block, *bytes)))
            return false;
    }
    return true;
}

// On failure `stored` tells the parts that are to be freed again.
bool store_tree(AttrFile& file, const NewRecord& record, FloaterAttrs& stored, int depth)
{
    stored = record.attrs;
    // The attributes may be copied from another file, where these references point to other
    // things; left in, they would be freed here on failure.
    stored.outlines = stored.preview = stored.further = stored.place = {};
    stored.tiles.clear();
    stored.members.clear();
    if (depth >= max_walk_levels || (stored.flags & attr_group && record.members.empty()))
        return false;                   // it couldn't be read again
    // The member joins the tree before it is stored, so a half-stored one is also found by
    // free_parts.
    for (const NewRecord& member : record.members)
        if (!store_tree(file, member, stored.members.emplace_back(), depth + 1))
            return false;
    // Empty data counts as success and leaves the reference at none.
    const auto add = [&](const std::vector<uint8_t>& data, uint32_t tag, AttrRef& place) {
        return data.empty() || bool(place = add_attr_record(file, data, tag));
    };
    // The record comes last, since its bytes contain the references that the calls before it fill
    // in.
    return store_tiles(file, record, stored.tiles) && add(record.preview, preview_tag, stored.preview) &&
           add(record.outlines, packed_friskets_tag, stored.outlines) && add(attrs_bytes(stored), floater_tag, stored.place);
}

bool finish_changes(AttrFile& file, bool good, int message)
{
    list_items(file);
    file.header.items = uint32_t(file.items.size());
    // `good` is tested last so that the header is written even after a failed change, which may
    // have taken or freed blocks.
    good = !file.read_only && write_attr_header(file) && flush_attr_file(file) && good;
    if (!good)
        show_library_failure(message, file.spec);
    return good;
}

bool may_change(AttrFile& file)
{
    const bool may = begin_attr_changes(file);
    // Renewing empties the list. It is filled again even if the file can't be changed, so that
    // names can still be found.
    if (file.items.empty())
        list_items(file);
    if (!may)
        show_library_failure(library_not_changed, file.spec);
    return may;
}

NewRecord record_to_copy(const AttrFile& file, const FloaterAttrs& attrs)
{
    NewRecord record;
    record.attrs = attrs;
    // A preview or outlines that can't be read are copied as none.
    record.preview = read_attr_record(file, attrs.preview, preview_tag).value_or(record.preview);
    record.outlines = read_attr_record(file, attrs.outlines, packed_friskets_tag).value_or(record.outlines);
    for (const int32_t block : attrs.tiles)
        record.painted.push_back(block != no_block);
    // Refers to `file` and `attrs`, which must outlive the record. store_tiles asks just for
    // painted tiles, so no_block doesn't get here.
    record.read_tile = [&](size_t tile, auto bytes) { return read_tile_block(file, attrs.tiles[tile], bytes); };
    for (const FloaterAttrs& member : attrs.members)
        record.members.push_back(record_to_copy(file, member));
    return record;
}

}  // namespace

std::shared_ptr<AttrFile> open_item_file(const FileSpec& spec, uint32_t type)
{
    const std::shared_ptr<AttrFile> file = open_attr_file(spec, type);
    // A file that someone else already holds usually comes with its list.
    if (file && file->items.empty())
        list_items(*file);
    return file;
}

bool renew_item_file(AttrFile& file)
{
    const bool renewed = renew_attr_file(file);
    if (renewed)
        list_items(file);
    return renewed;
}

// The first of several items with the same name wins. The pointer holds until the list is rebuilt.
const AttrItem* find_item_ref(const AttrFile& file, std::string_view name)
{
    const auto found = std::ranges::find(file.items, name, &AttrItem::name);
    return found == file.items.end() ? nullptr : &*found;
}

// Gives nothing both for a name that isn't listed and for a damaged item.
std::optional<FloaterAttrs> find_item_record(const AttrFile& file, std::string_view name)
{
    const AttrItem* item = find_item_ref(file, name);
    return item ? read_item(file, item->place) : std::nullopt;
}

// Cuts off the outermost pixels, which leaves 30 x 30: the first icon pixel is number 33 of the
// preview, at byte 132. The first of the four bytes is dropped. Null if the preview is missing or
// too short.
std::unique_ptr<Pic> read_item_preview(const AttrFile& file, const AttrItem& item)
{
    constexpr int side = item_preview_side - 2;
    const auto data = read_attr_record(file, item.preview, preview_tag);
    std::unique_ptr<Pic> icon = data && data->size() >= 4 * item_preview_side * item_preview_side ? new_pic(side, side) : nullptr;
    for (int i = 0; icon && i < side * side; ++i) {
        const uint8_t* pixel = &(*data)[size_t(4 * ((i / side + 1) * item_preview_side + i % side + 1))];
        icon->pixels[size_t(i)] = uint32_t(pixel[1] << 16 | pixel[2] << 8 | pixel[3]);
    }
    return icon;
}

bool store_attr_item(AttrFile& file, const NewRecord& item)
{
    if (!may_change(file))
        return false;
    FloaterAttrs stored;
    if (!store_tree(file, item, stored, 1)) {
        // The top record is stored last, so after a failure there are just parts to free.
        free_parts(file, stored);
        return finish_changes(file, false, item_not_stored);
    }
    // The list hasn't been rebuilt since the new record was added, so this can find only the old
    // item.
    const AttrItem* old = find_item_ref(file, item.attrs.name);
    // Flushing first puts the new item on disk before the old one goes.
    return finish_changes(file, flush_attr_file(file) && (!old || delete_floater_record(file, old->place)), item_not_stored);
}

bool copy_attr_item(const AttrFile& from, AttrFile& to, std::string_view name)
{
    const std::optional<FloaterAttrs> attrs = find_item_record(from, name);
    if (!attrs)
        show_message_with(item_is_damaged, name);
    return attrs && store_attr_item(to, record_to_copy(from, *attrs));
}

bool rename_attr_item(AttrFile& file, std::string_view name, std::string_view new_name)
{
    if (!may_change(file))
        return false;
    // Both pointers are equal when an item is renamed to its own name, which is allowed.
    const AttrItem *item = find_item_ref(file, name), *namesake = find_item_ref(file, new_name);
    if (namesake && namesake != item)
        show_message_with(item_name_is_taken, new_name);
    if (!item || (namesake && namesake != item))
        return false;
    ByteWriter start{read_attr_record(file, item->place, floater_tag).value_or(std::vector<uint8_t>{})};
    // Must be tested before the resize, which would pad a short record with zeros and hide that it
    // is damaged.
    const bool whole = start.bytes.size() >= name_offset + name_size;
    start.bytes.resize(name_offset);
    write_counted_string(start, new_name, name_size);
    // Overwrites the first 56 + 64 = 120 bytes; what follows the name, such as the list of tiles,
    // stays in place.
    return finish_changes(file, whole && write_record_data(file, item->place, start.bytes), library_not_changed);
}

bool delete_named_item(AttrFile& file, std::string_view name)
{
    if (!may_change(file))
        return false;
    const AttrItem* item = find_item_ref(file, name);
    // A name that isn't there counts as deleted, and nothing is written.
    return !item || finish_changes(file, delete_floater_record(file, item->place), library_not_changed);
}

}  // namespace canvora
