#pragma once
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

// Resource files: named and numbered blocks of data. One file is "current"; whoever
// changes that saves it and puts it back. A Resource stays where it is until its file is
// closed or it is removed; its data may be read and changed in place, and is written by
// mtb_update_res_file or at closing.
//
// The program's own record types are big-endian on disk. resource_byte_order converts
// them when they are read and, on a copy, when they are written.

namespace canvora {

using ResFile = int16_t;            // -1 = none
constexpr ResFile no_res_file = -1;

struct Resource {
    uint32_t type = 0;
    int16_t id = 0;
    std::string name;               // at most 255 bytes
    std::vector<uint8_t> data;
    ResFile file = no_res_file;
    bool loaded = false;            // false: data is still on disk
    bool changed = false;
    uint32_t stored_size = 0;       // bytes on disk while not loaded
    uint32_t stored_offset = 0;
};

// Set once at start-up: converts the data of one resource in place. `to_disk` tells the direction.
extern void (*resource_byte_order)(uint32_t type, int16_t id, std::vector<uint8_t>& data, bool to_disk);

// All name a file by its path. Creating keeps the resources of an existing file; one that
// holds something else is refused.
bool mtb_create_res_file(const std::string& path);
// The opened file becomes current. One that is open already gives the same reference, and
// stays open until it has been closed as often as opened. A damaged file is refused and
// stays as it is.
ResFile mtb_open_res_file(const std::string& path, bool writable);
// Writes changes first; false when that failed and they are lost. The file stays open for
// its other users; when it was the last, the file opened before it becomes current.
bool mtb_close_res_file(ResFile file);
bool mtb_update_res_file(ResFile file);         // a complete new file replaces the old one, or none does
// Other programs may replace or change a library while it is open. Call this before a change, and before
// you look up what it changes: it reads the file anew if it isn't any more what was read, and forgets changes
// that were never written. Resources that the file has lost are gone. Returns false if the file itself is
// gone or damaged; it then stays as it is, and so do the resources.
[[nodiscard]] bool mtb_renew_res_file(ResFile file);
ResFile mtb_current_res_file();
void mtb_use_res_file(ResFile file);
std::string res_file_path(ResFile file);
bool res_file_writable(ResFile file);

// Restores the current file at the end of a block.
struct ResFileScope {
    explicit ResFileScope(ResFile file) : saved(mtb_current_res_file()) { mtb_use_res_file(file); }
    ~ResFileScope() { mtb_use_res_file(saved); }
    ResFileScope(const ResFileScope&) = delete;
    ResFileScope& operator=(const ResFileScope&) = delete;
    ResFile saved;
};

// Current file only.
int mtb_count_resources(uint32_t type);
Resource* mtb_get_indexed_resource(uint32_t type, int index);   // from 1, in stable order
Resource* mtb_get_resource(uint32_t type, int16_t id);
// The current file, then the files opened before it.
Resource* mtb_get_named_resource(uint32_t type, std::string_view name);
// Any open file, the current one first.
Resource* mtb_get_resource_any(uint32_t type, int16_t id);

void mtb_set_res_load(bool on);                 // off: found resources come without data
bool mtb_load_resource(Resource& resource);
uint32_t mtb_resource_size(const Resource& resource);   // also of one without data, to make room first
// Gives the memory of unchanged data back; the next look-up reads it again.
void mtb_release_resource(Resource& resource);

// The current file takes the data, in place of a resource of the same type and id. Null when
// the file can't be changed.
Resource* mtb_add_resource(std::vector<uint8_t> data, uint32_t type, int16_t id, std::string_view name);
void mtb_changed_resource(Resource& resource);
void mtb_remove_resource(Resource* resource);   // gone from the file; the pointer is dead
int16_t mtb_unique_id(uint32_t type);           // unused, positive, another one at every call; 0 when all are taken

// Text `index` (from 1) of a string list; empty when missing.
std::string mtb_get_indexed_string(int16_t list, int index);
int count_indexed_strings(int16_t list);

}  // namespace canvora
