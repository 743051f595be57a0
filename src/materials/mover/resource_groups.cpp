/*
 * Lists, draws, copies, renames and deletes library items that are made of several resources. A
 * change starts in `parts_of`, which finds an item by name and gathers its resources into families
 * whose ids belong together. Copying and renaming read these with their data through `read_parts`.
 * The new state goes through one ResourceChanges object, which `written` completes or reports as
 * failed. The lookups work on the current resource file, so that file must be set, by a
 * ResFileScope or by the ResourceChanges object, before they are called.
 */
#include "materials/mover/resource_groups.h"

#include "brush/paper/paper_library.h"
#include "brush/saving/resource_changes.h"
#include "brush/settings/brush_library.h"
#include "foundation/dialogs/messages.h"
#include "platform/base/bytes.h"
#include "platform/dialogs/dialogs.h"
#include "selection/library/path_library.h"

#include <algorithm>

namespace canvora {

namespace {

constexpr uint32_t picture_type = type_code("PICT"), brush_icon_type = type_code("QVBI"), variant_type = type_code("QVVG");
constexpr uint32_t built_dabs_type = type_code("PBDF");
constexpr int16_t delete_brush_alert = 49, rename_brush_alert = 50, first_saved_brush = 32, first_added_id = 1024;

struct ItemLayout {
    uint32_t item_type;                 // has the item's name
    uint32_t companion_type;            // has its id
    uint32_t chunk_type = 0;            // these have the ids that follow
};

// An item and its companion have the same id. The chunks of brush looks and scripts take the ids
// right after the item's, so such an item needs a free run of ids.
ItemLayout layout_of(LibraryKind kind)
{
    switch (kind) {
    case LibraryKind::brush: return {picture_type, brush_icon_type};
    case LibraryKind::paper: return {type_code("QVPG"), type_code("QVPI")};
    case LibraryKind::path: return {type_code("QVKT"), type_code("QVPI")};
    case LibraryKind::brush_look: return {type_code("BLKS"), type_code("BSDP"), type_code("BLKC")};
    case LibraryKind::script: return {type_code("RECS"), type_code("SESP"), type_code("RECC")};
    default: return {type_code("LITE"), type_code("LITP")};
    }
}

// The functions down to `parts_of` work on the current file. Data may still be on the disk.

std::vector<Resource*> resources_of(uint32_t type)
{
    std::vector<Resource*> found;
    // With loading off, listing a type reads none of its data; callers load what they need.
    // Loading must be on again before the return.
    mtb_set_res_load(false);
    for (int i = 1, count = mtb_count_resources(type); i <= count; ++i)
        found.push_back(mtb_get_indexed_resource(type, i));
    mtb_set_res_load(true);
    return found;
}

// Names are compared exactly, and of several resources with one name the first in the file's order
// is taken.
Resource* named(uint32_t type, std::string_view name)
{
    const std::vector<Resource*> all = resources_of(type);
    const auto found = std::ranges::find(all, name, &Resource::name);
    return found == all.end() ? nullptr : *found;
}

Resource* numbered(uint32_t type, int id)
{
    mtb_set_res_load(false);
    // Walking up a run of chunks may ask for 32768, which would wrap to a negative id if it were
    // cast unchecked.
    Resource* found = id <= INT16_MAX ? mtb_get_resource(type, int16_t(id)) : nullptr;
    mtb_set_res_load(true);
    return found;
}

// Resources whose ids belong together. The first one leads, and keeps its distance to the others in a copy.
using Family = std::vector<Resource*>;

void add_if_there(Family& family, Resource* resource)
{
    if (resource)
        family.push_back(resource);
}

// A variant's own data names the types of its plug-in resources, which share the variant's id. If
// the data can't be loaded or read, just the two fixed types are looked for.
Family family_of_variant(Resource& variant)
{
    Family family = {&variant};
    std::vector<uint32_t> types = {type_code("PPIC"), built_dabs_type};
    if (const auto settings = mtb_load_resource(variant) ? read_brush_variant(variant.data) : std::nullopt) {
        if (settings->flags & variant_has_brush_plugin)
            types.push_back(settings->brush_plugin.type);
        if (settings->flags & variant_has_floater_plugin)
            types.push_back(settings->floater_plugin.type);
    }
    // A damaged variant may name any type as that of its plug-in.
    for (const uint32_t type : types)
        if (type != picture_type && type != brush_icon_type && !std::ranges::count(family, type, &Resource::type))
            add_if_there(family, numbered(type, variant.id));
    return family;
}

// The item's own family comes first. Empty if there is no such item.
std::vector<Family> parts_of(LibraryKind kind, std::string_view name)
{
    const ItemLayout layout = layout_of(kind);
    Resource* item = named(layout.item_type, name);
    if (!item)
        return {};
    std::vector<Family> parts = {{item}};
    add_if_there(parts[0], numbered(layout.companion_type, item->id));
    // Chunks have no count: the run ends at the first missing id. For a look with id 5 and chunks
    // 6, 7 and 9, chunk 9 is left out.
    for (int id = item->id + 1; layout.chunk_type && numbered(layout.chunk_type, id); ++id)
        parts[0].push_back(numbered(layout.chunk_type, id));
    if (Resource* picture = kind == LibraryKind::brush_look ? named(picture_type, name) : nullptr)
        parts.push_back({picture});
    // A brush can have several variants under its name, and each leads a family of its own.
    // Sorting by id gives these an order that doesn't depend on the file's.
    std::vector<Resource*> variants = kind == LibraryKind::brush ? resources_of(variant_type) : std::vector<Resource*>{};
    std::ranges::sort(variants, {}, &Resource::id);
    for (Resource* variant : variants)
        if (variant->name == name)
            parts.push_back(family_of_variant(*variant));
    return parts;
}

// With their data, so that they outlive changes. Nothing after a message.
std::optional<std::vector<std::vector<Resource>>> read_parts(const ResourceLibrary& library, std::string_view name)
{
    const ResFileScope scope(library.file);
    std::vector<std::vector<Resource>> copies;
    bool good = true;
    for (const Family& family : parts_of(library.kind, name)) {
        copies.emplace_back();
        for (Resource* resource : family) {
            good = mtb_load_resource(*resource) && good;
            copies.back().push_back(*resource);
        }
    }
    // An item that isn't found gives no copies, and so ends with the same message as a damaged
    // one.
    if (good && !copies.empty())
        return copies;
    show_message_with(item_is_damaged, name);
    return {};
}

bool user_agrees(LibraryKind kind, int16_t id, std::string_view name, int16_t alert)
{
    // Only brushes with ids below 32 need the user's consent.
    if (kind != LibraryKind::brush || id >= first_saved_brush)
        return true;
    mtb_set_param_text(name);
    return show_caution_alert(alert) == 1;
}

void remove_parts(ResourceChanges& changes, const std::vector<Family>& parts)
{
    // In a damaged library two variants may have one id, and so share resources: none is looked at once the first is gone.
    std::vector<std::pair<uint32_t, int16_t>> keys;
    for (const Family& family : parts)
        for (const Resource* resource : family)
            keys.emplace_back(resource->type, resource->id);
    for (const auto& [type, id] : keys)
        changes.remove(type, id);
}

// Returns the id for the family's first resource in the current file: after all others of these types if
// there is room, else in the first gap. -1 if there is none.
int free_id(const std::vector<Resource>& family, uint32_t chunk_type, int lowest)
{
    std::vector<int> taken;
    // The span is the distance from the leading id to the highest: 2 for ids 10, 11 and 12. The
    // last id of the family must not exceed 32767.
    int span = 0;
    for (const Resource& resource : family)
        span = std::max(span, resource.id - family[0].id);
    for (const uint32_t type : {family[0].type, chunk_type})
        for (const Resource* other : resources_of(type))
            taken.push_back(other->id);
    std::ranges::sort(taken);
    int id = taken.empty() ? lowest : std::max(lowest, taken.back() + 1);
    if (id + span > INT16_MAX) {
        id = lowest;
        // The sorted ids push the candidate up until a gap is wide enough. With chunks, one more
        // id must be free after the run, or `parts_of` would take a chunk lying there for one of
        // this item's. For a span of 1, a lowest id of 1 and taken ids 1, 2, 5 and 9, the
        // candidate goes to 2, 3 and 6, and stays there because 6 to 8 are free.
        for (const int other : taken)
            if (other >= id && other <= id + span + (chunk_type != 0))
                id = other + 1;
    }
    return id + span <= INT16_MAX ? id : -1;
}

bool written(ResourceChanges& changes, ResFile file)
{
    const bool good = changes.write();
    if (!good)
        show_library_failure(library_not_changed, path_to_spec(res_file_path(file)));
    return good;
}

// Icons and thumbnails hold a rectangle and its pixels.
std::unique_ptr<Pic> pic_of(Resource* resource)
{
    if (!resource || !mtb_load_resource(*resource))
        return nullptr;
    // The third and fourth 16-bit fields are taken as height and width, so the rectangle must
    // begin at 0, 0. Pixels follow from byte 8, four bytes each: a 32 by 32 icon needs 8 + 4096 =
    // 4104 bytes, and with fewer the result is null.
    const int height = get_field<int16_t>(resource->data, 4), width = get_field<int16_t>(resource->data, 6);
    const bool fits = height > 0 && width > 0 && resource->data.size() >= 8 + 4 * size_t(height) * size_t(width);
    std::unique_ptr<Pic> pic = fits ? new_pic(height, width) : nullptr;
    for (size_t i = 0; pic && i < pic->pixels.size(); ++i)
        pic->pixels[i] = get_field<uint32_t>(resource->data, 8 + 4 * i) & 0xFFFFFF;
    return pic;
}

std::unique_ptr<Pic> paper_icon(Resource& paper)
{
    constexpr int side = 30;
    const auto grain = mtb_load_resource(paper) ? read_grain(paper.data, false) : std::nullopt;
    std::unique_ptr<Pic> icon = grain ? new_pic(side, side) : nullptr;
    // The grain is repeated like tiles: if it is 20 wide, column 25 of the icon shows grain column
    // 5. The factor puts the value in all three color bytes, so 0x80 becomes the grey 0x808080.
    for (int i = 0; icon && i < side * side; ++i)
        icon->pixels[size_t(i)] =
            grain->bytes[size_t(i / side % grain->height * grain->width + i % side % grain->width)] * 0x010101u;
    return icon;
}

std::unique_ptr<Pic> path_icon(Resource& path)
{
    constexpr int side = 120;           // scaled down, its edges get smooth
    const auto outlines = mtb_load_resource(path) ? unpack_path(path.data, path.name) : std::nullopt;
    std::unique_ptr<Pic> icon = outlines ? new_pic(side, side) : nullptr;
    // As many pixels are written as the preview has values, so the preview and the icon must have
    // the same side.
    if (icon)
        std::ranges::transform(draw_path_preview(*outlines, side), icon->pixels.begin(),
                               [](uint8_t in) { return in ? 0x303030u : 0xFFFFFFu; });
    return icon;
}

}  // namespace

std::vector<std::string> resource_item_names(const ResourceLibrary& library)
{
    const ResFileScope scope(library.file);
    std::vector<Resource*> items = resources_of(layout_of(library.kind).item_type);
    // Brushes are listed by id, so one that is replaced by a copy, and keeps its id, also keeps
    // its place.
    if (library.kind == LibraryKind::brush)
        std::ranges::sort(items, {}, &Resource::id);
    std::vector<std::string> names;
    for (const Resource* item : items)
        names.push_back(item->name);
    return names;
}

std::unique_ptr<Pic> resource_item_icon(const ResourceLibrary& library, std::string_view name)
{
    const ResFileScope scope(library.file);
    const ItemLayout layout = layout_of(library.kind);
    Resource* item = named(layout.item_type, name);
    if (!item || library.kind == LibraryKind::lighting)
        return nullptr;
    // Papers and paths are drawn from their own data, brushes and looks get an icon made from
    // their picture, and what remains uses the stored companion.
    if (library.kind == LibraryKind::paper || library.kind == LibraryKind::path)
        return library.kind == LibraryKind::paper ? paper_icon(*item) : path_icon(*item);
    if (library.kind != LibraryKind::brush && library.kind != LibraryKind::brush_look)
        return pic_of(numbered(layout.companion_type, item->id));
    // This icon is in no file, so it is marked as loaded: its data is already here.
    Resource icon;
    icon.data = make_brush_icon(brush_picture(library.file, name));
    icon.loaded = true;
    return pic_of(&icon);
}

bool copy_library_resources(const ResourceLibrary& from, std::string_view name, ResFile to)
{
    // The source is read in full first. Once the ResourceChanges object is made, `parts_of` and
    // `free_id` are meant to look in the target file.
    auto parts = read_parts(from, name);
    if (!parts)
        return false;
    const ItemLayout layout = layout_of(from.kind);
    ResourceChanges changes(to);
    const std::vector<Family> old = parts_of(from.kind, name);
    if (!old.empty() && !user_agrees(from.kind, old[0][0]->id, name, delete_brush_alert))
        return false;
    // New items without chunks start at 1024. For the others the comparison itself is the number:
    // 1 for brush looks, 0 for scripts.
    const int lowest = !layout.chunk_type ? first_added_id : from.kind == LibraryKind::brush_look;
    // An item with chunks gets a new run of ids even when it replaces one, since its number of
    // chunks may differ.
    const bool keeps_id = !old.empty() && !layout.chunk_type;
    const int item_id = keeps_id ? old[0][0]->id : free_id(parts->front(), layout.chunk_type, lowest);
    remove_parts(changes, old);
    bool has_ids = true;
    for (std::vector<Resource>& family : *parts) {
        const bool is_item = &family == &parts->front();
        const int id = is_item ? item_id : free_id(family, 0, first_added_id), distance = id - family[0].id;
        // A kept id may be negative, as it comes from the target itself; from `free_id` a negative
        // one means that there is no room. Once a family has no id, nothing more is put and the
        // whole change fails.
        has_ids = has_ids && (id >= 0 || (is_item && keeps_id));
        changes.remove(is_item ? layout.companion_type : built_dabs_type, int16_t(id));     // left by an earlier owner of the id
        // A family moves as a block: ids 5, 6 and 7 with a new first id of 12 have the distance 7
        // and become 12, 13 and 14. Built dabs are left out, so a variant arrives without them.
        for (Resource& resource : family)
            if (has_ids && resource.type != built_dabs_type)
                changes.put(std::move(resource.data), resource.type, int16_t(resource.id + distance), resource.name);
    }
    if (!has_ids)
        changes.fail();
    return written(changes, to);
}

bool delete_library_resources(const ResourceLibrary& library, std::string_view name)
{
    ResourceChanges changes(library.file);
    const std::vector<Family> parts = parts_of(library.kind, name);
    // The question comes before the first removal, so a refusal leaves the item whole.
    if (parts.empty() || !user_agrees(library.kind, parts[0][0]->id, name, delete_brush_alert))
        return false;
    remove_parts(changes, parts);
    return written(changes, library.file);
}

bool rename_library_resources(const ResourceLibrary& library, std::string_view name, std::string_view new_name)
{
    ResourceChanges changes(library.file);
    auto parts = read_parts(library, name);
    if (!parts || !user_agrees(library.kind, parts->front()[0].id, name, rename_brush_alert))
        return false;
    // Just the resources that bear the old name are put again, with the same type and id. Chunks
    // and companions with other names need no change, since they belong to the item by id.
    for (std::vector<Resource>& family : *parts)
        for (Resource& resource : family)
            if (resource.name == name)
                changes.put(std::move(resource.data), resource.type, resource.id, new_name);
    return written(changes, library.file);
}

// The result is empty both when no picture has this name and when it can't be loaded.
std::vector<uint8_t> brush_picture(ResFile library, std::string_view brush)
{
    const ResFileScope scope(library);
    Resource* picture = named(picture_type, brush);
    return picture && mtb_load_resource(*picture) ? picture->data : std::vector<uint8_t>{};
}

bool store_brush_picture(ResFile library, std::string_view brush, std::vector<uint8_t> picture)
{
    ResourceChanges changes(library);
    const Resource* old = named(picture_type, brush);
    if (!old)
        return false;
    // The id is copied because `old` points to the resource that is about to be replaced. The icon
    // must be made before the picture's data is moved away.
    const int16_t id = old->id;
    changes.put(make_brush_icon(picture), brush_icon_type, id, brush);
    changes.put(std::move(picture), picture_type, id, brush);
    return written(changes, library);
}

}  // namespace canvora
