/*
 * Turns an image or a group of images into the record tree of a library file, and back. For
 * storing, record_of gathers attributes and packed outlines, but leaves the pixels to a read_tile
 * callback that store_attr_item calls later, so the object must outlive that call. For reading,
 * find_item_record delivers attributes that are already checked, and read_object builds the
 * picture or group from them. The type in the file's header decides what the flags and kind_words
 * mean, so both directions must branch on it alike.
 */
#include "materials/records/item_pictures.h"

#include "brush/nozzles/nozzle.h"
#include "foundation/basics/fixed_math.h"
#include "foundation/dialogs/messages.h"
#include "materials/library_kinds.h"
#include "materials/records/library_items.h"
#include "picture/compositing/sampling.h"
#include "picture/document/object_list.h"
#include "picture/document/picture.h"
#include "picture/pixels/color_math.h"
#include "selection/floating/floating.h"
#include "selection/outlines/frisket_tree.h"
#include "selection/outlines/packed_friskets.h"

#include <algorithm>

namespace canvora {

namespace {

// Serves also as the mask that drops the top byte of a pixel.
constexpr uint32_t white = 0xFFFFFF;
constexpr size_t tile_pixels = attr_tile_bytes / 4;

const Picture* as_image(const Cruiser& object)
{
    return object.kind == ObjectKind::image ? static_cast<const Picture*>(&object) : nullptr;
}

// An image is measured by its pixels, not by its bounds field; a group has just its bounds.
Rect bounds_of(const Cruiser& object) { return as_image(object) ? whole_picture(*as_image(object)) : object.bounds; }

// Storing

uint32_t preview_pixel(const Cruiser& object, int x, int y, Fixed radius, bool masked)
{
    const Picture* image = as_image(object);
    // Anything but an image is cast to a Group here, so callers must pass nothing else.
    if (!image)
        return get_floaters_pixel(static_cast<const Group&>(object), x, y) & white;
    const uint32_t color = average_picture_pixels(*image, x, y, radius) & white;
    if (!masked)
        return color;
    // Times 257 stretches a byte to 16 bits: 128 becomes 32896 and 255 becomes 65535. With an
    // opacity of 65535, a top byte of 0 then gives a weight of 1 below, and one of 255 gives
    // 65535; an inverted mask swaps the two.
    const uint32_t clear = (get_picture_pixel(*image, x, y) >> 24 ^ (image->look.floater_mask_inverted ? 255 : 0)) * 257;
    return mix_pixels(color, white, uint16_t(0xFFFF - (image->look.opacity * (0xFFFF - clear) >> 16))) & white;
}

// Patterns are opaque, and the elements of a nozzle never are.
bool is_masked(const Cruiser& object, uint32_t type)
{
    const Picture* image = as_image(object);
    return type == nozzle_file_type ||
           (type == floater_file_type && image && (image->look.floater_mask_on || !image->selection.friskets.empty()));
}

// Scales the longer side to the full preview and centres the shorter one on white. An object 100
// high and 50 wide gets 32 rows and (32 * 50 + 50) / 100 = 16 columns, which start at column 8. A
// very thin object still gets one row or column.
std::vector<uint32_t> make_item_preview(const Cruiser& object, uint32_t type)
{
    constexpr int side = item_preview_side;
    const bool masked = is_masked(object, type);
    const int height = std::max(rect_height(bounds_of(object)), 1), width = std::max(rect_width(bounds_of(object)), 1);
    const int longer = std::max(height, width);
    const int rows = std::max((side * height + longer / 2) / longer, 1);
    const int columns = std::max((side * width + longer / 2) / longer, 1);
    // Source pixels per preview pixel in 16.16 fixed point: 50 pixels over 16 columns make 3.125.
    // Rounding down keeps the last sample inside the object. A third of the step down is the
    // averaging radius, so larger objects are smoothed more.
    const int64_t step_down = int64_t(height) * fixed_one / rows, step_across = int64_t(width) * fixed_one / columns;
    const NoisePlace noise = noise_place();     // mixing takes from the noise of strokes
    std::vector<uint32_t> pixels(side * side, white);
    for (int row = 0; row < rows; ++row)
        for (int column = 0; column < columns; ++column)
            pixels[size_t((row + (side - rows) / 2) * side + column + (side - columns) / 2)] =
                preview_pixel(object, int(column * step_across >> 16), int(row * step_down >> 16), Fixed(step_down / 3),
                              masked);
    // Without this, making a preview would change how later strokes come out.
    set_noise_place(noise);
    return pixels;
}

// Adds to the record what only images have. The callback set here keeps a reference to the image,
// which must therefore live until the record is stored.
void describe_image(const Picture& image, uint32_t type, NewRecord& record)
{
    FloaterAttrs& attrs = record.attrs;
    attrs.flags |= (image.look.floater_mask_on ? attr_mask_on : 0u) |
                   (image.look.floater_mask_inverted ? attr_mask_inverted : 0u);
    // The limit keeps the whole part within 16.16 fixed point.
    attrs.resolution = uint32_t(real_to_fixed(std::min(image.resolution, 32767.f)));
    attrs.opacity = image.look.opacity;
    attrs.feather = image.selection.feather;
    // The first two words keep the place that record_of put there, except in a pattern, whose
    // tiling takes over the four words.
    attrs.kind_words[2] = image.look.method;
    if (type == pattern_file_type)
        attrs.kind_words = {int16_t(image.tiling.mode), image.tiling.offset, image.tiling.stored[0], image.tiling.stored[1]};
    if (!image.selection.friskets.empty())
        record.outlines = pack_frisket_list(image.selection.friskets, 0, Polygons::keep);
    const int columns = (image.width + tile_side - 1) / tile_side;
    // The order of `painted` must be row by row, because read_tile takes its index apart that way:
    // with 3 columns, index 7 is column 1 of row 2.
    visit_tiles(whole_picture(image), [&](int column, int row, const Rect&) {
        record.painted.push_back(tile_entry(image.image, column, row).has_content);
    });
    record.read_tile = [&image, columns](size_t index, auto bytes) {
        const int column = int(index) % columns, row = int(index) / columns;
        const Tile* tile = load_tile(image.image, column, row);
        // What lies beyond the picture's edge in a tile is left over from its earlier use.
        const size_t height = size_t(image.height - row * tile_side), width = size_t(image.width - column * tile_side);
        // Pixels are stored big-endian, hence the swap. If the tile couldn't be loaded the loop
        // doesn't run, and the false result stops the storing.
        for (size_t i = 0; tile && i < tile_pixels; ++i)
            set_field<uint32_t>(bytes, 4 * i,
                                i / tile_side < height && i % tile_side < width ? __builtin_bswap32(tile->pixels[i]) : 0);
        return tile != nullptr;
    };
}

// What hides a whole item lies on all its members. In the library it begins without, so `keeps_hidden` is false then.
NewRecord record_of(const Cruiser& object, uint32_t type, const Rect& reference, bool keeps_hidden)
{
    NewRecord record;
    record.attrs.name = object.name;
    record.attrs.height = to_coordinate(rect_height(bounds_of(object)));
    record.attrs.width = to_coordinate(rect_width(bounds_of(object)));
    // Nested members get the same reference, so places count from the outermost group and not from
    // the parent: with that group at left 100, a member at 130 stores 30. read_object relies on
    // this and adds no offsets of parents.
    record.attrs.kind_words =
        {to_coordinate(object.bounds.left - reference.left), to_coordinate(object.bounds.top - reference.top)};
    if (const Picture* image = as_image(object)) {
        describe_image(*image, type, record);
        return record;
    }
    record.attrs.flags = attr_group;
    // An object of another kind ends up as a group without members, which store_tree refuses.
    if (object.kind == ObjectKind::group)
        for (const Cruiser& member : list_items<Cruiser>(static_cast<const Group&>(object).objects)) {
            record.members.push_back(record_of(member, type, reference, keeps_hidden));
            record.members.back().attrs.flags |= keeps_hidden && member.flags & object_hidden ? attr_hidden : 0u;
        }
    return record;
}

// Reading. Null comes with `failure` set to the message.

bool read_tiles(const AttrFile& file, const FloaterAttrs& attrs, Picture& image)
{
    const int columns = (image.width + tile_side - 1) / tile_side;
    const auto bytes = std::make_unique<std::array<uint8_t, attr_tile_bytes>>();
    for (int index = 0; index < int(attrs.tiles.size()); ++index) {
        const int32_t block = attrs.tiles[size_t(index)];
        // A tile without content was stored as no block, and stays as new_picture made it.
        if (block == no_block)
            continue;
        // The block is read first, so one that can't be read leaves the picture's tile alone.
        Tile* tile =
            read_tile_block(file, block, *bytes) ? load_tile_to_fill(image.image, index % columns, index / columns) : nullptr;
        if (!tile)
            return false;
        for (size_t i = 0; i < tile_pixels; ++i)
            tile->pixels[i] = __builtin_bswap32(get_field<uint32_t>(*bytes, 4 * i));
    }
    return true;
}

// False means that the outlines couldn't be read or unpacked; read_object then gives up the whole
// image.
bool read_floater_settings(const AttrFile& file, const FloaterAttrs& attrs, Picture& image)
{
    constexpr Fixed most_feather = 1000 * fixed_one;
    image.look = {attrs.kind_words[2], uint16_t(attrs.opacity), (attrs.flags & attr_mask_on) != 0,
                  (attrs.flags & attr_mask_inverted) != 0};
    SelectionState& state = image.selection;
    // The value comes straight from the file and may be out of range, even negative.
    state.feather = std::clamp(attrs.feather, 0, most_feather);
    state.feather_on = state.feather != 0;
    state.selection_bounds = whole_picture(image);
    // A mask without outlines counts as a selection made of pixels.
    state.pixel_selection = image.look.floater_mask_on && !attrs.outlines;
    if (!attrs.outlines)
        return true;
    const auto packed = read_attr_record(file, attrs.outlines, packed_friskets_tag);
    std::optional<FrisketList> outlines = packed ? unpack_frisket_list(*packed, false) : std::nullopt;
    if (!outlines)
        return false;
    state.friskets = std::move(*outlines);
    deselect_all_paths(state.friskets);
    // Worked out from the state, so the feather and the friskets must be set before.
    state.feather_margin = feather_margin_in(whole_picture(image), state);
    return true;
}

// Builds a group by reading its members first. One member that fails makes the whole result null,
// and what was built so far is freed with its owner. `failure` changes only when memory runs out;
// otherwise the caller's message stands.
Owned<Cruiser> read_object(const AttrFile& file, const FloaterAttrs& attrs, int& failure)
{
    if (attrs.flags & attr_group) {
        Owned<Group> group(new Group);
        group->name = cut_text(attrs.name, max_object_name);
        for (const FloaterAttrs& member : attrs.members) {
            Owned<Cruiser> object = read_object(file, member, failure);
            if (!object)
                return nullptr;
            object->flags |= member.flags & attr_hidden ? object_hidden : 0u;
            append_object(*group, std::move(object));
        }
        compute_group_bounds(*group);
        return group;
    }
    Owned<Picture> image = new_picture(attrs.height, attrs.width);
    if (!image) {
        failure = not_enough_memory;
        return nullptr;
    }
    const auto& words = attrs.kind_words;
    // In a top-level record these words may hold tiling or nozzle counts instead of a place, so it
    // goes to 0, 0.
    const int left = attrs.flags & attr_top_level ? 0 : words[0], top = attrs.flags & attr_top_level ? 0 : words[1];
    image->name = cut_text(attrs.name, max_object_name);
    image->bounds = make_rect(top, left, top + attrs.height, left + attrs.width);
    if (file.header.type == pattern_file_type) {
        // An unknown mode in the file falls back to plain tiling.
        const bool shifted = words[0] == int(TilingMode::shifted_rows) || words[0] == int(TilingMode::shifted_columns);
        image->tiling = {true, shifted ? TilingMode(words[0]) : TilingMode::plain, words[1], {words[2], words[3]}};
    }
    // Comparing the sizes catches a place so far out that the bottom or right edge doesn't fit a
    // rectangle's coordinates.
    const bool good = rect_height(image->bounds) == attrs.height && rect_width(image->bounds) == attrs.width &&
                      (file.header.type != floater_file_type || read_floater_settings(file, attrs, *image)) &&
                      read_tiles(file, attrs, *image);
    return good ? std::move(image) : nullptr;
}

// Undoes the packing in write_floater_record: a nozzle's opacity field holds the element's width
// in the upper 16 bits and its height in the lower. Width 40 and height 30 are stored as 40 *
// 65536 + 30 = 2621470.
NozzleSettings nozzle_settings_of(const FloaterAttrs& attrs)
{
    NozzleGrid grid = {attrs.kind_words[3], {1, 1, 1}, int16_t(attrs.opacity), int16_t(attrs.opacity >> 16)};
    // Counts beyond the number of ranks stay 1, and a rank number from the file that is too large
    // or negative can't lead outside the array.
    for (size_t rank = 0; rank < grid.counts.size() && int(rank) < grid.ranks; ++rank)
        grid.counts[rank] = attrs.kind_words[rank];
    return {grid, (attrs.flags & attr_brush_grid) != 0, (attrs.flags & attr_mask_on) != 0};
}

}  // namespace

bool write_floater_record(AttrFile& file, const Cruiser& object, std::string_view name, const NozzleSettings* nozzle_or_null,
                          std::span<const uint32_t> preview)
{
    NewRecord record = record_of(object, file.header.type, as_image(object) ? Rect{} : object.bounds,
                                 !(object.flags & object_hidden));
    FloaterAttrs& attrs = record.attrs;
    attrs.name = name;
    // Assigns the flags instead of adding to them, because a nozzle uses attr_mask_on for
    // add_to_mask and the image's own mask flags must go.
    if (file.header.type == nozzle_file_type && nozzle_or_null) {
        const auto& [grid, use_brush_grid, add_to_mask] = *nozzle_or_null;
        attrs.flags = (add_to_mask ? attr_mask_on : 0u) | (use_brush_grid ? attr_brush_grid : 0u);
        attrs.kind_words = {int16_t(grid.counts[0]), int16_t(grid.counts[1]), int16_t(grid.counts[2]), int16_t(grid.ranks)};
        attrs.opacity = uint32_t(grid.element_width) << 16 | uint16_t(grid.element_height);
    }
    // Has to follow the nozzle's assignment, which would wipe it. Without this flag list_items
    // passes the record over.
    attrs.flags |= attr_top_level;
    ByteWriter out;
    for (const uint32_t pixel : preview.empty() ? make_item_preview(object, file.header.type)
                                                : std::vector(preview.begin(), preview.end()))
        write_u32(out, pixel);
    record.preview = std::move(out.bytes);
    return store_attr_item(file, record);
}

Owned<Cruiser> read_floater_record(const AttrFile& file, std::string_view name)
{
    // Stands for a missing name as well as for damage.
    int failure = item_is_damaged;
    const std::optional<FloaterAttrs> attrs = find_item_record(file, name);
    Owned<Cruiser> object = attrs ? read_object(file, *attrs, failure) : nullptr;
    if (!object)
        show_message_with(failure, name);
    return object;
}

Owned<Picture> read_item_image(const AttrFile& file, std::string_view name, NozzleSettings* nozzle_or_null)
{
    int failure = item_is_damaged;
    const std::optional<FloaterAttrs> attrs = find_item_record(file, name);
    const bool is_image = attrs && !(attrs->flags & attr_group);
    Owned<Picture> image(is_image ? image_of(read_object(file, *attrs, failure).release()) : nullptr);
    if (image && nozzle_or_null) {
        *nozzle_or_null = nozzle_settings_of(*attrs);
        // The caller's settings are already overwritten when the grid doesn't fit, so go by the
        // returned image, not by them.
        if (!nozzle_grid_fits(nozzle_or_null->grid, *image))
            image = nullptr;
    }
    if (!image)
        show_message_with(failure, name);
    return image;
}

}  // namespace canvora
