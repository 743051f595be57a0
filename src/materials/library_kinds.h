#pragma once
#include "platform/files/files.h"
#include "platform/files/resources.h"

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

// Art materials that the user keeps and chooses by name lie in libraries, files that hold
// items of one kind. One library of each kind is open at a time.

namespace canvora {

struct Recording;
struct TextCursor;
struct TokenName;

enum class LibraryKind : uint8_t {
    brush = 1, paper, path, brush_look, script, floater, gradation, weave, lighting, pattern, nozzle,
};

bool is_same_library(const FileSpec& a, const FileSpec& b);     // also when its file is gone

// Messages. The first takes the name of the library, the others that of an item.
constexpr int library_not_changed = 800, item_is_damaged = 801, item_name_is_taken = 802;
// Tells why nothing was stored: with `message`, which takes the library's name, unless the file is gone.
void show_library_failure(int message, const FileSpec& library);

uint32_t library_file_type(LibraryKind kind);
std::vector<uint32_t> library_file_types(LibraryKind kind);     // that one, and any other that may hold such items
uint32_t library_icon_type(LibraryKind kind);       // the resources in which icons of its items are found
bool preferences_hold(LibraryKind kind);            // the preferences file is a library of this kind too
std::string library_kind_name(LibraryKind kind);    // as the user reads it; empty for lightings

// Asks for a library. For some kinds the dialog also offers a new library, and the web page with
// more of them if one is set. Returns false if none was chosen.
bool choose_library_file(LibraryKind kind, std::string_view prompt, FileSpec& out);
// Asks for a name and creates an empty library.
bool new_library_file(LibraryKind kind, FileSpec& out);
// Its two steps. The second replaces any file of that name but an open library, and returns false
// after a message.
bool ask_new_library_name(LibraryKind kind, uint32_t type, FileSpec& out);
bool create_library_file(const FileSpec& file, uint32_t type);

// Opens it for writing if possible, else for reading. On failure shows `message` with the file's
// name, unless it is 0, and returns no_res_file.
constexpr int library_damaged = 117;
ResFile open_library_res_file(const FileSpec& file, int message = library_damaged);
// At start: opens the library that the preferences name, else the user's own, and if that is damaged, the one that came
// with the program. `own` is the number of its file's name. Returns false if none could be opened.
bool open_first_library(const std::string& preferred, int own, bool (*open)(const FileSpec& file));

// Scripts name the program's own libraries by names that stay the same wherever it runs.
std::string library_name_for_scripts(std::string_view file_name);
// The same, but the run's own recording names the very file, by its path.
std::string library_name_in(const Recording& recording, const FileSpec& library);
bool parse_library_name(TextCursor& line, TokenName command, Recording& out);      // of commands that have no other field
// Adds the kind's extension, except to the preferences and to libraries of nozzles.
std::string library_name_from_script(std::string_view name, LibraryKind kind);

// Asks the user what to do when a script names an item that no library has. Returns true if the
// script is to go on without it.
bool ask_missing_library_item(LibraryKind kind, std::string_view item);

}  // namespace canvora
