/*
 * Packs a tree of friskets into one block of bytes and reads it back. A block starts with a tag, a
 * count and a table of offsets from its own start; each record has such a table for its children,
 * whose records follow its points, depth first. The packer writes tables as zeros and fills them
 * in as records are appended. The reader only moves forwards and gives up on the whole block at
 * the first failure. A second pass makes missing polygons from paths, and bounds are computed
 * after that.
 */
#include "selection/outlines/packed_friskets.h"

#include "selection/outlines/frisket_geometry.h"

#include <algorithm>

namespace canvora {

namespace {

// The third word of a record: the number of children, and these bits.
constexpr uint32_t child_count_bits = 0xFFFF, name_bit = 1u << 30, open_bit = 1u << 29, group_bit = 1u << 28;
// Packer and reader share this table. The bits belong to the stored format, so they must stay as
// they are even if the flags get other values in memory, and must not meet the bits above.
constexpr struct { FrisketFlag flag; int bit; } stored_flags[] = {
    {frisket_inverted, 31}, {frisket_path_closed, 27}, {frisket_polygon_stale, 26}, {frisket_active, 25},
    {frisket_excluded, 24}, {frisket_winding, 23}, {frisket_never_hit, 22}, {frisket_reserved, 21},
};
// The short header is three words. The full one adds level, opacity, feather and the number of
// path points, which makes 28 bytes, but the table of children stands between the two parts. A
// path point is its flags and three points, 4 + 3 * 8 = 28.
constexpr size_t short_header_size = 12, header_size = 28, path_point_size = 28, point_size = 8;
constexpr size_t max_block_records = 0xFFFF;
// A small block of wild curves could otherwise ask for gigabytes.
constexpr size_t max_flattened_points = 20'000'000, most_points_of_segment = 512;

// A length byte and the text, padded to whole words: 3 bytes of text take 4, and 6 take 8.
size_t name_field_size(size_t length) { return (length + 4) & ~size_t(3); }

// Packing.

bool has_packed_form(const Frisket& frisket) { return frisket.group || !frisket.polygon.empty() || !frisket.path.empty(); }

void write_point(ByteWriter& out, FixedPoint point)
{
    write_i32(out, point.x);
    write_i32(out, point.y);
}

// Overwrites four bytes that were written before, as an offset is known only when its record
// begins.
void set_word(ByteWriter& out, size_t place, size_t value)
{
    for (size_t i = 0; i < 4; ++i)
        out.bytes[place + i] = uint8_t(value >> (24 - 8 * i));
}

void pack_frisket_record(ByteWriter& out, const Frisket& frisket, Polygons polygons);

// Fills in the table of offsets at `table` while the records are appended.
void pack_records(ByteWriter& out, size_t table, std::span<const Frisket* const> friskets, Polygons polygons)
{
    for (size_t i = 0; i < friskets.size(); ++i) {
        set_word(out, table + 4 * i, out.bytes.size());
        pack_frisket_record(out, *friskets[i], polygons);
    }
}

void pack_frisket_record(ByteWriter& out, const Frisket& frisket, Polygons polygons)
{
    // Chosen before anything is written, as the header needs their count and the size of their
    // table. The limit keeps the count inside its 16 bits.
    std::vector<const Frisket*> children;
    for (const Frisket& child : frisket.children) {
        if (has_packed_form(child) && children.size() < child_count_bits)
            children.push_back(&child);
    }
    // Owns the new points, since `polygon` is only a view and is read until they are written. The
    // frisket itself stays as it is, and its stale flag is stored too.
    Frisket flattened;
    std::span<const FixedPoint> polygon = frisket.polygon;
    const std::span<const PathPoint> path = frisket.path;
    if (frisket.group || (!path.empty() && polygons == Polygons::skip)) {
        polygon = {};
    } else if (!path.empty() && frisket.flags & frisket_polygon_stale) {
        flattened.path = frisket.path;
        flatten_frisket(flattened);
        polygon = flattened.polygon;
    }
    const std::string_view name = cut_text(frisket.name, max_frisket_name);
    const size_t name_size = name.empty() ? 0 : name_field_size(name.size());
    uint32_t bits = uint32_t(children.size()) | (name.empty() ? 0 : name_bit) | (frisket.open ? open_bit : 0) |
                    (frisket.group ? group_bit : 0);
    for (const auto& [flag, bit] : stored_flags)
        bits |= frisket.flags & flag ? 1u << bit : 0;

    const size_t start = out.bytes.size();
    write_u32(out, uint32_t(polygon.size()));
    // Where the polygon begins, written even if it has no points, as the reader tells the layouts
    // apart by it. For a record at 12 with no children, the name "Path 7" and two path points it
    // is 12 + 28 + 0 + 8 + 56 = 104.
    write_u32(out, uint32_t(start + header_size + 4 * children.size() + name_size + path_point_size * path.size()));
    write_u32(out, bits);
    write_zeros(out, 4 * children.size());
    write_i32(out, frisket.group_level);
    write_u32(out, frisket.opacity);
    write_i32(out, frisket.feather);
    write_u32(out, uint32_t(path.size()));
    if (!name.empty())
        write_counted_string(out, name, name_size);
    for (const PathPoint& point : path) {
        write_i32(out, point.flags);
        for (const FixedPoint& part : {point.anchor, point.control1, point.control2})
            write_point(out, part);
    }
    for (const FixedPoint& point : polygon)
        write_point(out, point);
    pack_records(out, start + short_header_size, children, polygons);
}

std::vector<uint8_t> pack_block(std::span<const Frisket* const> friskets, Polygons polygons)
{
    ByteWriter out;
    write_u32(out, packed_friskets_tag);
    write_u32(out, uint32_t(friskets.size()));
    const size_t table = out.bytes.size();
    write_zeros(out, 4 * friskets.size());
    pack_records(out, table, friskets, polygons);
    return std::move(out.bytes);
}

// Unpacking.

// Everything must lie behind what was read before it, so that no offset can lead in a circle.
struct BlockReader {
    std::span<const uint8_t> block;
    ByteReader in;

    size_t position() const { return block.size() - in.rest.size(); }
    bool go_to(size_t offset)
    {
        if (in.failed || offset < position())
            return false;
        skip_bytes(in, offset - position());
        return !in.failed;
    }
};

FixedPoint read_point(ByteReader& in)
{
    const Fixed x = read_i32(in);
    return {x, read_i32(in)};
}

bool read_full_header(ByteReader& in, Frisket& frisket, bool has_name)
{
    frisket.group_level = int16_t(read_i32(in));
    frisket.opacity = uint16_t(read_u32(in));
    frisket.feather = read_i32(in);
    const size_t path_count = read_u32(in);
    if (has_name && !in.rest.empty())
        frisket.name = cut_text(read_counted_string(in, name_field_size(in.rest[0])), max_frisket_name);
    // Checked by division before the resize, so a damaged count can neither overflow nor ask for
    // more points than the bytes left could hold.
    if (in.failed || path_count > in.rest.size() / path_point_size)
        return false;
    frisket.path.resize(path_count);
    // Braces fix the order of the reads from left to right, which the arguments of a call in
    // parentheses would not.
    for (PathPoint& point : frisket.path)
        point = {read_i32(in), read_point(in), read_point(in), read_point(in)};
    return true;
}

bool read_polygon(BlockReader& reader, Frisket& frisket, size_t offset, size_t count)
{
    if (count == 0)
        return true;
    if (!reader.go_to(offset) || count > reader.in.rest.size() / point_size)
        return false;
    frisket.polygon.resize(count);
    for (FixedPoint& point : frisket.polygon)
        point = read_point(reader.in);
    // Scan conversion takes the sides from neighbouring points, so the last point has to repeat
    // the first.
    if (const FixedPoint first = frisket.polygon.front(); frisket.polygon.back() != first)
        frisket.polygon.push_back(first);
    return true;
}

bool unpack_records(BlockReader& reader, std::span<const uint8_t> offsets, FrisketList& out, int level,
                    std::string_view default_name);

bool unpack_frisket_record(BlockReader& reader, Frisket& frisket, int level, std::string_view default_name)
{
    ByteReader& in = reader.in;
    const size_t start = reader.position();
    const size_t polygon_count = read_u32(in), polygon_offset = read_u32(in);
    const uint32_t bits = read_u32(in);
    const std::span<const uint8_t> children = read_bytes(in, 4 * (bits & child_count_bits));
    for (const auto& [flag, bit] : stored_flags)
        frisket.flags |= bits >> bit & 1 ? flag : 0;
    frisket.group = bits & group_bit;
    frisket.open = bits & open_bit;
    // The full header would not fit before points that begin this early. Without children, a
    // record at 12 that has the full header has its points at 40 or later.
    if (polygon_offset < start + header_size + children.size()) {      // the older layout
        frisket.opacity = 0;
        frisket.name = cut_text(default_name, max_frisket_name);
    } else if (!read_full_header(in, frisket, bits & name_bit)) {
        return false;
    }
    if (in.failed || !read_polygon(reader, frisket, polygon_offset, polygon_count))
        return false;
    if (frisket.group) {
        frisket.polygon.clear();
        frisket.path.clear();
    }
    // Only top records can get the default name; children in the older layout stay without one.
    return unpack_records(reader, children, frisket.children, level + 1, {});
}

bool unpack_records(BlockReader& reader, std::span<const uint8_t> offsets, FrisketList& out, int level,
                    std::string_view default_name)
{
    for (ByteReader table{offsets}; !table.rest.empty();) {
        // The limit on levels bounds the recursion that a block can cause. A failure leaves a
        // half-read list in `out`, which `read_packed_friskets` discards.
        if (level > max_frisket_levels || !reader.go_to(read_u32(table)) ||
            !unpack_frisket_record(reader, out.emplace_back(), level, default_name))
            return false;
    }
    return true;
}

// `room` is how many more points may be made.
bool complete_friskets(FrisketList& friskets, bool make_active, size_t& room)
{
    for (Frisket& frisket : friskets) {
        if (frisket.polygon.size() < 2 && !frisket.path.empty()) {
            // Each path point is reckoned as 512 polygon points before any are made: with the
            // whole room of 20,000,000 left, a path may have 39,062 points. Afterwards only what
            // was really made is taken off, and all friskets of the block share the room.
            if (frisket.path.size() > room / most_points_of_segment)
                return false;
            FrisketList children = std::exchange(frisket.children, {});     // they may have polygons of their own
            flatten_frisket(frisket);
            frisket.children = std::move(children);
            room -= frisket.polygon.size() - 1;
        }
        if (make_active)
            frisket.flags = (frisket.flags | frisket_active | frisket_selected) & ~(frisket_excluded | frisket_polygon_stale);
        if (!complete_friskets(frisket.children, make_active, room))
            return false;
    }
    return true;
}

}  // namespace

std::vector<uint8_t> pack_frisket_list(const FrisketList& friskets, uint16_t flags, Polygons polygons)
{
    std::vector<const Frisket*> chosen;
    for (const Frisket& frisket : friskets) {
        // One flagged member is enough for a group, which is then packed with its other members
        // too.
        const bool wanted = !flags || frisket.flags & flags ||
                            (frisket.group && any_frisket_has(frisket.children, FrisketFlag(flags)));
        if (wanted && has_packed_form(frisket) && chosen.size() < max_block_records)
            chosen.push_back(&frisket);
    }
    return pack_block(chosen, polygons);
}

std::vector<uint8_t> pack_frisket(const Frisket& frisket, Polygons polygons)
{
    const Frisket* const one = &frisket;
    // A frisket with nothing to pack gives a block with a count of 0, which `unpack_frisket`
    // refuses.
    return pack_block({&one, has_packed_form(frisket) ? 1u : 0u}, polygons);
}

std::optional<FrisketList> read_packed_friskets(std::span<const uint8_t> block, std::string_view default_name)
{
    BlockReader reader{block, {block}};
    const uint32_t tag = read_u32(reader.in);
    const std::span<const uint8_t> offsets = read_bytes(reader.in, 4 * (read_u32(reader.in) & max_block_records));
    FrisketList friskets;
    if (reader.in.failed || tag != packed_friskets_tag || !unpack_records(reader, offsets, friskets, 1, default_name))
        return std::nullopt;
    return friskets;
}

std::optional<FrisketList> unpack_frisket_list(std::span<const uint8_t> block, bool make_active,
                                               std::string_view default_name)
{
    std::optional<FrisketList> friskets = read_packed_friskets(block, default_name);
    size_t room = max_flattened_points;
    if (!friskets || !complete_friskets(*friskets, make_active, room))
        return std::nullopt;
    update_frisket_list_bounds(*friskets);
    return friskets;
}

std::optional<Frisket> unpack_frisket(std::span<const uint8_t> block)
{
    std::optional<FrisketList> friskets = unpack_frisket_list(block, false);
    if (!friskets || friskets->size() != 1)
        return std::nullopt;
    return std::move(friskets->front());
}

}  // namespace canvora
