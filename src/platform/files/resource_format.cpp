#include "platform/files/resource_format.h"

#include "platform/base/bytes.h"

#include <algorithm>

// A file on disk: magic, version and count, a directory with one entry for each resource,
// then their data. docs/file-formats.md has the fields.

namespace canvora {

namespace {

constexpr uint32_t magic = type_code("CVRS");
constexpr uint32_t format_version = 1;
constexpr size_t header_size = 12, least_entry_size = 15;   // an entry without a name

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

std::string_view stored_name(const Resource& resource) { return cut_text(resource.name, 255); }

// Writes data behind the place of the directory and notes where it went.
bool write_data(const OpenResFile& file, FileRef to, int64_t offset, std::vector<PlacedResource>& placed)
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

}  // namespace

std::vector<uint8_t> empty_res_file()
{
    ByteWriter empty;
    for (const uint32_t word : {magic, format_version, 0u})
        write_u32(empty, word);
    return std::move(empty.bytes);
}

bool read_directory_of(OpenResFile& file)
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

bool write_res_file(const OpenResFile& file, FileRef to, std::vector<PlacedResource>& placed)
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
    for (const PlacedResource& entry : placed) {
        write_u32(directory, entry.resource->type);
        write_i16(directory, entry.resource->id);
        write_u32(directory, entry.offset);
        write_u32(directory, entry.size);
        const std::string_view name = stored_name(*entry.resource);
        write_counted_string(directory, name, name.size() + 1);
    }
    return mtb_pb_write(to, 0, directory.bytes) == file_good;
}

}  // namespace canvora
