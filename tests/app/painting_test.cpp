#include "app/start_up.h"
#include "brush/dabs/methods.h"
#include "brush/nozzles/nozzle.h"
#include "brush/settings/brush_choice.h"
#include "brush/settings/brush_controls.h"
#include "color/active_colors.h"
#include "foundation/basics/random.h"
#include "foundation/dialogs/messages.h"
#include "foundation/dialogs/net_hooks.h"
#include "picture/compositing/compositing.h"
#include "picture/document/picture.h"
#include "platform/desktop.h"
#include "platform/dialogs/dialogs.h"
#include "script/recorder/playback.h"
#include "script/recorder/recording.h"
#include "shell/documents/documents.h"
#include "shell/events/event_loop.h"
#include "shell/events/idle_steps.h"

#include <cmath>
#include <gtest/gtest.h>

// The whole program, with the libraries that it ships, under a pen.

using namespace canvora;

namespace {

struct Painting : testing::Test {
    static void SetUpTestSuite()
    {
        set_tick_source([] { return Desktop::ms * 60 / 1000; }, [](uint32_t ticks) { Desktop::ms += ticks * 50 / 3; });
        ASSERT_TRUE(start_program());
        alert_answer = [](int16_t, const std::string& text) {
            ADD_FAILURE() << text;
            return 2;
        };
        net_hooks.poll = [] { return quit_requested = true; };        // asked when no event waits
    }
    static void TearDownTestSuite()
    {
        EXPECT_TRUE(quit_application());
        host::close();
    }

    static void handle_events()
    {
        run_event_loop();
        quit_requested = false;
    }
    static void open() { ASSERT_TRUE(new_untitled_document({300, 200})); }
    static std::vector<uint32_t> close()
    {
        std::vector<uint32_t> pixels(300 * 200);
        composite_picture_rect(*current_picture, whole_picture(*current_picture), pixels.data(), 300);
        current_picture->changed = false;
        EXPECT_TRUE(close_document());
        return pixels;
    }

    static void pen(host::Kind kind, bool eraser, double along = 0, double phase = 0)
    {
        const Point origin = current_picture->window->origin;
        host::Event event = Desktop::input(kind, origin.h + 30 + 240 * along, origin.v + 100 + 60 * std::sin(7 * along + phase));
        event.eraser = eraser;
        event.pressure = std::sin(3 * along);
        event.tilt_x = 50 * along;
        event.tilt_y = 20 - 60 * along;
        host::inject(event);
    }
    // Several reports in a tick, and a program that looks at them now and then.
    static void draw(double phase, bool eraser = false)
    {
        Desktop::ms += 1000;
        pen(host::Kind::pen_move, eraser, 0, phase);
        pen(host::Kind::pen_down, eraser, 0, phase);
        for (int i = 1; i <= 100; ++i) {
            Desktop::ms += 5;
            pen(host::Kind::pen_move, eraser, i / 100.0, phase);
            if (i % 7 == 0)
                handle_events();
        }
        pen(host::Kind::pen_up, eraser, 1, phase);
        handle_events();
    }
    static void turn_pen(bool eraser)
    {
        pen(host::Kind::pen_move, eraser);
        handle_events();
    }
};

}  // namespace

TEST_F(Painting, TheEraserEndErasesAndLeavesScriptsTheirBrush)
{
    open();
    const BrushSettings tip = current_brush;
    turn_pen(true);
    EXPECT_EQ(current_brush.method.method, 15);
    turn_pen(false);
    EXPECT_EQ(current_brush, tip);

    const auto script = create_memory_recording();
    for (int i = 0; i < 20; ++i)
        put_command(*script, "delay", {0});
    ASSERT_TRUE(start_playback(open_memory_session(script->tokens), SessionKind::script));
    turn_pen(true);
    EXPECT_EQ(current_brush, tip);
    stop_script_playback(true);
    run_idle_steps(false);
    EXPECT_EQ(current_brush.method.method, 15);
    turn_pen(false);
    close();
}

TEST_F(Painting, EveryVariantReplaysToThePixelsThatThePenPainted)
{
    const auto striped_picture = [] {
        Owned<Picture> picture = new_picture(200, 300);
        for (int y = 0; y < 200; ++y)
            fill_picture_rect(*picture, make_rect(y, 0, y + 1, 300), uint32_t(y) * 0x010305, true, false);
        return picture;
    };
    use_nozzle(striped_picture(), {2, {3, 4, 1}, 20, 100});
    const Owned<Picture> source = striped_picture();
    clone_source_picture = source.get();
    const std::vector<std::string> brushes = brush_library.brushes;
    for (const std::string& brush : brushes) {
        for (int variant = 0; variant < int(variants_of_brush(brush).size()); ++variant) {
            open();
            const auto recording = create_memory_recording();
            recording->active = true;
            record_command("start_random", {random_seed()});
            ASSERT_TRUE(choose_brush_in_drawer(brushes.front()) && switch_brush_variant(0));
            set_color(ColorSide::current, 0xC04020);
            draw(0);                    // something to smear and to erase
            ASSERT_TRUE(choose_brush_in_drawer(brush) && switch_brush_variant(variant));
            SCOPED_TRACE(current_variant_name());
            nozzle.sequence = {};
            set_color(ColorSide::current, 0x2060A0);
            draw(0.5);
            draw(2, true);
            draw(3);
            recording->active = false;
            EXPECT_GE(current_picture->history.undo.size(), 4u);
            const std::vector<uint32_t> live = close();

            open();
            nozzle.sequence = {};
            EXPECT_TRUE(play_now(open_memory_session(recording->tokens), SessionKind::script));
            EXPECT_TRUE(close() == live);
        }
    }
    clone_source_picture = nullptr;
}
