/*
 * Holds what differs between the kinds of libraries in one table, and runs the steps they share:
 * choosing, creating and opening their files, and naming them in scripts. A new library goes from
 * the open dialog to a name dialog and then to the creation of the file, and the caller's FileSpec
 * is set only after that worked. Libraries whose files were renamed keep their old names in
 * scripts, so names are translated in one direction when written and in the other when read.
 */
#include "materials/library_kinds.h"

#include "foundation/basics/text.h"
#include "foundation/dialogs/file_dialogs.h"
#include "foundation/dialogs/messages.h"
#include "foundation/files/folder_search.h"
#include "materials/mover/library_file.h"
#include "materials/records/item_pictures.h"
#include "platform/base/bytes.h"
#include "platform/dialogs/dialogs.h"
#include "platform/host/host.h"
#include "script/recorder/recording.h"
#include "script/sessions/script_library.h"
#include "script/sessions/session_file.h"
#include "script/tokens/text_line.h"
#include "shell/preferences/preferences.h"
#include "shell/preferences/preferences_file.h"
#include "shell/preferences/saved_folders.h"

#include <algorithm>

namespace canvora {

namespace {

constexpr int library_is_open = 148, library_is_gone = 815;
constexpr int browse_web_text = 38, new_library_text = 40;
constexpr int16_t missing_item_alert = 152;

// Item 0 stands for no name, and library_kind_name then returns an empty string.
struct TextPlace {
    int16_t list = 0;
    int item = 0;
};

struct KindRow {
    uint32_t file_type, icon_type;
    TextPlace name;
    int new_file_prompt;
    bool offers_new = false;            // the open dialog has a button for a new library
    uint32_t other_type = 0;            // that may hold such items too: mostly the preferences
};

constexpr uint32_t icon_picture = type_code("PICT"), preferences = type_code("QVST");

// The rows must stay in the order of LibraryKind, since row_of finds them by position. Fields left
// out at the end of a row take their defaults: no button for a new library, and no other file
// type.
constexpr KindRow kinds[] = {
    {type_code("QVPB"), icon_picture, {interface_strings, 24}, 140},
    {type_code("QVPP"), type_code("QVPG"), {interface_strings, 36}, 141},
    {type_code("QVPF"), type_code("QVKT"), {general_strings, 289}, 142, true},
    {type_code("QVBL"), type_code("BLKS"), {interface_strings, 25}, 204, false, preferences},
    {type_code("K4SD"), type_code("RECS"), {interface_strings, 28}, 205, true, type_code("QVSE")},
    {type_code("PICD"), icon_picture, {general_strings, 233}, 237, true},
    {type_code("QVGZ"), type_code("QVRI"), {interface_strings, 27}, 323, false, preferences},
    {type_code("QVWZ"), type_code("QVWI"), {interface_strings, 26}, 322, false, preferences},
    {type_code("QVLZ"), type_code("LITE"), {}, 321, true, preferences},
    {type_code("PATL"), icon_picture, {general_strings, 358}, 489},
    {type_code("NOZL"), icon_picture, {interface_strings, 29}, 490, true},
};

// Values of LibraryKind start at 1, so kind 3 is the row at index 2. Nothing checks the range, and
// a value of 0 would wrap round to a huge index.
const KindRow& row_of(LibraryKind kind) { return kinds[size_t(kind) - 1]; }

// Old and present names of the program's own libraries, in pairs: rows `first`, `first` + 2 ...
constexpr struct { int first, last; } renamed_files[] = {{1, 9}, {26, 36}, {39, 41}, {46, 58}, {80, 104}};

// `from` and `to` are 0 for the old name of a pair and 1 for the present one. With from 1 and to
// 0, a name equal to string 4 gives string 3. A name that isn't in the list, or is empty, comes
// back as it is.
std::string other_file_name(std::string_view name, int from, int to)
{
    for (const auto& rows : renamed_files) {
        for (int row = rows.first; row <= rows.last; row += 2) {
            if (!name.empty() && mtb_get_indexed_string(file_name_strings, row + from) == name)
                return mtb_get_indexed_string(file_name_strings, row + to);
        }
    }
    return std::string(name);
}

}  // namespace

uint32_t library_file_type(LibraryKind kind) { return row_of(kind).file_type; }
uint32_t library_icon_type(LibraryKind kind) { return row_of(kind).icon_type; }
bool preferences_hold(LibraryKind kind) { return row_of(kind).other_type == preferences; }

std::vector<uint32_t> library_file_types(LibraryKind kind)
{
    const KindRow& row = row_of(kind);
    // The kind's own type comes first, and a second one is added only where such items can also be
    // in another type of file.
    return row.other_type ? std::vector{row.file_type, row.other_type} : std::vector{row.file_type};
}

std::string library_kind_name(LibraryKind kind)
{
    const TextPlace name = row_of(kind).name;
    return name.item ? mtb_get_indexed_string(name.list, name.item) : std::string();
}

bool is_same_library(const FileSpec& a, const FileSpec& b) { return a == b || same_file(a, b); }

void show_library_failure(int message, const FileSpec& library)
{
    FileInfo info;
    // Only the result counts, not the info: a file that no longer exists gets its own message in
    // place of the caller's.
    const bool is_there = mtb_pb_get_file_info(library, info);
    show_message_with(is_there ? message : library_is_gone, library.name);
}

bool choose_library_file(LibraryKind kind, std::string_view prompt, FileSpec& out)
{
    const KindRow& row = row_of(kind);
    FileDialogOptions options;
    options.prompt = prompt;
    options.types = library_file_types(kind);
    if (row.offers_new)
        options.extra_buttons.push_back(mtb_get_indexed_string(interface_strings, new_library_text));
    // Extra buttons are numbered from 1 in the order they are added. The web button is therefore 2
    // after the one for a new library, 1 without that, and 0 when there is no address and so no
    // such button.
    const int web_button = library_address.empty() ? 0 : int(options.extra_buttons.size()) + 1;
    if (web_button)
        options.extra_buttons.push_back(mtb_get_indexed_string(interface_strings, browse_web_text));

    const FileSpec folder = saved_folder(SavedFolder::libraries);
    mtb_pb_set_default_dir(folder.volume, folder.folder);
    const FileReply reply = mtb_get_file_dialog(options);
    // The first test is needed because web_button may be 0, which would match a reply without an
    // extra button. Going to the web returns false, as no library was chosen.
    if (reply.button && reply.button == web_button) {
        if (!host::open_address(library_address))
            show_message_with(file_not_opened, library_address);
        return false;
    }
    if (reply.button) {
        // Must come before the call below, because ask_new_library_name starts its dialog in the
        // saved folder. The only button left at this point is the one for a new library.
        set_saved_folder(SavedFolder::libraries, reply.file);   // where the user was looking
        return new_library_file(kind, out);
    }
    if (!reply.good)
        return false;
    set_saved_folder(SavedFolder::libraries, reply.file);
    out = reply.file;
    return true;
}

bool ask_new_library_name(LibraryKind kind, uint32_t type, FileSpec& out)
{
    const FileSpec folder = saved_folder(SavedFolder::libraries);
    mtb_pb_set_default_dir(folder.volume, folder.folder);
    // The suggested name already ends in the extension of the type, which can differ from the
    // kind's own as the caller passes it separately.
    const std::string name = untitled_name() + '.' + extension_of_type(type);
    if (!ask_save_file(mtb_get_indexed_string(general_strings, row_of(kind).new_file_prompt), name, type, out))
        return false;
    set_saved_folder(SavedFolder::libraries, out);
    return true;
}

bool create_library_file(const FileSpec& file, uint32_t type)
{
    // Tested before anything is touched, since what follows replaces a file of that name, and one
    // in use must not lose its contents.
    if (library_file_is_open(file) || session_file_is_locked(file)) {
        show_message_with(library_is_open, file.name);
        return false;
    }
    bool made = false;
    if (type == library_file_type(LibraryKind::script)) {
        made = create_script_library(file);
    } else if (type == floater_file_type || type == pattern_file_type || type == nozzle_file_type) {
        made = create_attr_file(file, type) != nullptr;
    } else {
        // The result is ignored because there is often no such file yet. Whether the creation
        // worked is decided by the next call alone.
        mtb_pb_delete(file);
        made = create_resource_file(file);
    }
    if (!made)
        show_message_with(file_not_opened, file.name);
    return made;
}

bool new_library_file(LibraryKind kind, FileSpec& out)
{
    // A separate variable, so that `out` keeps its value when the user cancels or the file can't
    // be made.
    FileSpec made;
    if (!ask_new_library_name(kind, library_file_type(kind), made) || !create_library_file(made, library_file_type(kind)))
        return false;
    out = made;
    return true;
}

ResFile open_library_res_file(const FileSpec& file, int message)
{
    const ResFileScope scope(mtb_current_res_file());
    const std::string path = writable_file_path(file);
    const bool comes_with_program = path.starts_with(program_folder());         // and stays as it came
    // The first try is for writing, at the path meant for that; the second is for reading only, at
    // the plain path. Files in the program's folder skip the first, so their items can be used but
    // not changed. A message of 0 makes a failure silent.
    ResFile opened = comes_with_program ? no_res_file : mtb_open_res_file(path, true);
    if (opened == no_res_file)
        opened = mtb_open_res_file(file_path(file), false);
    if (opened == no_res_file && message != 0)
        show_message_with(message, file.name);
    return opened;
}

bool open_first_library(const std::string& preferred, int own, bool (*open)(const FileSpec& file))
{
    const std::string name = mtb_get_indexed_string(file_name_strings, own);
    // Up to three places are tried, and the first that opens ends the search: the preferred
    // library, the program's own name in the app folder, and that name in the program's folder.
    // The second is skipped if the preferred name is the same. The result is false only if none
    // opens.
    const std::optional<FileSpec> wanted = find_library_at_start(preferred);
    return (wanted && open(*wanted)) ||
           (preferred != name && open(file_spec_in_app_folder(name))) || open(path_to_spec(program_folder() + name));
}

std::string library_name_for_scripts(std::string_view file_name) { return other_file_name(file_name, 1, 0); }

std::string library_name_in(const Recording& recording, const FileSpec& library)
{
    const std::string path = folder_path(library.volume, library.folder) + library.name;
    // Only recordings of a run get the full path, and only if it is absolute and fits into a
    // token. Otherwise the name alone is used, in its old form if the file is one of the renamed
    // ones.
    return recording.of_run && path.starts_with('/') && path.size() <= max_token_text ? path : library_name_for_scripts(library.name);
}

bool parse_library_name(TextCursor& line, TokenName command, Recording& out)
{
    std::string library;
    // Text after the name makes the line invalid, and then no command is put.
    if (!parse_string_param(line, library) || !parse_end_of_line(line))
        return false;
    put_command(out, command, {library_name_for_scripts(library)});
    return true;
}

std::string library_name_from_script(std::string_view name, LibraryKind kind)
{
    // The reverse of library_name_for_scripts: an old name becomes the present one. Nozzle
    // libraries and the preferences file are returned without a look at their extension.
    std::string file = other_file_name(name, 0, 1);
    if (kind == LibraryKind::nozzle || equal_ignoring_case(file, preferences_name()))
        return file;
    const std::string extension = '.' + extension_of_type(library_file_type(kind));
    // Without a dot, rfind gives npos, which substr would reject by throwing; min turns it into an
    // empty ending. If the extension were .abc, Roses would become Roses.abc, Roses.ABC would
    // stay, and Roses.v2 would become Roses.v2.abc.
    const std::string_view ending = std::string_view(file).substr(std::min(file.rfind('.'), file.size()));
    if (!equal_ignoring_case(ending, extension))
        file += extension;
    return file;
}

bool ask_missing_library_item(LibraryKind kind, std::string_view item)
{
    mtb_set_param_text(library_kind_name(kind), item);
    // Button 1 means going on without the item. play_item_choice then keeps the current one, and
    // takes any other answer as a wish to stop the replay.
    return show_caution_alert(missing_item_alert) == 1;
}

}  // namespace canvora
