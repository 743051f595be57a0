#include "brush/settings/brush_menus.h"

#include "brush/settings/brush_choice.h"
#include "foundation/dialogs/adjust_menus.h"
#include "palettes/pages/brush_drawer.h"
#include "shell/commands/command_menus.h"
#include "shell/commands/command_table.h"
#include "shell/commands/menu_bar.h"
#include "shell/commands/menu_commands.h"

#include <vector>

namespace canvora {

static constexpr std::string_view set_brush = "Set Brush", set_variant = "Set Brush Variant";

static MenuItem named_item(const std::string& name, std::string_view command, bool checked)
{
    MenuItem item = command_item(name == "-" ? "–" : name, command);    // a hyphen alone would be a line
    item.checked = checked;
    return item;
}

// The menu's own items stay behind them.
static void list_brushes(Menu& menu)
{
    std::erase_if(menu.items, [](const MenuItem& item) { return item.command == command_number(set_brush); });
    int listed = 0;
    for (const std::string& brush : brush_library.brushes)
        insert_menu_item(&menu, named_item(brush, set_brush, brush == brush_choice.brush), listed++);
}

// An item without a command is off.
static void list_variants(Menu& menu)
{
    menu.items.clear();
    for (const LibraryVariant& variant : brush_choice.variants) {
        const bool current = mtb_count_menu_items(&menu) == brush_choice.variant;
        append_menu_item(&menu, named_item(variant.name, variant.available ? set_variant : "", current));
    }
}

void rebuild_brush_menus()
{
    if (Menu* menu = mtb_get_menu_handle(brushes_menu))
        list_brushes(*menu);
    if (Menu* menu = mtb_get_menu_handle(variants_menu))
        list_variants(*menu);
    show_brush_in_title();
    adjust_menus();
}

}  // namespace canvora
