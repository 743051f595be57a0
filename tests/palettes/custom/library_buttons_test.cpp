/*
 * Opens library items through records that hold a file name and an item name, for several kinds of
 * drawers. A record that can be resolved must open its library and choose the item; one that can't
 * must give a message and leave library, choice and recording as they were. The current paper is a
 * case of its own, since choosing it again may not reset its scale.
 */
#include "palettes/custom/library_buttons.h"

#include "brush/paper/paper_library.h"
#include "palettes/drawers/drawer.h"
#include "platform/base/bytes.h"

#include "support/whole_program.h"

#include <filesystem>

using namespace canvora;

namespace {

using LibraryButtons = WholeProgram;

TEST_F(LibraryButtons, ChooseTheirItemInItsOwnLibraryOrChangeNothing)
{
    std::filesystem::create_directory(user_data_folder() + "More");
    for (const char* name : {"Brush", "Paper", "Brush Look", "Grad", "Weave", "Pattern", "Nozzle"}) {
        SCOPED_TRACE(name);
        const DrawerKind& kind = *find_drawer_kind(name);
        const Drawer& drawer = *find_library_drawer(name);
        ASSERT_GE(drawer.items.size(), 3u);
        const auto open_file = [&] { return fill_library_rec(kind.item_type, "")->file_name; };
        kind.choose(2);
        const LibraryRec item = fill_library_rec(kind.item_type, drawer.items[1].name).value();
        // Item 3 is made current so that opening the record of item 2 has something to change and
        // to record.
        kind.choose(3);
        take_recorded();
        open_library_item_button(item);
        EXPECT_EQ(kind.current(), 2);
        EXPECT_NE(take_recorded(), "");

        const FileSpec original = path_to_spec(user_data_folder() + item.file_name);
        LibraryRec elsewhere = item;
        elsewhere.file_name = name + item.file_name;
        // The copy lies in a subfolder under a new name, while the record holds the bare file
        // name. Opening it shows that subfolders are searched.
        std::filesystem::copy(file_path(original), user_data_folder() + "More/" + elsewhere.file_name);
        // Three ways to fail: a library without the item, a library that isn't there, and a file
        // name with a folder in it. The last is refused although the file exists.
        LibraryRec no_item = elsewhere, no_library = item, with_path = elsewhere;
        no_item.item_name = "Nothing";
        no_library.file_name = "Lost" + item.file_name;
        with_path.file_name = "More/" + elsewhere.file_name;
        for (const LibraryRec& missing : {no_item, no_library, with_path}) {
            open_library_item_button(missing);
            EXPECT_EQ(take_messages().size(), 1u);
            EXPECT_EQ(open_file(), item.file_name);
            EXPECT_EQ(kind.current(), 2);
            EXPECT_EQ(take_recorded(), "");
        }

        // The number is 2 before and after, so the recording is what shows that the item of the
        // other library was really chosen.
        open_library_item_button(elsewhere);
        EXPECT_EQ(open_file(), elsewhere.file_name);
        EXPECT_EQ(kind.current(), 2);
        EXPECT_NE(take_recorded(), "") << "also under the same name it is chosen";
        open_library_item_button(item);
        EXPECT_EQ(open_file(), item.file_name);
    }
}

TEST_F(LibraryButtons, LeaveTheCurrentPaperAsItIsAndDoNothingForPaths)
{
    // A scale unlike the usual one, which would be lost if the paper were loaded again.
    ASSERT_TRUE(set_paper_scale(2 * fixed_one));
    open_library_item_button(fill_library_rec(type_code("QVPG"), paper_choice.name).value());
    EXPECT_EQ(paper_choice.scale, 2 * fixed_one);
    open_library_item_button({type_code("QVKT"), "Canvora.FRS", "Star", ""});
    EXPECT_EQ(take_recorded(), "");
}

}  // namespace
