#include "shell/preferences/saved_folders.h"

#include "foundation/files/program_files.h"
#include "platform/base/bytes.h"
#include "platform/files/resources.h"

#include <algorithm>
#include <array>
#include <filesystem>

namespace canvora {

// The record: a stamp, then fields with the paths. Fields without a name here are kept as they are.
static constexpr uint32_t record_type = type_code("SVSF");
static constexpr uint8_t stamp[] = {'M', 'M', 'M', 'M'};
static constexpr size_t slot_count = 14, slot_size = 128;
static constexpr size_t record_size = sizeof stamp + slot_count * slot_size;
static constexpr SavedFolder named_slots[] = {SavedFolder::documents, SavedFolder::plugin_files, SavedFolder::libraries,
                                              SavedFolder::scripts,   SavedFolder::movies,       SavedFolder::nozzles};

static std::array<FileSpec, slot_count> folders;

FileSpec saved_folder(SavedFolder which)
{
    const FileSpec& folder = folders[size_t(which)];
    return which == SavedFolder::plugin_files && folder == FileSpec{} ? folders[size_t(SavedFolder::documents)] : folder;
}

void set_saved_folder(SavedFolder which, const FileSpec& place)
{
    folders[size_t(which)] = {place.volume, place.folder, {}};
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
static std::vector<uint8_t> stored_record()
{
    Resource* record = mtb_get_resource(record_type, 0);
    if (record && record->data.size() == record_size && std::equal(std::begin(stamp), std::end(stamp), record->data.begin()))
        return record->data;
    mtb_remove_resource(record);
    std::vector<uint8_t> data(record_size);
    std::ranges::copy(stamp, data.begin());
    return data;
}

void load_saved_folders()
{
    ResFileScope preferences(prefs_res_file);
    const std::vector<uint8_t> record = stored_record();
    folders = {};
    for (const SavedFolder slot : named_slots) {
        ByteReader in{std::span(record).subspan(sizeof stamp + size_t(slot) * slot_size, slot_size)};
        folders[size_t(slot)] = folder_from_path(read_counted_string(in, slot_size));
    }
    if (FileSpec& libraries = folders[size_t(SavedFolder::libraries)]; libraries == FileSpec{})
        libraries = path_to_spec(user_data_folder());
}

void store_saved_folders()
{
    ResFileScope preferences(prefs_res_file);
    std::vector<uint8_t> record = stored_record();
    for (const SavedFolder slot : named_slots) {
        const FileSpec& folder = folders[size_t(slot)];
        std::string path = folder == FileSpec{} ? std::string() : folder_path(folder.volume, folder.folder);
        if (path.size() >= slot_size)
            path.clear();               // part of a path would be another folder
        ByteWriter field;
        write_counted_string(field, path, slot_size);
        std::ranges::copy(field.bytes, record.begin() + ptrdiff_t(sizeof stamp + size_t(slot) * slot_size));
    }
    mtb_add_resource(std::move(record), record_type, 0, "");
}

}  // namespace canvora
