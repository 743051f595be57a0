/*
 * Keeps each item as a named resource, with its icon as a second resource under the same id and
 * name. Reading finds the item within this one file and converts a copy to the stored form.
 * Writing draws the icon from that form first, which also tests the data, then converts both and
 * hands them over as one set of changes. Since icons can be drawn again from their items, a
 * missing or unreadable one is never an error.
 */
#include "materials/libraries/resource_items.h"

#include "brush/saving/resource_changes.h"
#include "foundation/dialogs/messages.h"
#include "foundation/files/byte_order.h"
#include "platform/base/bytes.h"

#include <algorithm>

namespace canvora {

namespace {

uint32_t icon_type(const ItemFile& library) { return library_icon_type(library.format.kind); }

// By id. Their data may still be on the disk.
std::vector<Resource*> resources_of(const ItemFile& library, uint32_t type)
{
    std::vector<Resource*> found;
    if (library.file == no_res_file)
        return found;
    const ResFileScope scope(library.file);
    // Loading is switched off so that listing doesn't read the data of all items, and must be
    // switched on again afterwards. Indexes of resources start at 1. The sorting is relied on by
    // new_item_id and by the binary searches in update_library_icons.
    mtb_set_res_load(false);
    for (int i = 1, count = mtb_count_resources(type); i <= count; ++i)
        found.push_back(mtb_get_indexed_resource(type, i));
    mtb_set_res_load(true);
    std::ranges::sort(found, {}, &Resource::id);
    return found;
}

Resource* find_item(const ItemFile& library, std::string_view name)
{
    if (library.file == no_res_file)
        return nullptr;
    const ResFileScope scope(library.file);
    mtb_set_res_load(false);
    Resource* found = mtb_get_named_resource(library.format.item_type, name);
    mtb_set_res_load(true);
    // The search by name can end in another open file, so a result from there counts as not found.
    return found && found->file == library.file ? found : nullptr;
}

std::optional<std::vector<uint8_t>> stored_data(Resource* resource)
{
    // Null is accepted, so the result of a search can be passed in directly. The data is copied
    // before the resource is released, and only the copy is converted.
    if (!resource || !mtb_load_resource(*resource))
        return {};
    std::vector<uint8_t> data = resource->data;
    convert_record(resource->type, data, RecordWay::to_disk);
    mtb_release_resource(*resource);
    return data;
}

std::unique_ptr<Pic> draw_icon(const ItemFormat& format, std::span<const uint8_t> data)
{
    const std::unique_ptr<Pic> sample = format.draw_sample(data);
    return sample ? resize_pic(*sample, item_icon_size, item_icon_size) : nullptr;
}

std::vector<uint8_t> write_icon(const Pic& icon)
{
    // Four 16-bit sides in the order top, left, bottom, right, then 32 bits for each pixel.
    // read_icon relies on this order.
    ByteWriter out;
    for (const int16_t side : {icon.bounds.top, icon.bounds.left, icon.bounds.bottom, icon.bounds.right})
        write_i16(out, side);
    for (const uint32_t pixel : icon.pixels)
        write_u32(out, pixel);
    return std::move(out.bytes);
}

std::unique_ptr<Pic> read_icon(std::span<const uint8_t> data)
{
    ByteReader in{data};
    std::unique_ptr<Pic> icon = new_pic(item_icon_size, item_icon_size);
    // The braces matter: they make the four reads happen from left to right, which function
    // arguments would not. An icon of another size is refused, and the caller then draws a new
    // one.
    if (!icon || Rect{read_i16(in), read_i16(in), read_i16(in), read_i16(in)} != icon->bounds)
        return nullptr;
    for (uint32_t& pixel : icon->pixels)
        pixel = read_u32(in) & 0xFFFFFF;
    // Data that is too short shows only here, after all reads, and the half-filled icon is
    // dropped.
    return in.failed ? nullptr : std::move(icon);
}

// After the last one, so that the other items keep their places in the drawer.
int16_t new_item_id(const ItemFile& library)
{
    // Items 1024 and 1030 give 1031. If 32767 is taken, the ids are walked upwards to the first
    // gap: with 1024, 1025, 1027 and 32767, id goes to 1025, then to 1026, and stays there. This
    // works only because the items are sorted by id.
    constexpr int first_id = 1024;
    const std::vector<Resource*> items = resources_of(library, library.format.item_type);
    int id = items.empty() ? first_id : std::max(first_id, items.back()->id + 1);
    if (id > INT16_MAX) {
        id = first_id;
        for (const Resource* item : items)
            id += item->id == id;
    }
    return int16_t(id);
}

bool written(const ItemFile& library, ResourceChanges& changes)
{
    const bool good = changes.write();
    if (!good)
        show_library_failure(library_not_changed, path_to_spec(res_file_path(library.file)));
    return good;
}

std::vector<uint8_t> memory_form(std::vector<uint8_t> data, uint32_t type)
{
    // The vector is taken by value, so the caller's data stays in its stored form.
    convert_record(type, data, RecordWay::to_memory);
    return data;
}

bool write_item(const ItemFile& library, ResourceChanges& changes, int16_t id, std::string_view name,
                const std::optional<std::vector<uint8_t>>& data)
{
    // No data is treated like damaged data. Callers can therefore pass on a failed read, and
    // nothing is put into the changes before both data and icon are known to be good.
    const std::unique_ptr<Pic> icon = data ? draw_icon(library.format, *data) : nullptr;
    if (!icon) {
        show_message_with(item_is_damaged, name);
        return false;
    }
    changes.put(memory_form(*data, library.format.item_type), library.format.item_type, id, name);
    changes.put(memory_form(write_icon(*icon), icon_type(library)), icon_type(library), id, name);
    return written(library, changes);
}

bool write_named_item(const ItemFile& library, std::string_view name, const std::optional<std::vector<uint8_t>>& data)
{
    ResourceChanges changes(library.file);
    const Resource* namesake = find_item(library, name);
    // A namesake's id is used again, so the new data and icon take the place of the old ones and
    // the item keeps its position in the drawer.
    return write_item(library, changes, namesake ? namesake->id : new_item_id(library), name, data);
}

}  // namespace

std::vector<std::string> library_item_names(const ItemFile& library)
{
    std::vector<std::string> names;
    for (const Resource* item : resources_of(library, library.format.item_type))
        names.push_back(item->name);
    return names;
}

bool has_library_item(const ItemFile& library, std::string_view name) { return find_item(library, name) != nullptr; }

std::optional<std::vector<uint8_t>> read_library_item(const ItemFile& library, std::string_view name)
{
    return stored_data(find_item(library, name));
}

std::unique_ptr<Pic> library_item_icon(const ItemFile& library, std::string_view name)
{
    Resource* item = find_item(library, name);
    if (!item)
        return nullptr;
    // A stored icon that is missing or can't be read leads to one drawn from the item's data. That
    // one is only returned, not stored.
    const ResFileScope scope(library.file);
    if (const auto stored = stored_data(mtb_get_resource(icon_type(library), item->id)))
        if (std::unique_ptr<Pic> icon = read_icon(*stored))
            return icon;
    const auto data = stored_data(item);
    return data ? draw_icon(library.format, *data) : nullptr;
}

bool store_library_item(const ItemFile& library, std::string_view name, std::span<const uint8_t> data)
{
    return write_named_item(library, name, std::vector(data.begin(), data.end()));
}

bool copy_library_item(const ItemFile& from, std::string_view name, ResFile to)
{
    // An item that is missing in the source arrives as no data, which ends in the message about a
    // damaged item and leaves the target unchanged.
    return write_named_item({from.format, to}, name, read_library_item(from, name));
}

bool rename_library_item(const ItemFile& library, std::string_view name, std::string_view new_name)
{
    ResourceChanges changes(library.file);
    Resource* item = find_item(library, name);
    // Finding the item itself under the new name is no conflict, so renaming it to the name it has
    // goes through.
    if (const Resource* namesake = find_item(library, new_name); namesake && namesake != item) {
        show_message_with(item_name_is_taken, new_name);
        return false;
    }
    // The id 0 is never written: without an item there is no data either, and write_item refuses
    // that first.
    return write_item(library, changes, item ? item->id : 0, new_name, stored_data(item));
}

bool delete_library_item(const ItemFile& library, std::string_view name)
{
    ResourceChanges changes(library.file);
    const Resource* item = find_item(library, name);
    // An item that is already gone counts as deleted.
    if (!item)
        return true;
    const int16_t id = item->id;
    // Icon and item go in one set of changes, so that neither is left without the other.
    for (const uint32_t type : {icon_type(library), library.format.item_type})
        changes.remove(type, id);
    return written(library, changes);
}

void update_library_icons(const ItemFile& library)
{
    if (!res_file_writable(library.file) || !mtb_renew_res_file(library.file))
        return;
    const ResFileScope scope(library.file);
    const std::vector<Resource*> items = resources_of(library, library.format.item_type);
    std::vector<int16_t> icon_ids;
    bool changed = false;
    for (Resource* icon : resources_of(library, icon_type(library))) {
        // With items 1024 and 1025 and icons 1025 and 1030, icon 1030 is removed here and one for
        // 1024 is drawn below. icon_ids ends up sorted, as the icons come by id, and the next
        // search needs that.
        if (std::ranges::binary_search(items, icon->id, {}, &Resource::id)) {
            icon_ids.push_back(icon->id);
        } else {
            mtb_remove_resource(icon);
            changed = true;
        }
    }
    for (Resource* item : items) {
        // Data is read only for items without an icon. An item that can't be drawn gets none and
        // is tried again at the next call.
        const auto data = std::ranges::binary_search(icon_ids, item->id) ? std::nullopt : stored_data(item);
        if (const std::unique_ptr<Pic> icon = data ? draw_icon(library.format, *data) : nullptr)
            changed |= mtb_add_resource(memory_form(write_icon(*icon), icon_type(library)), icon_type(library), item->id,
                                        item->name) != nullptr;
    }
    if (changed)
        (void)mtb_update_res_file(library.file);    // icons can be drawn again
}

}  // namespace canvora
