#include "platform/files/resources.h"

#include "platform/base/bytes.h"
#include "platform/base/does_nothing.h"
#include "platform/files/files.h"

#include <algorithm>
#include <filesystem>
#include <map>
#include <memory>
#include <unistd.h>

// A file on disk: magic, version and count, a directory with one entry for each resource,
// then their data. docs/file-formats.md has the fields.

namespace canvora {

void (*resource_byte_order)(uint32_t type, int16_t id, std::vector<uint8_t>& data, bool to_disk) = does_nothing;

namespace {

constexpr uint32_t magic = type_code("CVRS");
constexpr uint32_t format_version = 1;
constexpr size_t header_size = 12, least_entry_size = 15;   // an entry without a name

using ResourceList = std::vector<std::unique_ptr<Resource>>;

struct OpenResFile {
    ResFile reference = no_res_file;
    std::string path;
    FileRef file = 0;           // for reading data; a new one after each update
    int users = 1;
    bool writable = false;
    bool changed = false;       // added, removed or changed since the last update
    std::map<uint32_t, ResourceList> resources;     // by type, each in stable order
};

std::vector<std::unique_ptr<OpenResFile>> open_res_files;   // in the order of opening
ResFile current = no_res_file;
bool load_on_look_up = true;

OpenResFile* find_file(ResFile reference)
{
    for (const auto& file : open_res_files)
        if (file->reference == reference)
            return file.get();
    return nullptr;
}

// Calls the action for the current file, then for the others from the newest on, until it
// finds something.
template <class Action> Resource* search(bool only_older, Action action)
{
    OpenResFile* first = find_file(current);
    Resource* found = first ? action(*first) : nullptr;
    bool older = !only_older;
    for (auto file = open_res_files.rbegin(); !found && file != open_res_files.rend(); ++file) {
        if (file->get() == first)
            older = true;
        else if (older)
            found = action(**file);
    }
    return found;
}

ResourceList* list_of(OpenResFile& file, uint32_t type)
{
    const auto found = file.resources.find(type);
    return found == file.resources.end() ? nullptr : &found->second;
}

template <class Test> Resource* find_resource(OpenResFile& file, uint32_t type, Test test)
{
    if (const ResourceList* list = list_of(file, type))
        for (const auto& resource : *list)
            if (test(*resource))
                return resource.get();
    return nullptr;
}

Resource* find_id(OpenResFile& file, uint32_t type, int16_t id)
{
    return find_resource(file, type, [id](const Resource& resource) { return resource.id == id; });
}

// With its data, unless that is switched off.
Resource* loaded(Resource* resource)
{
    return resource && load_on_look_up && !mtb_load_resource(*resource) ? nullptr : resource;
}

enum class Directory { good, cut_off, damaged };

// The data must fill the rest of the file in the order of the directory: what a wrong count
// or length leaves out would be lost with the next update.
Directory read_directory(std::span<const uint8_t> bytes, int64_t file_size, OpenResFile& file)
{
    ByteReader in{bytes};
    if (read_u32(in) != magic || read_u32(in) != format_version)
        return Directory::damaged;
    const uint32_t count = read_u32(in);
    if (in.failed || count > (uint64_t(file_size) - header_size) / least_entry_size)
        return Directory::damaged;
    std::vector<const Resource*> in_order;
    for (uint32_t i = 0; i < count && !in.failed; ++i) {
        auto resource = std::make_unique<Resource>();
        resource->file = file.reference;
        resource->type = read_u32(in);
        resource->id = read_i16(in);
        resource->stored_offset = read_u32(in);
        resource->stored_size = read_u32(in);
        const auto name = read_bytes(in, read_u8(in));
        resource->name.assign(name.begin(), name.end());
        in_order.push_back(resource.get());
        file.resources[resource->type].push_back(std::move(resource));
    }
    if (in.failed)
        return Directory::cut_off;
    int64_t end = int64_t(bytes.size() - in.rest.size());
    for (const Resource* resource : in_order) {
        if (resource->stored_offset != end)
            return Directory::damaged;
        end += resource->stored_size;
    }
    return end == file_size ? Directory::good : Directory::damaged;
}

bool read_file(OpenResFile& file)
{
    int64_t size = 0;
    if (mtb_pb_get_eof(file.file, size) != file_good || size < int64_t(header_size))
        return false;
    // The directory tells its length only by being read, so a long one is read again.
    for (int64_t piece = 1 << 16;; piece *= 8) {
        std::vector<uint8_t> bytes(size_t(std::min(piece, size)));
        int64_t count;
        if (mtb_pb_read(file.file, 0, bytes, count) != file_good)
            return false;
        file.resources.clear();
        const Directory directory = read_directory(bytes, size, file);
        if (directory != Directory::cut_off || piece >= size)
            return directory == Directory::good;
    }
}

// A new file takes the old one's place, so its folder must be writable too.
bool can_replace(const std::string& path)
{
    std::error_code error;
    const auto real = std::filesystem::canonical(path, error);
    return !error && access(real.c_str(), W_OK) == 0 && access(real.parent_path().c_str(), W_OK) == 0;
}

std::string_view stored_name(const Resource& resource) { return cut_text(resource.name, 255); }

struct Placed {
    Resource* resource;
    uint32_t offset, size;
};

// Writes data behind the place of the directory and notes where it went.
bool write_data(const OpenResFile& file, FileRef to, int64_t offset, std::vector<Placed>& placed)
{
    for (const auto& [type, list] : file.resources) {
        for (const auto& resource : list) {
            std::vector<uint8_t> data;
            if (resource->changed) {
                data = resource->data;
                resource_byte_order(type, resource->id, data, true);
            } else {
                data.resize(resource->stored_size);
                int64_t count;
                if (mtb_pb_read(file.file, resource->stored_offset, data, count) != file_good)
                    return false;
            }
            if (offset + int64_t(data.size()) > UINT32_MAX || mtb_pb_write(to, offset, data) != file_good)
                return false;
            placed.push_back({resource.get(), uint32_t(offset), uint32_t(data.size())});
            offset += int64_t(data.size());
        }
    }
    return true;
}

bool write_file(const OpenResFile& file, FileRef to, std::vector<Placed>& placed)
{
    int64_t data_start = header_size;
    for (const auto& [type, list] : file.resources)
        for (const auto& resource : list)
            data_start += int64_t(least_entry_size + stored_name(*resource).size());
    if (!write_data(file, to, data_start, placed))
        return false;

    ByteWriter directory;
    write_u32(directory, magic);
    write_u32(directory, format_version);
    write_u32(directory, uint32_t(placed.size()));
    for (const Placed& entry : placed) {
        write_u32(directory, entry.resource->type);
        write_i16(directory, entry.resource->id);
        write_u32(directory, entry.offset);
        write_u32(directory, entry.size);
        const std::string_view name = stored_name(*entry.resource);
        write_counted_string(directory, name, name.size() + 1);
    }
    return mtb_pb_write(to, 0, directory.bytes) == file_good;
}

}  // namespace

bool mtb_create_res_file(const std::string& path)
{
    std::error_code error;
    if (std::filesystem::exists(path, error) && std::filesystem::file_size(path, error) > 0) {
        OpenResFile file;
        const bool good = open_file(path, false, file.file) == file_good && read_file(file);
        mtb_pb_close(file.file);
        return good;
    }
    ByteWriter empty;
    write_u32(empty, magic);
    write_u32(empty, format_version);
    write_u32(empty, 0);
    return replace_file(path, empty.bytes);
}

ResFile mtb_open_res_file(const std::string& path, bool writable)
{
    auto file = std::make_unique<OpenResFile>();
    if (open_file(path, false, file->file) != file_good)
        return no_res_file;
    const bool can_write = writable && can_replace(path);
    for (const auto& other : open_res_files) {
        if (!same_open_file(other->file, file->file))
            continue;
        mtb_pb_close(file->file);
        if (writable && !other->writable && !can_write)
            return no_res_file;
        other->writable = other->writable || can_write;
        ++other->users;
        return current = other->reference;
    }
    file->path = path;
    file->writable = can_write;
    file->reference = 1;
    while (find_file(file->reference))
        ++file->reference;
    if (can_write != writable || !read_file(*file)) {
        mtb_pb_close(file->file);
        return no_res_file;
    }
    current = file->reference;
    open_res_files.push_back(std::move(file));
    return current;
}

bool mtb_close_res_file(ResFile reference)
{
    OpenResFile* file = find_file(reference);
    if (!file)
        return true;
    const bool written = mtb_update_res_file(reference);
    if (--file->users > 0)
        return written;
    mtb_pb_close(file->file);
    std::erase_if(open_res_files, [file](const auto& candidate) { return candidate.get() == file; });
    if (current == reference)
        current = open_res_files.empty() ? no_res_file : open_res_files.back()->reference;
    return written;
}

bool mtb_update_res_file(ResFile reference)
{
    OpenResFile* file = find_file(reference);
    if (!file || !file->changed)
        return file != nullptr;
    FileRef replacement, reader;
    std::vector<Placed> placed;
    if (open_replacement(file->path, replacement) != file_good)
        return false;
    if (!write_file(*file, replacement, placed)) {
        discard_file(replacement);
        return false;
    }
    if (mtb_pb_close(replacement) != file_good || open_file(file->path, false, reader) != file_good)
        return false;
    mtb_pb_close(file->file);
    file->file = reader;
    file->changed = false;
    for (const Placed& entry : placed) {
        entry.resource->stored_offset = entry.offset;
        entry.resource->stored_size = entry.size;
        entry.resource->changed = false;
    }
    return true;
}

ResFile mtb_current_res_file() { return current; }

void mtb_use_res_file(ResFile file)
{
    if (file == no_res_file || find_file(file))
        current = file;
}

std::string res_file_path(ResFile reference)
{
    const OpenResFile* file = find_file(reference);
    return file ? file->path : std::string();
}

bool res_file_writable(ResFile reference)
{
    const OpenResFile* file = find_file(reference);
    return file && file->writable;
}

int mtb_count_resources(uint32_t type)
{
    OpenResFile* file = find_file(current);
    const ResourceList* list = file ? list_of(*file, type) : nullptr;
    return list ? int(list->size()) : 0;
}

Resource* mtb_get_indexed_resource(uint32_t type, int index)
{
    if (index < 1 || index > mtb_count_resources(type))
        return nullptr;
    return loaded(find_file(current)->resources[type][size_t(index - 1)].get());
}

Resource* mtb_get_resource(uint32_t type, int16_t id)
{
    OpenResFile* file = find_file(current);
    return file ? loaded(find_id(*file, type, id)) : nullptr;
}

Resource* mtb_get_named_resource(uint32_t type, std::string_view name)
{
    const auto has_name = [name](const Resource& resource) { return resource.name == name; };
    return loaded(search(true, [&](OpenResFile& file) { return find_resource(file, type, has_name); }));
}

Resource* mtb_get_resource_any(uint32_t type, int16_t id)
{
    return loaded(search(false, [&](OpenResFile& file) { return find_id(file, type, id); }));
}

void mtb_set_res_load(bool on) { load_on_look_up = on; }

bool mtb_load_resource(Resource& resource)
{
    if (resource.loaded)
        return true;
    const OpenResFile* file = find_file(resource.file);
    std::vector<uint8_t> data(resource.stored_size);
    int64_t count;
    if (!file || mtb_pb_read(file->file, resource.stored_offset, data, count) != file_good)
        return false;
    resource_byte_order(resource.type, resource.id, data, false);
    resource.data = std::move(data);
    return resource.loaded = true;
}

uint32_t mtb_resource_size(const Resource& resource)
{
    return resource.loaded ? uint32_t(resource.data.size()) : resource.stored_size;
}

void mtb_release_resource(Resource& resource)
{
    if (resource.changed)
        return;
    resource.data = {};
    resource.loaded = false;
}

Resource* mtb_add_resource(std::vector<uint8_t> data, uint32_t type, int16_t id, std::string_view name)
{
    OpenResFile* file = find_file(current);
    if (!file || !file->writable)
        return nullptr;
    Resource* resource = find_id(*file, type, id);
    if (!resource) {
        ResourceList& list = file->resources[type];
        resource = list.emplace_back(std::make_unique<Resource>()).get();
    }
    resource->type = type;
    resource->id = id;
    resource->file = current;
    resource->name = cut_text(name, 255);
    resource->data = std::move(data);
    resource->loaded = true;
    mtb_changed_resource(*resource);
    return resource;
}

void mtb_changed_resource(Resource& resource)
{
    OpenResFile* file = find_file(resource.file);
    // Only loaded data can have changed; a new name or id needs no data.
    if (!file || !file->writable || !mtb_load_resource(resource))
        return;
    resource.changed = file->changed = true;
}

void mtb_remove_resource(Resource* resource)
{
    OpenResFile* file = resource ? find_file(resource->file) : nullptr;
    if (!file)
        return;
    file->changed = file->changed || file->writable;
    ResourceList& list = file->resources[resource->type];
    std::erase_if(list, [resource](const auto& candidate) { return candidate.get() == resource; });
}

int16_t mtb_unique_id(uint32_t type)
{
    // A step without a common divisor visits every id before one comes again.
    constexpr int last_id = 32767, step = 12345;
    static int id;
    for (int tries = 0; tries < last_id; ++tries) {
        id = (id + step) % last_id;
        const int16_t candidate = int16_t(id + 1);
        if (!search(false, [&](OpenResFile& file) { return find_id(file, type, candidate); }))
            return candidate;
    }
    return 0;
}

namespace {

ByteReader string_list(int16_t list)
{
    Resource* resource = mtb_get_resource_any(type_code("STR#"), list);
    if (!resource || !mtb_load_resource(*resource))
        return {};
    return {resource->data};
}

}  // namespace

std::string mtb_get_indexed_string(int16_t list, int index)
{
    ByteReader in = string_list(list);
    if (index < 1 || index > read_u16(in))
        return {};
    for (int i = 1; i < index; ++i)
        skip_bytes(in, read_u16(in));
    return read_text(in);
}

int count_indexed_strings(int16_t list)
{
    ByteReader in = string_list(list);
    return read_u16(in);
}

}  // namespace canvora
