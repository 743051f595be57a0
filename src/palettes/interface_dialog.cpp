/*
 * Runs the dialog that edits the global appearance, its textures and colors, and that loads or
 * saves it as a file. A change of texture or color takes effect at once and the interface is
 * redrawn while the dialog is still open, so ending the dialog discards nothing. The loop lasts
 * until the done item or a zero hit; the dialog is then disposed of and the appearance saved.
 */
#include "palettes/interface_dialog.h"

#include "color/active_colors.h"
#include "foundation/dialogs/dialog_tools.h"
#include "foundation/dialogs/file_dialogs.h"
#include "foundation/dialogs/messages.h"
#include "palettes/appearance.h"
#include "picture/document/picture.h"
#include "picture/pixels/pic.h"
#include "platform/base/bytes.h"
#include "platform/files/resources.h"
#include "shell/commands/commands.h"

namespace canvora {

namespace {

// These values are compared with what next_dialog_hit returns. The radio pairs 3 and 4, and 7 and
// 8, must stay adjacent, because choose_dialog_radio is given the first and last number of a pair.
enum Item {
    done = 1,
    palette_texture = 2, palette_from_paper = 3, palette_from_colors = 4, palette_from_picture = 5,
    drawer_texture = 6, drawer_from_paper = 7, drawer_from_colors = 8,
    palette_color = 9, window_background = 10,
    load = 11, save = 12, factory_settings = 13,
};

constexpr int16_t interface_dialog = 12;
constexpr uint32_t interface_type = type_code("QVIZ");
constexpr int load_prompt = 624, save_prompt = 625;

// An empty result leaves the target as it was and is reported as lack of memory.
void take_texture(Texture& target, std::optional<Texture> made)
{
    if (made)
        target = std::move(*made);
    else
        show_message(not_enough_memory);
}

void load_file()
{
    FileSpec file;
    if (ask_open_file(mtb_get_indexed_string(general_strings, load_prompt), {interface_type}, file))
        load_interface_file(file);
}

void save_file()
{
    FileSpec file;
    const std::string name = untitled_name() + ".IFC";
    if (ask_save_file(mtb_get_indexed_string(general_strings, save_prompt), name, interface_type, file))
        save_interface_file(file);
}

void take_hit(Dialog* dialog, int item)
{
    // Cases that return skip the redraw at the end. A radio hit changes no texture; it sets the
    // source that the next texture hit will read.
    switch (item) {
    case palette_from_paper: case palette_from_colors:
        return choose_dialog_radio(dialog, palette_from_paper, palette_from_colors, item);
    case drawer_from_paper: case drawer_from_colors:
        return choose_dialog_radio(dialog, drawer_from_paper, drawer_from_colors, item);
    case save: return save_file();
    case load: return load_file();
    case palette_texture:
        // The second radio button's value tells texture_of_paper which source to use. The present
        // texture is passed along and replaced only once a new one has been made.
        take_texture(appearance.palette, texture_of_paper(dialog_item_value(dialog, palette_from_colors), appearance.palette));
        break;
    case palette_from_picture: take_texture(appearance.palette, texture_of_picture(*current_picture)); break;
    case drawer_texture:
        take_texture(appearance.drawer, texture_of_paper(dialog_item_value(dialog, drawer_from_colors), appearance.drawer));
        break;
    case palette_color: appearance.highlight_color = current_color(); break;
    case window_background: appearance.desk_color = current_color(); break;
    case factory_settings: appearance = factory_appearance(); break;
    default: return;
    }
    redraw_interface();
}

void run_interface_prefs()
{
    Dialog* dialog = open_dialog(interface_dialog);
    if (!dialog)
        return;
    choose_dialog_radio(dialog, palette_from_paper, palette_from_colors, palette_from_paper);
    choose_dialog_radio(dialog, drawer_from_paper, drawer_from_colors, drawer_from_paper);
    // take_hit dereferences current_picture for this item, so the item must be disabled while
    // there is no picture.
    enable_dialog_item(dialog, palette_from_picture, current_picture != nullptr);
    mtb_show_window(dialog);
    for (int item = next_dialog_hit(); item != 0 && item != done; item = next_dialog_hit())
        take_hit(dialog, item);
    mtb_dispose_dialog(dialog);
    save_appearance();
}

}  // namespace

void register_interface_dialog()
{
    static constexpr Command commands[] = {{"Interface Prefs", [](const CommandArgs&) { run_interface_prefs(); }}};
    register_commands(commands);
}

}  // namespace canvora
