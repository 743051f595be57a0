/*
 * Walks folder trees to find files by name and type, and turns path text into file specs.
 * visit_files does the walking for both searches: it hands each file to a visitor and returns
 * false once the visitor or the user stops it. find_file_in_folder_tree stops at its first match,
 * while scan_folder_files lets the walk run on.
 */
#include "foundation/files/folder_search.h"

#include "foundation/basics/text.h"
#include "foundation/dialogs/messages.h"

#include <algorithm>
#include <filesystem>

namespace canvora {

namespace {

constexpr size_t max_subfolders = 199;

using Visitor = std::function<bool(const FileSpec&, const FileInfo&)>;

bool has_type(const FileInfo& file, std::span<const uint32_t> types)
{
    // An empty list of types matches no file.
    return std::find(types.begin(), types.end(), file.type) != types.end();
}

bool is_folder(const std::string& path)
{
    std::error_code error;
    // With an error_code nothing is thrown: a path that is missing or can't be examined counts as
    // no folder.
    return std::filesystem::is_directory(path, error);
}

bool is_link(const std::string& path)
{
    std::error_code error;
    return std::filesystem::is_symlink(path, error);
}

// The files of a folder, then its subfolders one by one. False once the visitor has said
// so or the user has cancelled.
bool visit_files(int16_t volume, int32_t folder, const Visitor& visit)
{
    std::vector<std::string> subfolders;
    for (const FileInfo& entry : folder_entries(volume, folder)) {
        if (user_cancelled())
            return false;
        const FileSpec spec{volume, folder, entry.name};
        if (!entry.is_folder) {
            if (!visit(spec, entry))
                return false;
        } else if (subfolders.size() < max_subfolders) {
            std::string path = file_path(spec);
            // A link to a folder further up would make the recursion go in circles.
            if (!is_link(path))
                subfolders.push_back(std::move(path) + '/');
        }
    }
    // all_of ends at the first false, so a stop deep in the tree ends the levels above it too.
    return std::all_of(subfolders.begin(), subfolders.end(), [&](const std::string& path) {
        const FileSpec inside = path_to_spec(path);
        return !user_cancelled() && visit_files(inside.volume, inside.folder, visit);
    });
}

}  // namespace

FileSpec file_spec_in_app_folder(std::string_view name)
{
    FileSpec spec = path_to_spec(user_data_folder());
    spec.name = name;
    return spec;
}

FileSpec file_spec_from_path(std::string_view path)
{
    if (path.starts_with('/')) {
        const FileSpec spec = path_to_spec(path);
        // Only the folder has to exist; the file itself may still be about to be created.
        return is_folder(folder_path(spec.volume, spec.folder)) ? spec : FileSpec{0, 0, spec.name};
    }
    std::vector<std::string> parts;
    while (!path.empty()) {
        // At the last part nothing is found, and min turns npos into the length left. Separators
        // in a row give no empty parts: Disk::Art:a becomes Disk, Art and a.
        const size_t end = std::min(path.find_first_of(":\\/"), path.size());
        if (end > 0)
            parts.emplace_back(path.substr(0, end));
        path.remove_prefix(std::min(end + 1, path.size()));
    }
    if (parts.empty())
        return {};
    const std::string name = parts.back();
    // The disk and the folders remain; for a bare name nothing does, and the loop over volumes is
    // left out.
    parts.pop_back();
    if (!parts.empty()) {
        for (const Volume& volume : writable_volumes()) {
            if (!equal_ignoring_case(volume.name, parts.front()))
                continue;
            std::string folder = volume.path;
            // Starts at 1 because volume.path stands in for the disk's name. That path has to end
            // with a separator, as none is put in between.
            for (size_t i = 1; i < parts.size(); ++i)
                folder += parts[i] + '/';
            return is_folder(folder) ? path_to_spec(folder + name) : FileSpec{0, 0, name};
        }
    }
    return file_spec_in_app_folder(name);
}

std::optional<FileSpec> find_file_in_folder_tree(const FileSpec& folder, std::string_view name,
                                                 std::span<const uint32_t> types)
{
    const FileSpec here{folder.volume, folder.folder, std::string(name)};
    if (FileInfo file; mtb_pb_get_file_info(here, file) && !file.is_folder && has_type(file, types))
        return here;
    std::optional<FileSpec> found;
    // The user's own folder comes first, so a file there wins over one of the same name that came
    // with the program.
    for (const std::string& top : {user_data_folder(), program_folder()}) {
        const FileSpec start = path_to_spec(top);
        const bool go_on = visit_files(start.volume, start.folder, [&](const FileSpec& spec, const FileInfo& file) {
            if (has_type(file, types) && equal_ignoring_case(file.name, name))
                found = spec;
            // False at a match ends the walk. When the user cancels, go_on is false as well, but
            // `found` is still empty.
            return !found;
        });
        if (!go_on)
            break;
    }
    return found;
}

void scan_folder_files(int16_t volume, int32_t folder, std::span<const uint32_t> types,
                       const std::function<void(const FileSpec&, const FileInfo&)>& callback)
{
    visit_files(volume, folder, [&](const FileSpec& spec, const FileInfo& file) {
        if (has_type(file, types))
            callback(spec, file);
        // The visitor doesn't stop the walk, so just a cancel can end it early.
        return true;
    });
}

}  // namespace canvora
