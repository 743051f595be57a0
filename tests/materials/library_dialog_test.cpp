#include "platform/desktop.h"
#include "script/sessions.h"

#include "materials/library_kinds.h"
#include "shell/preferences/preferences.h"
#include "shell/preferences/saved_folders.h"

#include <deque>
#include <functional>

using namespace canvora;

namespace {

// The user presses these items, one in each dialog that opens.
struct LibraryDialog : Sessions {
    Desktop desktop;
    static inline std::deque<int> presses;
    static inline std::vector<std::string> buttons;     // of the first dialog, at the left

    LibraryDialog()
    {
        press_ticks = 0;
        library_address.clear();
        set_saved_folder(SavedFolder::libraries, spec);
        other_events = [](Event& event, Dialog* dialog) {
            if (event.kind != null_event)
                return;
            constexpr int first_extra = 13;
            for (int item = first_extra; buttons.empty() && item <= dialog_item_count(dialog); ++item)
                buttons.push_back(dialog_item(dialog, item).control->title);
            quit_requested = presses.empty();
            if (quit_requested)
                return;
            const Rect& rect = dialog_item(dialog, presses.front()).rect;
            presses.pop_front();
            Desktop::ms += 1000;
            Desktop::click(dialog->origin.h + rect.left + 5, dialog->origin.v + rect.top + 5);
        };
    }
    ~LibraryDialog() override
    {
        other_events = nullptr;
        quit_requested = false;
    }
    static bool choose(LibraryKind kind, std::deque<int> items, FileSpec& out)
    {
        buttons.clear();
        presses = std::move(items);
        return choose_library_file(kind, "Choose:", out);
    }
};

}  // namespace

TEST_F(LibraryDialog, OffersNewLibrariesWhereTheyCanBeMade)
{
    constexpr int confirm = 1, cancel = 2, new_library = 13;
    FileSpec made;
    EXPECT_FALSE(choose(LibraryKind::brush, {cancel}, made));
    EXPECT_TRUE(buttons.empty());
    EXPECT_FALSE(choose(LibraryKind::script, {cancel}, made));
    EXPECT_EQ(buttons, std::vector<std::string>{"New Library…"});
    EXPECT_FALSE(choose(LibraryKind::script, {new_library, cancel}, made));
    EXPECT_TRUE(made.name.empty());

    EXPECT_TRUE(choose(LibraryKind::script, {new_library, confirm}, made));
    EXPECT_EQ(made.name, "Untitled.SSD");
    EXPECT_TRUE(open_session_file(made, true));
    EXPECT_EQ(saved_folder(SavedFolder::libraries).folder, made.folder);
    EXPECT_TRUE(choose(LibraryKind::path, {new_library, confirm}, made));
    const ResFile paths = open_library_res_file(made);
    EXPECT_NE(paths, no_res_file);
    mtb_close_res_file(paths);
    EXPECT_TRUE(shown.empty());

    library_address = "http://example.org/brushes";
    EXPECT_FALSE(choose(LibraryKind::brush, {cancel}, made));
    EXPECT_EQ(buttons, std::vector<std::string>{"More on the Web"});
    library_address.clear();
}

TEST_F(LibraryDialog, NeverReplacesTheScriptsThatAreInUse)
{
    constexpr int confirm = 1, new_library = 13;
    FileSpec made;
    spec = new_file("Untitled.SSD");
    ASSERT_TRUE(create_session_file(spec));
    reopen();
    record("Mine", random_tokens(100));
    EXPECT_FALSE(choose(LibraryKind::script, {new_library, confirm}, made));
    EXPECT_EQ(std::exchange(shown, {}).back(), "The library “Untitled.SSD” is open already.");
    reopen();
    EXPECT_GE(find_session_entry(*file, "Mine"), 0);
}

TEST_F(LibraryDialog, BeginsWithTheLibrariesWhereverTheUserLookedLast)
{
    constexpr int cancel = 2;
    FileSpec chosen;
    EXPECT_FALSE(choose(LibraryKind::brush, {cancel}, chosen));
    last_dialog_folder = user_cache_folder();       // as after a dialog without a folder of its own
    EXPECT_FALSE(choose(LibraryKind::brush, {cancel}, chosen));
    EXPECT_EQ(last_dialog_folder, user_data_folder());
}
