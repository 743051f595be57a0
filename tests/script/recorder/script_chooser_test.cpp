#include "platform/desktop.h"
#include "script/played_commands.h"

#include "foundation/basics/rects.h"
#include "script/recorder/script_chooser.h"

#include <fstream>
#include <functional>

using namespace canvora;

namespace {

// The user acts whenever a dialog waits.
struct Chooser : Scripts {
    Desktop desktop;
    static inline std::deque<std::function<void(Dialog*)>> steps;

    Chooser()
    {
        press_ticks = 0;
        mtb_pb_set_default_dir(spec.volume, spec.folder);
        other_events = [](Event& event, Dialog* dialog) {
            if (event.kind != null_event)
                return;
            if (steps.empty()) {
                quit_requested = true;
                return;
            }
            const auto step = std::move(steps.front());
            steps.pop_front();
            Desktop::ms += 1000;
            step(dialog);
        };
    }
    ~Chooser() override
    {
        EXPECT_TRUE(steps.empty());
        steps.clear();
        other_events = nullptr;
    }

    static void press(Dialog* dialog, int item)
    {
        const Rect& rect = dialog_item(dialog, item).rect;
        Desktop::click(dialog->origin.h + rect.left + 5, dialog->origin.v + rect.top + 5);
    }
    static void choose(Dialog* dialog, int row, int clicks = 1)
    {
        const Rect rect = list_row_rect(*dialog_item(dialog, 6).list, row);
        while (clicks-- > 0)
            Desktop::click(dialog->origin.h + rect.left + 5, dialog->origin.v + rect.top + 5);
    }
    static void type(std::string_view text)
    {
        for (const char c : text) {
            Desktop::ms += 20;
            Desktop::key(c == '\r' ? key_return : 0, char32_t(c));
        }
    }
    static std::string buttons_that_are_on(Dialog* dialog)
    {
        std::string on;
        for (const int item : {1, 3, 4, 9})
            on += dialog_item(dialog, item).control->highlight == control_inactive ? '-' : char('0' + item);
        return on;
    }
};

TEST_F(Chooser, OffersScriptsByNameAndWhatCanBeDoneWithThem)
{
    record("b", {});
    record("abc", random_tokens(100));
    const int wanted = record("ab", {});
    start_live_session();
    steps = {
        [](Dialog* dialog) {
            EXPECT_EQ(dialog_item(dialog, 6).list->rows, (std::vector<std::string>{"(This run)", "ab", "abc", "b"}));
            EXPECT_EQ(buttons_that_are_on(dialog), "----");
            choose(dialog, 0);
        },
        [](Dialog* dialog) {
            EXPECT_EQ(buttons_that_are_on(dialog), "----");
            choose(dialog, 1);
        },
        [](Dialog* dialog) {
            EXPECT_EQ(buttons_that_are_on(dialog), "1349");
            choose(dialog, 1, 2);
        },
    };
    EXPECT_EQ(script_chooser_dialog(), wanted);

    steps = {[](Dialog* dialog) { choose(dialog, 0); },
             [](Dialog* dialog) {
                 EXPECT_EQ(buttons_that_are_on(dialog), "1---");
                 press(dialog, 1);
             }};
    EXPECT_EQ(script_chooser_dialog(468), live_recording->slot);

    steps = {[](Dialog* dialog) { choose(dialog, 3); }, [](Dialog* dialog) { press(dialog, 3); },
             [](Dialog* dialog) {
                 EXPECT_EQ(dialog_item(dialog, 6).list->rows.size(), 3u);
                 press(dialog, 2);
             }};
    EXPECT_EQ(script_chooser_dialog(), -1);
    EXPECT_EQ(find_script("b"), -1);
}

TEST_F(Chooser, ReadsAndWritesTexts)
{
    std::ofstream(user_data_folder() + "Posters.txt") << "posterize levels 5\nfill";
    std::ofstream(user_data_folder() + "Wrong.txt") << "fill\nfrobnicate\n";
    const auto open_file = [](const char* name) {
        return [name](Dialog*) { type(std::string(name) + '\r'); };
    };
    steps = {[](Dialog* dialog) { press(dialog, 8); }, open_file("Wrong"), [](Dialog*) { type("New\r"); },
             [](Dialog* dialog) { press(dialog, 8); }, open_file("Posters"), [](Dialog*) { type("New\r"); },
             [](Dialog* dialog) {
                 EXPECT_EQ(dialog_item(dialog, 6).list->rows, std::vector<std::string>{"New"});
                 choose(dialog, 0);
             },
             [](Dialog* dialog) { press(dialog, 9); }, open_file("Copy")};
    EXPECT_EQ(script_chooser_dialog(), -1);
    EXPECT_EQ(shown.size(), 1u);
    std::ifstream copy(user_data_folder() + "Copy.txt");
    EXPECT_EQ(std::string(std::istreambuf_iterator<char>(copy), {}), "posterize levels 5\nfill\n");
    EXPECT_TRUE(play_session_now(find_script("New"), SessionKind::script));
    EXPECT_EQ(played, (std::vector<std::string>{"posterize 5", "fill"}));
}

TEST_F(Chooser, ChangesTheLibrary)
{
    record("old", {});
    steps = {[](Dialog* dialog) { press(dialog, 5); },
             [](Dialog* dialog) { press(dialog, 13); },     // New
             [](Dialog*) { type("Second\r"); },
             [](Dialog* dialog) {
                 EXPECT_EQ(mtb_get_dialog_item_text(dialog, 7), "Second.ssd");
                 EXPECT_TRUE(dialog_item(dialog, 6).list->rows.empty());
                 press(dialog, 2);
             }};
    EXPECT_EQ(script_chooser_dialog(), -1);
    EXPECT_TRUE(shown.empty());
    ASSERT_TRUE(script_library.sessions);
    EXPECT_NE(script_library.sessions, file);

    // What is still recorded into the first one must not go.
    steps = {[](Dialog* dialog) { press(dialog, 5); },
             [](Dialog* dialog) { press(dialog, 13); },
             [](Dialog*) { type("Test.SSD\r"); },
             [](Dialog* dialog) { press(dialog, 2); }};
    EXPECT_EQ(script_chooser_dialog(), -1);
    EXPECT_EQ(script_library.sessions, file);
    const FileSpec copy = new_file("Copy.SSD");
    std::filesystem::copy_file(path(), new_file_path(copy));
    EXPECT_EQ(find_session_entry(*open_session_file(copy, false), "old"), 0);
}

}  // namespace
