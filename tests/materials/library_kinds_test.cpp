#include "brush/messages.h"

#include "materials/library_kinds.h"

#include <filesystem>
#include <fstream>
#include <gtest/gtest.h>

using namespace canvora;

TEST(LibraryNames, AreTheSameInScriptsWhereverFilesHaveOtherNames)
{
    const Messages messages;
    const struct { const char *file, *script; LibraryKind kind; } cases[] = {
        {"Canvora.BRS", "Canvora Brushes", LibraryKind::brush},
        {"Canvora.PAP", "Paper Textures", LibraryKind::paper},
        {"Canvora.POR", "Floaters", LibraryKind::floater},
        {"mine.brs", "mine.brs", LibraryKind::brush},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.file);
        EXPECT_EQ(library_name_for_scripts(c.file), c.script);
        EXPECT_EQ(library_name_from_script(c.script, c.kind), c.file);
    }
    EXPECT_EQ(library_name_from_script("v1.2", LibraryKind::paper), "v1.2.PAP");
    EXPECT_EQ(library_name_from_script("", LibraryKind::brush), ".BRS");
}

TEST(LibraryFile, OpensForReadingAtLeastAndNeverWhenDamaged)
{
    const Messages messages;
    const std::string path = user_data_folder() + "Some.BRS";
    ASSERT_TRUE(mtb_create_res_file(path));
    const ResFile before = mtb_current_res_file();
    const ResFile good = open_library_res_file(path_to_spec(path));
    EXPECT_NE(good, no_res_file);
    EXPECT_EQ(mtb_current_res_file(), before);
    mtb_close_res_file(good);

    std::ofstream(path) << "not a library";
    EXPECT_EQ(open_library_res_file(path_to_spec(path)), no_res_file);
    EXPECT_EQ(Messages::told.size(), 1u);
    EXPECT_EQ(std::filesystem::file_size(path), 13u);
}
