/*
 * Makes the library item behind an icon button current again. Every kind of item is described by a
 * row of plain functions, kept in one list and looked up by item type, so rows must be registered
 * before buttons are made or clicked. fill_library_rec notes the type, the library's file name and
 * the item's name while that library is open. open_library_item_button goes the other way: it
 * finds a library of that name which holds the item, opens it if it isn't the open one, and
 * chooses the item.
 */
#include "palettes/custom/library_buttons.h"

#include "brush/looks/look_library.h"
#include "brush/paper/paper_library.h"
#include "brush/settings/brush_choice.h"
#include "foundation/basics/text.h"
#include "foundation/dialogs/adjust_menus.h"
#include "foundation/dialogs/messages.h"
#include "materials/gradations/gradation_library.h"
#include "materials/images/nozzle_library.h"
#include "materials/images/patterns.h"
#include "materials/library_search.h"
#include "materials/records/library_items.h"
#include "materials/weaves/weave_library.h"
#include "palettes/drawers/drawer.h"
#include "platform/base/bytes.h"
#include "script/sessions/script_library.h"
#include "script/sessions/session_stream.h"

#include <algorithm>

namespace canvora {

namespace {

constexpr uint32_t variant_type = type_code("QVVG"), paper_type = type_code("QVPG"), old_paper_type = type_code("QVFP");
constexpr int library_not_found = 683, variant_not_in_library = 344;
constexpr size_t longest_stored_name = 63;

std::vector<LibraryButtonKind> kinds;

// The result points into the list, which may move when another row is registered, so use it at
// once and don't keep it.
const LibraryButtonKind* find_kind(uint32_t item_type)
{
    const auto found = std::ranges::find(kinds, item_type, &LibraryButtonKind::item_type);
    return found == kinds.end() ? nullptr : &*found;
}

bool has_resource_named(const FileSpec& library, uint32_t type, std::string_view name)
{
    const ResFileScope scope(mtb_current_res_file());
    const ResFile file = mtb_open_res_file(file_path(library), false);
    if (file == no_res_file)
        return false;
    // With loading off, the lookup finds the resource without reading its data. The switch is
    // global and must be turned on again right after.
    mtb_set_res_load(false);
    const Resource* resource = mtb_get_named_resource(type, name);
    mtb_set_res_load(true);
    // The search can go on into other open resource files, so a match counts only if it comes from
    // this library. This has to be settled before the file is closed, as the resource goes with
    // it.
    const bool found = resource && resource->file == file;
    mtb_close_res_file(file);
    return found;
}

void choose_in_drawer(std::string_view kind_name, const LibraryRec& wanted)
{
    // Does nothing if the drawer has no item of that name. The library must be open by now, since
    // the drawer shows the open one.
    if (const DrawerItem* item = find_drawer_item_by_name(find_library_drawer(kind_name), wanted.item_name))
        find_drawer_kind(kind_name)->choose(item->id);
}

LibraryButtonKind brush_buttons()
{
    // There is no `open` here, because the selection is given the library along with the names.
    // Without `current_name`, a variant in use is selected again, too.
    return {.item_type = variant_type,
            .library = LibraryKind::brush,
            .open_library = [] { return brush_library.file; },
            .choose = [](const FileSpec& file, const LibraryRec& item) {
                select_brush_variant_by_names({file, item.item_name, item.variant_name}, true);
            },
            .holds = [](const FileSpec& file, const LibraryRec& item) {
                return library_has_variant({file, item.item_name, item.variant_name});
            },
            .missing_item = variant_not_in_library};
}

LibraryButtonKind paper_buttons()
{
    return {.item_type = paper_type,
            .library = LibraryKind::paper,
            .open_library = [] { return paper_choice.library; },
            .open = open_paper_file,
            .choose = [](const FileSpec&, const LibraryRec& item) { choose_in_drawer("Paper", item); },
            .current_name = [] { return paper_choice.name; },
            .holds = [](const FileSpec& file, const LibraryRec& item) {
                // A paper may be stored under either of two resource types, so both are tried.
                return has_resource_named(file, paper_type, item.item_name) ||
                       has_resource_named(file, old_paper_type, item.item_name);
            }};
}

LibraryButtonKind look_buttons()
{
    // Without `holds`, a look is searched for as a resource of the row's item type.
    return {.item_type = brush_look_chunks.first,
            .library = LibraryKind::brush_look,
            .open_library = [] { return path_to_spec(res_file_path(brush_look_library)); },
            .open = open_brush_look_file,
            .choose = [](const FileSpec&, const LibraryRec& item) { select_brush_look_by_name(item.item_name); }};
}

// Chosen at every click, since that also makes the item what fills pour.
template <ItemLibrary& library> LibraryButtonKind fill_material_buttons(int missing_item)
{
    // The library is a template argument because the row holds plain function pointers: a lambda
    // that captured the library couldn't be turned into one.
    return {.item_type = library.kind.format.item_type,
            .library = library.kind.format.kind,
            .open_library = [] { return library.spec; },
            .open = [](const FileSpec& file) { return open_item_library(library, file); },
            .choose = [](const FileSpec&, const LibraryRec& item) { choose_library_item(library, item.item_name); },
            .missing_item = missing_item};
}

template <RecordLibrary& library> LibraryButtonKind image_buttons()
{
    return {.item_type = library_file_type(library.kind.kind),
            .library = library.kind.kind,
            .open_library = [] { return library.file ? library.file->spec : FileSpec(); },
            .open = [](const FileSpec& file) { return open_record_library(library, file); },
            .choose = [](const FileSpec&, const LibraryRec& item) { choose_in_drawer(library.kind.drawer, item); },
            .current_name = [] { return library.current; },
            .holds = [](const FileSpec& file, const LibraryRec& item) {
                // A file that can't be opened as an item file counts as one without the item.
                const std::shared_ptr<AttrFile> items = open_item_file(file, item.item_type);
                return items && find_item_ref(*items, item.item_name);
            },
            .missing_item = material_not_in_library};
}

}  // namespace

// A second row for the same item type would never be used, since find_kind stops at the first.
void register_library_button_kind(const LibraryButtonKind& kind) { kinds.push_back(kind); }

void register_library_buttons()
{
    for (const LibraryButtonKind& kind : {brush_buttons(), paper_buttons(), look_buttons(),
                                          fill_material_buttons<gradation_library>(item_not_in_library),
                                          fill_material_buttons<weave_library>(material_not_in_library),
                                          image_buttons<pattern_library>(), image_buttons<nozzle_library>()})
        register_library_button_kind(kind);
}

std::optional<LibraryRec> fill_library_rec(uint32_t item_type, std::string_view item_name)
{
    const LibraryButtonKind* kind = find_kind(item_type);
    if (!kind)
        return std::nullopt;
    // The library's name is cut to the stored length. open_library_item_button cuts the open
    // library's name by the same limit before it compares, so a long name still matches; keep the
    // two alike.
    return LibraryRec{item_type, std::string(cut_text(kind->open_library().name, longest_stored_name)), std::string(item_name),
                      item_type == variant_type ? current_variant_name() : std::string()};
}

void open_library_item_button(const LibraryRec& item)
{
    const LibraryButtonKind* kind = find_kind(item.item_type);
    if (!kind)
        return;
    const FileSpec open = kind->open_library();
    // If the stored name fits the open library, the search below gets that library's full name, as
    // the stored one may have been cut.
    const bool names_open = equal_ignoring_case(cut_text(open.name, longest_stored_name), item.file_name);
    // A name with a slash or backslash, such as "a/b", is not searched for. It leaves `file` empty
    // and `found` false, so the message is that the library wasn't found.
    const bool is_mere_name = item.file_name.find_first_of("/\\") == std::string::npos;
    bool found = false;
    // Called for a library that the search comes upon. Setting `found` even when the item is
    // missing is what later tells "no such item" from "no such library".
    const auto holds = [&](const FileSpec& library) {
        found = true;
        return kind->holds ? kind->holds(library, item) : has_resource_named(library, item.item_type, item.item_name);
    };
    // Starts the search without an abort left over from earlier work.
    user_abort = false;
    const std::optional<FileSpec> file =
        is_mere_name ? find_file_of_script(names_open ? open.name : item.file_name, library_file_types(kind->library), open, holds,
                                           kind->library == LibraryKind::script ? SavedFolder::scripts : SavedFolder::libraries)
                     : std::nullopt;
    if (!file) {
        if (found)
            show_message_with(kind->missing_item, item.item_name, item.file_name, item.variant_name);
        else
            show_message_with(library_not_found, item.file_name);
        return;
    }
    const bool is_open = *file == open;
    // A failed opening has given its own message, and the item is then not chosen.
    if (!is_open && kind->open && !kind->open(*file))
        return;
    // Only an item that is current in a library already open is left alone. After a switch of
    // libraries an item of the same name is a different one and has to be chosen.
    if (!is_open || !kind->current_name || kind->current_name() != item.item_name)
        kind->choose(*file, item);
    adjust_menus();
}

}  // namespace canvora
