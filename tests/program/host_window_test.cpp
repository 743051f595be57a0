#include "program/desktop.h"

#include "platform/host/host.h"

#include <gtest/gtest.h>

#include <cstdio>
#include <cstdlib>
#include <dlfcn.h>
#include <future>
#include <memory>

using namespace canvora;

// The desktop's own input and screen, as far as host.h promises them.
class HostWindow : public testing::Test {
protected:
    void SetUp() override
    {
        ASSERT_TRUE(host::open({0, 0, 800, 600}, "Test"));
        host::Event event;
        while (host::next_event(event, 100)) {}
    }
    void TearDown() override { host::close(); }
};

TEST_F(HostWindow, ShowsItsPixels)
{
    host::Image frame;
    const auto take_events = [&] {
        host::Event event;
        while (host::next_event(event, 0)) {}   // also sends what was presented
        frame = host::frame();                  // a compositor may have chosen another size
    };
    const auto count_wrong = [&] {
        take_events();
        const desktop::Picture seen = desktop::look();
        if (seen.width < frame.width || seen.height < frame.height)
            return frame.width * frame.height;
        int wrong = 0;
        for (int y = 0; y < frame.height; ++y) {
            for (int x = 0; x < frame.width; ++x)
                wrong += seen.at(x, y) != frame.pixels[y * frame.row + x];
        }
        return wrong;
    };
    EXPECT_TRUE(desktop::wait_until([&] {
        take_events();
        for (int i = 0; i < frame.width * frame.height; ++i)
            frame.pixels[i] = uint32_t(i) * 2654435761u >> 8;
        const host::Area all = {0, 0, frame.width, frame.height};
        host::present(&all, 1);
        return count_wrong() == 0;
    })) << count_wrong();

    // The first pixel changes too, but isn't presented. A compositor that is late may still draw the whole window anew.
    const host::Area part = {400, 300, 401, 301};
    EXPECT_TRUE(desktop::wait_until([&] {
        const int wrong = count_wrong();
        if (wrong == 0) {
            frame.pixels[0] ^= 0x123456;
            frame.pixels[300 * frame.row + 400] ^= 0x123456;
            host::present(&part, 1);
        }
        return wrong == 1;
    })) << "The first pixel wasn't presented.";
}

// A library for Wayland draws into several buffers in turn, and each must get what the others have.
TEST_F(HostWindow, ShowsPartsThatFollowEachOther)
{
    host::Image frame;
    const auto take_events = [&] {
        host::Event event;
        while (host::next_event(event, 0)) {}
        frame = host::frame();
    };
    const auto fill = [&](const host::Area& part, uint32_t color) {
        for (int y = part.top; y < part.bottom; ++y)
            std::fill_n(&frame.pixels[y * frame.row + part.left], part.right - part.left, color);
        host::present(&part, 1);
        take_events();
    };
    const auto is_white = [&] {
        take_events();
        const desktop::Picture seen = desktop::look();
        // At a scale that isn't whole the window may cover a part of the last pixels, and an old library draws more
        // pixels than the display has.
        const int width = std::min(seen.width - 1, frame.width), height = std::min(seen.height - 1, frame.height);
        int white = 0;
        for (int y = 0; y < height; ++y) {
            for (int x = 0; x < width; ++x)
                white += seen.at(x, y) == 0xFFFFFF;
        }
        return white > 0 && white == width * height;
    };
    ASSERT_TRUE(desktop::wait_until([&] {
        take_events();
        fill({0, 0, frame.width, frame.height}, 0xFFFFFF);
        return is_white();
    }));
    for (int i = 0; i < 200; ++i) {
        const int left = 11 + 17 * (i % 20), top = 13 + 11 * (i % 20);
        const host::Area part = {left, top, left + 61, top + 81};
        fill(part, 0x3366CC);
        fill(part, 0xFFFFFF);
    }
    EXPECT_TRUE(desktop::wait_until(is_white));
}

TEST_F(HostWindow, GetsEveryMove)
{
    FILE* hand = popen("xdotool -", "w");
    for (int i = 0; i < 1000; ++i)
        fprintf(hand, "mousemove %d %d\n", 100 + i % 500, 100 + i / 500);
    pclose(hand);
    int moves = 0;
    host::Event event;
    while (host::next_event(event, 100))
        moves += event.kind == host::Kind::move;
    EXPECT_EQ(moves, 1000);
}

TEST_F(HostWindow, EveryClickEnds)
{
    desktop::act("mousemove 200 200 click --repeat 50 --delay 0 1 mousedown 1 mousemove 1500 900 mouseup 1");
    int presses = 0, releases = 0;
    double released_at = 0;
    host::Event event;
    while (host::next_event(event, 100)) {
        presses += event.kind == host::Kind::down;
        if (event.kind != host::Kind::up)
            continue;
        EXPECT_EQ(++releases, presses);
        released_at = event.x;
    }
    EXPECT_EQ(releases, 51);
    EXPECT_EQ(released_at, 1500) << "a release outside the window arrives too";
}

TEST_F(HostWindow, TellsHowTheWheelTurnsWithAlt)
{
    host::Event event;
    EXPECT_TRUE(desktop::wait_until([&] {
        // Again and again: a busy compositor may not have the keyboard yet.
        desktop::act("mousemove 200 200 click 1 keydown alt sleep 0.1 click 4 sleep 0.1 keyup alt");
        while (host::next_event(event, 50)) {
            if (event.kind == host::Kind::wheel && event.modifiers == host::alt)
                return true;
        }
        return false;
    }));
    EXPECT_EQ(event.wheel_x, 0);
    EXPECT_EQ(event.wheel_y, 1);
}

TEST_F(HostWindow, TellsKeysAndWhatTheyType)
{
    const struct { const char* keys; uint16_t key; char32_t character; uint8_t modifiers; } cases[] = {
        {"a", 0x00, 'a', 0},
        {"shift+b", 0x0B, 'B', host::shift},
        {"ctrl+z", 0x06, 'z', host::control},
        {"alt+x", 0x07, 'x', host::alt},
        {"Left", 0x7B, 28, 0},
        {"shift+Tab", 0x30, 9, host::shift},
        {"KP_Enter", 0x4C, 3, 0},
        {"71", 0x60, 16, 0},                        // F5 by its place: newer hands would press Alt with its name
        {"dead_acute key e", 0x7F, U'\u00E9', 0},
    };
    desktop::act("mousemove 200 200 click 1");      // takes the keyboard
    for (const auto& c : cases) {
        SCOPED_TRACE(c.keys);
        host::Event event, last;
        while (host::next_event(event, 20)) {}
        // Keys that the keyboard lacks exist only while they are pressed, so take them meanwhile.
        auto pressing = std::async(std::launch::async, [&] { desktop::act(std::string("key ") + c.keys); });
        while (host::next_event(event, 50) || pressing.wait_for(std::chrono::seconds(0)) != std::future_status::ready) {
            if (event.kind == host::Kind::key)
                last = event;
        }
        EXPECT_EQ(last.key, c.key);
        EXPECT_EQ(last.character, c.character);
        EXPECT_EQ(last.modifiers, c.modifiers);
    }
}

static void* x_display(void* library)
{
    static void* const display = reinterpret_cast<void* (*)(const char*)>(dlsym(library, "XOpenDisplay"))(nullptr);
    return display;
}

// Calls a function of X's own libraries, as another program on the display.
template <typename Result, typename... Arguments>
static Result call_x(const char* function, Arguments... arguments)
{
    static void* const library = dlopen("libXfixes.so.3", RTLD_NOW);
    return reinterpret_cast<Result (*)(void*, Arguments...)>(dlsym(library, function))(x_display(library), arguments...);
}

TEST_F(HostWindow, TellsThatAnotherProgramTookTheKeyboard)
{
    desktop::act("mousemove 200 200 click 1 keydown alt");
    host::Event event;
    EXPECT_TRUE(desktop::wait_until([&] { return host::next_event(event, 0) && event.kind == host::Kind::key; }));
    const auto root = call_x<unsigned long>("XDefaultRootWindow");
    call_x<int>("XGrabKeyboard", root, 0, 1, 1, 0L);
    call_x<int>("XUngrabKeyboard", 0L);
    call_x<int>("XSync", 0);
    EXPECT_TRUE(desktop::wait_until([&] { return host::next_event(event, 0) && event.kind == host::Kind::taken; }));
    EXPECT_TRUE(host::next_event(event, 0));
    EXPECT_EQ(event.kind, host::Kind::key_up);
    desktop::act("keyup alt");
}

// The program lays out its palettes for it.
TEST(HostFrame, HasItsSizeFromTheStart)
{
    ASSERT_TRUE(host::open({}, "Test"));
    const host::Image opened = host::frame();
    host::Event event;
    while (host::next_event(event, 500)) {}
    EXPECT_EQ(host::frame().width, opened.width);
    EXPECT_EQ(host::frame().height, opened.height);
    host::close();
}

struct ShownCursor { int16_t x, y; uint16_t width, height, hot_x, hot_y; };

static std::unique_ptr<ShownCursor, decltype(&free)> shown_cursor()
{
    return {call_x<ShownCursor*>("XFixesGetCursorImage"), free};
}

// Also where the desktop has a scale that isn't whole.
TEST_F(HostWindow, ShowsTheCursorAsLargeAsItIs)
{
    std::vector<uint32_t> pixels(48 * 48, 0xFF123456);
    desktop::act("mousemove 200 200");
    EXPECT_TRUE(desktop::wait_until([&] {
        host::Event event;
        while (host::next_event(event, 0)) {}
        host::set_cursor({pixels.data(), 48, 48, 48}, 11, 37);
        return shown_cursor()->width == 48;
    })) << shown_cursor()->width;
}

TEST(HostCursor, PointsWithItsHotSpotAtEveryScale)
{
    for (const char* scale : {"1", "1.25", "1.5", "2"}) {
        SCOPED_TRACE(scale);
        setenv("QT_SCALE_FACTOR", scale, 1);
        ASSERT_TRUE(host::open({0, 0, 700, 500}, "Test"));
        std::vector<uint32_t> pixels(48 * 48, 0xFF123456);
        desktop::act("mousemove 200 200");
        EXPECT_TRUE(desktop::wait_until([&] {
            host::Event event;
            while (host::next_event(event, 0)) {}
            host::set_cursor({pixels.data(), 48, 48, 48}, 11, 37);
            const auto shown = shown_cursor();
            return shown->width == 48 && shown->hot_x == 11 && shown->hot_y == 37;
        }));
        host::close();
    }
}

// Told as desktops do it, which take all states away before they fill the screen.
TEST(HostFrame, ShrinksOnlyWhenItIsRestored)
{
    ASSERT_TRUE(host::open({}, "Test"));
    const auto width = [] {
        host::Event event;
        while (host::next_event(event, 300)) {}
        return host::frame().width;
    };
    ASSERT_TRUE(desktop::wait_until([&] { return width() == 1600; }));
    unsigned long root = 0, window = 0;
    int place[4];
    unsigned buttons = 0;
    call_x<int>("XQueryPointer", call_x<unsigned long>("XDefaultRootWindow"), &root, &window, &place[0], &place[1], &place[2],
                &place[3], &buttons);
    const auto tell = [&](const char* state) {
        constexpr unsigned long atom_type = 4;
        const auto property = call_x<unsigned long>("XInternAtom", "_NET_WM_STATE", 0);
        const auto value = call_x<unsigned long>("XInternAtom", state, 0);
        call_x<int>("XChangeProperty", window, property, atom_type, 32, 0, &value, 1);
        call_x<int>("XSync", 0);
    };
    tell("_NET_WM_STATE_FOCUSED");
    host::Event event;
    host::next_event(event, 20);
    tell("_NET_WM_STATE_FULLSCREEN");
    EXPECT_EQ(width(), 1600);
    tell("_NET_WM_STATE_FOCUSED");
    EXPECT_TRUE(desktop::wait_until([&] { return width() == 1280; }));
    host::close();
}
