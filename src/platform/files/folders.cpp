/*
 * Turns file specs into paths and paths into specs, lists folders, and finds the program's and the
 * user's folders. Each folder that path_to_spec meets gets a number, and the table of numbers only
 * grows, so a number keeps its meaning for the whole run. Reading falls back from the user's data
 * folder to the originals beside the program, and writing copies such an original first. Folder
 * paths are kept resolved and with a final '/', so they can be compared as strings and joined with
 * a name directly.
 */
#include "platform/files/files.h"

#include "foundation/basics/text.h"
#include "platform/files/name_order.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <dirent.h>
#include <filesystem>
#include <map>
#include <pwd.h>
#include <ranges>
#include <sys/stat.h>
#include <unistd.h>

namespace canvora {

namespace {

// Folder number n is entry n - 1. Paths end in '/'.
std::vector<std::string> folders;
// The way back from `folders`. number_folder is the one place that adds to both, which keeps them
// in step.
std::map<std::string, int32_t, std::less<>> folder_numbers;
// Both stay 0 until the default folder is first asked for or set.
int16_t default_volume;
int32_t default_folder;

int32_t number_folder(const std::string& path)
{
    // The first folder gets 1, since 0 stands for the default. The path must come in the form of
    // full_folder_path, or one folder would get two numbers.
    const auto [entry, is_new] = folder_numbers.try_emplace(path, int32_t(folders.size()) + 1);
    if (is_new)
        folders.push_back(path);
    return entry->second;
}

std::string with_slash(std::string path)
{
    if (path.empty() || path.back() != '/')
        path += '/';
    return path;
}

// Resolves links and dots, so that each folder has one number.
std::string full_folder_path(const std::filesystem::path& folder)
{
    // weakly_canonical also accepts a path whose last parts don't exist yet. When resolving fails,
    // the dots are still removed by text alone.
    std::error_code error;
    const auto absolute = std::filesystem::absolute(folder, error);
    const auto resolved = std::filesystem::weakly_canonical(absolute, error);
    return with_slash(error ? absolute.lexically_normal().string() : resolved.string());
}

// The highest folder on the same file system.
std::string top_folder(const std::string& folder)
{
    struct stat info, above;
    std::string top = folder;
    if (stat(top.c_str(), &info) != 0)
        return "/";
    while (top != "/") {
        // The search starts before the final slash: "/media/disk/" has 12 characters, the slash
        // found is at 6, and the parent is "/media/". A change of device there means that `top` is
        // a mount point.
        const std::string parent = top.substr(0, top.rfind('/', top.size() - 2) + 1);
        if (stat(parent.c_str(), &above) != 0 || above.st_dev != info.st_dev)
            break;
        top = parent;
    }
    return top;
}

bool exists(const std::string& path)
{
    struct stat info;
    // lstat doesn't follow links, so a link whose target is gone still counts as a name in use.
    return lstat(path.c_str(), &info) == 0;
}

bool is_file_name(std::string_view name)
{
    // Keeps a spec inside its folder. A zero byte would cut the path short once it is passed to
    // the system.
    return !name.empty() && name != "." && name != ".." && name.find('/') == name.npos && name.find('\0') == name.npos;
}

// The action returns false to stop early. It must copy a name that it wants to keep, since the
// next readdir may overwrite it. "." and ".." are passed on too, and a folder that can't be opened
// has no names.
template <class Action> void for_each_name(const std::string& folder, Action action)
{
    DIR* directory = opendir(folder.c_str());
    if (!directory)
        return;
    while (const dirent* entry = readdir(directory))
        if (!action(std::string_view(entry->d_name)))
            break;
    closedir(directory);
}

// The name as the folder has it: the same, else one that differs only in case. Empty when
// there is none.
std::string name_in_folder(const std::string& folder, const std::string& name)
{
    if (exists(folder + name))
        return name;
    std::string found;
    for_each_name(folder, [&](std::string_view entry) {
        // The first by the alphabet, not by the disk.
        if (equal_ignoring_case(entry, name) && (found.empty() || entry < found))
            found = entry;
        return true;
    });
    return found;
}

std::string home_folder()
{
    if (const char* home = getenv("HOME"); home && home[0] == '/')
        return with_slash(home);
    const passwd* user = getpwuid(getuid());
    return user && user->pw_dir[0] == '/' ? with_slash(user->pw_dir) : "/";
}

// The program's folder under a base that the desktop may move. Made when it is missing.
std::string user_folder(const char* variable, const char* usual)
{
    const char* base = getenv(variable);
    // A relative base is to be ignored.
    const std::string path = (base && base[0] == '/' ? with_slash(base) : home_folder() + usual) + "canvora/";
    // Remembers the resolved path for each unresolved one. Its existence is checked at every call,
    // so a folder deleted during the run is made again.
    static std::map<std::string, std::string> full_paths;
    std::string& full = full_paths[path];
    if (full.empty() || !exists(full)) {
        std::error_code error;
        // The first parent_path only drops the final slash, the second drops "canvora". The base
        // is thus made with the usual rights, and the program's own folder below with 0700.
        std::filesystem::create_directories(std::filesystem::path(path).parent_path().parent_path(), error);
        mkdir(path.c_str(), 0700);
        full = full_folder_path(path);
    }
    return full;
}

bool read_info(const std::string& path, FileInfo& out)
{
    struct stat info;
    if (stat(path.c_str(), &info) != 0)
        return false;
    out.name = path.substr(path.rfind('/') + 1);
    out.is_folder = S_ISDIR(info.st_mode);
    out.size = out.is_folder ? 0 : info.st_size;
    out.type = out.is_folder ? 0 : file_type_from_name(out.name);
    // Only regular files are opened here. 1024 bytes are enough for every test in
    // file_type_from_bytes, of which the drawing test reaches furthest, to byte 526. A shorter
    // file ends with file_end, but its count is right, so the result isn't looked at.
    if (out.type == 0 && S_ISREG(info.st_mode)) {
        std::array<uint8_t, 1024> first{};
        FileRef file;
        if (open_file(path, false, file) == file_good) {
            int64_t count;
            mtb_pb_read(file, 0, first, count);
            mtb_pb_close(file);
            out.type = file_type_from_bytes(std::span(first).first(size_t(count)));
        }
    }
    return true;
}

}  // namespace

std::string folder_path(int16_t volume, int32_t folder)
{
    if (volume == 0 && folder == 0)
        mtb_pb_get_default_dir(volume, folder);
    // A folder number goes before the volume. Volume 3 with folder 0 means folder number 3, which
    // is folders[2].
    const int64_t number = folder != 0 ? folder : volume;
    return number > 0 && number <= int64_t(folders.size()) ? folders[size_t(number - 1)] : std::string();
}

std::string new_file_path(const FileSpec& spec)
{
    const std::string folder = folder_path(spec.volume, spec.folder);
    if (folder.empty() || !is_file_name(spec.name))
        return {};
    // An existing file keeps its own spelling, so saving under another case reaches that file and
    // doesn't make a second one.
    const std::string found = name_in_folder(folder, spec.name);
    return folder + (found.empty() ? spec.name : found);
}

std::string file_path(const FileSpec& spec)
{
    const std::string path = new_file_path(spec);
    // The user's own file wins over an original of the same name. Comparing the strings works
    // because both paths were resolved in the same way.
    if (path.empty() || exists(path) || folder_path(spec.volume, spec.folder) != user_data_folder())
        return path;
    const std::string original = name_in_folder(program_folder(), spec.name);
    return original.empty() ? path : program_folder() + original;
}

std::string writable_file_path(const FileSpec& spec)
{
    const std::string path = file_path(spec);
    const std::string folder = folder_path(spec.volume, spec.folder);
    // A file already in its own folder needs no copy.
    if (path.empty() || path.starts_with(folder))
        return path;
    const std::string copy = folder + path.substr(path.rfind('/') + 1);
    FileRef from, to;
    if (open_file(path, false, from) != file_good)
        return {};
    if (open_replacement(copy, to) != file_good) {
        mtb_pb_close(from);
        return {};
    }
    std::vector<uint8_t> piece(1 << 20);
    FileResult result = file_good;
    // file_end is the good way out. The last read delivers its bytes together with file_end, and
    // they are written before the loop ends: 2.5 MiB take two full pieces and a half one. A failed
    // write needs no check here, since closing the replacement reports it.
    for (int64_t offset = 0; result == file_good;) {
        int64_t count;
        result = mtb_pb_read(from, offset, piece, count);
        mtb_pb_write(to, offset, std::span(piece).first(size_t(count)));
        offset += count;
    }
    mtb_pb_close(from);
    // The reading broke off, so the part copied so far must not appear as the user's file.
    if (result != file_end) {
        discard_file(to);
        return {};
    }
    return mtb_pb_close(to) == file_good ? copy : std::string();
}

FileSpec path_to_spec(std::string_view path)
{
    const size_t slash = path.rfind('/');
    // The slash stays with the folder, so "/x" gives "/" and not an empty path. A name without a
    // slash belongs to the current folder of the process.
    const std::string folder =
        full_folder_path(slash == path.npos ? std::string_view(".") : path.substr(0, slash + 1));
    FileSpec spec;
    spec.name = path.substr(slash == path.npos ? 0 : slash + 1);
    spec.folder = number_folder(folder);
    const int32_t volume = number_folder(top_folder(folder));
    // A number too large for 16 bits becomes 0. The spec still works, because its folder number is
    // at least 1 and folder_path prefers that.
    spec.volume = volume <= INT16_MAX ? int16_t(volume) : int16_t(0);
    return spec;
}

bool same_file(const FileSpec& a, const FileSpec& b)
{
    struct stat first, second;
    return stat(file_path(a).c_str(), &first) == 0 && stat(file_path(b).c_str(), &second) == 0
        && first.st_dev == second.st_dev && first.st_ino == second.st_ino;
}

bool mtb_pb_get_file_info(const FileSpec& spec, FileInfo& out) { return read_info(file_path(spec), out); }

std::vector<FileInfo> folder_entries(int16_t volume, int32_t folder)
{
    const std::string path = folder_path(volume, folder);
    std::vector<FileInfo> entries;
    const auto read_folder = [&](const std::string& from, size_t own_count) {
        for_each_name(from, [&](std::string_view name) {
            const auto same_name = [&](const FileInfo& own) { return equal_ignoring_case(own.name, name); };
            FileInfo info;
            // `own_count` is 0 in the first pass, so nothing is hidden there. In the second it
            // covers the user's entries, which hide originals of the same name in any case;
            // folders beside the program are left out. begin() is taken anew for each name because
            // push_back may move the entries.
            if (!name.starts_with('.') && std::none_of(entries.begin(), entries.begin() + own_count, same_name)
                && read_info(from + std::string(name), info) && (from == path || !info.is_folder))
                entries.push_back(std::move(info));
            return true;
        });
    };
    if (path.empty())
        return entries;
    read_folder(path, 0);
    if (path == user_data_folder())
        read_folder(program_folder(), entries.size());
    // The folded names are made once for each entry, not again in every comparison. Names that
    // fold alike are ordered by their exact bytes, so the listing doesn't depend on the disk.
    std::vector<std::pair<std::string, FileInfo>> named;
    for (FileInfo& entry : entries)
        named.emplace_back(folded_name(entry.name), std::move(entry));
    std::ranges::sort(named, [](const auto& a, const auto& b) {
        const int order = compare_folded_names(a.first, b.first);
        return order != 0 ? order < 0 : a.second.name < b.second.name;
    });
    std::ranges::move(named | std::views::values, entries.begin());
    return entries;
}

std::string last_dialog_folder;

void mtb_pb_get_default_dir(int16_t& volume, int32_t& folder)
{
    if (default_folder == 0) {
        // An empty path stands for the current folder of the process. It is read at the first use
        // only, so a later change of that folder has no effect here.
        const FileSpec start = path_to_spec("");
        default_volume = start.volume;
        default_folder = start.folder;
    }
    volume = default_volume;
    folder = default_folder;
}

void mtb_pb_set_default_dir(int16_t volume, int32_t folder)
{
    // 0 and 0 already means the default folder, so nothing changes and the last dialog folder is
    // kept too.
    if (volume == 0 && folder == 0)
        return;
    const std::string path = folder_path(volume, folder);
    if (path.empty())
        return;
    // Going by way of the path fills in both numbers: when a caller passes a folder's number as
    // `volume` with folder 0, it is stored as the folder, together with the volume it lies on.
    const FileSpec spec = path_to_spec(path);
    default_volume = spec.volume;
    default_folder = spec.folder;
    last_dialog_folder.clear();
}

std::string program_folder()
{
    static const std::string folder = [] {
        std::error_code error;
        // A program at "/opt/x/program" uses "/opt/x/resources/" if that folder exists. Otherwise
        // it is taken as installed, and "/usr/bin/program" leads to "/usr/lib/canvora/".
        const std::filesystem::path program = std::filesystem::read_symlink("/proc/self/exe", error);
        const std::filesystem::path beside = program.parent_path() / "resources";
        return full_folder_path(std::filesystem::is_directory(beside, error)
                                    ? beside : program.parent_path().parent_path() / "lib/canvora");
    }();
    return folder;
}

std::string user_data_folder() { return user_folder("XDG_DATA_HOME", ".local/share/"); }
std::string user_cache_folder() { return user_folder("XDG_CACHE_HOME", ".cache/"); }

}  // namespace canvora
