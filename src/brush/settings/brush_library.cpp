#include "brush/settings/brush_library.h"

#include "brush/dabs/captured_dab.h"
#include "brush/saving/resource_changes.h"
#include "foundation/dialogs/messages.h"
#include "foundation/dialogs/pixmaps.h"
#include "materials/library_kinds.h"
#include "palettes/pages/brush_drawer.h"
#include "platform/base/bytes.h"
#include "platform/drawing/drawing.h"

#include <algorithm>
#include <span>
#include <utility>

namespace canvora {

BrushLibrary brush_library;

namespace {

constexpr uint32_t variant_type = type_code("QVVG"), picture_type = type_code("PICT"), icon_type = type_code("QVBI");
constexpr int no_brushes = 143, library_not_written = 630;
constexpr size_t flags_offset = 450;

// Looks at resources without reading their data.
struct ClosedResources {
    ClosedResources() { mtb_set_res_load(false); }
    ~ClosedResources() { mtb_set_res_load(true); }
};

template <class Action> void for_each_resource(uint32_t type, Action action)
{
    const ClosedResources closed;
    for (int i = 1; i <= mtb_count_resources(type); ++i)
        action(*mtb_get_indexed_resource(type, i));
}

std::optional<BrushVariant> variant_in(Resource* resource)
{
    return resource && mtb_load_resource(*resource) ? read_brush_variant(resource->data) : std::nullopt;
}

// Icons

// Each picture has its icon. Libraries from elsewhere come without them.
void update_icons()
{
    std::vector<int16_t> pictures, icons;
    for_each_resource(picture_type, [&](const Resource& picture) { pictures.push_back(picture.id); });
    for_each_resource(icon_type, [&](const Resource& icon) { icons.push_back(icon.id); });
    for (const int16_t id : pictures) {
        if (std::ranges::find(icons, id) != icons.end())
            continue;
        if (const Resource* picture = mtb_get_resource(picture_type, id))
            mtb_add_resource(make_brush_icon(picture->data), icon_type, id, std::string(picture->name));
    }
    for (const int16_t id : icons) {
        if (std::ranges::find(pictures, id) == pictures.end())
            mtb_remove_resource(mtb_get_resource(icon_type, id));
    }
}

std::vector<std::string> names_of(uint32_t type)
{
    std::vector<std::string> names;
    for_each_resource(type, [&](const Resource& resource) { names.push_back(resource.name); });
    return names;
}

// In the order of their icons. A library that can't be changed may have to do without.
std::vector<std::string> brushes_in_library()
{
    update_icons();
    return names_of(mtb_count_resources(icon_type) > 0 ? icon_type : picture_type);
}

// The current resource file for as long as this lives: the open library, or another one that
// is opened for it.
struct LibraryScope {
    ResFile file = no_res_file;
    bool is_open_one = false;
    ResFileScope before{mtb_current_res_file()};

    LibraryScope(const FileSpec& spec, bool writable)
        : is_open_one(brush_library.resources != no_res_file && is_same_library(spec, brush_library.file))
    {
        file = is_open_one ? brush_library.resources
                           : mtb_open_res_file(writable ? writable_file_path(spec) : file_path(spec), writable);
        mtb_use_res_file(file);
    }
    ~LibraryScope()
    {
        if (!is_open_one)
            mtb_close_res_file(file);
    }
};

bool has_variant(const BrushName& name)
{
    std::vector<int16_t> ids;
    for_each_resource(variant_type, [&](const Resource& variant) {
        if (variant.name == name.brush)
            ids.push_back(variant.id);
    });
    return std::ranges::any_of(ids, [&](int16_t id) {
        const std::optional<BrushVariant> variant = variant_in(mtb_get_resource(variant_type, id));
        return variant && variant->name == name.variant;
    });
}

}  // namespace

std::vector<uint8_t> make_brush_icon(std::span<const uint8_t> picture)
{
    constexpr int icon_side = 30, fine_side = 2 * icon_side;
    std::vector<uint32_t> pixels(fine_side * fine_side, 0xFFFFFF);
    PixMap map;
    set_pixmap_pixels(map, fine_side, fine_side, pixels.data());
    Port port;
    port.map = &map;
    port.port_rect = map.bounds;
    const PortScope scope(&port);
    mtb_draw_picture(picture, map.bounds);

    std::vector<uint8_t> icon(8 + icon_side * icon_side * 4);
    set_field<int16_t>(icon, 4, icon_side);
    set_field<int16_t>(icon, 6, icon_side);
    for (int i = 0; i < icon_side * icon_side; ++i) {
        const uint32_t *upper = &pixels[size_t(i / icon_side * 2 * fine_side + i % icon_side * 2)], *lower = upper + fine_side;
        uint32_t mean = 0;
        for (int shift = 0; shift < 24; shift += 8) {
            const auto level = [shift](uint32_t pixel) { return pixel >> shift & 255; };
            mean |= (level(upper[0]) + level(upper[1]) + level(lower[0]) + level(lower[1]) + 2) / 4 << shift;
        }
        set_field<uint32_t>(icon, size_t(8 + 4 * i), mean);
    }
    return icon;
}

// An empty picture stands for it then. Numbers below are those of old libraries.
void put_missing_brush_picture(ResourceChanges& changes, std::string_view brush)
{
    constexpr int height = 64, width = 65;
    constexpr int16_t last_old = 6999;
    if (std::ranges::count(names_of(picture_type), brush))
        return;
    int16_t id = mtb_unique_id(picture_type);
    while (id > 0 && id <= last_old)
        id = mtb_unique_id(picture_type);
    const std::vector<uint32_t> white(height * width, 0xFFFFFF);
    changes.put(make_stored_picture(white, height, width), picture_type, id, brush);
}

bool open_brush_library_file(const FileSpec& file)
{
    const ResFile opened = open_library_res_file(file);
    if (opened == no_res_file)
        return false;
    ResFileScope scope(opened);
    if (mtb_count_resources(variant_type) == 0) {
        mtb_use_res_file(scope.saved);
        mtb_close_res_file(opened);
        show_message(no_brushes);
        return false;
    }
    close_brush_library();
    brush_library = {file, opened, brushes_in_library()};
    refresh_brush_drawer();
    return true;
}

void close_brush_library()
{
    // A disk that is full now costs only which variants were used last.
    if (brush_library.resources != no_res_file)
        mtb_close_res_file(brush_library.resources);
    brush_library = {};
}

std::vector<LibraryVariant> variants_of_brush(std::string_view brush)
{
    const ResFileScope scope(brush_library.resources);
    std::vector<LibraryVariant> variants;
    for_each_resource(variant_type, [&](Resource& resource) {
        const std::optional<BrushVariant> variant = resource.name == brush ? variant_in(&resource) : std::nullopt;
        if (variant)
            variants.push_back({resource.id, variant->name, !(variant->flags & variant_has_brush_plugin),
                                (variant->flags & variant_selected) != 0});
    });
    std::ranges::sort(variants, {}, &LibraryVariant::id);
    return variants;
}

int find_variant_again(const std::vector<LibraryVariant>& variants, const LibraryVariant& known)
{
    const auto is_same = [&](const LibraryVariant& variant) { return variant.id == known.id && variant.name == known.name; };
    auto found = std::ranges::find_if(variants, is_same);
    if (found == variants.end())
        found = std::ranges::find(variants, known.name, &LibraryVariant::name);
    return found == variants.end() ? -1 : int(found - variants.begin());
}

std::optional<BrushVariant> read_library_variant(int16_t id)
{
    const ResFileScope scope(brush_library.resources);
    return variant_in(mtb_get_resource(variant_type, id));
}

void load_captured_dab(int16_t id)
{
    const ResFileScope scope(brush_library.resources);
    const Resource* resource = mtb_get_resource(captured_dab_type, id);
    take_captured_dab(resource ? unpack_captured_dab(resource->data) : CapturedDab{});
}

void list_library_brushes()
{
    const ResFileScope scope(brush_library.resources);
    (void)mtb_renew_res_file(brush_library.resources);
    brush_library.brushes = brushes_in_library();
    refresh_brush_drawer();
}

void mark_variant_as_used(int16_t id, bool used)
{
    const ResFileScope scope(brush_library.resources);
    Resource* variant = mtb_get_resource(variant_type, id);
    const uint16_t flags = variant ? get_field<uint16_t>(variant->data, flags_offset) : 0;
    const uint16_t wanted = uint16_t(used ? flags | variant_selected : flags & ~variant_selected);
    if (!variant || wanted == flags)
        return;
    set_field<uint16_t>(variant->data, flags_offset, wanted);
    mtb_changed_resource(*variant);
}

bool library_has_variant(const BrushName& name)
{
    const LibraryScope library(name.library, false);
    return library.file != no_res_file && has_variant(name);
}

bool add_library_variant(const BrushName& name, std::vector<uint8_t> data)
{
    const bool is_open = brush_library.resources != no_res_file && is_same_library(name.library, brush_library.file);
    const bool good =
        read_brush_variant(data).has_value() && (is_open || mtb_create_res_file(writable_file_path(name.library)));
    const LibraryScope library(name.library, true);
    ResourceChanges changes(library.file);
    if (good && has_variant(name))
        return true;
    put_missing_brush_picture(changes, name.brush);
    changes.put(std::move(data), variant_type, mtb_unique_id(variant_type), name.brush);
    if (!good)
        changes.fail();
    const bool added = changes.write();
    if (!added && is_open)
        show_library_failure(library_not_written, name.library);
    else if (!added)
        show_message_with(library_not_written, name.library.name);
    if (library.is_open_one) {
        const std::vector<std::string> before = std::exchange(brush_library.brushes, brushes_in_library());
        if (before != brush_library.brushes)
            refresh_brush_drawer();
    }
    return added;
}

}  // namespace canvora
