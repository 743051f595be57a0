/*
 * Packs a variant and its nibs into one block for the library, and reads head and nibs back
 * separately. Packing starts from the variant's record, swapped to big-endian, then appends the
 * nibs and fills in each offset once the place it names is known. Reading follows the same offsets
 * through reader_at, and damage yields an empty result. find_pen_pack looks up the block of a
 * variant to be read.
 */
#include "brush/saving/pen_pack.h"

#include "brush/settings/brush_library.h"
#include "foundation/files/byte_order.h"

#include <algorithm>

// The block is big-endian, in memory too. Offsets count from its start. After the head, which is a variant's
// record, comes a table with the offset of each nib. A nib has a slot for each of its masks, which holds the
// offset of a pointer, which holds the offset of the mask.

namespace canvora {

static constexpr uint32_t variant_type = type_code("QVVG");
static constexpr uint16_t dab_is_packed = 0x02;
static constexpr size_t head_size = 516, nib_count_at = 56, nib_table_at = 58, size_steps_at = 62, angle_steps_at = 64;
// Five 4-byte fields and a 2-byte profile come before the phases, hence 22. 64 slots are enough
// for 8 * 8 phases.
static constexpr size_t nib_phases_at = 22, nib_slots = 64;
// Four 2-byte fields, four of 4 bytes and a 2-byte profile make 26. A row is an offset and a
// count, a run's head three 2-byte fields.
static constexpr size_t mask_head_size = 26, row_size = 6, run_head_size = 6;

// Overwrites bytes that must be there already: 516 in 2 bytes becomes 02 04.
static void set_big_endian(ByteWriter& out, size_t at, size_t value, size_t size = 4)
{
    for (size_t i = 0; i < size; ++i)
        out.bytes[at + i] = uint8_t(value >> 8 * (size - 1 - i));
}

static void skip(ByteWriter& out, size_t size) { out.bytes.resize(out.bytes.size() + size); }

static void pack_mask(ByteWriter& out, const Nib& nib, int index, int16_t tip_profile)
{
    const DabMask& mask = nib.masks[size_t(index)];
    const size_t start = out.bytes.size();
    for (const int16_t field : {mask.height, mask.width, mask.origin_row, mask.origin_column})
        write_i16(out, field);
    const int step = fixed_one / nib.phases;
    // Coverage is counted without its slack, which unpack_mask adds again. With 4 phases, mask 6
    // has the offsets 2/4 and 1/4.
    for (const int32_t field : {int32_t(mask.coverage.size() - run_slack), nib.size, index % nib.phases * step,
                                index / nib.phases * step})
        write_i32(out, field);
    write_i16(out, tip_profile);
    skip(out, size_t(mask.height + 1) * row_size);
    // One entry more than there are rows: the last has no runs and names the end of the mask.
    for (size_t row = 0; row <= size_t(mask.height); ++row) {
        const size_t entry = start + mask_head_size + row * row_size, first = mask.first_runs[row];
        const size_t count = row < size_t(mask.height) ? mask.first_runs[row + 1] - first : 0;
        set_big_endian(out, entry, out.bytes.size() - start);
        set_big_endian(out, entry + 4, count, 2);
        for (const DabRun& run : std::span(mask.runs).subspan(first, count)) {
            // A run's size takes in its head and a pad byte to an even length: 5 pixels give 6 + 5
            // + 1 = 12.
            for (const int field : {int(run_head_size) + run.length + run.length % 2, int(run.column), int(run.length)})
                write_i16(out, int16_t(field));
            write_bytes(out, std::span(mask.coverage).subspan(run.coverage, size_t(run.length)));
            skip(out, size_t(run.length % 2));
        }
    }
}

static void pack_nib(ByteWriter& out, const Nib& nib, int16_t tip_profile)
{
    for (const Fixed field : {nib.size, nib.axes.a, nib.axes.b, nib.axes.c, nib.axes.d})
        write_i32(out, field);
    write_i16(out, tip_profile);
    write_i16(out, int16_t(nib.phases));
    const size_t slots = out.bytes.size(), pointers = slots + 4 * nib_slots;
    // Room for all 64 slots and one pointer per mask: 16 masks take 4 * (64 + 16) = 320 bytes.
    // Slots that aren't used stay 0.
    skip(out, 4 * (nib_slots + nib.masks.size()));
    for (size_t i = 0; i < nib.masks.size(); ++i) {
        set_big_endian(out, slots + 4 * i, pointers + 4 * i);
        set_big_endian(out, pointers + 4 * i, out.bytes.size());
        pack_mask(out, nib, int(i), tip_profile);
    }
}

std::vector<uint8_t> pack_built_variant(BrushVariant variant, const DabSet& set)
{
    variant.dab.flags |= dab_is_packed;
    variant.flags &= uint16_t(~variant_selected);
    ByteWriter out;
    out.bytes = write_brush_variant(variant);
    // Swapped before the offsets and counts go in, as those are written big-endian already.
    swap_resource_bytes(variant_type, 0, out.bytes, true);
    set_big_endian(out, nib_count_at, set.nibs.size(), 2);
    // The table begins right after the head, so with 3 nibs it fills 516 to 527 and the first nib
    // is at 528.
    set_big_endian(out, nib_table_at, head_size);
    set_big_endian(out, size_steps_at, size_t(set.size_steps), 2);
    set_big_endian(out, angle_steps_at, size_t(set.angle_steps), 2);
    skip(out, 4 * set.nibs.size());
    for (size_t i = 0; i < set.nibs.size(); ++i) {
        set_big_endian(out, head_size + 4 * i, out.bytes.size());
        pack_nib(out, set.nibs[i], variant.dab.tip_profile);
    }
    return std::move(out.bytes);
}

std::optional<BrushVariant> unpack_pen_pack_head(std::span<const uint8_t> block)
{
    if (block.size() < head_size)
        return {};
    // A copy, as the swap works in place and the block must stay big-endian.
    std::vector<uint8_t> head(block.begin(), block.begin() + head_size);
    swap_resource_bytes(variant_type, 0, head, false);
    std::optional<BrushVariant> variant = read_brush_variant(head);
    if (!variant || !(variant->dab.flags & dab_is_packed))
        return {};
    variant->dab.flags &= uint16_t(~dab_is_packed);
    return variant;
}

static ByteReader reader_at(std::span<const uint8_t> data, size_t offset)
{
    // An offset at the very end gives an empty reader, one beyond it a reader that has failed.
    return offset <= data.size() ? ByteReader{data.subspan(offset)} : ByteReader{{}, true};
}

// `bytes_left` keeps offsets that all name the same bytes from filling the memory.
static std::optional<DabMask> unpack_mask(ByteReader in, int64_t& bytes_left)
{
    const std::span<const uint8_t> data = in.rest;
    DabMask mask{read_i16(in), read_i16(in), read_i16(in), read_i16(in), {}, {}, {}};
    in = reader_at(data, mask_head_size);
    bytes_left -= int64_t(mask_head_size + row_size * size_t(std::max<int>(mask.height, 0)));
    for (int16_t row = 0; row < mask.height; ++row) {
        mask.first_runs.push_back(uint32_t(mask.runs.size()));
        size_t at = read_u32(in);
        // `end` makes runs come in order without overlap: after column 3, length 4, the next
        // starts at 7 or later. A size of 0 would bring the same run again, which this turns down
        // too.
        for (int count = read_u16(in), end = 0; count > 0; --count) {
            ByteReader run = reader_at(data, at);
            const size_t size = read_u16(run);
            const int16_t column = read_i16(run), length = read_i16(run);
            bytes_left -= int64_t(run_head_size) + length;
            if (column < end || length <= 0 || column + length > mask.width || run.rest.size() < size_t(length) || bytes_left < 0)
                return {};
            mask.runs.push_back({row, column, length, uint32_t(mask.coverage.size())});
            mask.coverage.insert(mask.coverage.end(), run.rest.begin(), run.rest.begin() + length);
            end = column + length;
            at += size;
        }
    }
    mask.first_runs.push_back(uint32_t(mask.runs.size()));
    mask.coverage.resize(mask.coverage.size() + run_slack);
    // This also turns down a mask without rows or columns.
    const bool has_origin = mask.origin_row >= 0 && mask.origin_row < mask.height && mask.origin_column >= 0 &&
                            mask.origin_column < mask.width;
    return in.failed || !has_origin || bytes_left < 0 ? std::nullopt : std::optional(std::move(mask));
}

std::vector<Nib> unpack_pen_pack_nibs(std::span<const uint8_t> block)
{
    ByteReader head = reader_at(block, nib_count_at);
    std::vector<Nib> nibs(read_u16(head));
    ByteReader table = reader_at(block, read_u32(head));
    // One budget for all nibs. Sound blocks stay within it, since each byte counted off is stored
    // once.
    int64_t bytes_left = int64_t(block.size());
    for (Nib& nib : nibs) {
        ByteReader in = reader_at(block, size_t(read_u32(table)) + nib_phases_at);
        nib.phases = read_i16(in);
        // At most 8 * 8 = 64 masks, as many as there are slots.
        if (nib.phases != 1 && nib.phases != 2 && nib.phases != 4 && nib.phases != 8)
            return {};
        for (int i = 0; i < nib.phases * nib.phases; ++i) {
            ByteReader pointer = reader_at(block, read_u32(in));
            std::optional<DabMask> mask = unpack_mask(reader_at(block, read_u32(pointer)), bytes_left);
            if (!mask || table.failed || in.failed || pointer.failed)
                return {};
            nib.masks.push_back(std::move(*mask));
        }
    }
    return nibs;
}

std::span<const uint8_t> find_pen_pack(int16_t id)
{
    const ResFileScope scope(brush_library.resources);
    const Resource* block = mtb_get_resource(built_dabs_type, id);
    return block ? std::span<const uint8_t>(block->data) : std::span<const uint8_t>();
}

}  // namespace canvora
