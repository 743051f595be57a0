#include "brush/looks/look_library.h"
#include "brush/paper/paper_library.h"
#include "materials/gradations/gradation_library.h"
#include "materials/library_search.h"
#include "shell/preferences/preferences.h"
#include "shell/preferences/saved_folders.h"

#include "materials/item_files.h"

#include <filesystem>

using namespace canvora;

namespace {

struct LibrarySearch : ItemFiles {
    std::string folder(const std::string& name)
    {
        const std::string path = user_data_folder() + name + '/';
        std::filesystem::create_directories(path);
        return path;
    }
    const std::string beside = folder("deep/open"), last = folder("deep/last");
};

}  // namespace

TEST_F(LibrarySearch, LooksInEachPlaceInItsOrder)
{
    const std::string own = user_data_folder();
    for (const std::string& place : {beside, last, own})
        std::ofstream(place + "Some.PAP") << "papers";
    const std::string earlier = folder("deep/earlier");
    std::ofstream(earlier + "Some.PAP") << "papers";
    for (const std::string& chosen : {last, earlier, last})
        set_saved_folder(SavedFolder::libraries, path_to_spec(chosen));
    // One that is gone for a whole run, as a disk that isn't mounted, is found again in the next.
    std::filesystem::rename(earlier, own + "elsewhere");
    for (int run = 0; run < 2; ++run) {
        store_saved_folders();
        load_saved_folders();
    }
    std::filesystem::rename(own + "elsewhere", earlier);
    Texts places;
    const auto look = [&](std::string_view name, const std::string& wanted) {
        places.clear();
        return find_library_of_script(name, LibraryKind::paper, path_to_spec(beside + "Open.PAP"), [&](const FileSpec& file) {
            places.push_back(folder_path(file.volume, file.folder));
            return places.back() == wanted;
        });
    };
    EXPECT_FALSE(look("Some", ""));
    EXPECT_EQ(places, (Texts{beside, own, last, earlier}));
    EXPECT_EQ(look("Some", own)->name, "Some.PAP");
    EXPECT_TRUE(look(last + "Some", last));
    EXPECT_EQ(places, Texts{last});
    EXPECT_TRUE(look("/no such folder/Some.PAP", beside));
    EXPECT_FALSE(look("../deep/open/Some.PAP", beside));
}

TEST_F(LibrarySearch, FindsTheLibrariesThatThePreferencesName)
{
    const std::string mine = last + "Mine.PAP";
    std::filesystem::copy(program_folder() + "Canvora.PAP", mine);
    general_prefs.paper_library = "Mine.PAP";
    set_saved_folder(SavedFolder::libraries, path_to_spec(last));
    set_saved_folder(SavedFolder::libraries, path_to_spec(beside));
    tell_missing_libraries();
    open_default_paper_library();
    EXPECT_EQ(file_path(paper_choice.library), mine);
}

TEST_F(LibrarySearch, FindsWhatLooksAndScriptsNameWhereverTheOpenLibraryLies)
{
    std::filesystem::copy(program_folder() + "Canvora.PAP", beside + "Mine.PAP");
    ASSERT_TRUE(open_paper_file(path_to_spec(beside + "Mine.PAP")));
    ASSERT_TRUE(select_brush_look_by_name("Rough Chalk"));
    EXPECT_EQ(paper_choice.name, "Rough");
    EXPECT_EQ(paper_choice.library.name, "Canvora.PAP");

    const FileSpec gradations = path_to_spec(beside + "Mine.GRD");
    ASSERT_TRUE(create_library_file(gradations, library_file_type(LibraryKind::gradation)));
    ASSERT_TRUE(open_item_library(gradation_library, gradations));
    ASSERT_TRUE(play("gradation \"Canvora Settings\" \"Sepia\""));
    EXPECT_EQ(current_gradation_name, "Sepia");
}
