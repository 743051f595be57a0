/*
 * Runs the dialog in which custom palettes are renamed, deleted, imported and exported, and moves
 * single palettes to and from files of their own. take_item does the work of one button and
 * reports whether the palettes changed; the dialog loop gathers these reports and saves once,
 * after the dialog is gone. The import and export functions save nothing themselves, and both
 * refuse the file in which the program keeps its custom palettes. Rows and palettes are matched by
 * position, so the list is filled anew after every change.
 */
#include "palettes/custom/organizer.h"

#include "foundation/dialogs/dialog_tools.h"
#include "foundation/dialogs/file_dialogs.h"
#include "foundation/dialogs/messages.h"
#include "palettes/custom/arrangements.h"
#include "palettes/custom/custom_palettes.h"
#include "palettes/kit/construction.h"
#include "palettes/kit/layouts.h"
#include "palettes/kit/palette_files.h"
#include "palettes/kit/palette_format.h"
#include "palettes/windows/free_places.h"
#include "palettes/windows/palette_window.h"
#include "platform/controls/look.h"

#include <algorithm>

namespace canvora {

namespace {

constexpr uint32_t palette_file_type = type_code("PALF");
constexpr int16_t organizer_dialog = 159, prompts = 50;
// These must match the item numbers in the dialog resource; from palette_list on they run from 4
// to 8.
enum Item { done = 1, palette_list = 4, rename_button, delete_button, import_button, export_button };
constexpr int export_prompt = 3, import_prompt = 4;
constexpr int own_file_not_imported = 571, own_file_not_replaced = 572, name_is_taken = 594, not_exported = 685,
              is_no_palette = 691;

FileSpec last_file;                     // that was exported or imported; file dialogs begin in its folder

void go_to_last_folder()
{
    // Before the first export or import there is no folder to go to, and the default one stays.
    if (!last_file.name.empty())
        mtb_pb_set_default_dir(last_file.volume, last_file.folder);
}

bool is_own_file(const FileSpec& file) { return same_file(file, path_to_spec(custom_palette_path())); }

// The user has agreed to replace what has that name.
bool write_palette_file(const PaletteRecord& palette, const FileSpec& spec)
{
    const ResFileScope scope(mtb_current_res_file());
    // Creating fails if the name is taken, so the old file is deleted and creation is tried once
    // more.
    if (!create_resource_file(spec) && (mtb_pb_delete(spec) != file_good || !create_resource_file(spec)))
        return false;
    const ResFile file = mtb_open_res_file(new_file_path(spec), true);
    if (file == no_res_file)
        return false;
    const bool writable = res_file_writable(file);
    if (writable)
        clear_palette_file(file, false);
    const bool packed = writable && pack_palette(palette, file);
    // The file is closed first, whatever became of the packing. Turned around, a failed packing
    // would skip the close and leave the file open.
    return mtb_close_res_file(file) && packed;
}

void ask_to_export(const PaletteRecord& palette)
{
    const std::string name = untitled_name() + '.' + extension_of_type(palette_file_type);
    go_to_last_folder();
    // The dialog puts the user's choice into last_file, which thereby becomes the starting folder
    // for the next one.
    if (ask_save_file(mtb_get_indexed_string(prompts, export_prompt), name, palette_file_type, last_file))
        export_custom_palette(palette, last_file);
}

PaletteRecord* ask_to_import()
{
    go_to_last_folder();
    const bool chosen = ask_open_file(mtb_get_indexed_string(prompts, import_prompt), {palette_file_type}, last_file);
    return chosen ? import_custom_palette(last_file) : nullptr;
}

bool rename_palette(PaletteRecord& palette)
{
    std::string name = palette.name;
    if (!ask_layout_name(name, NameOf::custom_palette) || name == palette.name)
        return false;
    // The palette itself is in this ring too, but an unchanged name was turned away above, so a
    // match is another palette.
    if (std::ranges::any_of(custom_palette_ring, [&](const auto& other) { return other->name == name; })) {
        show_message_with(name_is_taken, name);
        return false;
    }
    palette.name = name;
    set_palette_title(palette);
    rebuild_custom_palette_menu();
    return true;
}

// Rows stand for the palettes in the order of their slots, since names may repeat.
void fill_custom_palette_list(Dialog* dialog, const PaletteRecord* selected)
{
    ListBox& list = *dialog_item(dialog, palette_list).list;
    list.rows.clear();
    list.selected = -1;
    list.top_row = 0;
    for (int n = 1; const PaletteRecord* palette = nth_custom_palette(n); ++n) {
        list.rows.push_back(palette->name);
        // Palettes count from 1 and rows from 0. With `selected` null no palette matches, and the
        // list stays without a selection.
        list.selected = palette == selected ? n - 1 : list.selected;
    }
    if (selected)
        scroll_list_to_selection(list);
    invalidate_dialog_item(dialog, palette_list);
}

// The value of the list counts rows from 1, just as nth_custom_palette does. A value of 0 gives
// null.
PaletteRecord* selected_palette(Dialog* dialog) { return nth_custom_palette(dialog_item_value(dialog, palette_list)); }

// Returns true if the palettes have changed.
bool take_item(Dialog* dialog, int item)
{
    // An import doesn't need a selection and goes on with the new palette, which ends up selected
    // in the list.
    PaletteRecord* palette = item == import_button ? ask_to_import() : selected_palette(dialog);
    if (!palette)
        return false;
    if (item == export_button)
        ask_to_export(*palette);
    // The pointer is cleared as the palette is disposed of, so that the list is filled without
    // looking for a palette that no longer exists.
    if (item == delete_button)
        dispose_custom_palette(*std::exchange(palette, nullptr));
    // A rename counts only if it went through. The test of the item also keeps a cleared pointer
    // away from rename_palette.
    const bool changed = item == import_button || item == delete_button || (item == rename_button && rename_palette(*palette));
    if (changed)
        fill_custom_palette_list(dialog, palette);
    return changed;
}

}  // namespace

bool export_custom_palette(const PaletteRecord& palette, const FileSpec& file)
{
    // `refused` is set before `written` is worked out, so the program's own file is never opened
    // for writing here.
    const bool refused = is_own_file(file), written = !refused && write_palette_file(palette, file);
    if (!written)
        show_message_with(refused ? own_file_not_replaced : not_exported, file.name);
    return written;
}

PaletteRecord* import_custom_palette(const FileSpec& spec)
{
    constexpr int below_menu_bar = 20;
    const int slot = first_free_custom_slot();
    if (is_own_file(spec) || slot == -1) {
        show_message_with(is_own_file(spec) ? own_file_not_imported : too_many_custom_palettes, spec.name);
        return nullptr;
    }
    const ResFileScope scope(mtb_current_res_file());
    const ResFile file = mtb_open_res_file(file_path(spec), false);
    if (file == no_res_file) {
        show_message_with(is_no_palette, spec.name);
        return nullptr;
    }
    std::optional<PaletteDefinition> definition = read_custom_palette(file, 1);
    // The id in the file is the slot the palette had where it was exported, which may be taken
    // here, so the free slot replaces it. Only the file's first palette is read.
    if (definition)
        definition->palette_id = int16_t(slot);
    // The file must stay open until the palette is built from it.
    PaletteRecord* palette = definition ? build_palette(*definition, file, {}) : nullptr;
    mtb_close_res_file(file);
    if (!palette)
        return nullptr;
    size_palette_window(*palette);
    // An imported palette comes without a layout. It starts at the left just under the menu bar,
    // moves from there to a place clear of other palettes, and is shown only then.
    mtb_move_window(palette->window, screen_rect().left, screen_rect().top + look::menu_bar_height + below_menu_bar, false);
    move_clear_of_palettes(*palette->window);
    toggle_palette(palette);
    return palette;
}

void custom_palette_organizer()
{
    Dialog* dialog = open_dialog(organizer_dialog);
    if (!dialog)
        return;
    fill_custom_palette_list(dialog, nullptr);
    mtb_show_window(dialog);
    bool changed = false;
    // The first round acts as if the list had been clicked: that changes nothing, but sets the
    // buttons before the user can press one. The loop ends with `done`, or any lower number.
    for (int item = palette_list; item > done; item = next_dialog_hit()) {
        changed |= take_item(dialog, item);
        // Import isn't among these, since it works without a selection.
        for (const int button : {rename_button, delete_button, export_button})
            enable_dialog_item(dialog, button, selected_palette(dialog) != nullptr);
    }
    mtb_dispose_dialog(dialog);
    if (changed)
        save_custom_palettes();
}

}  // namespace canvora
