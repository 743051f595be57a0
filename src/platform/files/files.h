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

// Where a file lies. `volume` is the number of its file system's top folder, `folder` the
// number of its folder; 0 and 0 is the default folder. Any folder's number may also stand
// as `volume` with folder 0.
struct FileSpec {
    int16_t volume = 0;
    int32_t folder = 0;
    std::string name;       // UTF-8, in full; never with a '/'
    bool operator==(const FileSpec&) const = default;
};

using FileRef = int32_t;    // 0 = none

// Names match exactly or, when no file does, in any case. What is missing in the user's
// data folder is looked for beside the program. A file that doesn't exist gets the path it
// would have; an unknown folder or a name that is no plain file name gets none.
std::string file_path(const FileSpec& spec);
// The same for changing the file: an original beside the program is copied to the user's
// data folder first.
std::string writable_file_path(const FileSpec& spec);
std::string new_file_path(const FileSpec& spec);        // never looks beside the program
FileSpec path_to_spec(std::string_view path);           // numbers the folder; "folder/" has an empty name
std::string folder_path(int16_t volume, int32_t folder);    // ends in '/'; empty when unknown
bool same_file(const FileSpec& a, const FileSpec& b);   // device and inode agree

FileResult mtb_pb_open(const FileSpec& spec, bool writable, FileRef& out);  // never creates
FileResult open_file(const std::string& path, bool writable, FileRef& out);
FileResult mtb_pb_create(const FileSpec& spec, bool for_user_only = false); // an existing name fails
FileResult mtb_pb_delete(const FileSpec& spec);
// A new, empty file that takes the place of `path` when it is closed and everything written
// has reached the disk; else, and until then, the old one stays.
FileResult open_replacement(const std::string& path, FileRef& out);
FileResult mtb_pb_close(FileRef file);                  // the reference is gone whatever the result
void discard_file(FileRef file);                        // closes; a replacement is thrown away

// Moves bytes at `offset` from the start. A short read is file_end with its bytes delivered.
FileResult mtb_pb_read(FileRef file, int64_t offset, std::span<uint8_t> out, int64_t& count);
FileResult mtb_pb_write(FileRef file, int64_t offset, std::span<const uint8_t> bytes);
FileResult mtb_pb_get_eof(FileRef file, int64_t& size);
FileResult mtb_pb_set_eof(FileRef file, int64_t size);  // growing takes the disk space now
FileResult mtb_pb_flush(FileRef file);                  // waits until the disk has the data
// Locks the file until it is closed. Returns false when another process has locked it; on a file
// system without locks it succeeds.
[[nodiscard]] bool lock_file(FileRef file);
bool same_open_file(FileRef a, FileRef b);
// What became of an open file at the path under which it was opened. Whoever keeps in memory what it
// read asks before it trusts that; what was written through the reference itself doesn't count.
enum class FileOnDisk { same, overwritten, replaced, gone };    // overwritten: the reference reads the new bytes
FileOnDisk file_on_disk(FileRef file);

struct FileInfo {
    std::string name;
    bool is_folder = false;
    uint32_t type = 0;          // from the extension, else from the first bytes; 0 unknown
    int64_t size = 0;
};
bool mtb_pb_get_file_info(const FileSpec& spec, FileInfo& out);
// Sorted by name, hidden files left out. The user's data folder also shows the originals
// beside the program that it has no copy of.
std::vector<FileInfo> folder_entries(int16_t volume, int32_t folder);

// The default folder of the program, not of the process.
void mtb_pb_get_default_dir(int16_t& volume, int32_t& folder);
void mtb_pb_set_default_dir(int16_t volume, int32_t folder);
// A file dialog begins where the last one ended, unless the default folder was set since.
extern std::string last_dialog_folder;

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
    std::string path;           // of its top folder, ends in '/'
    std::string work_folder;    // where the program may write on it, ends in '/'; empty: nowhere
    bool removable = false, locked = false;
    int64_t free_bytes = 0;
};
std::vector<Volume> writable_volumes();                 // the volume of the user's cache folder first
bool volume_info(int16_t volume, Volume& out);          // of the file system with that folder

// The types of files and their extensions in capital letters.
uint32_t file_type_from_name(std::string_view name);    // any case; 0 when no type has the extension
uint32_t file_type_from_bytes(std::span<const uint8_t> first_bytes);    // 0 when nothing tells it
std::string extension_of_type(uint32_t type);           // "RIF"
std::string filter_text_of_type(uint32_t type);         // "RIFF Files (*.RIF)", from the resources

}  // namespace canvora
