#pragma once
#include "platform/base/bytes.h"
#include "platform/files/files.h"
#include "platform/files/resources.h"

#include <memory>
#include <string>
#include <string_view>
#include <vector>

// Where scripts and brush looks are kept. One script library is open at a time: a session
// file, or a resource file of older scripts. Its file stays open as long as anyone holds a copy
// of the record: a recording is kept in the library in which it began.

namespace canvora {

struct SessionFile;

struct ScriptLibrary {
    std::shared_ptr<SessionFile> sessions;      // null when the library is a resource file
    ResFile resources = no_res_file;
    std::shared_ptr<void> closes_resources;     // with the last copy
    FileSpec spec;
};
extern ScriptLibrary script_library;

// Replaces the open library. A missing or empty session file is created first; one that can't
// be read is left alone. Returns false after a message; the old library then stays open.
bool open_script_library_file(const FileSpec& spec);
// The same, but when another running copy uses the file, it opens "Name 2" beside it and says so. A damaged file is put
// aside under the name `kept_as`, and a new one takes its place.
bool open_own_script_library(const FileSpec& spec, std::string& kept_as);
// Replaces any file of that name with an empty library; the user has already agreed. A file that
// is open is kept, because the session of this run may be in it.
bool create_script_library(const FileSpec& file);
extern ResFile brush_look_library;              // the open library of brush looks

constexpr uint32_t script_thumbnail_type = type_code("SESP");  // a resource with the id of its script

constexpr size_t longest_script_name = 31;      // bytes

// Scripts are opened by number: the slot in a session file, or the id of the first chunk.
struct ScriptName {
    int number;
    std::string name;
};
std::vector<ScriptName> script_names();         // in the order of the library
int find_script(std::string_view name, const ScriptLibrary& library = script_library);      // -1: there is none
std::string unused_script_name(std::string_view wanted);    // perhaps with " (2)" at its end
// It is being recorded, played or edited.
bool script_is_in_use(int number, const ScriptLibrary& library = script_library);
void delete_script(int number, const ScriptLibrary& library = script_library);      // does nothing if it is in use

}  // namespace canvora
