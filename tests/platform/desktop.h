/*
 * Gives each test a fresh screen, clock and input queue in place of the real ones. The constructor
 * installs the clock and injects a resize; the helpers turn positions and keys into host events
 * stamped with the current ms. Nothing moves the clock by itself, so tests add to ms where time
 * has to pass. The destructor undoes the global state, because the next test runs in the same
 * process.
 */
#pragma once
#include "platform/base/time.h"
#include "platform/host/host.h"
#include "platform/windows/events.h"
#include "platform/windows/windows.h"

#include <initializer_list>

// A screen without a display, with a clock that stands still and a hand for mouse, pen and keys.

namespace canvora {

struct Desktop {
    static inline uint32_t ms = 100000;         // the clock never runs backwards between tests

    explicit Desktop(int width = 800, int height = 600)
    {
        quit_requested = false;
        ms += 10000;                            // what a test did is long past for the next one
        // Ticks are 1/60 second.
        set_tick_source([] { return ms * 60 / 1000; });
        host::Event size;
        size.kind = host::Kind::resize;
        size.x = width;
        size.y = height;
        host::inject(size);
        take_all();
    }
    ~Desktop()
    {
        while (!window_list().empty())
            mtb_close_window(window_list().front());
        quit_requested = false;
        app_hooks = {};
        // Otherwise a button that a test left pressed would still be down in the next one.
        release(0, 0);
        take_all();
        // Last, since the events taken above should still see the test clock.
        set_tick_source(nullptr);
    }

    static void take_all()
    {
        Event event;
        // Update events are left out and stay pending; the loop ends when nothing else is waiting.
        while (mtb_get_next_event(every_event & ~event_bit(update_event), event)) {}
    }
    static host::Event input(host::Kind kind, double h = 0, double v = 0)
    {
        host::Event event;
        event.kind = kind;
        event.ms = ms;
        event.x = h;
        event.y = v;
        event.button = 1;
        return event;
    }
    static void move(double h, double v) { host::inject(input(host::Kind::move, h, v)); }
    static void press(double h, double v) { host::inject(input(host::Kind::down, h, v)); }
    static void release(double h, double v) { host::inject(input(host::Kind::up, h, v)); }
    static void click(double h, double v)
    {
        press(h, v);
        release(h, v);
    }
    static void key(uint16_t code, char32_t character = 0, uint8_t modifiers = 0)
    {
        host::Event event = input(host::Kind::key);
        event.key = code;
        event.character = character;
        event.modifiers = modifiers;
        host::inject(event);
        event.kind = host::Kind::key_up;
        host::inject(event);
    }
    static uint32_t pixel(int h, int v)
    {
        // Brings the frame up to date before it is read.
        present_screen();
        const host::Image frame = host::frame();
        return frame.pixels[size_t(v) * size_t(frame.row) + size_t(h)];
    }
};

}  // namespace canvora
