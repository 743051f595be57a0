#pragma once
#include "platform/base/bytes.h"
#include "platform/files/files.h"
#include "platform/files/resources.h"

#include <memory>
#include <string>
#include <string_view>
#include <vector>

// Where scripts and brush looks are kept. One script library is open at a time: a session
// file, or a resource file of older scripts.

namespace canvora {

struct SessionFile;

struct ScriptLibrary {
    std::shared_ptr<SessionFile> sessions;      // none: the resource file
    ResFile resources = no_res_file;
    FileSpec spec;
};
extern ScriptLibrary script_library;

// In place of the one before. A missing or empty session file is made first; one that can't
// be read is left alone. False after a message: the library before stays.
bool open_script_library_file(const FileSpec& spec);
// The user has agreed when a file of that name goes. One that is open stays what it is: the
// session of this run may be in it.
bool create_script_library(const FileSpec& file);
extern ResFile brush_look_library;              // set with the library of brush looks

constexpr uint32_t script_thumbnail_type = type_code("SESP");  // beside a script in resources, with its id

// Scripts are opened by number: the slot in a session file, or the id of the first chunk.
struct ScriptName {
    int number;
    std::string name;
};
std::vector<ScriptName> script_names();         // as they lie in the library
int find_script(std::string_view name);         // -1: there is none
bool script_is_in_use(int number);              // it is being recorded, played or edited
void delete_script(int number);                 // not one that is in use

}  // namespace canvora
