/*
 * Finds out about the mounted volumes and where the program can write on them. One caller asks
 * about a single volume by its number; another gathers a list, starting with the volume of the
 * user's cache folder and going on through the kernel's mount table. Both fill their results
 * through read_volume, which asks the system about one path.
 */
#include "platform/files/files.h"

#include <algorithm>
#include <fstream>
#include <sstream>
#include <sys/stat.h>
#include <sys/statvfs.h>
#include <sys/sysmacros.h>
#include <unistd.h>

namespace canvora {

namespace {

struct Mount {
    std::string path, type, source;
};

// Mount points have blanks and the like as \040.
std::string unescaped(const std::string& text)
{
    std::string out;
    for (size_t i = 0; i < text.size(); ++i) {
        // Three octal digits follow the backslash: \040 gives 0 * 64 + 4 * 8 + 0 = 32, a blank. A
        // backslash with fewer than three characters after it is kept as it is.
        if (text[i] == '\\' && i + 3 < text.size()) {
            out += char((text[i + 1] - '0') * 64 + (text[i + 2] - '0') * 8 + (text[i + 3] - '0'));
            i += 3;
        } else {
            out += text[i];
        }
    }
    return out;
}

std::vector<Mount> mounts()
{
    std::vector<Mount> found;
    std::ifstream file("/proc/self/mountinfo");
    for (std::string line; std::getline(file, line);) {
        std::istringstream words(line);
        std::string word;
        // Each pass of the loop below overwrites the path, so the fifth word stays, which is the
        // mount point.
        Mount mount;
        for (int i = 0; i < 5; ++i)
            words >> mount.path;
        while (words >> word && word != "-") {}     // options of any number end with a dash
        words >> mount.type >> mount.source;
        // Only after the line was split: a decoded blank would have cut the path in two.
        mount.path = unescaped(mount.path);
        found.push_back(std::move(mount));
    }
    return found;
}

// Disks and shares, as against the system's own trees and memory.
bool holds_files(const Mount& mount)
{
    constexpr std::string_view shares[] = {"nfs", "nfs4", "cifs", "smb3", "zfs", "fuse.sshfs"};
    return mount.source.starts_with("/dev/") || std::find(std::begin(shares), std::end(shares), mount.type) != std::end(shares);
}

// For a part of a disk, the entry links to a folder inside that of its disk, so the second place
// finds the disk's own flag. Without either file the answer is false, as for a network share.
bool is_removable(dev_t device)
{
    const std::string block = "/sys/dev/block/" + std::to_string(major(device)) + ":" + std::to_string(minor(device));
    for (const char* place : {"/removable", "/../removable"}) {     // a whole disk, or a part of one
        std::ifstream file(block + place);
        int removable = 0;
        if (file >> removable)
            return removable != 0;
    }
    return false;
}

bool read_volume(const std::string& path, Volume& out)
{
    struct statvfs space;
    struct stat info, cache;
    if (statvfs(path.c_str(), &space) != 0 || stat(path.c_str(), &info) != 0)
        return false;
    out.number = path_to_spec(path).volume;
    out.path = folder_path(out.number, 0);
    // "/media/disk/" gives "disk"; "/" leaves nothing and keeps "/" as its name. The max keeps an
    // empty path from wrapping around below zero.
    const std::string without_slash = out.path.substr(0, std::max<size_t>(out.path.size(), 1) - 1);
    out.name = without_slash.empty() ? "/" : without_slash.substr(without_slash.rfind('/') + 1);
    out.removable = is_removable(info.st_dev);
    out.locked = space.f_flag & ST_RDONLY;
    out.free_bytes = int64_t(space.f_bavail) * int64_t(space.f_frsize);

    // On the user's own volume the program writes into its cache, elsewhere at the top.
    const std::string cache_folder = user_cache_folder();
    if (stat(cache_folder.c_str(), &cache) == 0 && cache.st_dev == info.st_dev)
        out.work_folder = cache_folder;
    else
        out.work_folder = access(out.path.c_str(), W_OK) == 0 ? out.path : "";
    return true;
}

}  // namespace

// When this returns false, `out` is unchanged.
bool volume_info(int16_t volume, Volume& out)
{
    const std::string path = folder_path(volume, 0);
    return !path.empty() && read_volume(path, out);
}

std::vector<Volume> writable_volumes()
{
    std::vector<Volume> found;
    std::vector<dev_t> seen;
    const auto add = [&](const std::string& path) {
        struct stat info;
        Volume volume;
        if (stat(path.c_str(), &info) != 0 || !S_ISDIR(info.st_mode)
            || std::find(seen.begin(), seen.end(), info.st_dev) != seen.end())
            return;
        // Keeps a device that is mounted in several places from being listed twice; the cache
        // folder, added first, wins.
        seen.push_back(info.st_dev);
        if (read_volume(path, volume) && !volume.locked && !volume.work_folder.empty())
            found.push_back(std::move(volume));
    };
    add(user_cache_folder());
    for (const Mount& mount : mounts())
        if (holds_files(mount))
            add(mount.path + "/");
    return found;
}

}  // namespace canvora
