/*
 * Checks the list of window objects, their link to the windows, and the hiding of palettes. Each
 * object is attached to a real window, which finds its object again through ref_value; window_ring
 * holds the objects in order. The fixture keeps what it opened and takes it apart after each test,
 * because ring and windows are shared by the whole program.
 */
#include "shell/events/window_object.h"

#include "shell/commands/commands.h"
#include "shell/commands/conditions.h"
#include "shell/events/hidden_palettes.h"

#include <gtest/gtest.h>

#include <vector>

using namespace canvora;

namespace {

struct WindowObjects : testing::Test {
    WindowObject* open(uint32_t window_class_bit)
    {
        auto* object = new WindowObject;
        init_window_object(object, window_class_bit);
        object->attach(object, mtb_new_window({50, 50, 150, 150}, "", true, plain_box, nullptr, false, nullptr));
        opened.push_back(object);
        return object;
    }

    std::vector<WindowObject*> ring()
    {
        std::vector<WindowObject*> order;
        for (WindowObject& object : list_items<WindowObject>(window_ring))
            order.push_back(&object);
        return order;
    }

    // An object leaves the ring before its window is closed and its memory is freed, or the ring
    // would lead to freed memory. Objects that a test has detached have no window left and are
    // just deleted.
    void TearDown() override
    {
        for (WindowObject* object : opened) {
            if (Window* window = object->window) {
                detach_window_object(object);
                mtb_close_window(window);
            }
            delete object;
        }
        EXPECT_EQ(first_document_window(), nullptr);
    }

    std::vector<WindowObject*> opened;
};

using Order = std::vector<WindowObject*>;

}  // namespace

TEST_F(WindowObjects, DocumentsStandBeforeOlderDocumentsAndFrontMeansSecond)
{
    WindowObject* palette = open(floating_class);
    WindowObject* first = open(document_class);
    WindowObject* tools = open(floating_class);
    WindowObject* second = open(document_class);
    // A palette joins at the end, but a new document goes in before the older ones, so second
    // stands before first.
    EXPECT_EQ(ring(), (Order{palette, second, first, tools}));

    // The head of the ring keeps its place, and the object moved comes right behind it.
    move_object_to_front(tools);
    EXPECT_EQ(ring(), (Order{palette, tools, second, first}));
    EXPECT_TRUE(window_object_is_class(tools, window_class));
    EXPECT_FALSE(window_object_is_class(first, window_class));
}

TEST_F(WindowObjects, AWindowNeverLeadsToADetachedObject)
{
    WindowObject* below = open(floating_class);
    Window* window = below->window;
    auto* above = new WindowObject;
    init_window_object(above, floating_class);
    // A second object takes over the same window, and from then on the window leads to the newer
    // one.
    above->attach(above, window);
    opened.push_back(above);
    EXPECT_EQ(window_object_of(window), above);

    // Detaching the older object must leave the window's link alone, as it belongs to the other by
    // now. Detaching that one clears both the link and last_click_object.
    detach_window_object(below);
    last_click_object = above;
    EXPECT_EQ(window_object_of(window), above);
    detach_window_object(above);
    EXPECT_EQ(window_object_of(window), nullptr);
    EXPECT_EQ(last_click_object, nullptr);

    // 17 is no object's address. The lookup has to answer nullptr, so it can't simply take the
    // value for a pointer and follow it.
    window->ref_value = reinterpret_cast<void*>(17);    // another's number
    EXPECT_EQ(window_object_of(window), nullptr);
    // No object owns the window any more, so the fixture wouldn't close it.
    mtb_close_window(window);
}

TEST_F(WindowObjects, HiddenPalettesComeBackAsTheyWere)
{
    register_hidden_palettes();
    const auto labeled_shown = [] { return current_conditions()[Condition::palettes_shown]; };
    WindowObject* tools = open(floating_class);
    WindowObject* brushes = open(floating_class);
    WindowObject* closed = open(floating_class);
    WindowObject* document = open(document_class);
    for (WindowObject* object : {tools, brushes, closed})
        object->visible = true;
    // Closed by itself before the others are hidden, so it must stay away when they come back.
    closed->close(closed);
    const auto shown = [&] {
        return std::vector<bool>{tools->window->visible, brushes->window->visible, closed->window->visible,
                                 document->window->visible};
    };

    // The same command hides and shows, and the condition behind its label follows. The document's
    // window is left alone both times.
    run_command_by_name("Toggle Palettes");
    EXPECT_EQ(shown(), (std::vector<bool>{false, false, false, true}));
    EXPECT_FALSE(labeled_shown());
    run_command_by_name("Toggle Palettes");
    EXPECT_EQ(shown(), (std::vector<bool>{true, true, false, true}));
    EXPECT_TRUE(labeled_shown());

    // One that is shown by itself doesn't bring the others back, now or later.
    hide_all_palettes();
    // Showing one palette drops the memory of those hidden with it. The next hiding remembers
    // tools alone, so brushes doesn't return with it.
    tools->toggle_shown(tools);
    EXPECT_EQ(shown(), (std::vector<bool>{true, false, false, true}));
    EXPECT_TRUE(labeled_shown());
    hide_all_palettes();
    show_all_palettes();
    EXPECT_EQ(shown(), (std::vector<bool>{true, false, false, true}));
}
