#include "selection/fills/painted.h"

#include "foundation/files/folder_search.h"
#include "selection/library/path_library.h"
#include "selection/tools/rectangle_selection.h"
#include "shell/preferences/preferences.h"

#include <filesystem>
#include <fstream>

namespace canvora {

struct Paths : Painted {
    Paths() { new_document(400, 300); }
    static bool selected(int x, int y) { return word(x, y) >> 24 == 0; }
    static void answer_name(const std::string& name)
    {
        answer_dialog([name](Dialog* dialog) { return mtb_set_dialog_item_text(dialog, 3, name), 1; });
    }
};

TEST_F(Paths, PlacingReplacesTheSelectionInOneRecordedStep)
{
    ASSERT_EQ(path_library.names.size(), 12u);
    finish_oval_selection({0, 0, 40, 40}, CombineMode::replace);
    const auto before = words();
    take_recorded();
    ASSERT_TRUE(play("place_path \"Frame\" x 100 y 50\nplace_path \"No such path\" x 0 y 0\n"));
    EXPECT_TRUE(selected(120, 70));
    EXPECT_FALSE(selected(119, 70));
    EXPECT_FALSE(selected(240, 160)) << "the hole";
    EXPECT_FALSE(selected(20, 20));
    EXPECT_TRUE(query_selection(current_picture));
    EXPECT_TRUE(take_recorded().ends_with("place_path \"Frame\" x  100.000 y   50.000\nfrisket_draw_mode 2\n"));
    run("Undo");
    EXPECT_EQ(words(), before);
}

TEST_F(Paths, StoringAsksBeforeItReplacesAndReachesTheFile)
{
    finish_oval_selection({200, 300, 280, 380}, CombineMode::replace);
    answer_name("Star");                // is not replaced, so the dialog asks on
    answer_name("Dot");
    store_selected_friskets_as_path();
    EXPECT_EQ(take_messages().size(), 1u);
    EXPECT_LT(path_bounds(*read_path("Star")).min.x, 100 * fixed_one);
    const FileSpec own = path_library.file;
    ASSERT_TRUE(add_path_to_library(file_spec_in_app_folder("Other.FRS"), "Empty", {}, false));
    ASSERT_TRUE(play("path_library_change \"Other\"\n"));
    EXPECT_EQ(path_library.names, Texts{"Empty"});
    ASSERT_TRUE(play("path_library_change \"Paths\"\nplace_path \"Dot\" x -300 y -200\n"));
    EXPECT_EQ(path_library.file, own);
    EXPECT_TRUE(selected(40, 40));
    EXPECT_FALSE(selected(3, 3));
}

TEST_F(Paths, ScriptsBringPathsButCantLeaveTheFolderOrOverwriteOtherFiles)
{
    // The oldest form: a closed polygon, here a triangle.
    const std::string triangle =
        " \"Wedge\" size 32\n  hex_data  0000000000000000006400000000000000000000006400000000000000000000\n";
    ASSERT_TRUE(play("path_body \"../Mine\"" + triangle + "path_library_change \"Mine\"\nplace_path \"Wedge\" x 0 y 0\n"));
    EXPECT_EQ(path_library.file, file_spec_in_app_folder("Mine.FRS"));
    EXPECT_TRUE(selected(20, 20));
    EXPECT_FALSE(selected(80, 80));

    const std::string other = file_path(file_spec_in_app_folder("Letter.FRS"));
    std::ofstream(other) << "precious";
    EXPECT_FALSE(play("path_body \"Letter\"" + triangle));
    EXPECT_FALSE(play("path_body \"Mine\" \"Bad\" size 8\n  hex_data  51564B54FFFFFFFF\n"));
    EXPECT_EQ(take_messages().size(), 4u) << "each with the fixture’s “not played”";
    std::string kept;
    std::ifstream(other) >> kept;
    EXPECT_EQ(kept, "precious");
}

TEST_F(Paths, ComeFromTheProgramWhenTheUsersAreDamaged)
{
    const std::string own = user_data_folder() + "Paths.FRS";
    std::filesystem::remove(own);
    std::ofstream(own) << "damaged";
    general_prefs.path_library = "Paths.FRS";
    path_library.names.clear();
    open_default_path_library();
    EXPECT_EQ(path_library.names.size(), 12u);
    EXPECT_TRUE(read_path("Star"));
    EXPECT_EQ(std::filesystem::file_size(own), 7u);
    std::filesystem::remove(own);
}

TEST(PathPreview, CentersAPathAndSurvivesOneWithoutHeight)
{
    Frisket wide, flat;
    wide.polygon = {{0, 0}, {100 << 16, 0}, {100 << 16, 50 << 16}, {0, 50 << 16}, {0, 0}};
    flat.polygon = {{0, 5}, {100 << 16, 5}, {0, 5}};
    const std::vector<uint8_t> covered = draw_path_preview({wide}, 30);
    for (int y = 0; y < 30; ++y)
        EXPECT_EQ(std::count(&covered[y * 30], &covered[y * 30] + 30, 1), y >= 8 && y <= 22 ? 30 : 0) << y;
    EXPECT_EQ(draw_path_preview({flat}, 30), std::vector<uint8_t>(900));
}

}  // namespace canvora
