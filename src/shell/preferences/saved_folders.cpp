#include "shell/preferences/saved_folders.h"

#include "foundation/files/folder_search.h"
#include "foundation/files/program_files.h"
#include "platform/base/bytes.h"
#include "platform/files/resources.h"

#include <algorithm>
#include <array>
#include <filesystem>

namespace canvora {

// The record: a stamp, then fields with the paths. Fields without a name here are kept as they are. A second one has
// the folders of libraries.
static constexpr uint32_t record_type = type_code("SVSF");
static constexpr int16_t named_folders = 0, folders_of_libraries = 1;
static constexpr uint8_t stamp[] = {'M', 'M', 'M', 'M'};
static constexpr size_t slot_count = 14, slot_size = 128;
static constexpr size_t record_size = sizeof stamp + slot_count * slot_size;
static constexpr SavedFolder named_slots[] = {SavedFolder::documents, SavedFolder::plugin_files, SavedFolder::libraries,
                                              SavedFolder::scripts,   SavedFolder::movies,       SavedFolder::nozzles};

static std::array<FileSpec, slot_count> folders;
static std::vector<FileSpec> libraries;

const std::vector<FileSpec>& library_folders() { return libraries; }

std::optional<FileSpec> find_library_at_start(std::string_view name)
{
    std::vector<FileSpec> places = {file_spec_in_app_folder(name)};
    for (const FileSpec& folder : libraries)
        places.push_back({folder.volume, folder.folder, std::string(name)});
    for (const FileSpec& place : places) {
        if (FileInfo info; mtb_pb_get_file_info(place, info) && !info.is_folder)
            return place;
    }
    return std::nullopt;
}

FileSpec saved_folder(SavedFolder which)
{
    const FileSpec& folder = folders[size_t(which)];
    return which == SavedFolder::plugin_files && folder == FileSpec{} ? folders[size_t(SavedFolder::documents)] : folder;
}

// Returns whether it is a new one.
static bool remember_library_folder(const FileSpec& folder)
{
    const bool known = std::erase_if(libraries, [&](const FileSpec& other) { return other.folder == folder.folder; }) > 0;
    libraries.insert(libraries.begin(), folder);
    libraries.resize(std::min(libraries.size(), slot_count));
    return !known;
}

void set_saved_folder(SavedFolder which, const FileSpec& place)
{
    const FileSpec& folder = folders[size_t(which)] = {place.volume, place.folder, {}};
    if (which == SavedFolder::libraries && remember_library_folder(folder) && prefs_res_file != no_res_file) {
        // Scripts must find the library after a crash, too. If this fails, Quit tries it again.
        store_saved_folders();
        (void)mtb_update_res_file(prefs_res_file);
    }
}

// Not what has gone, nor a disk that may be another one by now.
static FileSpec folder_from_path(const std::string& path)
{
    std::error_code error;
    Volume volume;
    if (!path.starts_with('/') || !std::filesystem::is_directory(path, error))
        return {};
    const FileSpec folder = path_to_spec(path.ends_with('/') ? path : path + '/');
    return volume_info(folder.volume, volume) && !volume.removable ? folder : FileSpec{};
}

// The stored record, made new when there is none that can be used.
static std::vector<uint8_t> stored_record(int16_t id)
{
    Resource* record = mtb_get_resource(record_type, id);
    if (record && record->data.size() == record_size && std::equal(std::begin(stamp), std::end(stamp), record->data.begin()))
        return record->data;
    mtb_remove_resource(record);
    std::vector<uint8_t> data(record_size);
    std::ranges::copy(stamp, data.begin());
    return data;
}

static size_t place_of(size_t slot) { return sizeof stamp + slot * slot_size; }

static std::string read_path(std::span<const uint8_t> record, size_t slot)
{
    ByteReader in{record.subspan(place_of(slot), slot_size)};
    return read_counted_string(in, slot_size);
}

static void write_folder(std::vector<uint8_t>& record, size_t slot, const FileSpec& folder)
{
    std::string path = folder == FileSpec{} ? std::string() : folder_path(folder.volume, folder.folder);
    if (path.size() >= slot_size)
        path.clear();                   // part of a path would be another folder
    ByteWriter field;
    write_counted_string(field, path, slot_size);
    std::ranges::copy(field.bytes, record.begin() + ptrdiff_t(place_of(slot)));
}

void load_saved_folders()
{
    ResFileScope preferences(prefs_res_file);
    const std::vector<uint8_t> of_libraries = stored_record(folders_of_libraries), record = stored_record(named_folders);
    folders = {};
    libraries.clear();
    // Folders that are gone stay in this list: their disk may come back.
    for (size_t slot = 0; slot < slot_count; ++slot) {
        if (const std::string path = read_path(of_libraries, slot); path.starts_with('/') && path.ends_with('/'))
            libraries.push_back(path_to_spec(path));
    }
    for (const SavedFolder slot : named_slots)
        folders[size_t(slot)] = folder_from_path(read_path(record, size_t(slot)));
    FileSpec& last = folders[size_t(SavedFolder::libraries)];
    if (last == FileSpec{})
        last = path_to_spec(user_data_folder());
    remember_library_folder(last);
}

void store_saved_folders()
{
    ResFileScope preferences(prefs_res_file);
    std::vector<uint8_t> record = stored_record(named_folders), of_libraries = stored_record(folders_of_libraries);
    for (const SavedFolder slot : named_slots)
        write_folder(record, size_t(slot), folders[size_t(slot)]);
    for (size_t slot = 0; slot < slot_count; ++slot)
        write_folder(of_libraries, slot, slot < libraries.size() ? libraries[slot] : FileSpec{});
    mtb_add_resource(std::move(record), record_type, named_folders, "");
    mtb_add_resource(std::move(of_libraries), record_type, folders_of_libraries, "");
}

}  // namespace canvora
