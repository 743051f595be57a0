/*
 * Finds the layers of a Photoshop file and later turns their pixels into floaters or canvas.
 * find_layers first reads the records in a row, since the channel data follows behind the last of
 * them, then passes folder settings on to members, and then goes through the data in the same
 * order to note where channels lie. Layers without color or transparency data are dropped there.
 * read_layers works from the noted positions with readers of its own, multiplying transparency and
 * mask into the pixels row by row.
 */
#include "fileio/photoshop/layers.h"

#include "foundation/dialogs/messages.h"
#include "picture/document/object_list.h"
#include "platform/base/bytes.h"
#include "platform/files/resources.h"

namespace canvora {

namespace {

constexpr int default_layer_name = 239;
constexpr int transparency_id = -1, mask_id = -2;

// A key that isn't listed leaves the method that a new picture has.
constexpr struct { uint32_t key; CompositeMethod method; } blend_keys[] = {
    {type_code("norm"), composite_normal_again},   {type_code("diss"), composite_dissolve},
    {type_code("mul "), composite_multiply_again}, {type_code("scrn"), composite_screen},
    {type_code("over"), composite_overlay},        {type_code("sLit"), composite_soft_light},
    {type_code("hLit"), composite_hard_light},     {type_code("dark"), composite_darken},
    {type_code("lite"), composite_lighten},        {type_code("diff"), composite_difference},
    {type_code("hue "), composite_hue},            {type_code("sat "), composite_saturation},
    {type_code("colr"), composite_color},          {type_code("lum "), composite_luminosity},
};

// A folder is stored as a layer behind its members, and a mark in front of the first of them.
enum SectionType : uint32_t { no_section = 0, open_folder = 1, closed_folder = 2, folder_start = 3 };

// Records

struct LayerRecord {
    Layer layer;
    struct ChannelSize {
        int id = 0;
        int64_t bytes = 0;
    };
    std::vector<ChannelSize> channels;
    // Off for a mask that the user switched off; its channel is then passed over.
    bool mask_in_use = false;
    uint32_t section = no_section;
};

// In 64 bits, so that the differences can't overflow. Rows from -10 to 90 give a height of 100; an
// empty or reversed area becomes all zeros, which later steps recognize by its height.
LayerArea read_area(ByteReader& in)
{
    const int64_t top = read_i32(in), left = read_i32(in), bottom = read_i32(in), right = read_i32(in);
    return bottom > top && right > left ? LayerArea{top, left, bottom - top, right - left} : LayerArea{};
}

void read_layer_mask(ByteReader in, LayerRecord& record)
{
    constexpr int mask_switched_off = 2;
    record.layer.mask_area = read_area(in);
    record.layer.clear_outside_mask = read_u8(in) == 0;
    // A layer without a mask has no data here, so the reads fail and the mask counts as unused.
    // The failure is tested after the last read.
    record.mask_in_use = !(read_u8(in) & mask_switched_off) && !in.failed;
}

// The characters as UTF-16, after their number.
std::string read_unicode_name(ByteReader in)
{
    std::string name;
    for (uint32_t left = read_u32(in); left > 0 && !in.rest.empty(); --left) {
        char32_t character = read_u16(in);
        if (character >= 0xD800 && character < 0xDC00 && left > 1) {
            // A pair of surrogates counts as two of the stored units: D83D and DE00 give 0xF600 +
            // 0x10000, which is 1F600.
            character = 0x10000 + ((character & 0x3FF) << 10 | (read_u16(in) & 0x3FF));
            --left;
        }
        if (character != 0)             // some programs count a zero at the end
            append_utf8(name, character);
    }
    return name;
}

// The first bytes of the next `size`, all of which are passed over.
std::vector<uint8_t> take_start(BufferedReader& file, int64_t size)
{
    // Bounds the copy, whatever length a damaged file claims. 1024 bytes still hold a name of 510
    // UTF-16 units behind its count.
    constexpr int64_t most_needed = 1024;
    const size_t count = size_t(std::min(size, most_needed));
    const std::span<const uint8_t> next = peek_buffered(file, count);
    std::vector<uint8_t> bytes(next.begin(), next.begin() + std::ptrdiff_t(std::min(next.size(), count)));
    skip_buffered(file, size);
    return bytes;
}

int64_t read_size(BufferedReader& file)
{
    ByteReader in{take_buffered(file, 4)};
    return read_u32(in);
}

// The mask, the blending ranges, the short name, and blocks of which only two are needed. Some that
// come first may be long.
void read_extra_data(BufferedReader& file, int64_t end, LayerRecord& record)
{
    // The reader views a temporary vector, which lives until the end of this statement.
    read_layer_mask({take_start(file, read_size(file))}, record);
    skip_buffered(file, read_size(file));
    ByteReader name_size{take_buffered(file, 1)};
    const int64_t size = read_u8(name_size);
    // Stays the name unless a block with the Unicode one follows.
    record.layer.name = text_from_stored(take_start(file, size));
    skip_buffered(file, 3 - size % 4);      // with its length byte a multiple of 4
    constexpr int64_t head_size = 12;
    while (end - buffered_position(file) >= head_size) {
        ByteReader head{take_buffered(file, head_size)};
        const uint32_t signature = read_u32(head), key = read_u32(head);
        const int64_t length = read_u32(head);
        // Without a known signature the length can't be relied on. read_record moves to the end of
        // the record anyway.
        if (signature != type_code("8BIM") && signature != type_code("8B64"))
            break;
        const std::vector<uint8_t> data = take_start(file, length + length % 2);
        ByteReader in{data};
        if (key == type_code("luni"))
            record.layer.name = read_unicode_name(in);
        else if (key == type_code("lsct"))
            record.section = read_u32(in);
    }
    record.layer.name = cut_text(record.layer.name, max_object_name);
}

// The reader ends up behind the record, however much of the extra data was understood, so the next
// record can follow directly.
bool read_record(BufferedReader& file, LayerRecord& record)
{
    constexpr int hidden_flag = 2;
    Layer& layer = record.layer;
    ByteReader head{take_buffered(file, 18)};
    layer.area = read_area(head);
    const size_t count = read_u16(head);
    // Six bytes for the id and length of each channel, then 16 that are fixed, from the signature
    // to the length of the extra data.
    ByteReader in{take_buffered(file, 6 * count + 16)};
    if (head.failed || in.rest.empty())
        return false;
    record.channels.resize(count);
    for (auto& [id, bytes] : record.channels) {
        id = read_i16(in);
        bytes = read_u32(in);
    }
    const uint32_t signature = read_u32(in);
    layer.blend_key = read_u32(in);
    // Spreads a byte over 16 bits: 255 becomes 65535, and 128 becomes 32896.
    layer.opacity = uint16_t(read_u8(in) * 257);
    skip_bytes(in, 1);
    layer.hidden = read_u8(in) & hidden_flag;
    skip_bytes(in, 1);
    const int64_t end = buffered_position(file) + read_u32(in);
    read_extra_data(file, end, record);
    seek_buffered(file, end);
    return signature == type_code("8BIM");
}

// What hides or fades a folder does so to all layers in it.
void apply_folders(std::span<LayerRecord> records)
{
    // The open marks, innermost last. A folder's own record comes behind its members and closes
    // the latest mark; with no mark open it changes nothing.
    std::vector<size_t> starts;
    for (size_t i = 0; i < records.size(); ++i) {
        const LayerRecord& record = records[i];
        if (record.section == folder_start)
            starts.push_back(i);
        if ((record.section != open_folder && record.section != closed_folder) || starts.empty())
            continue;
        // Inner folders close first, and their members lie in the range of the outer one too, so
        // the settings of nested folders add up.
        for (LayerRecord& member : records.subspan(starts.back(), i - starts.back())) {
            member.layer.hidden |= record.layer.hidden;
            // Rounded to the nearest: two opacities of 32896 give 16513. The product is formed in
            // 64 bits.
            member.layer.opacity = uint16_t((member.layer.opacity * uint64_t(record.layer.opacity) + 0x7FFF) / 0xFFFF);
        }
        starts.pop_back();
    }
}

// Leaves the reader behind the layer's data.
Outcome find_layer_channels(BufferedReader& file, int64_t end, int colors, LayerRecord& record)
{
    Layer& layer = record.layer;
    for (const auto& [id, bytes] : record.channels) {
        const int64_t channel_end = buffered_position(file) + bytes;
        if (channel_end > end)
            return damaged_photoshop;
        // A mask that isn't in use matches none of the places below, so its data is skipped.
        const bool is_mask = id == mask_id && record.mask_in_use;
        // Set even if the mask's area is empty, as everything outside it may still have to be
        // cleared.
        layer.masked |= is_mask;
        const LayerArea& area = is_mask ? layer.mask_area : layer.area;
        std::optional<Channel>* place = is_mask                ? &layer.mask
                                      : id == transparency_id  ? &layer.transparency
                                      : id >= 0 && id < colors ? &layer.colors[id] : nullptr;
        if (place && area.height > 0 && layer.area.height > 0) {
            // Tested before the rows are looked up, so that an absurd size is told as too large
            // and not as damage.
            if (std::max(layer.area.height, layer.area.width) > longest_picture_side)
                return picture_too_large;
            std::vector<Channel> found;
            // One at a time, because in a layer each channel begins with its own compression.
            if (const Outcome failure = find_channels(file, channel_end, 1, area.height, area.width, found))
                return failure;
            *place = std::move(found[0]);
        }
        // The stored length decides where the next channel begins, not what was read of this one.
        seek_buffered(file, channel_end);
    }
    return read_well;
}

// Pixels

bool read_transparency(ChannelReader& channel, std::span<uint8_t> opacities)
{
    const uint8_t* bytes = channel.channel ? read_channel_row(channel) : nullptr;
    if (bytes)
        std::memcpy(opacities.data(), bytes, opacities.size());
    else
        std::ranges::fill(opacities, 255);
    return bytes || !channel.channel;
}

// Multiplies row `y` of the document by the mask. `next_y` is the row that its reader gives next.
bool apply_mask(const Layer& layer, ChannelReader& mask, int64_t y, int64_t& next_y, std::span<uint8_t> opacities)
{
    const LayerArea& area = layer.mask_area;
    const int64_t shift = area.left - layer.area.left, width = int64_t(opacities.size());
    // For a row above or below the mask both stay 0, so the clearing further down covers the whole
    // row.
    int64_t from = 0, to = 0;
    if (y >= area.top && y < area.top + area.height) {
        const uint8_t* bytes = nullptr;
        // If the mask starts above the layer, its first rows are read and dropped here.
        for (; next_y <= y; ++next_y)
            bytes = read_channel_row(mask);
        if (!bytes)
            return false;
        // With the mask's left at 10, its width 50 and the layer's left at 30, the shift is -20:
        // columns 0 to 29 take mask bytes 20 to 49.
        from = std::clamp<int64_t>(shift, 0, width);
        to = std::clamp<int64_t>(shift + area.width, 0, width);
        for (int64_t x = from; x < to; ++x)
            opacities[size_t(x)] = uint8_t(opacities[size_t(x)] * 257u * (bytes[x - shift] * 257u) >> 24);
    }
    if (layer.clear_outside_mask) {
        std::fill(opacities.begin(), opacities.begin() + from, 0);
        std::fill(opacities.begin() + to, opacities.end(), 0);
    }
    return true;
}

// The readers point to the channels in `layer`, which must stay in place until the rows are
// filled.
Outcome read_pixels(FileRef file, const Layer& layer, int colors, const RowTarget& target)
{
    const auto begin = [&](const std::optional<Channel>& channel) { return begin_channel(file, channel ? &*channel : nullptr); };
    ChannelReader color_readers[] = {begin(layer.colors[0]), begin(layer.colors[1]), begin(layer.colors[2])};
    ChannelReader transparency = begin(layer.transparency), mask = begin(layer.mask);
    std::vector<uint8_t> opacities(size_t(target.width));
    int64_t y = layer.area.top, mask_y = layer.mask_area.top;
    return fill_rows(target, [&](std::span<uint32_t> row) {
        if (!read_color_row(std::span(color_readers).first(size_t(colors)), row))
            return damaged_photoshop;
        // A background has neither transparency nor mask, so its pixels keep what read_color_row
        // gave.
        if (layer.background)
            return read_well;
        if (!read_transparency(transparency, opacities) || (layer.masked && !apply_mask(layer, mask, y++, mask_y, opacities)))
            return damaged_photoshop;
        for (size_t x = 0; x < row.size(); ++x)
            row[x] ^= uint32_t(opacities[x]) << 24;     // 255 becomes the transparency
        return read_well;
    });
}

void describe_floater(const Layer& layer, int number, Picture& floater)
{
    const LayerArea& area = layer.area;
    floater.bounds = make_rect(int(area.top), int(area.left), int(area.top + area.height), int(area.left + area.width));
    floater.name = layer.name;
    if (floater.name.empty())
        floater.name = fill_format(mtb_get_indexed_string(general_strings, default_layer_name), {std::to_string(number)});
    if (layer.hidden)
        floater.flags |= object_hidden;
    // Even with every pixel opaque, a layer with either channel has its mask switched on.
    floater.look.floater_mask_on = layer.transparency || layer.masked;
    floater.look.opacity = layer.opacity;
    for (const auto& [key, method] : blend_keys) {
        if (key == layer.blend_key)
            floater.look.method = method;
    }
    floater.selection.pixel_selection = true;
}

}  // namespace

Outcome find_layers(BufferedReader& file, int64_t end, int colors, Layers& layers)
{
    if (buffered_position(file) == end)
        return read_well;
    ByteReader head{take_buffered(file, 6)};
    if (read_u32(head) == 0)
        return read_well;
    // The sign is a flag for the composite: -3 means three layers, and transparency as the first
    // channel after the composite's colors.
    const int count = read_i16(head);
    layers.composite_has_alpha = count < 0;
    std::vector<LayerRecord> records;
    for (int i = 0; i < std::abs(count); ++i) {
        if (!read_record(file, records.emplace_back()) || buffered_position(file) > end)
            return damaged_photoshop;
    }
    // Before the loop, as the test for a background needs the hidden state and opacity that
    // include the folders.
    apply_folders(records);
    for (LayerRecord& record : records) {
        // Also for folders and empty layers, since the reader has to pass over their data to reach
        // the next layer's.
        if (const Outcome failure = find_layer_channels(file, end, colors, record))
            return failure;
        Layer& layer = record.layer;
        // The rearmost record alone can be the background, and only if it is fully visible.
        layer.background = &record == &records[0] && !layer.transparency && !layer.masked && !layer.hidden
                        && layer.opacity == 0xFFFF;
        if (layer.colors[0] || layer.colors[1] || layer.colors[2] || layer.transparency)
            layers.with_pixels.push_back(std::move(layer));
    }
    return read_well;
}

Outcome read_layers(Import& import, std::span<const Layer> layers, int colors)
{
    Picture& document = *import.document;
    for (size_t i = 0; i < layers.size(); ++i) {
        const Layer& layer = layers[i];
        const auto [top, left, height, width] = layer.area;
        // Bounds the position as well as the size, before the values are narrowed to int.
        if (std::min(top, left) < -longest_picture_side || std::max(top + height, left + width) > longest_picture_side)
            return picture_too_large;
        // A background gets no picture of its own: its rows go straight into the document at the
        // layer's place.
        Owned<Picture> floater = layer.background ? nullptr : new_picture(int(height), int(width));
        if (!floater && !layer.background)
            return not_enough_memory;
        RowTarget target = floater ? RowTarget{*floater} : RowTarget{document, int(height), int(width), int(top), int(left)};
        // Equal shares of the progress: of three layers, the second runs from 21845 to 43690.
        target.progress_from = int(i * 0xFFFF / layers.size());
        target.progress_to = int((i + 1) * 0xFFFF / layers.size());
        if (const Outcome failure = read_pixels(import.reader.file, layer, colors, target))
            return failure;
        if (floater) {
            describe_floater(layer, ++document.counters.floaters, *floater);
            // Appending in file order keeps the stacking from back to front.
            append_object(document, std::move(floater));
        }
    }
    return read_well;
}

}  // namespace canvora
