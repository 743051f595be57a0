#include "fileio/photoshop/layers.h"

#include "foundation/dialogs/messages.h"
#include "picture/document/object_list.h"
#include "platform/base/bytes.h"
#include "platform/files/resources.h"

namespace canvora {

namespace {

constexpr int default_layer_name = 239;
constexpr int transparency_id = -1, mask_id = -2;

constexpr struct { uint32_t key; CompositeMethod method; } blend_keys[] = {
    {type_code("norm"), composite_normal_again},   {type_code("diss"), composite_dissolve},
    {type_code("mul "), composite_multiply_again}, {type_code("scrn"), composite_screen},
    {type_code("over"), composite_overlay},        {type_code("sLit"), composite_soft_light},
    {type_code("hLit"), composite_hard_light},     {type_code("dark"), composite_darken},
    {type_code("lite"), composite_lighten},        {type_code("diff"), composite_difference},
    {type_code("hue "), composite_hue},            {type_code("sat "), composite_saturation},
    {type_code("colr"), composite_color},          {type_code("lum "), composite_luminosity},
};

// Records

struct LayerRecord {
    Layer layer;
    struct ChannelSize {
        int id = 0;
        int64_t bytes = 0;
    };
    std::vector<ChannelSize> channels;
    bool mask_in_use = false;
};

LayerArea read_area(ByteReader& in)
{
    const int64_t top = read_i32(in), left = read_i32(in), bottom = read_i32(in), right = read_i32(in);
    return bottom > top && right > left ? LayerArea{top, left, bottom - top, right - left} : LayerArea{};
}

// The mask, the blending ranges and the name. Whatever follows them is not needed.
void read_extra_data(ByteReader in, LayerRecord& record)
{
    constexpr int mask_switched_off = 2;
    ByteReader mask{read_bytes(in, read_u32(in))};
    record.layer.mask_area = read_area(mask);
    record.layer.clear_outside_mask = read_u8(mask) == 0;
    record.mask_in_use = !(read_u8(mask) & mask_switched_off) && !mask.failed;
    skip_bytes(in, read_u32(in));
    record.layer.name = cut_text(text_from_stored(read_bytes(in, read_u8(in))), max_object_name);
}

bool read_record(BufferedReader& file, LayerRecord& record)
{
    constexpr int hidden_flag = 2;
    constexpr size_t most_extra_read = 4096;
    Layer& layer = record.layer;
    ByteReader head{take_buffered(file, 18)};
    layer.area = read_area(head);
    const size_t count = read_u16(head);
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
    layer.opacity = read_u8(in);
    skip_bytes(in, 1);
    layer.hidden = read_u8(in) & hidden_flag;
    skip_bytes(in, 1);
    const size_t extra_size = read_u32(in);
    const std::span<const uint8_t> extra = peek_buffered(file, std::min(extra_size, most_extra_read));
    read_extra_data({extra.first(std::min(extra.size(), extra_size))}, record);
    skip_buffered(file, int64_t(extra_size));
    return signature == type_code("8BIM");
}

// Leaves the reader behind the layer's data.
Outcome find_layer_channels(BufferedReader& file, int64_t end, int colors, LayerRecord& record)
{
    Layer& layer = record.layer;
    for (const auto& [id, bytes] : record.channels) {
        const int64_t channel_end = buffered_position(file) + bytes;
        if (channel_end > end)
            return damaged_photoshop;
        const bool is_mask = id == mask_id && record.mask_in_use;
        layer.masked |= is_mask;
        const LayerArea& area = is_mask ? layer.mask_area : layer.area;
        std::optional<Channel>* place = is_mask                ? &layer.mask
                                      : id == transparency_id  ? &layer.transparency
                                      : id >= 0 && id < colors ? &layer.colors[id] : nullptr;
        if (place && area.height > 0 && layer.area.height > 0) {
            if (std::max(layer.area.height, layer.area.width) > longest_picture_side)
                return no_memory_for_picture;
            std::vector<Channel> found;
            if (const Outcome failure = find_channels(file, channel_end, 1, area.height, area.width, found))
                return failure;
            *place = std::move(found[0]);
        }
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
    int64_t from = 0, to = 0;
    if (y >= area.top && y < area.top + area.height) {
        const uint8_t* bytes = nullptr;
        for (; next_y <= y; ++next_y)
            bytes = read_channel_row(mask);
        if (!bytes)
            return false;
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
        if (layer.background || (!layer.transparency && !layer.masked))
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
    floater.look.floater_mask_on = layer.transparency || layer.masked;
    floater.look.opacity = uint16_t(layer.opacity * 257);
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
    const int count = read_i16(head);
    layers.composite_has_alpha = count < 0;
    std::vector<LayerRecord> records;
    for (int i = 0; i < std::abs(count); ++i) {
        if (!read_record(file, records.emplace_back()) || buffered_position(file) > end)
            return damaged_photoshop;
    }
    for (LayerRecord& record : records) {
        if (const Outcome failure = find_layer_channels(file, end, colors, record))
            return failure;
        Layer& layer = record.layer;
        layer.background = &record == &records[0] && !layer.transparency;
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
        if (std::min(top, left) < -longest_picture_side || std::max(top + height, left + width) > longest_picture_side)
            return no_memory_for_picture;
        Owned<Picture> floater = layer.background ? nullptr : new_picture(int(height), int(width));
        if (!floater && !layer.background)
            return not_enough_memory;
        RowTarget target = floater ? RowTarget{*floater} : RowTarget{document, int(height), int(width), int(top), int(left)};
        target.progress_from = int(i * 0xFFFF / layers.size());
        target.progress_to = int((i + 1) * 0xFFFF / layers.size());
        if (const Outcome failure = read_pixels(import.reader.file, layer, colors, target))
            return failure;
        if (floater) {
            describe_floater(layer, ++document.counters.floaters, *floater);
            append_object(document, std::move(floater));
        }
    }
    return read_well;
}

}  // namespace canvora
