#pragma once
#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <vector>

// Files by reference and folders by number. A folder number stands for one absolute
// folder for the whole run; stored records keep paths, never numbers.

namespace canvora {

enum FileResult : int16_t {
    file_good = 0, file_disk_full = -34, file_io_error = -36, file_end = -39, file_too_many_open = -42,
    file_not_found = -43, file_busy = -49, file_exists = -48, file_refused = -54,
};

// Where a file lies. `volume` numbers a mounted writable file system, `folder` a folder
// on it; 0 and 0 is the default folder.
struct FileSpec {
    int16_t volume = 0;
    int32_t folder = 0;
    std::string name;       // UTF-8, in full
    bool operator==(const FileSpec&) const = default;
};

using FileRef = int32_t;    // 0 = none

std::string file_path(const FileSpec& spec);            // empty when the folder number is unknown
FileSpec path_to_spec(std::string_view path);           // numbers the folder
std::string folder_path(int16_t volume, int32_t folder);
bool same_file(const FileSpec& a, const FileSpec& b);   // device and inode agree

FileResult mtb_pb_open(const FileSpec& spec, bool writable, FileRef& out);  // never creates
FileResult mtb_pb_create(const FileSpec& spec);                             // an existing name fails
FileResult mtb_pb_delete(const FileSpec& spec);
FileResult mtb_pb_close(FileRef file);

// Moves bytes at `offset` from the start. A short read is file_end with its bytes delivered.
FileResult mtb_pb_read(FileRef file, int64_t offset, std::span<uint8_t> out, int64_t& count);
FileResult mtb_pb_write(FileRef file, int64_t offset, std::span<const uint8_t> bytes);
FileResult mtb_pb_get_eof(FileRef file, int64_t& size);
FileResult mtb_pb_set_eof(FileRef file, int64_t size);  // growing takes the disk space now
FileResult mtb_pb_flush(FileRef file);                  // to the disk itself

struct FileInfo {
    std::string name;
    bool is_folder = false;
    uint32_t type = 0;          // from the extension, else from the first bytes; 0 unknown
    int64_t size = 0;
    uint32_t modified = 0;      // seconds since 1 January 1904
};
bool mtb_pb_get_file_info(const FileSpec& spec, FileInfo& out);
// Sorted by name, hidden files left out.
std::vector<FileInfo> folder_entries(int16_t volume, int32_t folder);

// The default folder of the program, not of the process.
void mtb_pb_get_default_dir(int16_t& volume, int32_t& folder);
void mtb_pb_set_default_dir(int16_t volume, int32_t folder);

// A new file at `path` only when all of it has reached the disk; else the old one stays.
[[nodiscard]] bool replace_file(const std::string& path, std::span<const uint8_t> bytes);

// Read-only resources stand beside the program; preferences, libraries and the session
// files in the user's data folder, the swap file in the cache folder. All end in '/'.
std::string program_folder();
std::string user_data_folder();
std::string user_cache_folder();

struct Volume {
    int16_t number = 0;
    std::string name;           // of its mount point
    std::string path;
    bool removable = false, locked = false;
    int64_t free_bytes = 0;
};
std::vector<Volume> writable_volumes();

struct FileType {
    uint32_t type = 0;
    std::string extension;      // "RIF"
    std::string filter_text;    // "RIFF Files (*.RIF)"
};
void mtb_register_file_types(std::vector<FileType> types);
uint32_t file_type_from_name(std::string_view name);    // any case; 0 when no type has the extension
std::string extension_of_type(uint32_t type);

}  // namespace canvora
