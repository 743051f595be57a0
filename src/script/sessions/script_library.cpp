/*
 * Opens the script library, lists and finds its scripts, and deletes them, whether they lie in a
 * session file or in a resource file. Opening fills a separate record and moves it into the shared
 * script_library only when a file is really open. The other functions look at whether that record
 * has sessions to choose between slots and resource chunks. A script number therefore has a
 * meaning only together with the library it came from.
 */
#include "script/sessions/script_library.h"

#include "foundation/dialogs/messages.h"
#include "foundation/files/program_files.h"
#include "picture/feature_hooks.h"
#include "script/sessions/session_blocks.h"
#include "script/sessions/session_stream.h"
#include "shell/preferences/preferences_file.h"

#include <algorithm>
#include <utility>

namespace canvora {

static constexpr int library_not_opened = 174, recording_elsewhere = 664, library_in_use = 665;

ScriptLibrary script_library;
ResFile brush_look_library = no_res_file;

static bool refuse_if_locked(const FileSpec& spec)
{
    const bool locked = session_file_is_locked(spec);
    if (locked)
        show_message_with(library_in_use, spec.name);
    return locked;
}

bool open_script_library_file(const FileSpec& spec)
{
    if (refuse_if_locked(spec))
        return false;
    FileInfo info;
    ScriptLibrary opened{nullptr, no_res_file, nullptr, spec};
    // The type is looked at only for a file with content, since info may not be filled in when the
    // call fails.
    const bool is_new = !mtb_pb_get_file_info(spec, info) || info.size == 0;
    if (is_new || info.type == type_code("K4SD")) {
        if (!is_new || create_session_file(spec))
            opened.sessions = open_session_file(spec, true);
    } else {
        const ResFileScope scope(mtb_current_res_file());
        // Write access is tried first; failing that, the file is opened for reading only.
        opened.resources = mtb_open_res_file(writable_file_path(spec), true);
        if (opened.resources == no_res_file)
            opened.resources = mtb_open_res_file(file_path(spec), false);
    }
    if (!opened.sessions && opened.resources == no_res_file) {
        show_message(library_not_opened);
        return false;
    }
    // A shared_ptr runs its deleter even when it holds null, so this one serves purely as a count
    // of the record's copies.
    if (opened.resources != no_res_file)
        opened.closes_resources = {nullptr, [file = opened.resources](void*) { mtb_close_res_file(file); }};
    script_library = std::move(opened);
    palette_hooks.script_library_changed();
    return true;
}

// A file that is empty or can't be opened doesn't count as damaged, and so isn't put aside.
static bool is_damaged(const FileSpec& spec)
{
    SessionFile file;
    int64_t size = 0;
    if (mtb_pb_open(spec, false, file.file) != file_good)
        return false;
    const bool damaged = mtb_pb_get_eof(file.file, size) == file_good && size > 0 && read_session_header(file) != 0;
    mtb_pb_close(std::exchange(file.file, 0));
    return damaged;
}

bool open_own_script_library(const FileSpec& spec, std::string& kept_as)
{
    // Without a dot rfind gives npos, which min turns into the length of the name. So
    // "Scripts.lib" becomes "Scripts 2.lib", and "Scripts" becomes "Scripts 2".
    const size_t dot = std::min(spec.name.rfind('.'), spec.name.size());
    FileSpec own = spec;
    for (int number = 2; session_file_is_locked(own); ++number)
        own.name = spec.name.substr(0, dot) + ' ' + std::to_string(number) + spec.name.substr(dot);
    // Comes after the search for an unlocked name, so that a file in use elsewhere isn't moved
    // away.
    if (is_damaged(own))
        kept_as = put_damaged_file_aside(file_path(own));
    if (!open_script_library_file(own))
        return false;
    if (own != spec)
        show_message_with(recording_elsewhere, spec.name, own.name);
    return true;
}

bool create_script_library(const FileSpec& file)
{
    if (same_file(file, script_library.spec) || session_file_is_open(file))
        return true;
    if (refuse_if_locked(file))
        return false;
    mtb_pb_delete(file);
    return create_session_file(file);
}

std::vector<ScriptName> script_names()
{
    std::vector<ScriptName> names;
    if (script_library.sessions) {
        for (int slot : used_session_entries(*script_library.sessions))
            names.push_back({slot, get_session_entry(*script_library.sessions, slot)->name});
    } else if (script_library.resources != no_res_file) {
        ResFileScope scope(script_library.resources);
        // Ids and names are enough here, so the chunks' data isn't loaded. The setting outlasts
        // this function unless it is turned back on below.
        mtb_set_res_load(false);
        // Indexes start at 1. Only first chunks are counted, so a script of several chunks is
        // listed once.
        for (int i = 1; i <= mtb_count_resources(script_chunks.first); ++i) {
            const Resource* script = mtb_get_indexed_resource(script_chunks.first, i);
            names.push_back({script->id, script->name});
        }
        mtb_set_res_load(true);
    }
    return names;
}

int find_script(std::string_view name, const ScriptLibrary& library)
{
    return library.sessions ? find_session_entry(*library.sessions, name)
                            : find_session_chunks(library.resources, script_chunks, name);
}

std::string unused_session_name(std::string_view wanted, const std::function<int(std::string_view name)>& find)
{
    std::string name(wanted);
    // Each try shortens `wanted` itself, not the last try: " (2)" leaves 27 of the 31 bytes, "
    // (10)" leaves 26. A name that is free at once is returned uncut.
    for (int number = 2; find(name) >= 0; ++number) {
        const std::string ending = " (" + std::to_string(number) + ')';
        name = std::string(cut_text(wanted, longest_script_name - ending.size())) + ending;
    }
    return name;
}

std::string unused_script_name(std::string_view wanted)
{
    return unused_session_name(wanted, [](std::string_view name) { return find_script(name); });
}

void delete_script(int number, const ScriptLibrary& library)
{
    // Also takes the -1 that find_script gives for an unknown name.
    if (number < 0 || script_is_in_use(number, library))
        return;
    if (library.sessions) {
        delete_session_entry(*library.sessions, number);
        return;
    }
    delete_session_chunks(library.resources, script_chunks, int16_t(number));
    if (library.resources == no_res_file)
        return;
    // The thumbnail is a resource of its own type, which deleting the chunks leaves behind.
    ResFileScope scope(library.resources);
    if (Resource* thumbnail = mtb_get_resource(script_thumbnail_type, int16_t(number)))
        mtb_remove_resource(thumbnail);
}

}  // namespace canvora
