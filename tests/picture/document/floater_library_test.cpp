/*
 * Adds a floater to the library by typing names into its dialog and checks the answer, the name
 * stored and the alert shown. Hooks stand in for the library itself, and queued keys for the user.
 * The first call runs before the hooks are set, to see the refusal without a library.
 */
#include "picture/document/floater_library.h"

#include "picture/document/object_list.h"
#include "picture/document/object_selection.h"
#include "picture/document/picture.h"
#include "picture/feature_hooks.h"
#include "picture/small_pool.h"
#include "platform/desktop.h"
#include "platform/dialogs/dialogs.h"
#include "platform/files/resources.h"

using namespace canvora;

TEST_F(SmallPool, FloatersGoIntoTheLibraryUnderANameOfTheirOwn)
{
    Desktop desk;
    press_ticks = 0;
    const ResFile resources = mtb_open_res_file(program_folder() + "Canvora.rsr", false);
    // Static, so that the hooks' lambdas can use them without a capture.
    static std::string stored, told;
    static int replace_answer;
    // Alert 131 asks about replacing and gets the answer of the case; the text of any other is
    // kept in told.
    alert_answer = [](int16_t id, const std::string& text) { return id == 131 ? replace_answer : (told = text, 1); };

    // A null event means the queued keys have run out, and asks to quit.
    other_events = [](Event& event, Dialog*) { quit_requested = event.kind == null_event; };

    Owned<Picture> document = new_document_picture(100, 100, {});
    current_picture = document.get();
    Picture& floater = *new_image_floater(*document, 0, 0, 5, 5);
    document->current_cruiser->name = "Leaf";
    EXPECT_EQ(add_floater_to_library(floater), LibraryAnswer::refused) << "there is no library";

    material_hooks = {
        .floater_library_is_open = [] { return true; },
        .has_floater = [](std::string_view name) { return name == "Old"; },
        .store_floater = [](Cruiser&, std::string_view name) { stored = name; return name != "Full"; },
    };
    const std::string long_name(32, 'x');
    // "Full" is passed to the store, which fails. "Old" exists: answer 1 replaces it, while 2
    // returns to the dialog, where escape ends it. The 32-letter name is turned down until a
    // backspace makes it 31.
    const struct { std::string keys; int replace; LibraryAnswer answer; std::string stored; } cases[] = {
        {"\r", 1, LibraryAnswer::stored, "Leaf"},
        {"Full\r", 1, LibraryAnswer::failed, "Full"},
        {"Old\r", 1, LibraryAnswer::stored, "Old"},
        {"Old\r\x1B", 2, LibraryAnswer::refused, ""},
        {"Tree\x1B", 1, LibraryAnswer::refused, ""},
        {long_name + "\r\b\r", 1, LibraryAnswer::stored, std::string(31, 'x')},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.keys);
        stored = "";
        replace_answer = c.replace;
        for (const char key : c.keys) {
            desk.ms += 20;
            desk.key(key == char_return ? key_return : 0, char32_t(key));
        }
        EXPECT_EQ(add_floater_to_library(floater), c.answer);
        EXPECT_EQ(stored, c.stored);
    }
    // told holds the latest alert, the one about the name that was too long.
    EXPECT_EQ(told, mtb_get_indexed_string(1, 335));

    Cruiser plugin_floater(ObjectKind::plugin_floater);
    // A selected plug-in floater is enough for a refusal, although the floater passed in is an
    // image.
    plugin_floater.selected = true;
    list_insert_after(document->objects, plugin_floater);
    EXPECT_EQ(add_floater_to_library(floater), LibraryAnswer::refused);
    EXPECT_EQ(told, mtb_get_indexed_string(1, 570));
    // The object is on the stack, so it must leave the list before it is destroyed.
    list_unlink(plugin_floater);
    material_hooks = {};
    other_events = nullptr;
    quit_requested = false;
    alert_answer = nullptr;
    mtb_close_res_file(resources);
}
