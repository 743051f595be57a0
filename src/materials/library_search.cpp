/*
 * Turns the name of a file that a script gives into a place on the disk. The candidate places are
 * put in order first, then tested one by one, and a folder tree is searched only when they have
 * all failed. The search for a library first gives the name its kind's extension, and the choice
 * of a place for a new item accepts the first file found.
 */
#include "materials/library_search.h"

#include "foundation/basics/text.h"
#include "foundation/files/folder_search.h"
#include "shell/preferences/preferences_file.h"

#include <algorithm>

namespace canvora {

// Other names with a slash are no names of files, and lead nowhere.
static std::string file_of(std::string_view name)
{
    // "/Art/Oak" gives "Oak", while "Art/Oak" stays whole.
    return std::string(name.starts_with('/') ? name.substr(name.rfind('/') + 1) : name);
}

std::optional<FileSpec> find_file_of_script(std::string_view name, std::span<const uint32_t> types, const FileSpec& open,
                                            const HoldsItem& holds, SavedFolder used_last)
{
    const std::string file = file_of(name);
    const auto is_it = [&](const FileSpec& place) {
        FileInfo info;
        // The open library passes without a look at the disk, but `holds` is still asked.
        return (place == open || (mtb_pb_get_file_info(place, info) && !info.is_folder)) && holds(place);
    };
    const FileSpec own = file_spec_in_app_folder(file);
    std::vector<FileSpec> places;
    if (name.starts_with('/'))
        places.push_back(path_to_spec(name));
    if (equal_ignoring_case(file, open.name))
        places.push_back(open);
    if (!open.name.empty() && !equal_ignoring_case(file, preferences_name()))
        places.push_back({open.volume, open.folder, file});
    places.push_back(own);
    const std::vector<FileSpec> used = used_last == SavedFolder::libraries ? library_folders() : std::vector{saved_folder(used_last)};
    for (const FileSpec& folder : used) {
        const FileSpec place = {folder.volume, folder.folder, file};
        // An empty folder is skipped, and a place already listed isn't tested twice.
        if (folder != FileSpec{} && !std::ranges::count(places, place))
            places.push_back(place);
    }
    for (const FileSpec& place : places)
        if (is_it(place))
            return place;
    const std::optional<FileSpec> deeper = find_file_in_folder_tree(own, file, types);
    // The tree may yield a file that failed above, which needs no second test.
    return deeper && !std::ranges::count(places, *deeper) && is_it(*deeper) ? deeper : std::nullopt;
}

std::optional<FileSpec> find_library_of_script(std::string_view name, LibraryKind kind, const FileSpec& open,
                                               const HoldsItem& holds)
{
    const size_t folder = name.starts_with('/') ? name.rfind('/') + 1 : 0;
    // Only the part after the last slash is changed, so the folders of a path stay as they are.
    const std::string file = std::string(name.substr(0, folder)) + library_name_from_script(name.substr(folder), kind);
    return find_file_of_script(file, library_file_types(kind), open, holds);
}

FileSpec library_for_item_of_script(std::string_view name, LibraryKind kind, const FileSpec& open)
{
    const std::string file = library_name_from_script(name, kind);
    const bool is_name = name.find('/') == name.npos;       // a path would let a script write anywhere, and leads nowhere
    if (const auto found = is_name ? find_library_of_script(name, kind, open, [](const FileSpec&) { return true; }) : std::nullopt)
        return *found;
    return open.name.empty() ? file_spec_in_app_folder(file) : FileSpec{open.volume, open.folder, file};
}

}  // namespace canvora
