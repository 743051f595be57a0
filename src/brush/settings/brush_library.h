#pragma once
#include "brush/settings/brush_settings.h"
#include "platform/files/files.h"
#include "platform/files/resources.h"

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

// Libraries of brushes. A brush is a name with an icon, and any number of variants: sets of
// settings, of which the library remembers the one that was used last. One library is open.
// See brush_choice.h for the brush in use.

namespace canvora {

class ResourceChanges;

struct BrushLibrary {
    FileSpec file;
    ResFile resources = no_res_file;    // none until the first one was opened
    std::vector<std::string> brushes;   // names, in the order of the palette
};
extern BrushLibrary brush_library;      // changed by the functions below only

// Replaces the open library. Returns false after a message; the old library then stays open.
bool open_brush_library_file(const FileSpec& file);
void close_brush_library();             // at Quit: saves which variants were used last

// Returns the small icon of palettes for the stored picture of a brush.
std::vector<uint8_t> make_brush_icon(std::span<const uint8_t> picture);

struct LibraryVariant {
    int16_t id = 0;
    std::string name;
    bool available = true;              // false: made for a plug-in that isn't here
    bool used_last = false;
};
std::vector<LibraryVariant> variants_of_brush(std::string_view brush);      // damaged ones are left out
// Finds a variant in a list that was read after another program may have replaced the library: it can have another id
// then, and another variant its old one. Returns -1 if it is gone.
int find_variant_again(const std::vector<LibraryVariant>& variants, const LibraryVariant& known);
std::optional<BrushVariant> read_library_variant(int16_t id);
void load_captured_dab(int16_t id);     // of that variant; if it has none, nothing is captured afterwards
// The library lists its brushes by their pictures. Call for a brush that may have come without one, or that another
// program may have removed, before a variant is put into it.
void put_missing_brush_picture(ResourceChanges& changes, std::string_view brush);
void list_library_brushes();            // after the picture of a brush was added or replaced
void mark_variant_as_used(int16_t id, bool used);

// Variants in any library, as scripts name them.
struct BrushName {
    FileSpec library;
    std::string brush, variant;
};
bool library_has_variant(const BrushName& name);
// Adds the variant if it isn't there, and makes the library and the brush if need be. `data` is that of a
// 'QVVG' resource, as mtb_get_resource gives it. Returns false after a message.
bool add_library_variant(const BrushName& name, std::vector<uint8_t> data);

}  // namespace canvora
