/*
 * Keeps the list of open resource files and finds, loads, changes and stores the resources in
 * them. Opening takes in just the directory; data follows through mtb_load_resource() when a
 * look-up or a change asks for it. Changes stay in memory, marked on both resource and file, until
 * mtb_update_res_file() writes a whole new file and moves the reader over to it. Before that,
 * take_newer_file() merges in what another program has stored meanwhile. Callers hold plain
 * pointers to resources, so merging and updating keep each surviving object at its address.
 */
#include "platform/files/resources.h"

#include "platform/base/bytes.h"
#include "platform/base/does_nothing.h"
#include "platform/files/resource_format.h"

#include <algorithm>
#include <filesystem>
#include <tuple>
#include <utility>
#include <unistd.h>

namespace canvora {

// Gets data just read with to_disk false, and a copy of changed data with to_disk true before it
// is written. An update copies unchanged resources byte for byte, without this call.
void (*resource_byte_order)(uint32_t type, int16_t id, std::vector<uint8_t>& data, bool to_disk) = does_nothing;

namespace {

std::vector<std::unique_ptr<OpenResFile>> open_res_files;   // in the order of opening
// Either no_res_file or the reference of an open file; closing the current file moves it on.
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
    // With files 1, 2 and 3 open and 2 current, the order is 2, 1 with only_older and 2, 3, 1
    // without. If there is no current file, only_older finds nothing, as no file ever switches
    // `older` on.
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
    // Null therefore means either that nothing was found or that its data couldn't be read.
    return resource && load_on_look_up && !mtb_load_resource(*resource) ? nullptr : resource;
}

// A new file takes the old one's place, so its folder must be writable too.
bool can_replace(const std::string& path)
{
    std::error_code error;
    // Links are resolved first, so that the folder checked is the one that holds the real file.
    const auto real = std::filesystem::canonical(path, error);
    return !error && access(real.c_str(), W_OK) == 0 && access(real.parent_path().c_str(), W_OK) == 0;
}

bool read_file_at_path(OpenResFile& file)
{
    if (open_file(file.path, false, file.file) == file_good && read_directory_of(file))
        return true;
    mtb_pb_close(std::exchange(file.file, 0));
    return false;
}

// Another program has given the same id to a new resource of its own.
bool id_is_taken(const Resource& ours, OpenResFile& newer)
{
    // Stored data lies behind the header, so an offset of 0 marks a resource that was never
    // written. One with the same name counts as the same resource, and ours then wins.
    const Resource* theirs = ours.changed && !ours.stored_offset ? find_id(newer, ours.type, ours.id) : nullptr;
    return theirs && theirs->name != ours.name;
}

// Goes over to the file that lies at the path now, and brings along what was changed here. Returns false if
// that isn't possible; nothing has changed then.
bool take_newer_file(OpenResFile& file, bool keep_changes)
{
    OpenResFile newer;
    // Reading the directory copies this reference into each resource, so it must be set before.
    newer.reference = file.reference;
    newer.path = file.path;
    if (!read_file_at_path(newer))
        return false;
    // Looks for clashes in all types before the first resource is moved, since the loops below
    // can't be undone.
    for (const auto& [type, list] : file.resources) {
        if (keep_changes && std::ranges::any_of(list, [&](const auto& ours) { return id_is_taken(*ours, newer); })) {
            mtb_pb_close(newer.file);
            return false;
        }
    }
    for (auto& [type, list] : newer.resources) {
        for (auto& theirs : list) {
            ResourceList& before = file.resources[type];
            // Resources already moved to the newer list leave null pointers behind, hence the test
            // of `old`.
            const auto ours = std::ranges::find_if(before, [&](const auto& old) { return old && old->id == theirs->id; });
            if (ours == before.end()) {
                // Without this, the merge would bring back what was removed here. The name is
                // compared too, so a different resource that now uses the id stays.
                if (keep_changes && file.removed.contains({type, theirs->id, theirs->name}))
                    theirs = nullptr;
                continue;
            }
            // Overwrites the content of our object rather than the pointer to it, so that callers
            // see the stored state through the pointers they hold. A changed resource keeps its
            // own content.
            if (!keep_changes || !(*ours)->changed)
                **ours = std::move(*theirs);
            theirs = std::move(*ours);          // a resource stays where it is
        }
        std::erase(list, nullptr);
    }
    // What is left has no counterpart in the newer file. Changed resources are carried over; the
    // others are freed when the lists are replaced, and pointers to them end there.
    for (auto& [type, list] : file.resources)
        for (auto& ours : list)
            if (keep_changes && ours && ours->changed)
                newer.resources[type].push_back(std::move(ours));
    mtb_pb_close(std::exchange(file.file, newer.file));
    file.resources = std::move(newer.resources);
    if (!keep_changes) {
        file.changed = false;
        file.removed.clear();
    }
    return true;
}

}  // namespace

bool mtb_create_res_file(const std::string& path)
{
    std::error_code error;
    // A file with content is only checked, never overwritten; a missing or empty one becomes a
    // resource file without resources.
    if (std::filesystem::exists(path, error) && std::filesystem::file_size(path, error) > 0) {
        OpenResFile file;
        const bool good = open_file(path, false, file.file) == file_good && read_directory_of(file);
        mtb_pb_close(file.file);
        return good;
    }
    return replace_file(path, empty_res_file());
}

ResFile mtb_open_res_file(const std::string& path, bool writable)
{
    auto file = std::make_unique<OpenResFile>();
    if (open_file(path, false, file->file) != file_good)
        return no_res_file;
    const bool can_write = writable && can_replace(path);
    for (const auto& other : open_res_files) {
        // The same file may be reached by another path, and the same path may hold another file by
        // now; either match shares the entry that is open.
        if (!same_open_file(other->file, file->file) && other->path != path)
            continue;
        mtb_pb_close(file->file);
        // Renewing drops unsaved changes if the file on disk is no longer the one that was read.
        if ((writable && !other->writable && !can_write) || !mtb_renew_res_file(other->reference))
            return no_res_file;
        other->writable = other->writable || can_write;
        ++other->users;
        return current = other->reference;
    }
    file->path = path;
    file->writable = can_write;
    file->reference = 1;
    // Takes the lowest free number, so the reference of a closed file can come back for another
    // one.
    while (find_file(file->reference))
        ++file->reference;
    if (can_write != writable || !read_directory_of(*file)) {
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
    // What wasn't written before is of little use, and not worth what another program has stored since.
    const bool written = !file->changed || (file_on_disk(file->file) == FileOnDisk::same && mtb_update_res_file(reference));
    // Each close tries to write, but only that of the last user frees the file. Its resources go
    // with it, and pointers to them end.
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
    const FileOnDisk state = file_on_disk(file->file);
    // The merge also switches file->file to the newer file, from which unchanged data is then
    // copied.
    if ((state == FileOnDisk::replaced || state == FileOnDisk::overwritten) && !take_newer_file(*file, true))
        return false;
    FileRef replacement, reader;
    std::vector<PlacedResource> placed;
    if (open_replacement(file->path, replacement) != file_good)
        return false;
    // Reads unchanged data through the old reader, which must stay open until this is done. If it
    // fails, the marks for changes remain and a later update can try again.
    if (!write_res_file(*file, replacement, placed)) {
        discard_file(replacement);
        return false;
    }
    if (mtb_pb_close(replacement) != file_good || open_file(file->path, false, reader) != file_good)
        return false;
    mtb_pb_close(file->file);
    file->file = reader;
    file->changed = false;
    file->removed.clear();
    // The offsets belong to the new file, so they are noted only once the reader has moved to it.
    for (const PlacedResource& entry : placed) {
        entry.resource->stored_offset = entry.offset;
        entry.resource->stored_size = entry.size;
        entry.resource->changed = false;
    }
    return true;
}

bool mtb_renew_res_file(ResFile reference)
{
    OpenResFile* file = find_file(reference);
    return file && (file_on_disk(file->file) == FileOnDisk::same || take_newer_file(*file, false));
}

ResFile mtb_current_res_file() { return current; }

void mtb_use_res_file(ResFile file)
{
    // An unknown reference leaves the current file as it was; no_res_file is accepted and leaves
    // none current.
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
    // Indexes start at 1. Without a current file the count is 0 and every index is refused, so
    // find_file() below can't return null.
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

// In a file that was written over, where the resource may lie elsewhere now.
static bool find_stored_place(const OpenResFile& file, Resource& resource)
{
    OpenResFile newer;
    newer.path = file.path;
    if (!read_file_at_path(newer))
        return false;
    mtb_pb_close(newer.file);
    // The entry belongs to `newer` and outlives the closing of its file, but not this function.
    const Resource* now = find_id(newer, resource.type, resource.id);
    if (!now || now->name != resource.name)
        return false;
    resource.stored_offset = now->stored_offset;
    resource.stored_size = now->stored_size;
    return true;
}

bool mtb_load_resource(Resource& resource)
{
    if (resource.loaded)
        return true;
    const OpenResFile* file = find_file(resource.file);
    // In an overwritten file the old offset may point into other data, so the place is looked up
    // again by type, id and name.
    if (!file || (file_on_disk(file->file) == FileOnDisk::overwritten && !find_stored_place(*file, resource)))
        return false;
    // Reads into a vector of its own, so that a failed read leaves the resource's data alone.
    std::vector<uint8_t> data(resource.stored_size);
    int64_t count;
    if (mtb_pb_read(file->file, resource.stored_offset, data, count) != file_good)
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
    // Changed data exists only in memory until the next update; dropping it would lose the change.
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
    // An id in use keeps its object, which gets the new name and data; pointers to it then show
    // those.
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
    // Must be set before the call below, which would otherwise read the stored data over the new.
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
    // In a file that isn't writable the resource goes from memory only, and no update follows.
    file->changed = file->changed || file->writable;
    // Comes before the erase, which frees the resource and with it the name; the caller's pointer
    // is invalid afterwards.
    file->removed.insert({resource->type, resource->id, resource->name});
    ResourceList& list = file->resources[resource->type];
    std::erase_if(list, [resource](const auto& candidate) { return candidate.get() == resource; });
}

int16_t mtb_unique_id(uint32_t type)
{
    // A step without a common divisor visits every id before one comes again.
    constexpr int last_id = 32767, step = 12345;
    // Kept between calls, so that two calls in a row give different ids even if the first isn't
    // used yet. The first three candidates are 12346, 24691 and 4269, the last from 37035 % 32767
    // + 1.
    static int id;
    for (int tries = 0; tries < last_id; ++tries) {
        id = (id + step) % last_id;
        const int16_t candidate = int16_t(id + 1);
        if (!search(false, [&](OpenResFile& file) { return find_id(file, type, candidate); }))
            return candidate;
    }
    // All ids from 1 to 32767 are taken in the open files; 0 is never a candidate.
    return 0;
}

namespace {

ByteReader string_list(int16_t list)
{
    Resource* resource = mtb_get_resource_any(type_code("STR#"), list);
    // The look-up brings no data while mtb_set_res_load() has switched loading off, so it is asked
    // for here.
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
    // Each string follows its 16-bit length, so reaching the third means stepping over two.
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
