#pragma once
#include "platform/files/files.h"
#include "platform/files/resources.h"

#include <map>
#include <memory>
#include <set>
#include <tuple>

// Resource files as they are stored, for resources.cpp.

namespace canvora {

using ResourceList = std::vector<std::unique_ptr<Resource>>;

struct OpenResFile {
    ResFile reference = no_res_file;
    std::string path;
    FileRef file = 0;           // for reading data; a new one after each update
    int users = 1;
    bool writable = false;
    bool changed = false;       // added, removed or changed since the last update
    std::map<uint32_t, ResourceList> resources;     // by type, each in stable order
    std::set<std::tuple<uint32_t, int16_t, std::string>> removed;   // types, ids and names, since the last update
};

struct PlacedResource {
    Resource* resource;
    uint32_t offset, size;
};

std::vector<uint8_t> empty_res_file();
// Lists what `file.file` holds. Returns false if it is damaged.
bool read_directory_of(OpenResFile& file);
bool write_res_file(const OpenResFile& file, FileRef to, std::vector<PlacedResource>& placed);

}  // namespace canvora
