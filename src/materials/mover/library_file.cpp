/*
 * Puts three ways of storing named items behind one set of operations: files of records, files of
 * sessions, and resource files. The operations look at which member of LibraryFile is set, and
 * divide resource files once more into those that items_of knows and those kept as groups of
 * resources. A change first asks whether the old item may go or be renamed, then alters the file,
 * then has the program read its own library anew if that is the file that changed. The Mover's
 * copy of a library is separate from the program's, so the two are matched by file.
 */
#include "materials/mover/library_file.h"

#include "brush/looks/look_library.h"
#include "brush/paper/paper_library.h"
#include "brush/settings/brush_choice.h"
#include "brush/settings/brush_state.h"
#include "foundation/dialogs/messages.h"
#include "foundation/dialogs/name_dialog.h"
#include "foundation/files/program_files.h"
#include "materials/gradations/gradation_library.h"
#include "materials/images/floater_items.h"
#include "materials/images/nozzle_library.h"
#include "materials/images/patterns.h"
#include "materials/mover/resource_groups.h"
#include "materials/records/library_items.h"
#include "materials/weaves/weave_library.h"
#include "palettes/drawers/drawer.h"
#include "palettes/scripts/scripts_page.h"
#include "script/sessions/script_library.h"
#include "script/sessions/session_file.h"
#include "selection/library/path_library.h"

#include <algorithm>

namespace canvora {

namespace {

constexpr int default_gradation_name = 339, script_in_use = 811;

// Null means that items of this kind aren't kept as records; open_library_file chooses the way to
// open a file by this.
RecordLibrary* record_library_of(LibraryKind kind)
{
    return kind == LibraryKind::floater ? &portfolio : kind == LibraryKind::pattern ? &pattern_library
         : kind == LibraryKind::nozzle  ? &nozzle_library : nullptr;
}

ItemLibrary* item_library_of(LibraryKind kind)
{
    return kind == LibraryKind::gradation ? &gradation_library : kind == LibraryKind::weave ? &weave_library : nullptr;
}

// The format comes from the program's library of the kind, but the resources from the file at
// hand, so this works for files that the program doesn't have open.
std::optional<ItemFile> items_of(const LibraryFile& library)
{
    const ItemLibrary* open = item_library_of(library.kind);
    return open ? std::optional(ItemFile{open->kind.format, library.resources}) : std::nullopt;
}

ResourceLibrary resources_of(const LibraryFile& library) { return {library.kind, library.resources}; }

bool is_current(const LibraryFile& library)
{
    const std::optional<FileSpec> current = current_library_file(library.kind);
    return current && same_file(*current, library.spec);
}

// Tells the user if it is.
bool is_script_in_use(const LibraryFile& library, std::string_view name)
{
    // find_script knows only the program's own library, so its answer counts only if this is that
    // file. A script of the same name elsewhere is free.
    const int number = library.kind == LibraryKind::script && is_current(library) ? find_script(name) : -1;
    const bool in_use = number >= 0 && script_is_in_use(number);
    if (in_use)
        show_message_with(script_in_use, name);
    return in_use;
}

bool may_remove(const LibraryFile& library, std::string_view name)
{
    // The default gradation is kept only in the preferences, and only if it is there: preferences
    // that lack it can still receive it by a copy. The kind is tested first because items_of has
    // no value for most others.
    const bool default_gradation = library.kind == LibraryKind::gradation && library.resources == prefs_res_file &&
                                   name == mtb_get_indexed_string(general_strings, default_gradation_name) &&
                                   has_library_item(*items_of(library), name);
    return !default_gradation && !is_script_in_use(library, name);
}

// `change` returns false if it failed.
bool change_sessions(const LibraryFile& library, auto change)
{
    // The header is written only after the change succeeded. A file that can't be written gives
    // the same message as a change that failed.
    if (library.sessions->writable && change(*library.sessions))
        return flush_session_header(*library.sessions);
    show_message_with(library_not_changed, library.spec.name);
    return false;
}

// What is in use stays so under its new name. Returns whether strokes paint with it.
bool follow_new_name(const LibraryFile& library, std::string_view name, std::string_view new_name)
{
    // An item of the same name in another file isn't the one in use, so renaming it must not touch
    // the program's choice.
    if (!is_current(library))
        return false;
    if (ItemLibrary* open = item_library_of(library.kind); open && open->kind.current_name() == name)
        rename_current_item(*open, new_name);
    if (RecordLibrary* open = record_library_of(library.kind); open && open->current == name) {
        open->current = new_name;
        return true;
    }
    switch (library.kind) {
    case LibraryKind::brush: return follow_new_brush_name(name, new_name);
    case LibraryKind::paper: return follow_new_paper_name(name, new_name);
    case LibraryKind::path: follow_new_path_name(name, new_name); return false;
    case LibraryKind::brush_look: follow_new_look_name(name, new_name); return false;
    case LibraryKind::script: follow_new_script_name(name, new_name); return false;
    default: return false;
    }
}

bool changed(const LibraryFile& library, bool good)
{
    // A failed change left nothing new to show; the result is passed on so that callers can return
    // it directly.
    if (good)
        refresh_kind_drawer(library);
    return good;
}

}  // namespace

// The shared pointers let go of records and sessions by themselves. A resource file is only a
// number here, so it must be closed by hand, if one was opened at all.
LibraryFile::~LibraryFile()
{
    const ResFileScope scope(mtb_current_res_file());
    if (resources != no_res_file)
        mtb_close_res_file(resources);
}

uint32_t mover_file_type(LibraryKind kind)
{
    // While the program has its scripts open as resources, the Mover works with that type too.
    // open_library_file relies on the difference to tell the two kinds of script file apart.
    return kind == LibraryKind::script && script_library.resources != no_res_file ? type_code("QVSE") : library_file_type(kind);
}

std::optional<FileSpec> current_library_file(LibraryKind kind)
{
    // An unopened file becomes an empty spec, which the end of the function turns into no library.
    const auto spec_of = [](ResFile file) { return file == no_res_file ? FileSpec{} : path_to_spec(res_file_path(file)); };
    FileSpec spec;
    if (const RecordLibrary* records = record_library_of(kind); records && records->file)
        spec = records->file->spec;
    else if (const ItemLibrary* items = item_library_of(kind))
        spec = items->spec;
    // Kinds held as records or items have their spec by now and go to the default.
    switch (kind) {
    case LibraryKind::brush: spec = brush_library.file; break;
    case LibraryKind::paper: spec = paper_choice.library; break;
    case LibraryKind::path: spec = path_library.file; break;
    case LibraryKind::brush_look: spec = spec_of(brush_look_library); break;
    case LibraryKind::script: spec = script_library.spec; break;
    case LibraryKind::lighting: spec = spec_of(prefs_res_file); break;
    default: break;
    }
    return spec.name.empty() ? std::nullopt : std::optional(spec);
}

bool library_file_is_open(const FileSpec& spec)
{
    // The loop counts from the first kind to the last, so a kind added after nozzle would be
    // missed until the end of the range is moved.
    for (int kind = int(LibraryKind::brush); kind <= int(LibraryKind::nozzle); ++kind)
        if (const auto current = current_library_file(LibraryKind(kind)); current && same_file(*current, spec))
            return true;
    return session_file_is_open(spec);
}

std::unique_ptr<LibraryFile> open_library_file(LibraryKind kind, const FileSpec& spec)
{
    auto library = std::make_unique<LibraryFile>();
    library->kind = kind;
    library->spec = spec;
    // The type decides and not the kind alone, since scripts kept as resources must go to the last
    // branch.
    if (record_library_of(kind)) {
        library->records = open_item_file(spec, library_file_type(kind));
    } else if (mover_file_type(kind) == library_file_type(LibraryKind::script)) {
        library->sessions = open_session_file(spec, !session_file_is_locked(spec));
    } else {
        // This shows its own message on failure, so the one below is only for records and
        // sessions.
        library->resources = open_library_res_file(spec);
        return library->resources != no_res_file ? std::move(library) : nullptr;
    }
    if (library->records || library->sessions)
        return library;
    show_message_with(file_not_opened, spec.name);
    return nullptr;
}

size_t longest_item_name(const LibraryFile& library)
{
    // Brushes and paths lie in resource files, yet their names are held to the length of those in
    // records.
    const bool in_records = library.records || library.kind == LibraryKind::brush || library.kind == LibraryKind::path;
    return library.sessions ? longest_script_name : in_records ? record_name_bytes : any_name_bytes;
}

std::vector<std::string> mover_item_names(const LibraryFile& library)
{
    std::vector<std::string> names;
    if (library.records) {
        for (const AttrItem& item : library.records->items)
            names.push_back(item.name);
    } else if (library.sessions) {
        // Entries that belong to a recording are left out, so the user can't pick them here.
        for (const int slot : used_session_entries(*library.sessions))
            if (const SessionEntry* entry = get_session_entry(*library.sessions, slot); !(entry->flags & session_in_recording))
                names.push_back(entry->name);
    } else {
        names = items_of(library) ? library_item_names(*items_of(library)) : resource_item_names(resources_of(library));
    }
    return names;
}

std::unique_ptr<Pic> mover_item_icon(const LibraryFile& library, std::string_view name)
{
    if (library.records) {
        const AttrItem* item = find_item_ref(*library.records, name);
        return item ? read_item_preview(*library.records, *item) : nullptr;
    }
    if (library.sessions) {
        std::unique_ptr<Pic> icon = new_pic(session_thumbnail_side, session_thumbnail_side);
        const int slot = find_session_entry(*library.sessions, name);
        // `icon` is tested first, as there may be no memory for it.
        const bool good =
            icon && read_session_thumbnail(*library.sessions, slot, std::span(icon->pixels).first<session_thumbnail_pixels>());
        return good ? std::move(icon) : nullptr;
    }
    return items_of(library) ? library_item_icon(*items_of(library), name) : resource_item_icon(resources_of(library), name);
}

bool copy_mover_item(const LibraryFile& from, std::string_view name, const LibraryFile& to)
{
    // A copy replaces an item of its name, so the one in the target must be free to go. Copying a
    // file onto itself ends here, without a message.
    if (same_file(from.spec, to.spec) || !may_remove(to, name))
        return false;
    const auto copy = [&](SessionFile& file) {
        return copy_session_entry(*from.sessions, find_session_entry(*from.sessions, name), file, name);
    };
    // The target decides how the copy is made, and the source is then read in the same way. Both
    // must therefore be open in the same form, as two libraries of one kind are in the Mover.
    const bool good = changed(to, to.records     ? copy_attr_item(*from.records, *to.records, name)
                                  : to.sessions  ? change_sessions(to, copy)
                                  : items_of(to) ? copy_library_item(*items_of(from), name, to.resources)
                                                 : copy_library_resources(resources_of(from), name, to.resources));
    // Choosing the item in use does nothing, so the one that replaced it must be loaded here.
    RecordLibrary* open = record_library_of(to.kind);
    // The names alone don't suffice: the target must be the program's library, and the kind in
    // use, before anything is loaded.
    if (good && open && is_current(to) && open->current == name && open->kind.in_use()) {
        open->current.clear();
        choose_record_item(*open, name);
    }
    return good;
}

bool rename_mover_item(const LibraryFile& library, std::string_view name, std::string_view new_name)
{
    // An unchanged name counts as success and touches nothing, not even a script in use; a new
    // name for such a script is refused.
    if (name == new_name || is_script_in_use(library, name))
        return name == new_name;
    // Sessions are asked directly, because the list of names leaves out entries of recordings,
    // whose names could be taken too.
    if (library.sessions ? find_session_entry(*library.sessions, new_name) >= 0
                         : std::ranges::count(mover_item_names(library), new_name)) {
        show_message_with(item_name_is_taken, new_name);
        return false;
    }
    const auto rename = [&](SessionFile& file) {
        set_session_entry_name(file, find_session_entry(file, name), new_name);
        return true;
    };
    const bool good = library.records     ? rename_attr_item(*library.records, name, new_name)
                      : library.sessions  ? change_sessions(library, rename)
                      : items_of(library) ? rename_library_item(*items_of(library), name, new_name)
                                          : rename_library_resources(resources_of(library), name, new_name);
    // The choice in use gets its new name before the drawers are read anew, so that they meet the
    // new name and not one that is gone. The brush state is recorded last, when both agree.
    const bool in_hand = good && follow_new_name(library, name, new_name);
    changed(library, good);
    if (in_hand)
        record_brush_state();           // a replay wouldn't find the old name
    return good;
}

bool delete_mover_item(const LibraryFile& library, std::string_view name)
{
    const auto remove = [&](SessionFile& file) {
        delete_session_entry(file, find_session_entry(file, name));
        return true;
    };
    // This comes before any write, so a refusal leaves the file as it was.
    if (!may_remove(library, name))
        return false;
    return changed(library, library.records     ? delete_named_item(*library.records, name)
                            : library.sessions  ? change_sessions(library, remove)
                            : items_of(library) ? delete_library_item(*items_of(library), name)
                                                : delete_library_resources(resources_of(library), name));
}

void refresh_kind_drawer(const LibraryFile& library)
{
    if (!is_current(library))
        return;
    if (RecordLibrary* records = record_library_of(library.kind))
        refresh_record_library(*records);
    else if (ItemLibrary* items = item_library_of(library.kind))
        refresh_item_library(*items);
    // Records and items were refreshed above and need nothing more, so they fall to the default.
    switch (library.kind) {
    case LibraryKind::brush: refresh_brush_choice(); break;
    case LibraryKind::paper: refresh_paper_library(); break;
    case LibraryKind::path: open_path_library_file(library.spec); break;
    case LibraryKind::brush_look: refresh_library_drawer(find_library_drawer("Brush Look")); break;
    case LibraryKind::script: show_changed_script_library(); break;
    default: break;
    }
}

}  // namespace canvora
