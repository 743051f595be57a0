#include "shell/commands/menu_commands.h"

#include "foundation/dialogs/adjust_menus.h"
#include "foundation/dialogs/dialog_tools.h"
#include "foundation/dialogs/messages.h"
#include "foundation/dialogs/net_hooks.h"
#include "picture/tiles/tile_pool.h"
#include "platform/files/resources.h"
#include "shell/commands/command_control.h"
#include "shell/commands/command_menus.h"
#include "shell/commands/command_table.h"
#include "shell/commands/commands.h"
#include "shell/commands/edit_menu.h"
#include "shell/commands/last_effect.h"
#include "shell/commands/menu_bar.h"
#include "shell/documents/document_frame.h"
#include "shell/events/window_object.h"

#include <span>
#include <string_view>
#include <utility>
#include <vector>

namespace canvora {

static bool menus_are_modal = false, net_restricts_menus = false;
static void (*captured_choice)(MenuChoice choice) = nullptr;

static void enable_menu(int16_t id, bool on)
{
    if (Menu* menu = mtb_get_menu_handle(id))
        menu->enabled = on;
}

static void enable_commands(std::span<const std::string_view> names, bool on)
{
    for (const std::string_view name : names)
        enable_command(command_number(name), on);
}

// Disables what would change the picture, the set of open pictures or their files.
static void apply_net_restriction()
{
    static constexpr int16_t menus[] = {
        edit_menu, effects_menu, canvas_menu, select_menu, movie_menu, tools_menu, brush_menu, variant_menu,
        stroke_menu, path_menu, color_menu, pattern_menu, floater_menu, script_menu, gradation_menu, mask_menu,
        weave_menu, nozzle_menu, clone_source_menu};
    static constexpr std::string_view commands[] = {
        "New File", "Open File", "Place File", "Clone", "Set Clone Source", "Close", "Invoke Acquire Plugin",
        "Save File", "Save As File", "Revert", "Get Info", "Page Setup", "Print", "Set Current Image"};
    static constexpr std::string_view views[] = {"Zoom In", "Zoom Out", "Zoom To Fit Screen", "Toggle Screen Mode"};
    for (const int16_t menu : menus)
        enable_menu(menu, false);
    enable_commands(commands, false);
    enable_commands(views, first_document_window() != nullptr);
}

// Titles of disabled menus are dim.
static void redraw_menu_bar_if_changed()
{
    static std::vector<bool> drawn;
    std::vector<bool> enabled;
    for (const Menu* menu : menu_bar_menus())
        enabled.push_back(menu->enabled);
    if (enabled != drawn)
        mtb_draw_menu_bar();
    drawn = enabled;
}

static void dim_menus()
{
    enable_command_menus(false);
    enable_menu(program_menu, true);
    enable_command(command_number("About Canvora"), false);
}

void update_menus()
{
    static bool beneath_dialog = false;
    menus_are_stale |= std::exchange(beneath_dialog, dialog_is_open()) != dialog_is_open();
    if (!menus_are_stale || menus_are_modal || captured_choice)
        return;
    menus_are_stale = false;
    enable_command_menus(true);
    update_all_enabling_classes();
    update_edit_menu();
    refresh_last_effect_menus();
    show_mask_mode();                   // follows from the selection and the current object, as the menus do
    if (net_restricts_menus)
        apply_net_restriction();
    if (beneath_dialog)
        dim_menus();
    redraw_menu_bar_if_changed();
}

void set_menus_modal(bool on)
{
    menus_are_modal = on;
    adjust_menus();
    if (on) {
        dim_menus();
        redraw_menu_bar_if_changed();
    }
}

void restrict_menus_for_net_session(bool on)
{
    net_restricts_menus = on && !net_editing_allowed();
    adjust_menus();
}

// Their item says which picture, brush, palette or plug-in is meant: nothing else can stand for it.
static constexpr std::string_view commands_of_one_item[] = {
    "Clean Up Palettes", "Invoke AI Filter Plugin", "Invoke AI Plugin Floater", "Invoke Acquire Plugin",
    "Invoke Filter Plugin", "Set Brush", "Set Brush Variant", "Set Clone Source", "Set Current Image",
    "Set Output Preview", "Toggle Custom Palette"};

void capture_menu_choices(void (*captured)(MenuChoice choice))
{
    captured_choice = captured;
    if (captured) {
        enable_command_menus(true);
        enable_all_command_items();
        enable_menu(program_menu, false);
        enable_menu(help_menu, false);
        enable_commands(commands_of_one_item, false);
    }
    adjust_menus();
    redraw_menu_bar_if_changed();
}

std::string lasting_item_text(const MenuItem& item)
{
    constexpr int16_t undo_text = 68, redo_text = 69, last_effect_text = 111, second_last_effect_text = 112;
    const struct { std::string_view command; int16_t list, item; } lasting[] = {
        {"Undo", general_strings, undo_text}, {"Redo", general_strings, redo_text},
        {"Last Effect", interface_strings, last_effect_text},
        {"2nd Last Effect", interface_strings, second_last_effect_text}};
    for (const auto& row : lasting) {
        if (command_number(row.command) == item.command)
            return mtb_get_indexed_string(row.list, row.item);
    }
    return item.text;
}

bool menu_capture_filter(Dialog* dialog, Event& event, int& item)
{
    const uint8_t code = event_key_code(event);
    if (event.kind == key_down && (code == key_option || code == key_f10)) {
        do_menu_command(menu_select_by_keyboard(), 0);
        item = 0;
        return true;
    }
    return dialog_key_filter(dialog, event, item);
}

bool menus_modal() { return menus_are_modal || (dialog_is_open() && !captured_choice); }
bool menu_choices_are_captured() { return captured_choice != nullptr; }

// To a command that takes one item of several, the menu is what a popup is on a palette.
static void run_menu_item_command(int command, CommandArgs args)
{
    CommandControl popup;
    popup.holds = CommandControl::item;
    popup.chosen = int16_t(args.choice.item - 1);
    if (command_entry(command).kind == CommandKind::item)
        args.control = &popup;
    run_command(command, args);
}

void do_menu_command(MenuChoice choice, uint16_t modifiers, CommandControl* control)
{
    const Menu* menu = mtb_get_menu_handle(choice.menu);
    const bool has_item = menu && choice.item >= 1 && choice.item <= mtb_count_menu_items(menu);
    if (captured_choice)
        captured_choice(choice);
    else if (has_item && menu->items[size_t(choice.item) - 1].command)
        run_menu_item_command(menu->items[size_t(choice.item) - 1].command, {choice, modifiers, control});
    mtb_highlight_menu(0);
    keep_memory_reserve();
}

}  // namespace canvora
