/*
 * Builds custom palettes from command and item buttons, then moves, deletes, tears off, renames,
 * exports and imports them with scripted mouse and dialog input. Many tests end in restart, which
 * drops the palettes in memory and reads them back from the file, so that what is checked has
 * really been saved. References to palettes and buttons die there and have to be looked up again.
 */
#include "palettes/custom/custom_palettes.h"

#include "brush/settings/brush_choice.h"
#include "palettes/custom/button_places.h"
#include "palettes/custom/organizer.h"
#include "palettes/drawers/drawer.h"
#include "palettes/kit/palette_files.h"
#include "palettes/windows/palette_window.h"
#include "shell/commands/command_menus.h"
#include "shell/commands/command_table.h"
#include "shell/commands/menu_commands.h"

#include "palettes/palette_hand.h"
#include "picture/feature_hooks.h"

#include <fstream>

using namespace canvora;

namespace {

struct CustomPalettes : PaletteHand {
    static constexpr uint8_t moving = host::control | host::shift;

    static std::unique_ptr<PaletteObject> button_of(char kind)
    {
        return kind == 'c' ? make_command_button("Undo", "Undo") : make_item_button({0, "", "Item", ""}, nullptr, 0);
    }
    // With a button for each letter: 'i' an icon, 'c' a command.
    static PaletteRecord& palette_with(std::string_view kinds, Point place = {200, 300})
    {
        PaletteRecord& palette = *build_custom_palette(place, *button_of(kinds[0]));
        for (const char kind : kinds.substr(1))
            build_custom_palette_button(*button_of(kind), palette, std::nullopt);
        return palette;
    }
    // Turns a place inside the palette into a screen point, as the middle of an empty rectangle.
    static Point in(const PaletteRecord& palette, int v, int h) { return middle(palette, make_rect(v, h, v, h)); }
    static Point corner(const PaletteObject& button) { return {button.bounds.top, button.bounds.left}; }

    // The clock moves on by a second so that the press stands apart from the click before. Both
    // events carry the keys and are queued before they are handled, so tracking the press already
    // finds the release.
    static void drag_with(uint8_t modifiers, Point from, Point to)
    {
        Desktop::ms += 1000;
        for (host::Event event : {Desktop::input(host::Kind::down, from.h, from.v), Desktop::input(host::Kind::up, to.h, to.v)}) {
            event.modifiers = modifiers;
            host::inject(event);
        }
        handle_events();
    }
    // Nothing is saved here. A test that calls this without save_custom_palettes also checks that
    // the change before it was saved on its own.
    static void restart()
    {
        custom_palette_ring.clear();
        load_custom_palettes();
    }
    // The row is set without a click, so the button to be pressed is enabled by hand. In the
    // organizer the tests use 5 to rename and 6 to delete.
    static void select_row(int row, int then_press)
    {
        answer_dialog([=](Dialog* dialog) {
            set_dialog_item_value(dialog, 4, row);
            enable_dialog_item(dialog, then_press, true);
            return then_press;
        });
    }
    static FileSpec cache_file(const char* name) { return path_to_spec(user_cache_folder() + name); }
};

TEST_F(CustomPalettes, PutAButtonIntoItsCellOrAtTheNextFreePlace)
{
    // Places are given as v, h. Cells are 41 apart from 5 on, so icons stand at 5, 46 and 87, and
    // a command stands 8 lower in its row, at 13. A drop at {90, 50} falls into the third row and
    // second column, {87, 46}.
    const struct {
        const char* what;
        const char* before;
        bool second_row;
        char kind;
        std::optional<Point> drop;
        Point place;
    } cases[] = {
        {"a row grows to the right", "ii", false, 'i', {}, {5, 87}},
        {"a command stands lower", "i", false, 'c', {}, {13, 46}},
        {"and an icon follows its edge", "c", false, 'i', {}, {5, 87}},
        {"a column grows downwards", "i", true, 'i', {}, {87, 5}},
        {"the last row is filled", "iii", true, 'i', {}, {46, 46}},
        {"a free cell", "ii", true, 'i', Point{90, 50}, {87, 46}},
        {"a taken cell", "ii", true, 'i', Point{10, 10}, {46, 46}},
        {"a command ignores the cell", "ii", false, 'c', Point{90, 50}, {13, 87}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        PaletteRecord& palette = palette_with(c.before);
        // This puts an icon at {46, 5}. From then on the palette has a second row, and new buttons
        // go by that row instead of lengthening the first.
        if (c.second_row)
            build_custom_palette_button(*button_of('i'), palette, in(palette, 50, 10));
        const std::optional<Point> drop = c.drop ? std::optional(in(palette, c.drop->v, c.drop->h)) : std::nullopt;
        const PaletteObject* added = build_custom_palette_button(*button_of(c.kind), palette, drop);
        EXPECT_EQ(corner(*added), c.place);
        // The window must have grown or stayed so that it just holds its buttons.
        EXPECT_EQ(palette.window->port_rect, custom_palette_extent(palette));
    }
    // In one row 60 icons would need 60 * 41 = 2460 pixels, so they have to wrap.
    EXPECT_LE(palette_with(std::string(60, 'i')).width, 1600) << "a row ends with the screen";
}

TEST_F(CustomPalettes, AreMadeOfDraggedBrushesAndComeBackAtTheNextStart)
{
    Drawer* brushes = find_library_drawer("Brush");
    const auto slot = [&](int n) { return middle(*find_drawer_item_in_slot(brushes, n)->slot_button); };
    // Dropped on the empty desktop, the brush makes a palette whose origin is the drop point. The
    // second drop, 20 further on both ways, falls inside it and adds a button.
    drag_between(slot(1), {200, 300});
    // Read before the second drag, which chooses another brush. So the tap further down has a real
    // change to make.
    const std::string brush = brush_choice.brush, variant = current_variant_name();
    EXPECT_EQ(brush, find_drawer_item_in_slot(brushes, 1)->name);
    drag_between(slot(2), {220, 320});
    restart();

    ASSERT_EQ(custom_palette_ring.size(), 1u);
    PaletteRecord& palette = *nth_custom_palette(1);
    EXPECT_EQ(palette.name, "Palette-1");
    EXPECT_EQ(palette.window->origin, (Point{200, 300}));
    ASSERT_EQ(palette.objects.size(), 2u);
    EXPECT_EQ(palette.objects[0]->label, variant);
    // Empties the recording, so that the variant found in it later can come from the tap alone.
    take_recorded();
    tap(*palette.objects[0]);
    EXPECT_EQ(brush_choice.brush, brush);
    EXPECT_EQ(current_variant_name(), variant);
    EXPECT_NE(take_recorded().find(variant), std::string::npos);
}

TEST_F(CustomPalettes, HaveTheirButtonsMovedAndDeletedWithKeys)
{
    PaletteRecord& palette = palette_with("iic");
    PaletteObject &first = *palette.objects[0], &second = *palette.objects[1], &command = *palette.objects[2];
    // Two buttons of the same kind change places; between an icon and a command nothing happens.
    drag_with(moving, middle(first), middle(second));
    EXPECT_EQ(corner(first), (Point{5, 46}));
    EXPECT_EQ(corner(second), (Point{5, 5}));
    drag_with(moving, middle(first), middle(command));
    EXPECT_EQ(corner(first), (Point{5, 46})) << "another kind stays";

    // Without keys a drag from the edge sizes the palette. Pulled to 0, the width stops at what
    // the buttons need, and the command moves to another row.
    drag_with(0, in(palette, 50, palette.width - 3), in(palette, 100, 0));
    EXPECT_EQ(palette.height, 103);
    EXPECT_EQ(palette.width, custom_palette_extent(palette).right);
    // There is nothing to undo, so the button is disabled; moving it must work all the same. It
    // lands in the second row at 46 + 8 = 54.
    ASSERT_TRUE(command.disabled);
    drag_with(moving, middle(command), in(palette, 60, 10));
    EXPECT_EQ(corner(command), (Point{54, 5}));

    // With alt added, a press on the button deletes it without a move.
    drag_with(moving | host::alt, middle(second), middle(second));
    drag_with(0, middle(first), {500, 500});
    EXPECT_EQ(custom_palette_ring.size(), 1u) << "without keys it stays";
    drag_with(moving, middle(first), {500, 500});
    restart();
    // Of three buttons one was deleted and one dragged out into a palette of its own, which leaves
    // one in each.
    EXPECT_EQ(nth_custom_palette(1)->objects.size(), 1u);
    EXPECT_EQ(nth_custom_palette(2)->objects.size(), 1u);
}

TEST_F(CustomPalettes, KeepAButtonWhoseNewPaletteIsRefusedAndTheirSlotsOverARestart)
{
    for (int i = 0; i < custom_palette_limit; ++i)
        palette_with("i", {100, int16_t(100 + 60 * i)});
    // Dragging the button out would need one more palette than the limit allows. The button must
    // stay where it was, not get lost between the two.
    drag_with(moving, middle(*find_custom_palette(3)->objects[0]), {500, 500});
    EXPECT_EQ(take_messages().size(), 1u);
    EXPECT_EQ(find_custom_palette(3)->objects.size(), 1u);
    ASSERT_TRUE(export_custom_palette(*find_custom_palette(3), cache_file("One.PAL")));
    EXPECT_FALSE(import_custom_palette(cache_file("One.PAL")));
    EXPECT_EQ(take_messages().size(), 1u);

    dispose_custom_palette(*find_custom_palette(1));
    const Menu* menu = mtb_get_menu_handle(200);
    // Palette 1 is gone and the menu rows count the palettes that are left, so the second row
    // stands for palette 3. That is the one found hidden after the restart.
    const MenuChoice second = {200, int16_t(find_bound_menu_item(command_number("Toggle Custom Palette")).item + 1)};
    do_menu_command(second, 0);
    EXPECT_FALSE(menu->items[size_t(second.item) - 1].checked);
    save_custom_palettes();
    restart();
    EXPECT_FALSE(find_custom_palette(1));
    // The gap at 1 isn't closed by loading: palette 2 keeps its number and its place, 100 + 60 * 1
    // = 160.
    EXPECT_EQ(find_custom_palette(2)->window->origin.h, 160);
    EXPECT_TRUE(palette_visible(find_custom_palette(2)));
    EXPECT_FALSE(palette_visible(find_custom_palette(3)));
}

TEST_F(CustomPalettes, TakeCommandsThatAreTornOffTheMenus)
{
    new_document(40, 30);
    // While the dialog is open, a menu choice names the command to tear off instead of running it.
    answer_dialog([](Dialog* dialog) {
        do_menu_command(find_bound_menu_item(command_number("Undo")), 0);
        EXPECT_EQ(mtb_get_dialog_item_text(dialog, 5), "Undo");
        return 1;
    });
    run("Tear Off Menu");
    answer_dialog([](Dialog* dialog) {
        mtb_set_popup_value(dialog, 7, 3);
        return 1;
    });
    palette_hooks.tear_off_menu_item(find_bound_menu_item(command_number("Custom Palette Organizer")));
    // For this command the text stays empty and the dialog is cancelled, so two buttons are
    // expected below, not three.
    answer_dialog([](Dialog* dialog) {
        EXPECT_EQ(mtb_get_dialog_item_text(dialog, 5), "") << "only its item says which picture is meant";
        return 2;
    });
    palette_hooks.tear_off_menu_item(find_bound_menu_item(command_number("Set Current Image")));
    restart();
    PaletteRecord& palette = *nth_custom_palette(1);
    ASSERT_EQ(palette.objects.size(), 2u);

    update_menus();
    EXPECT_TRUE(palette.objects[0]->disabled);
    // The stroke runs along y 15 from x 5 to 35. Undone by the button, the pixel at x 20 must be
    // white again.
    ASSERT_TRUE(play("stroke_start\npnt x 5 y 15 time 0\npnt x 35 y 15 time 9\nstroke_end"));
    ASSERT_TRUE(is_enabled("Undo"));
    tap(*palette.objects[0]);
    EXPECT_EQ(pixel(20, 15), 0xFFFFFFu);

    // The palette goes away while the tap on its own button is still being handled, so that code
    // may not touch the button afterwards.
    select_row(1, 6);                   // the button deletes its own palette
    answer_dialog(1);
    tap(*palette.objects[1]);
    restart();
    EXPECT_TRUE(custom_palette_ring.empty());
}

TEST_F(CustomPalettes, AreRenamedAndDeletedByTheirRowsThoughNamesRepeat)
{
    // Names set directly skip the check for repeats that renaming makes. As the three are equal,
    // it doesn't matter in which order the palettes are built.
    palette_with("i").name = palette_with("i").name = palette_with("i").name = "Twin";
    const auto rename = [](int row, std::string name) {
        select_row(row, 5);
        answer_dialog([name](Dialog* dialog) {
            mtb_set_dialog_item_text(dialog, 3, name);
            return 1;
        });
    };
    // The answers are queued in the order of use: row 3 becomes Mine, the same name is refused for
    // row 1, and row 2 is deleted after a question. With equal names, just the row can tell which
    // palette is meant.
    rename(3, "Mine");
    rename(1, "Mine");
    select_row(2, 6);
    answer_dialog(1);
    run("Custom Palette Organizer");
    EXPECT_EQ(take_messages(), Texts{"Another custom palette has the name “Mine”."});
    restart();
    EXPECT_EQ(find_custom_palette(1)->name, "Twin");
    EXPECT_FALSE(find_custom_palette(2));
    EXPECT_EQ(find_custom_palette(3)->window->title, "Mine");
}

TEST_F(CustomPalettes, PutAnUnreadableFileAsideAndCanBeSavedAgain)
{
    std::ofstream(custom_palette_path()) << "no palettes";
    restart();
    EXPECT_EQ(take_messages().size(), 1u);
    // The first letter of “no palettes” shows that the old contents were moved aside and not
    // overwritten.
    EXPECT_EQ(std::ifstream(custom_palette_path() + ".damaged").get(), 'n');
    palette_with("i");
    ASSERT_TRUE(save_custom_palettes());
    restart();
    EXPECT_EQ(custom_palette_ring.size(), 1u);
}

TEST_F(CustomPalettes, TravelInFilesOfTheirOwn)
{
    PaletteRecord& palette = palette_with("ic");
    ASSERT_TRUE(save_custom_palettes());
    const FileSpec file = cache_file("Mine.PAL"), own = path_to_spec(user_data_folder() + "palettes.pal");
    std::ofstream(file_path(file)) << "no palette";
    EXPECT_FALSE(import_custom_palette(file));
    EXPECT_EQ(take_messages(), Texts{"“Mine.PAL” can't be read as a palette. Choose one that was exported."});
    // The program's own palette file is refused both ways, and so is a folder that doesn't exist;
    // that makes the three messages.
    EXPECT_FALSE(import_custom_palette(own));
    EXPECT_FALSE(export_custom_palette(palette, own));
    EXPECT_FALSE(export_custom_palette(palette, cache_file("missing/Mine.PAL")));
    EXPECT_EQ(take_messages().size(), 3u);

    // A check box doesn't belong in a custom palette. It is in the palette when that is exported,
    // but just the icon and the command may arrive.
    ControlDefinition foreign;
    foreign.kind = ControlKind::check_box;
    foreign.binding = "Use Clone Color";
    add_palette_object(palette, nullptr, std::make_unique<PaletteObject>(foreign));
    // Another palette is written to the file first, so the next export has to replace an existing
    // file. This palette also takes number 2, which is why the imported one gets 3.
    ASSERT_TRUE(export_custom_palette(palette_with("i"), file));
    ASSERT_TRUE(export_custom_palette(palette, file));
    const PaletteRecord* imported = import_custom_palette(file);
    ASSERT_TRUE(imported);
    EXPECT_EQ(imported->palette_id, 3);
    ASSERT_EQ(imported->objects.size(), 2u);
    EXPECT_EQ(imported->objects[0]->library_rec->item_name, "Item");
    EXPECT_EQ(imported->objects[1]->command, "Undo");
}

}  // namespace
