#pragma once
#include "palettes/kit/definition.h"
#include "platform/files/files.h"

// An icon button of a custom palette stands for one item of a library. A click makes that item
// current again, and first finds and opens its library if another one is open.

namespace canvora {

enum class LibraryKind : uint8_t;

constexpr int item_not_in_library = 341, material_not_in_library = 343;     // messages; take the item and the library

// What a feature supplies so that the icons of its drawer can become buttons. Kinds whose items are
// dragged into pictures, such as paths and floaters, have no row: their buttons do nothing.
struct LibraryButtonKind {
    uint32_t item_type = 0;             // as in its DrawerKind
    LibraryKind library = {};           // tells the types of its files
    FileSpec (*open_library)() = nullptr;
    bool (*open)(const FileSpec& file) = nullptr;       // false after a message; null if `choose` opens it
    void (*choose)(const FileSpec& file, const LibraryRec& item) = nullptr;     // and records that; plays a script
    // Null if the item is chosen at every click. Otherwise the current one isn't chosen again.
    std::string (*current_name)() = nullptr;
    // Looks into a library, open or not. Null: it must have a resource of `item_type` with the item's name.
    bool (*holds)(const FileSpec& file, const LibraryRec& item) = nullptr;
    int missing_item = item_not_in_library;
};
void register_library_button_kind(const LibraryButtonKind& kind);       // copied
void register_library_buttons();        // the rows of brushes, looks and all art materials

// Returns the record for an item of the open library, or nothing if its kind has no row. A brush
// is noted with the variant in use.
std::optional<LibraryRec> fill_library_rec(uint32_t item_type, std::string_view item_name);

// A missing library or item gives one message and changes nothing.
void open_library_item_button(const LibraryRec& item);

}  // namespace canvora
