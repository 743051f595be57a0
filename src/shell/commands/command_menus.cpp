/*
 * Ties menu items and palette controls to commands and keeps their state in step with the program.
 * Menus enter through add_menu_records, which turns item texts into command numbers; controls
 * enter through bind_command_control. An update takes one snapshot of the conditions and applies
 * the requirements of each command to its items and controls. Single commands can also be enabled
 * or named directly, which lasts until an update sets the same thing again.
 */
#include "shell/commands/command_menus.h"

#include "foundation/dialogs/messages.h"
#include "picture/feature_hooks.h"
#include "platform/files/resources.h"
#include "shell/commands/command_control.h"
#include "shell/commands/command_table.h"
#include "shell/commands/commands.h"

#include <algorithm>
#include <vector>

namespace canvora {

// Menu ids, not pointers: each pass looks the menu up again and skips an id that has no menu at
// the moment.
static std::vector<int16_t> command_menus;
// Not owned. A control has to be unbound before it is destroyed, or the next update follows a
// dangling pointer.
static std::vector<CommandControl*> bound_controls;

static void for_each_menu(auto action)
{
    for (const int16_t id : command_menus) {
        if (Menu* menu = mtb_get_menu_handle(id))
            action(*menu);
    }
}

static void for_each_item(auto action)
{
    for_each_menu([&](Menu& menu) {
        for (MenuItem& item : menu.items)
            action(item);
    });
}

void add_menu_records(Menu& menu)
{
    constexpr std::string_view dots = "…";
    for (MenuItem& item : menu.items) {
        const size_t bar = item.text.find('|');
        std::string name = item.text;
        // A bar at the very end has no command name behind it, so it stays in the text and the
        // whole text is looked up.
        if (bar != name.npos && bar + 1 < name.size()) {
            name.erase(0, bar + 1);
            item.text.erase(bar);
        } else if (name.ends_with(dots)) {
            // The ellipsis takes several bytes in UTF-8, so its full length is cut off, not one
            // character.
            name.erase(name.size() - dots.size());
        }
        item.command = command_number(name);
    }
    // A menu may be added again after its items changed; its id is kept once, so passes don't
    // visit it twice.
    if (std::ranges::find(command_menus, menu.id) == command_menus.end())
        command_menus.push_back(menu.id);
}

MenuItem command_item(std::string text, std::string_view command)
{
    MenuItem item;
    item.text = std::move(text);
    item.command = command_number(command);
    return item;
}

// The texts of items that toggle something: the string list, and the strings while it is off and on.
static constexpr struct {
    // Each condition has one row here. A command with a label requirement on a condition without a
    // row would get an empty text.
    Condition condition;
    int16_t list, off, on;
} labels[] = {
    {Condition::marquee_shown, interface_strings, 13, 12},
    {Condition::current_is_locked, interface_strings, 43, 44},
    {Condition::floater_marquee_shown, interface_strings, 17, 18},
    {Condition::only_shapes_selected, general_strings, 553, 554},
    {Condition::script_recording, general_strings, 337, 338},
    {Condition::tools_palette_shown, interface_strings, 45, 46},
    {Condition::brushes_palette_shown, interface_strings, 47, 48},
    {Condition::art_materials_palette_shown, interface_strings, 49, 50},
    {Condition::objects_palette_shown, interface_strings, 51, 52},
    {Condition::controls_palette_shown, interface_strings, 53, 54},
    {Condition::color_set_palette_shown, interface_strings, 55, 56},
    {Condition::palettes_shown, general_strings, 194, 193},
    {Condition::rulers_shown, general_strings, 481, 482},
    {Condition::guides_shown, general_strings, 483, 484},
    {Condition::grid_shown, general_strings, 496, 497},
    {Condition::annotations_shown, general_strings, 498, 499},
    {Condition::color_shows_rgb, interface_strings, 15, 16},
};

static std::string label_text(Condition condition, bool on)
{
    const auto label = std::ranges::find(labels, condition, [](const auto& row) { return row.condition; });
    return label == std::end(labels) ? std::string() : mtb_get_indexed_string(label->list, on ? label->on : label->off);
}

// Looks only at on and off requirements; check, label and the unused places of the array never
// disable anything. All of them must hold, so one failing requirement is enough.
static bool requirements_are_met(int command, const Conditions& conditions)
{
    return std::ranges::none_of(command_entry(command).requirements, [&](const Requirement& r) {
        return (r.use == Requirement::on && !conditions[r.condition]) ||
               (r.use == Requirement::off && conditions[r.condition]);
    });
}

// Gives the first requirement of that use, so a second check or label of the same command has no
// effect. The pointer leads into the command's table entry.
static const Requirement* find_use(int command, Requirement::Use use)
{
    const auto& requirements = command_entry(command).requirements;
    const auto found = std::ranges::find(requirements, use, &Requirement::use);
    return found == std::end(requirements) ? nullptr : found;
}

// An item that opens a menu needs something in it.
static bool opens_a_menu(const MenuItem& item)
{
    const Menu* submenu = item.submenu ? mtb_get_menu_handle(item.submenu) : nullptr;
    return submenu && !submenu->items.empty();
}

static void update_item(MenuItem& item, const Conditions& conditions)
{
    // An item with a submenu depends on what that menu contains, not on whether its command is
    // registered.
    item.enabled = item.submenu ? opens_a_menu(item) : command_is_registered(item.command);
    // Without a command there are no requirements to look up; check mark and text stay as they
    // are.
    if (!item.command)
        return;
    item.enabled = item.enabled && requirements_are_met(item.command, conditions);
    if (const Requirement* check = find_use(item.command, Requirement::check))
        item.checked = conditions[check->condition];
    if (const Requirement* label = find_use(item.command, Requirement::label))
        item.text = label_text(label->condition, conditions[label->condition]);
}

static void update_control(CommandControl& control, const Conditions& conditions)
{
    const int command = command_number(control.command);
    // Command 0 is never registered, so the && also keeps requirements_are_met from asking for an
    // entry that doesn't exist.
    palette_hooks.enable_control(control, command_is_registered(command) && requirements_are_met(command, conditions));
    if (const Requirement* label = command ? find_use(command, Requirement::label) : nullptr)
        palette_hooks.label_control(control, label_text(label->condition, conditions[label->condition]));
}

void update_all_enabling_classes()
{
    // Taken once, so that all items and controls are judged by the same state and the sources run
    // only once per update.
    const Conditions conditions = current_conditions();
    for_each_item([&](MenuItem& item) { update_item(item, conditions); });
    for (CommandControl* control : bound_controls)
        update_control(*control, conditions);
}

// Leaves the conditions aside: an item whose requirements fail is enabled too, until the next
// update. Palette controls are not touched.
void enable_all_command_items()
{
    for_each_item([](MenuItem& item) {
        item.enabled = item.submenu ? opens_a_menu(item) : command_is_registered(item.command);
    });
}

// Controls keep the name of their command, not its number, so the name is looked up on each pass
// and may change while the control is bound.
static void for_each_control_of(int command, auto action)
{
    for (CommandControl* control : bound_controls) {
        if (command_number(control->command) == command)
            action(*control);
    }
}

void enable_command(int command, bool on)
{
    // Asking to enable an unregistered command still disables it.
    const bool enabled = on && command_is_registered(command);
    for_each_item([&](MenuItem& item) {
        if (item.command == command)
            item.enabled = enabled;
    });
    for_each_control_of(command, [&](CommandControl& control) { palette_hooks.enable_control(control, enabled); });
}

// For a command with a label requirement the next update replaces this text by the one from the
// table above.
void label_command(int command, std::string_view text)
{
    for_each_item([&](MenuItem& item) {
        if (item.command == command)
            item.text = text;
    });
    for_each_control_of(command, [&](CommandControl& control) { palette_hooks.label_control(control, text); });
}

MenuChoice find_bound_menu_item(int command)
{
    MenuChoice choice;
    for_each_menu([&](const Menu& menu) {
        const auto item = std::ranges::find(menu.items, command, &MenuItem::command);
        // The walk goes on through all menus, but only the first hit is kept. Items count from 1,
        // so index 2 becomes item 3.
        if (command && !choice.menu && item != menu.items.end())
            choice = {menu.id, int16_t(item - menu.items.begin() + 1)};
    });
    return choice;
}

void enable_command_menus(bool on)
{
    for_each_menu([&](Menu& menu) { menu.enabled = on; });
}

void bind_command_control(CommandControl& control) { bound_controls.push_back(&control); }
// Removes every entry of this control, even if it was bound more than once; an unbound control is
// no error.
void unbind_command_control(CommandControl& control) { std::erase(bound_controls, &control); }

}  // namespace canvora
