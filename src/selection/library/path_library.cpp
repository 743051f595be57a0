#include "selection/library/path_library.h"

#include "brush/saving/resource_changes.h"
#include "foundation/dialogs/messages.h"
#include "foundation/files/folder_search.h"
#include "materials/library_kinds.h"
#include "palettes/pages/path_page.h"
#include "selection/outlines/packed_friskets.h"
#include "shell/commands/announcements.h"
#include "shell/preferences/preferences.h"

#include <algorithm>
#include <cstring>

namespace canvora {

PathLibrary path_library;

namespace {

constexpr uint32_t path_type = packed_friskets_tag, preview_type = type_code("QVPI");
constexpr int cannot_open_paths = 119, path_not_stored = 732;
constexpr int preview_side = 30;
constexpr int16_t first_added_id = 1024;

ResFile library_resources = no_res_file;

// The next three work on the current resource file.

Resource* find_path(std::string_view name)
{
    Resource* found = mtb_get_named_resource(path_type, name);
    return found && found->file == mtb_current_res_file() ? found : nullptr;
}

std::vector<uint8_t> make_path_preview(std::span<const uint8_t> path, std::string_view name)
{
    const Rect bounds = {0, 0, preview_side, preview_side};
    std::vector<uint8_t> pic(sizeof bounds);
    std::memcpy(pic.data(), &bounds, sizeof bounds);
    for (const uint8_t covered : draw_path_preview(unpack_path(path, name).value_or(FrisketList{}), preview_side))
        pic.insert(pic.end(), sizeof(uint32_t), covered ? 0 : 0xFF);
    return pic;
}

void refresh_path_previews()
{
    for (int i = 1; i <= mtb_count_resources(path_type); ++i) {
        const Resource* path = mtb_get_indexed_resource(path_type, i);
        const Resource* preview = path ? mtb_get_resource(preview_type, path->id) : nullptr;
        if (path && (!preview || preview->name != path->name))
            mtb_add_resource(make_path_preview(path->data, path->name), preview_type, path->id, path->name);
    }
    for (int i = mtb_count_resources(preview_type); i >= 1; --i) {
        Resource* preview = mtb_get_indexed_resource(preview_type, i);
        if (preview && !mtb_get_resource(path_type, preview->id))
            mtb_remove_resource(preview);
    }
}

void list_paths()
{
    {
        const ResFileScope scope(library_resources);
        (void)mtb_renew_res_file(library_resources);
        refresh_path_previews();
        mtb_update_res_file(library_resources);
        path_library.names.clear();
        for (int i = 1; i <= mtb_count_resources(path_type); ++i)
            if (const Resource* path = mtb_get_indexed_resource(path_type, i))
                path_library.names.push_back(path->name);
    }
    const int kept = int(std::ranges::find(path_library.names, path_library.current) - path_library.names.begin());
    path_library.current.clear();
    choose_path(kept < int(path_library.names.size()) ? kept : 0);
    refresh_path_drawer();
}

bool write_path(ResFile file, std::string_view name, std::vector<uint8_t> data, bool replace)
{
    ResourceChanges changes(file);
    const Resource* old = find_path(name);
    if (old && !replace)
        return true;
    int16_t id = old ? old->id : first_added_id;
    while (!old && id < INT16_MAX && mtb_get_resource(path_type, id))
        ++id;
    if (id == INT16_MAX && !old)
        changes.fail();
    changes.put(make_path_preview(data, name), preview_type, id, name);
    changes.put(std::move(data), path_type, id, name);
    return changes.write();
}

}  // namespace

bool open_path_library_file(const FileSpec& file)
{
    const ResFileScope scope(mtb_current_res_file());
    const ResFile opened = open_library_res_file(file, 0);
    if (opened == no_res_file) {
        if (library_resources == no_res_file)
            show_message_with(cannot_open_paths, {}, {}, file.name);
        return false;
    }
    mtb_close_res_file(library_resources);
    library_resources = opened;
    path_library.file = file;
    list_paths();
    return true;
}

void open_default_path_library()
{
    constexpr int own_library = 6;
    (void)open_first_library(general_prefs.path_library, own_library, [](const FileSpec& file) {
        FileInfo info;
        return mtb_pb_get_file_info(path_to_spec(file_path(file)), info) && open_path_library_file(file);
    });
}

void choose_path(int index)
{
    if (index < 0 || index >= int(path_library.names.size()))
        return;
    path_library.current = path_library.names[size_t(index)];
    announce_int("Current Path", index);
}

void follow_new_path_name(std::string_view name, std::string_view new_name)
{
    if (path_library.current == name)
        path_library.current = new_name;
}

std::optional<FrisketList> unpack_path(std::span<const uint8_t> data, std::string_view name)
{
    if (ByteReader tag{data}; read_u32(tag) == packed_friskets_tag)
        return unpack_frisket_list(data, true, name);
    Frisket outline;
    outline.flags = frisket_selected | frisket_active;
    outline.name = cut_text(name, max_frisket_name);
    for (ByteReader in{data}; in.rest.size() >= 8;)
        outline.polygon.push_back({Fixed(read_u32(in)), Fixed(read_u32(in))});
    if (outline.polygon.size() < 2)
        return std::nullopt;
    if (outline.polygon.back() != outline.polygon.front())
        outline.polygon.push_back(outline.polygon.front());
    update_frisket_bounds(outline);
    return FrisketList{std::move(outline)};
}

std::optional<FrisketList> read_path(std::string_view name)
{
    if (library_resources == no_res_file)
        return std::nullopt;
    const ResFileScope scope(library_resources);
    const Resource* path = find_path(name);
    return path ? unpack_path(path->data, name) : std::nullopt;
}

bool write_path_into_file(const std::string& path, std::string_view name, std::vector<uint8_t> data, bool replace)
{
    const ResFileScope scope(mtb_current_res_file());
    // Creating refuses a file that exists and is no library.
    const ResFile opened = mtb_create_res_file(path) ? mtb_open_res_file(path, true) : no_res_file;
    const bool written = opened != no_res_file && write_path(opened, name, std::move(data), replace);
    return mtb_close_res_file(opened) && written;
}

bool add_path_to_library(const FileSpec& file, std::string_view name, std::vector<uint8_t> data, bool replace)
{
    const bool is_open = library_resources != no_res_file && is_same_library(file, path_library.file);
    const bool written = is_open ? write_path(library_resources, name, std::move(data), replace)
                                 : write_path_into_file(writable_file_path(file), name, std::move(data), replace);
    if (!written && is_open)
        show_library_failure(path_not_stored, file);
    else if (!written)
        show_message_with(path_not_stored, file.name);
    if (is_open)
        list_paths();
    return written;
}

}  // namespace canvora
