#pragma once
#include "foundation/basics/rects.h"
#include "picture/document/frisket.h"
#include "platform/files/files.h"

#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

// A path is a selection's outlines, kept under a name in a library. One library is open at a
// time. It holds each path as a packed block of friskets, and a small preview beside it.

namespace canvora {

struct Recording;

struct PathLibrary {
    FileSpec file;                      // without a name while none is open
    std::vector<std::string> names;     // in the order of the file
    std::string current;                // the path that the user chose last
};
extern PathLibrary path_library;        // changed by the functions below only

// Replaces the open library. On failure that one stays, and a message is shown only if there is none.
bool open_path_library_file(const FileSpec& file);
void open_default_path_library();       // at start; the program also runs without one
void choose_path(int index);            // from 0
void follow_new_path_name(std::string_view name, std::string_view new_name);    // before the file is opened anew

// Returns the outlines of a path of the open library, active and selected, or nothing if it is
// missing or damaged.
std::optional<FrisketList> read_path(std::string_view name);
// Returns the outlines in the data of a path. The oldest form is a bare polygon.
std::optional<FrisketList> unpack_path(std::span<const uint8_t> data, std::string_view name);

// Adds a path to any library, which is created if there is no such file. A path of that name
// stays, unless `replace` is set. Returns false after a message.
bool add_path_to_library(const FileSpec& file, std::string_view name, std::vector<uint8_t> data, bool replace);
// The same without a message, and without a look at the open library.
bool write_path_into_file(const std::string& path, std::string_view name, std::vector<uint8_t> data, bool replace);

// Returns `side` rows of `side` bytes: 1 where the path, scaled to fit, covers the pixel.
std::vector<uint8_t> draw_path_preview(const FrisketList& path, int side);
FixedRect path_bounds(const FrisketList& path);         // of all its points

// Makes a path of the open library the selection of the current document, moved by `offset`.
// One undo step, recorded. A missing path changes nothing. Returns false when the user
// cancelled, or after a message.
bool place_path(std::string_view name, FixedPoint offset);
// Asks for a name and stores the selected outlines of the current document in the open library.
void store_selected_friskets_as_path();

void put_path_library_change(Recording& recording);     // for a recording that begins
void record_path_library_change();
void register_path_library();

}  // namespace canvora
