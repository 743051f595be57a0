/*
 * Builds the palettes that users put together from buttons, loads them at the start and keeps
 * their items at the end of the palettes menu. A button begins as a free object;
 * build_custom_palette_button strips a copy of it to a plain definition, finds that a place and
 * builds the palette's own control from it, so the caller keeps the original. Palettes are counted
 * in the order of their slots, and the menu lists them in the same order. A menu choice is
 * therefore turned back into a palette by position alone, which holds only while the menu is
 * rebuilt after a change to the palettes.
 */
#include "palettes/custom/custom_palettes.h"

#include "foundation/basics/rects.h"
#include "foundation/dialogs/adjust_menus.h"
#include "foundation/dialogs/messages.h"
#include "palettes/custom/arrangements.h"
#include "palettes/custom/button_places.h"
#include "palettes/custom/controls_extras.h"
#include "palettes/custom/library_buttons.h"
#include "palettes/custom/organizer.h"
#include "palettes/custom/tear_off_menu.h"
#include "palettes/kit/construction.h"
#include "palettes/kit/layouts.h"
#include "palettes/kit/palette_files.h"
#include "palettes/kit/palette_format.h"
#include "palettes/windows/free_places.h"
#include "palettes/windows/palette_tips.h"
#include "palettes/windows/palette_window.h"
#include "picture/feature_hooks.h"
#include "platform/files/files.h"
#include "shell/commands/command_menus.h"
#include "shell/commands/command_table.h"
#include "shell/commands/commands.h"
#include "shell/preferences/frame_place.h"
#include "shell/preferences/preferences_file.h"

#include <algorithm>

namespace canvora {

namespace {

constexpr int16_t palettes_menu = 200;
constexpr std::string_view toggle_command = "Toggle Custom Palette";
constexpr int palette_name_text = 74, palette_is_full = 684, palette_file_put_aside = 687;
constexpr int icon_side = 34, command_width = 77, command_height = 20;

// Makes a stored control, or the copy of a live one, plain: bound to nothing, and without a shadow.
void make_plain_button(ControlDefinition& button)
{
    // Assigned, not added, so any other flag of the source control is dropped.
    button.flags = control_takes_clicks | control_sunken_outline;
    button.state_number = button.link_tag = 0;
    button.raised = button.selected = button.disabled = false;
    button.hit_bounds = {};
    button.binding.clear();
    // A push button keeps its command, since that is what it runs. An icon button is known by its
    // library record instead.
    if (button.kind == ControlKind::icon_button)
        button.command.clear();
}

std::unique_ptr<PaletteObject> make_button(ControlKind kind, int width, int height, std::string_view label)
{
    ControlDefinition button;
    button.kind = kind;
    button.label = label;
    // The sides go top, left, bottom, right, so the height comes before the width: a command
    // button gets 0, 0, 20, 77.
    button.bounds = make_rect(0, 0, height, width);
    return std::make_unique<PaletteObject>(button);
}

std::vector<MenuItem>::iterator first_palette_item(Menu& menu)
{
    // All items of custom palettes carry the same command, so the first match is where their block
    // begins. Without any palettes this is the end of the menu.
    return std::ranges::find(menu.items, command_number(toggle_command), &MenuItem::command);
}

void toggle_custom_palette(const CommandArgs& args)
{
    // Menu items count from 1 and the iterator distance from 0, so the difference is already the
    // palette's number. If the first palette is the sixth item, its distance is 5, and choosing
    // item 6 gives palette 1.
    if (Menu* menu = args.choice.menu == palettes_menu ? mtb_get_menu_handle(palettes_menu) : nullptr)
        toggle_palette(nth_custom_palette(args.choice.item - int(first_palette_item(*menu) - menu->items.begin())));
}

// A file that can't be read is never written over, so it would make every later save fail.
void clear_way_for_palette_file()
{
    const std::string path = custom_palette_path();
    // No file at all is no damage: there is nothing to put aside and nothing to tell.
    if (FileInfo info; !mtb_pb_get_file_info(path_to_spec(path), info))
        return;
    if (const std::string kept_as = put_damaged_file_aside(path); !kept_as.empty())
        show_message_with(palette_file_put_aside, kept_as);
}

}  // namespace

PaletteRecord* nth_custom_palette(int n)
{
    for (int slot = 1; slot <= custom_palette_limit; ++slot) {
        // Empty slots aren't counted. With slots 2 and 5 in use, n = 2 gives the palette in slot
        // 5. An n of 0 or less never reaches zero here and ends in null.
        if (PaletteRecord* palette = find_custom_palette(slot); palette && --n == 0)
            return palette;
    }
    return nullptr;
}

PaletteRecord* custom_palette_at_point(Point global)
{
    for (const Window* window : window_list()) {
        const WindowObject* object = window_object_of(window);
        // The class test has to come before palette_of, which is meant only for window objects of
        // palettes.
        if (object && window_object_is_class(object, palette_class) && palette_of(object).is_custom && window->visible &&
            mtb_point_in_rect(global, window_frame(window)))
            return &palette_of(object);
    }
    return nullptr;
}

// A hyphen alone would be a line.
std::string menu_text_of_name(const std::string& name) { return name == "-" ? "–" : name; }

void rebuild_custom_palette_menu()
{
    Menu* menu = mtb_get_menu_handle(palettes_menu);
    if (!menu)
        return;
    // Everything from the line to the end of the menu goes, so the palettes must stay its last
    // items. Stepping back by one relies on the line that is added below whenever there are
    // palettes.
    if (const auto first = first_palette_item(*menu); first != menu->items.end())
        menu->items.erase(first - 1, menu->items.end());        // with the line above it
    if (!custom_palette_ring.empty())
        append_menu_item(menu, command_item("-", ""));
    for (int n = 1; const PaletteRecord* palette = nth_custom_palette(n); ++n) {
        MenuItem item = command_item(menu_text_of_name(palette->name), toggle_command);
        item.checked = palette_visible(palette);
        append_menu_item(menu, std::move(item));
    }
    adjust_menus();
}

// Buttons

std::unique_ptr<PaletteObject> make_item_button(const LibraryRec& item, const Pic* icon, int source_palette_id)
{
    constexpr size_t longest_label = 31;
    // The label of a brush is its variant, if it has one. Only the label is cut; the library
    // record below keeps the full names, which are needed to find the item again.
    const std::string& name = item.variant_name.empty() ? item.item_name : item.variant_name;
    auto button = make_button(ControlKind::icon_button, icon_side, icon_side, cut_text(name, longest_label));
    button->library_rec = item;
    button->source_palette_id = int16_t(std::abs(source_palette_id));
    if (icon)
        button->pictures[main_picture] = resize_pic(*icon, icon_side, icon_side);
    return button;
}

std::unique_ptr<PaletteObject> make_command_button(std::string_view command, std::string_view label)
{
    // This limit is for the label alone. The command is stored whole, because it is looked up by
    // its name.
    constexpr size_t longest_label = 63;
    auto button = make_button(ControlKind::push_button, command_width, command_height, cut_text(label, longest_label));
    button->command = command;
    return button;
}

// The place is found and checked before anything is built, so a full palette is refused without a
// new control in it.
PaletteObject* build_custom_palette_button(const PaletteObject& button, PaletteRecord& palette, std::optional<Point> drop)
{
    if (drop) {
        // The conversion uses the current port, so the palette's window must be the port for the
        // moment.
        const PortScope port(palette.window);
        mtb_global_to_local(*drop);
    }
    // Takes just the definition part of the button. The picture and the library record aren't in
    // it and are copied separately once the control exists.
    ControlDefinition definition = button;
    make_plain_button(definition);
    definition.item_number = to_coordinate(int(palette.objects.size()) + 1);
    const bool must_grow = place_custom_palette_control(definition, palette, drop);
    // A control that ends exactly at the largest side still fits; one unit more to the right or
    // below is refused.
    if (std::max(definition.bounds.right, definition.bounds.bottom) > largest_custom_side) {
        show_message_with(palette_is_full, palette.name);
        return nullptr;
    }
    PaletteObject* copy = build_palette_object(definition, palette, nullptr);
    if (!copy)
        return nullptr;
    if (copy->kind == ControlKind::icon_button) {
        copy->pictures[main_picture] = button.pictures[main_picture];       // nobody draws into it
        copy->library_rec = button.library_rec;
    }
    if (must_grow)
        fit_custom_palette_window(palette);
    invalidate_control(*copy);
    adjust_menus();                     // enables a push button by its command
    return copy;
}

void remove_custom_palette_control(PaletteObject& button)
{
    // The tip goes first, as it may belong to this button. The button's area must be marked for
    // redrawing while the button still exists; after the last call the caller's reference is no
    // longer valid.
    close_palette_tip();
    invalidate_control(button);
    take_palette_object(button);
}

// Palettes

PaletteRecord* build_custom_palette(Point top_left, const PaletteObject& button)
{
    // Counts creations since the program started and is never set back when a palette is deleted.
    // After two palettes the next one ends in -3 even if the first is gone, and a later session
    // begins at 1 again, so names can repeat.
    static int made = 0;
    const int slot = first_free_custom_slot();
    if (slot == -1) {
        show_message(too_many_custom_palettes);
        return nullptr;
    }
    PaletteDefinition empty;
    empty.palette_id = int16_t(slot);
    empty.wide_frame = empty.resizable = true;
    empty.own.name = fill_format("%s-%d", {mtb_get_indexed_string(interface_strings, palette_name_text), std::to_string(++made)});
    // A nominal size; the window gets its real one when it is fitted around the first button.
    empty.own.width = empty.own.height = 1;
    PaletteRecord* palette = build_palette(empty, no_res_file, {});
    if (!palette)
        return nullptr;
    // A custom palette shouldn't start out empty, so without its first button it is taken down
    // again. The reason has been told by then.
    if (!build_custom_palette_button(button, *palette, std::nullopt)) {
        dispose_palette(*palette);
        return nullptr;
    }
    // The window gets its place, and is brought back onto the desktop if need be, before it is
    // shown.
    mtb_move_window(palette->window, top_left.h, top_left.v, false);
    move_onto_desktop(*palette->window);
    toggle_palette(palette);
    return palette;
}

void dispose_custom_palette(PaletteRecord& palette)
{
    close_palette_tip();
    dispose_palette(palette);
    // Comes last, since the menu is filled from the palettes that remain.
    rebuild_custom_palette_menu();
}

std::optional<PaletteDefinition> read_custom_palette(ResFile file, int index)
{
    const std::optional<PaletteDefinition> stored = load_palette_definition(file, index);
    if (!stored)
        return std::nullopt;
    // Starts from an empty definition and takes over only the id, the name, the size and the
    // buttons. Whatever else the file holds for the palette is left behind.
    PaletteDefinition palette;
    palette.palette_id = stored->palette_id;
    palette.wide_frame = palette.resizable = true;
    palette.own.name = stored->own.name;
    palette.own.width = std::max<int16_t>(stored->own.width, smallest_custom_side);
    palette.own.height = std::max<int16_t>(stored->own.height, smallest_custom_side);
    for (const ControlDefinition& control : stored->own.controls) {
        // emplace_back returns the new copy, and that copy is what is made plain. Controls of
        // other kinds are skipped.
        if (control.kind == ControlKind::icon_button || control.kind == ControlKind::push_button)
            make_plain_button(palette.own.controls.emplace_back(control));
    }
    return palette;
}

void load_custom_palettes()
{
    const ResFileScope scope(mtb_current_res_file());
    const ResFile file = mtb_open_res_file(custom_palette_path(), false);
    // Opening fails for a missing file as well as for a damaged one; the function called here
    // tells them apart.
    if (file == no_res_file)
        return clear_way_for_palette_file();
    // Without a layout for this screen, one is made from the file. Such places may overlap other
    // palettes, which is why the windows are then moved clear of them; stored places are kept as
    // the user left them.
    const std::optional<PaletteLayout> stored = read_layout(file, palette_layout_id());     // for a screen of this size
    const PaletteLayout layout = stored ? *stored : build_layout_from_file(file);
    const int count = mtb_count_resources(palette_type);
    for (int index = 1; index <= count; ++index) {
        const std::optional<PaletteDefinition> definition = read_custom_palette(file, index);
        // Building takes the open file as a source, so the file is closed only after the loop. A
        // palette that can't be read or built is passed over and the others still load.
        PaletteRecord* palette = definition ? build_palette(*definition, file, layout) : nullptr;
        if (!palette)
            continue;
        place_palette(*palette, layout);
        if (!stored)
            move_clear_of_palettes(*palette->window);
    }
    mtb_close_res_file(file);
    rebuild_custom_palette_menu();
}

void register_custom_palettes()
{
    static constexpr Command commands[] = {
        {toggle_command, toggle_custom_palette},
        {"Tear Off Menu", [](const CommandArgs&) { run_tear_off_menu({}); }},
        {"Custom Palette Organizer", [](const CommandArgs&) { custom_palette_organizer(); }},
        {"Save Palette Layout", [](const CommandArgs&) { save_palette_layout(); }},
        {"Remove Palette Layout", [](const CommandArgs&) { remove_palette_layout(); }},
        {"Customize Controls Palette", [](const CommandArgs&) { customize_controls_palette(); }},
    };
    register_commands(commands);
    register_library_buttons();
    // The command above starts the same function with an empty argument, while callers of the hook
    // supply their own.
    palette_hooks.tear_off_menu_item = run_tear_off_menu;
}

}  // namespace canvora
