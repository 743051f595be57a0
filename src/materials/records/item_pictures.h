#pragma once
#include "materials/records/attr_file.h"
#include "picture/document/cruiser.h"

// Between pictures and the items of a record file. The file's type tells whether they are floaters,
// patterns or nozzles. Nothing that is in use changes by reading. May evict.

namespace canvora {

constexpr uint32_t floater_file_type = type_code("PICD"), pattern_file_type = type_code("PATL");
constexpr uint32_t nozzle_file_type = type_code("NOZL");

struct NozzleSettings;                  // brush/nozzles/nozzle.h
struct Picture;

// Stores an image, or a group of images, in place of any item of that name. `preview` has 32 x 32
// pixels; without one it is sampled from the object. Nozzles need their settings. Returns false after a message.
bool write_floater_record(AttrFile& file, const Cruiser& object, std::string_view name,
                          const NozzleSettings* nozzle_or_null = nullptr, std::span<const uint32_t> preview = {});

// Returns an image or, of a floater, perhaps a group; its top left is at 0, 0. Null after a message.
Owned<Cruiser> read_floater_record(const AttrFile& file, std::string_view name);
Owned<Picture> read_item_image(const AttrFile& file, std::string_view name, NozzleSettings* nozzle_or_null = nullptr);

}  // namespace canvora
