#pragma once
#include "materials/library_kinds.h"
#include "picture/pixels/pic.h"

#include <optional>

// A library of any kind as the Mover sees it: a file with named items. It may be the one that the
// program has open for that kind; closing it here then leaves it open for the program.

namespace canvora {

struct AttrFile;
struct SessionFile;

struct LibraryFile {
    LibraryKind kind = LibraryKind::brush;
    FileSpec spec;
    // One of these three is set.
    ResFile resources = no_res_file;
    std::shared_ptr<AttrFile> records;
    std::shared_ptr<SessionFile> sessions;

    LibraryFile() = default;
    LibraryFile(const LibraryFile&) = delete;
    LibraryFile& operator=(const LibraryFile&) = delete;
    ~LibraryFile();
};

// The type of the kind's files. Scripts have two, and that of the open library counts.
uint32_t mover_file_type(LibraryKind kind);
std::optional<FileSpec> current_library_file(LibraryKind kind);
bool library_file_is_open(const FileSpec& spec);        // as the program's library of any kind
std::unique_ptr<LibraryFile> open_library_file(LibraryKind kind, const FileSpec& spec);     // null after a message

size_t longest_item_name(const LibraryFile& library);      // in bytes
std::vector<std::string> mover_item_names(const LibraryFile& library);
std::unique_ptr<Pic> mover_item_icon(const LibraryFile& library, std::string_view name);    // of any size, or null

// These return false if the user declines or after a message, and have then changed nothing. A copy
// replaces an item of its name; renaming refuses to. The program's drawers follow.
bool copy_mover_item(const LibraryFile& from, std::string_view name, const LibraryFile& to);
bool rename_mover_item(const LibraryFile& library, std::string_view name, std::string_view new_name);
bool delete_mover_item(const LibraryFile& library, std::string_view name);

// If it is the program's library of its kind, reads its items anew. The current one may be gone.
void refresh_kind_drawer(const LibraryFile& library);

}  // namespace canvora
