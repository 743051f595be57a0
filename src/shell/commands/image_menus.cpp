/*
 * Lists the open pictures in two menus and finds the picture that belongs to a chosen item. Items
 * hold no pointer to their picture: all of them carry the same command, and their order is that of
 * picture_list. So the menus must be rebuilt whenever that list changes, or a choice leads to the
 * wrong picture.
 */
#include "shell/commands/image_menus.h"

#include "foundation/dialogs/adjust_menus.h"
#include "picture/document/picture.h"
#include "platform/windows/windows.h"
#include "shell/commands/command_menus.h"
#include "shell/commands/command_table.h"
#include "shell/commands/menu_bar.h"
#include "shell/commands/menu_commands.h"

#include <algorithm>

namespace canvora {

static constexpr std::string_view set_current = "Set Current Image", set_clone_source = "Set Clone Source";

static void append_pictures(Menu& menu, std::string_view command, const Picture* checked)
{
    for (Picture& picture : list_items<Picture>(picture_list)) {
        MenuItem item = command_item(picture.window->title, command);
        item.checked = &picture == checked;
        append_menu_item(&menu, std::move(item));
    }
}

void rebuild_image_menus()
{
    if (Menu* menu = mtb_get_menu_handle(window_menu)) {
        const auto first = std::ranges::find(menu->items, command_number(set_current), &MenuItem::command);
        // The picture items run to the end of the menu, so everything from the separator on is
        // removed. The step back relies on an item standing before the first picture.
        if (first != menu->items.end())
            menu->items.erase(first - 1, menu->items.end());    // with the line above it
        if (!list_is_empty(picture_list)) {
            append_menu_item(menu, command_item("-", ""));
            append_pictures(*menu, set_current, current_picture);
        }
    }
    if (Menu* menu = mtb_get_menu_handle(clone_source_menu)) {
        menu->items.clear();
        append_pictures(*menu, set_clone_source, clone_source_picture);
    }
    adjust_menus();
}

Picture* picture_of_item(MenuChoice choice)
{
    const Menu* menu = mtb_get_menu_handle(choice.menu);
    if (!menu || choice.item < 1 || choice.item > mtb_count_menu_items(menu))
        return nullptr;
    const int command = menu->items[size_t(choice.item) - 1].command;
    if (command != command_number(set_current) && command != command_number(set_clone_source))
        return nullptr;
    const auto first = std::ranges::find(menu->items, command, &MenuItem::command);
    // The distance from the first picture item: with that at index 5, item 8 gives 8 - 1 - 5 = 2,
    // the third picture.
    auto number = choice.item - 1 - (first - menu->items.begin());
    for (Picture& picture : list_items<Picture>(picture_list)) {
        if (number-- == 0)
            return &picture;
    }
    return nullptr;
}

}  // namespace canvora
