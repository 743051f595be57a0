#include "palettes/drawers/drawer.h"
#include "palettes/kit/bindings.h"
#include "palettes/kit/control_procs.h"
#include "platform/controls/menus.h"
#include "shell/commands/command_table.h"
#include "shell/commands/commands.h"
#include "shell/tools/tools.h"
#include "support/whole_program.h"

using namespace canvora;
using Kind = ControlKind;

static bool runs(std::string_view command) { return command_is_registered(command_number(command)); }

static void check_menu(const Menu* menu)
{
    ASSERT_TRUE(menu);
    ASSERT_FALSE(menu->items.empty());
    for (const MenuItem& item : menu->items) {
        SCOPED_TRACE(item.text);
        if (item.submenu)
            check_menu(mtb_get_menu_handle(item.submenu));
        else
            EXPECT_TRUE(item.text == "-" || command_is_registered(item.command));
    }
}

static void check_control(const PaletteObject& control)
{
    EXPECT_TRUE(control.command.empty() || runs(control.command)) << control.command;
    switch (control.kind) {
    case Kind::picture_area:
        EXPECT_TRUE(picture_area_draw_proc(control)) << control.content_name;
        EXPECT_TRUE(control.click_name.empty() || picture_area_click_proc(control)) << control.click_name;
        break;
    case Kind::color_picker:
        EXPECT_TRUE(color_picker_click_proc(control));
        break;
    case Kind::list:
        EXPECT_TRUE(list_draw_proc(control) && list_click_proc(control));
        break;
    case Kind::scroll_bar:
        EXPECT_TRUE(scroll_bar_click_proc(control));
        break;
    case Kind::menu_strip:
        for (const int16_t id : control.menu_ids)
            check_menu(mtb_get_menu_handle(id));
        break;
    case Kind::icon_button:
        EXPECT_TRUE(drawer_of_button(control) || runs(control.command));
        break;
    case Kind::popup:
        EXPECT_TRUE(control.menu_source == MenuSource::filled ? popup_fill_proc(control) != nullptr
                                                              : !control.menu->items.empty());
        [[fallthrough]];
    case Kind::picture_toggle: case Kind::push_button: case Kind::picture_button: case Kind::plain_picture_button:
    case Kind::slider: case Kind::choice_control: case Kind::check_box: case Kind::radio_button: case Kind::numeric_field:
        EXPECT_FALSE(control.command.empty());
        break;
    default:
        break;
    }
}

static void check_page(const PageContent& page)
{
    for (const auto& control : page.objects) {
        SCOPED_TRACE(page.name + " \"" + control->label + "\" [" + control->binding + "]");
        check_control(*control);
    }
    if (page.drawer) {
        const DrawerKind* kind = find_drawer_kind(page.drawer->kind_name);
        EXPECT_TRUE(kind && kind->list && kind->choose && runs(kind->library_command)) << page.drawer->kind_name;
    }
}

TEST_F(WholeProgram, ShowsNoMenuItemControlOrToolWithNothingBehindIt)
{
    new_document(10, 10);               // some menus list the documents
    ASSERT_FALSE(menu_bar_menus().empty());
    for (const Menu* menu : menu_bar_menus())
        check_menu(menu);

    ASSERT_FALSE(palette_ring.empty());
    for (const auto& palette : palette_ring) {
        check_page(*palette);
        for (const auto& page : palette->states)
            check_page(*page);
    }

    for (int tool = magnifier_tool; tool <= tool_count; ++tool) {
        EXPECT_TRUE(tool_actions[tool].press) << "tool " << tool;
        EXPECT_TRUE(find_palette_state(*find_palette(controls_palette), page_of_tool(Tool(tool)))) << "the page of tool " << tool;
    }
    for (const ToolActions* action : {&brush_size_action, &clone_source_action, &clone_destination_action,
                                      &wand_rectangle_action, &shift_pattern_action})
        EXPECT_TRUE(action->press);
}
