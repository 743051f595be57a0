/*
 * Puts keys into the host's queue, runs the real event loop until it is idle, and checks where
 * they ended up: as a menu choice, as a command or as typing in a palette. A second test follows
 * the active look of a document window while a dialog is open and while another program is in
 * front. The hooks write into static lists, since their lambdas capture nothing.
 */
#include "shell/events/event_loop.h"

#include "foundation/files/program_files.h"

#include "picture/feature_hooks.h"
#include "shell/document_fixture.h"

using namespace canvora;

namespace {

struct EventLoop : DocumentTest {
    static inline std::vector<MenuChoice> choices;
    static inline std::vector<char32_t> keys;

    ~EventLoop() override
    {
        capture_menu_choices(nullptr);
        material_hooks = {};
        other_events = nullptr;
    }
    // Until nothing waits any more.
    static void run()
    {
        // The marquee is animated when no event waits, so this hook is the sign that the queue is
        // empty. It asks the loop to quit; the flag is cleared afterwards, or the next run would
        // end at once.
        selection_hooks.animate_marquee = [] {
            quit_requested = true;
            return 100;
        };
        run_event_loop();
        quit_requested = false;
    }
};

}  // namespace

TEST_F(EventLoop, CommandKeysChooseMenuItemsAndOthersGoToTheDocument)
{
    constexpr uint16_t w = 0x0D;
    const struct {
        const char* what;
        uint16_t key;
        char32_t character;
        uint8_t modifiers;
        bool repeat, chooses, types;
    } cases[] = {
        {"plain",                    w, 'w', 0, false, false, true},
        {"held",                     w, 'w', 0, true, false, true},
        {"Command",                  w, 'w', host::control, false, true, false},
        {"Command, held",            w, 'w', host::control, true, false, false},
        {"Command and Shift",        w, 'L', host::control | host::shift, false, false, true},
        {"Command and Option",       w, 'w', host::control | host::alt, false, false, true},
        {"Command-Backspace",        key_backspace, char_backspace, host::control, false, false, true},
        {"Command-Backspace, held",  key_backspace, char_backspace, host::control, true, false, false},
    };
    capture_menu_choices([](MenuChoice choice) { choices.push_back(choice); });
    // The item has to be enabled for its key to choose it.
    mtb_enable_menu_item(mtb_get_menu_handle(file_menu), 5);
    // Command-Shift-L runs this command instead of reaching the palette. Both write to keys, so
    // one column of the table covers them.
    material_hooks.show_lightings = [] { keys.push_back('L'); };
    palette_hooks.takes_keys = [] { return true; };
    palette_hooks.type = [](Event& event) { keys.push_back(event_character(event)); };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        choices.clear();
        keys.clear();
        host::Event event = desktop.input(host::Kind::key);
        event.key = c.key;
        event.character = c.character;
        event.modifiers = c.modifiers;
        event.repeat = c.repeat;
        host::inject(event);
        // The release follows the press, so that the key doesn't count as down in the next case.
        event.kind = host::Kind::key_up;
        host::inject(event);
        run();
        EXPECT_EQ(choices, (c.chooses ? std::vector<MenuChoice>{{file_menu, 5}} : std::vector<MenuChoice>{}));
        EXPECT_EQ(keys, (c.types ? std::vector{c.character} : std::vector<char32_t>{}));
    }
}

TEST_F(EventLoop, ADocumentLooksInactiveBehindADialogAndAnotherProgram)
{
    const Window& window = *open(300, 200).window;
    const auto shows_scroll_bars = [&] { return window.highlighted && window.controls.at(0)->visible; };
    // Handles the events that opening the window left, so that the document starts out active.
    run();
    ASSERT_TRUE(shows_scroll_bars());

    other_events = modal_event_filter;
    Dialog* dialog = mtb_new_dialog_from_resource(56, nullptr);
    mtb_show_window(dialog);
    // Gives the dialog an event to wake up for; the filter below ends it at this key.
    desktop.key(key_tab, char_tab);
    int item = 0;
    // Starts as true, so the test also fails if the filter is never called.
    static bool active_behind_dialog = true;
    mtb_modal_dialog([](Dialog*, Event& event, int&) {
        active_behind_dialog = first_document_window()->highlighted;
        return event.kind == key_down;
    }, item);
    EXPECT_FALSE(active_behind_dialog);
    // Coming back from another program must not activate the document while the dialog is still in
    // front of it.
    suspend_application();
    resume_application(false);
    EXPECT_FALSE(shows_scroll_bars());
    mtb_dispose_dialog(dialog);
    run();
    EXPECT_TRUE(shows_scroll_bars());

    // Without a dialog the look changes within the two calls themselves, with no run of the event
    // loop between.
    suspend_application();
    EXPECT_FALSE(shows_scroll_bars());
    resume_application(false);
    EXPECT_TRUE(shows_scroll_bars());
}
