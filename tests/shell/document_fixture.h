/*
 * Gives document tests a desktop, open menus, a tile pool and scripted answers to alerts, and puts
 * global state back afterwards. The helpers build events in window coordinates: press() and
 * release() hand them straight to the handlers, drag() sends them through the event queue, and
 * key() skips queue and menus altogether. A test sets `answer` before it causes an alert and then
 * reads `alerts` and `message`. Tests may set hooks freely, since the destructor clears them.
 */
#pragma once
#include "picture/document/picture.h"
#include "picture/tiles/tile_pool.h"
#include "platform/base/bytes.h"
#include "platform/dialogs/dialogs.h"
#include "shell/documents/document_commands.h"
#include "shell/documents/document_keys.h"
#include "shell/documents/document_window.h"
#include "shell/documents/documents.h"
#include "shell/events/event_loop.h"
#include "shell/events/window_object.h"
#include "shell/tools/tools.h"

#include "foundation/dialogs/net_hooks.h"
#include "picture/feature_hooks.h"
#include "shell/menus.h"
#include "platform/desktop.h"

#include <gtest/gtest.h>

#include <optional>
#include <vector>

namespace canvora {

// Documents on a screen of 800 x 600, and a user who answers alerts.
struct DocumentTest : testing::Test {
    static inline std::vector<int> alerts;          // that were shown; messages by their text in `message`
    static inline std::string message;
    static inline int answer = 1;

    DocumentTest()
    {
        open_menus();
        // The pool outlives a single test, so it is set up once and left alone if something else
        // has already filled it.
        static const bool ready = tiles_in_pool > 0 || init_tile_pool(false);
        EXPECT_TRUE(ready);
        init_documents();
        alerts.clear();
        answer = 1;
        alert_answer = [](int16_t id, const std::string& text) {
            alerts.push_back(id);
            message = text;
            return answer;
        };
    }
    ~DocumentTest() override
    {
        // Hooks set by a test go first, so that closing the documents below does not call into
        // them.
        net_hooks = {};
        palette_hooks = {};
        movie_hooks = {};
        // Saving always succeeds and alerts get answer 1, so a changed document can't stop the
        // loop. A test that left `answer` at Cancel would otherwise leave documents open for the
        // next one.
        file_hooks.save = [](Picture&) { return true; };
        answer = 1;
        while (close_document()) {}
        file_hooks = {};
        brush_hooks = {};
        selection_hooks = {};
        floater_hooks = {};
        shape_hooks = {};
        for (ToolActions& actions : tool_actions)
            actions = {};
        set_current_tool(brush_tool);
        // Reset after the loop, because closing a changed document may still raise an alert.
        alert_answer = nullptr;
    }
    static Picture& open(int width, int height)
    {
        EXPECT_TRUE(new_untitled_document({width, height}));
        return *current_picture;
    }
    // Takes across before down, but a Point holds down first, hence the swapped order in the
    // result.
    static Point global(const Picture& document, int h, int v)
    {
        return {int16_t(document.window->origin.v + v), int16_t(document.window->origin.h + h)};
    }
    // Press and release at a point of a document's window.
    static void click(const Picture& document, int h, int v, uint16_t modifiers = 0)
    {
        press(document, h, v, modifiers);
        release(document, h, v);
    }
    static void press(const Picture& document, int h, int v, uint16_t modifiers = 0)
    {
        Event event;
        event.kind = mouse_down;
        event.where = global(document, h, v);
        event.modifiers = modifiers;
        dispatch_mouse_down(event);
    }
    // For tools that follow the pointer by themselves.
    static void drag(const Picture& document, Point from, Point to, uint16_t modifiers = 0)
    {
        const Point start = global(document, from.h, from.v), end = global(document, to.h, to.v);
        // Both events are queued before the press is dispatched, so a tool that follows the
        // pointer inside its handler finds the release waiting.
        Desktop::press(start.h, start.v);
        Desktop::release(end.h, end.v);
        Event event;
        ASSERT_TRUE(mtb_get_next_event(event_bit(mouse_down), event));
        event.modifiers = modifiers;
        dispatch_mouse_down(event);
        // Drops mouse events the tool did not read, so that they don't turn up in a later step.
        flush_mouse_events();
    }
    static void release(const Picture& document, int h, int v)
    {
        Event event;
        event.kind = mouse_up;
        event.where = global(document, h, v);
        // The release goes to the object that took the last press, wherever the pointer is now;
        // without one it is dropped.
        if (last_click_object)
            last_click_object->mouse_up(last_click_object, event);
    }
    static void key(char32_t character, uint16_t modifiers = 0, uint16_t kind = key_down)
    {
        Event event;
        event.kind = kind;
        event.character = character;
        event.modifiers = modifiers;
        document_key_down(event);
    }

    Desktop desktop;
};

}  // namespace canvora
