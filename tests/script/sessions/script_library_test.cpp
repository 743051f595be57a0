/*
 * Opens script libraries of both kinds, a session file and a resource file, and checks what
 * becomes of the current one when opening fails. In the resource file it then stores a script
 * twice under one name, plays it and replaces its thumbnail.
 */
#include "picture/document/picture.h"
#include "picture/tiles/tile_pool.h"
#include "platform/base/memory.h"
#include "script/played_commands.h"
#include "script/recorder/script_chooser.h"

#include <fstream>

using namespace canvora;

TEST_F(Scripts, LibraryIsMadeOnlyWhereNoneIs)
{
    const FileSpec missing = new_file("New.SSD"), damaged = new_file("Damaged.SSD"), old = new_file("Old.SSK");
    EXPECT_TRUE(open_script_library_file(missing));
    EXPECT_EQ(script_library.spec, missing);
    const auto sessions = script_library.sessions;

    const std::string text(2000, 'x');
    std::ofstream(new_file_path(damaged)) << text;
    // Neither the file nor the library in use may change when the content makes no sense.
    EXPECT_FALSE(open_script_library_file(damaged));
    EXPECT_EQ(shown.back(), mtb_get_indexed_string(1, 174));
    EXPECT_EQ(std::filesystem::file_size(new_file_path(damaged)), text.size());
    EXPECT_EQ(script_library.sessions, sessions) << "the one before stays";

    // Scripts can be kept in a resource file, too.
    ASSERT_TRUE(mtb_create_res_file(new_file_path(old)));
    ASSERT_TRUE(open_script_library_file(old));
    EXPECT_FALSE(script_library.sessions);
    memory_budget = {30 * tile_bytes, 0};
    ASSERT_TRUE(init_tile_pool(false));
    const Owned<Picture> picture = new_picture(10, 10);
    current_picture = picture.get();
    for (int i = 0; i < 2; ++i) {
        auto recording = start_session_recording(false);
        record_command("posterize", {i});
        // The second script gets the new number 1 but takes the place of the first, so one name is
        // left and playback gives "posterize 1".
        EXPECT_EQ(store_recorded_session(std::move(recording), "Same"), i);
    }
    EXPECT_EQ(script_names().size(), 1u);
    EXPECT_TRUE(play_session_now(find_script("Same"), SessionKind::script));
    EXPECT_EQ(played, std::vector<std::string>{"posterize 1"});
    {
        const ResFileScope scope(script_library.resources);
        // The thumbnail of the replaced script must have gone with it.
        EXPECT_EQ(mtb_count_resources(script_thumbnail_type), 1);
        make_blank_session_thumbnail(find_script("Same"));
        EXPECT_EQ(mtb_count_resources(script_thumbnail_type), 0);
    }
    EXPECT_TRUE(open_script_library_file(missing));
    // The picture is destroyed at the end of this test, and the global pointer must not outlive
    // it.
    current_picture = nullptr;
}
