/*
 * Tests the menus and conditions that depend on open pictures and on what is selected in them. The
 * fixture opens pictures without the document code: it gives each one a window, links it into
 * picture_list, makes it current and rebuilds the menus that list pictures. Tests then choose
 * items, run commands by name or ask for the current conditions. Because current_picture,
 * picture_list and clone_source_picture are globals, they must be cleared of these pictures before
 * the fixture frees them.
 */
#include "picture/document/object_list.h"
#include "picture/document/picture.h"
#include "picture/undo/undo_record.h"
#include "platform/windows/windows.h"
#include "script/recorder/playback.h"
#include "script/recorder/recording.h"
#include "shell/commands/command_menus.h"
#include "shell/commands/commands.h"
#include "shell/commands/conditions.h"
#include "shell/commands/image_menus.h"
#include "shell/commands/menu_bar.h"
#include "shell/commands/picture_conditions.h"
#include "shell/tools/clone_source.h"

#include "shell/menus.h"

#include <gtest/gtest.h>

#include <string>
#include <vector>

using namespace canvora;
using enum Condition;

namespace {

struct PictureMenus : testing::Test {
    PictureMenus() { open_menus(); }
    // The owners in `pictures` free the pictures only after this body has run. By then none may be
    // current, linked or listed in a menu, so the menus are rebuilt last, from the shortened list.
    ~PictureMenus() override
    {
        current_picture = nullptr;
        for (const Owned<Picture>& picture : pictures) {
            list_unlink(*picture);
            mtb_close_window(picture->window);
        }
        rebuild_image_menus();
    }
    // The reference stays valid when more pictures are opened, since the vector moves only the
    // owners.
    Picture& open(const char* title)
    {
        Picture& picture = *pictures.emplace_back(new_document_picture(10, 10, {0, 0, title}));
        picture.window = mtb_new_window({50, 50, 150, 150}, title, true, plain_box, nullptr, false, nullptr);
        // Inserting after the last element appends, so pictures stand in the menus in the order
        // they were opened.
        list_insert_after(*picture_list.prev, picture);
        current_picture = &picture;
        rebuild_image_menus();
        return picture;
    }
    std::vector<Owned<Picture>> pictures;
};

}  // namespace

TEST_F(PictureMenus, OpenPicturesStandInTheWindowMenu)
{
    const Menu* menu = mtb_get_menu_handle(window_menu);
    // Counted before any picture is open. Two pictures then add three items: a separator and the
    // two titles.
    const int16_t fixed = int16_t(mtb_count_menu_items(menu));
    Picture& first = open("First|New File");
    open("Second");
    ASSERT_EQ(mtb_count_menu_items(menu), fixed + 3);
    EXPECT_EQ(menu->items[size_t(fixed)].text, "-");
    EXPECT_EQ(menu->items[size_t(fixed) + 1].text, "First|New File");       // a title is no command
    EXPECT_FALSE(menu->items[size_t(fixed) + 1].checked);
    EXPECT_TRUE(menu->items[size_t(fixed) + 2].checked);
    // Items count from 1, so fixed + 1 is the separator and fixed + 2 the first picture. The clone
    // source menu has no items before its pictures, so item 2 there is the second one.
    EXPECT_EQ(picture_of_item({window_menu, int16_t(fixed + 2)}), &first);
    EXPECT_EQ(picture_of_item({clone_source_menu, 2}), current_picture);
    // An item that belongs to the menu itself and one past the last picture both give null.
    EXPECT_EQ(picture_of_item({window_menu, 1}), nullptr);
    EXPECT_EQ(picture_of_item({clone_source_menu, 3}), nullptr);
}

TEST_F(PictureMenus, ACloneSourceIsChosenByItsItem)
{
    register_clone_source_commands();
    open("First");
    Picture& second = open("Second");
    do_menu_command({clone_source_menu, 2}, 0);
    EXPECT_EQ(clone_source_picture, &second);
    const Menu* menu = mtb_get_menu_handle(clone_source_menu);
    EXPECT_FALSE(menu->items[0].checked);
    EXPECT_TRUE(menu->items[1].checked);
    run_command_by_name("Set Clone Source");        // from a key: tells no picture
    EXPECT_EQ(clone_source_picture, &second);

    const std::unique_ptr<Recording> script = create_memory_recording();
    script->active = true;
    do_menu_command({clone_source_menu, 2}, 0);
    script->active = false;
    // Moves the source to the first picture, so that playback has something to change back.
    // Without this the last check would pass even if the script did nothing.
    do_menu_command({clone_source_menu, 1}, 0);
    EXPECT_TRUE(play_now(open_memory_session(script->tokens), SessionKind::script));
    EXPECT_EQ(clone_source_picture, &second);
    // The second picture is freed with the fixture, and this global would go on pointing to it.
    clone_source_picture = nullptr;
}

TEST_F(PictureMenus, UndoAndRedoSayWhatTheyDo)
{
    const Menu* menu = mtb_get_menu_handle(edit_menu);
    // Updates before reading, since the item texts are those of the last update. Undo and redo are
    // the first two items of the menu.
    const auto texts = [&] {
        update_now();
        return std::vector{mtb_get_menu_item_text(menu, 1), mtb_get_menu_item_text(menu, 2)};
    };
    EXPECT_EQ(texts(), (std::vector<std::string>{"Can't Undo", "Can't Redo"}));
    Picture& picture = open("Picture");
    picture.history.undo.push_back(std::make_unique<UndoRecord>());
    // A step takes its name either from an index, here 1 for "Brush Stroke", or from a custom
    // text, as the redo step does.
    picture.history.undo.back()->name_index = 1;
    picture.history.redo.push_back(std::make_unique<UndoRecord>());
    picture.history.redo.back()->custom_name = "Emboss";
    EXPECT_EQ(texts(), (std::vector<std::string>{"Undo Brush Stroke", "Redo Emboss"}));
}

TEST_F(PictureMenus, SelectedObjectsDecideWhatFits)
{
    register_picture_conditions();
    // Shapes are plain Cruisers made with new in this test, so disposing of one just deletes it.
    object_operations[int(ObjectKind::shape)].dispose = [](Cruiser* object) { delete object; };
    Picture& picture = open("Picture");
    const auto add = [&](ObjectKind kind) {
        Owned<Cruiser> object;
        if (kind == ObjectKind::image)
            object = new_picture(0, 0);
        else if (kind == ObjectKind::group)
            object = Owned<Cruiser>(new Group);
        else
            object = Owned<Cruiser>(new Cruiser(kind));
        object->selected = true;
        append_object(picture, std::move(object));
    };
    using enum ObjectKind;
    // Just the listed conditions are checked, so a row says nothing about others. One image takes
    // shape commands but two do not; an image with a shape counts as shapes_selected but not as
    // only_shapes_selected; and a group, even an empty one, is one object.
    const struct { const char* what; std::vector<ObjectKind> selected; std::vector<Condition> holding, missing; } cases[] = {
        {"an image", {image}, {objects_are_alike, takes_shape_commands}, {several_objects, shapes_selected, group_selected}},
        {"two images", {image, image}, {objects_are_alike, several_objects}, {takes_shape_commands}},
        {"shapes", {shape, shape}, {objects_are_alike, only_shapes_selected, takes_shape_commands}, {group_selected}},
        {"both", {image, shape}, {shapes_selected, several_objects}, {objects_are_alike, only_shapes_selected}},
        {"an empty group", {group}, {group_selected}, {several_objects, takes_shape_commands}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        for (const ObjectKind kind : c.selected)
            add(kind);
        picture.current_cruiser = static_cast<Cruiser*>(picture.objects.next);
        const Conditions conditions = current_conditions();
        for (const Condition condition : c.holding)
            EXPECT_TRUE(conditions[condition]) << int(condition);
        for (const Condition condition : c.missing)
            EXPECT_FALSE(conditions[condition]) << int(condition);
        // Cleared first, because the object it points to is freed below. Each object is unlinked
        // before it is disposed of, which keeps the list whole, and the next row starts with an
        // empty picture.
        picture.current_cruiser = nullptr;
        while (!list_is_empty(picture.objects)) {
            auto* object = static_cast<Cruiser*>(picture.objects.next);
            list_unlink(*object);
            dispose_cruiser(object);
        }
    }
}
