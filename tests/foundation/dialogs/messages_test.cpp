/*
 * Checks alerts, progress display and modeless dialogs on a simulated desktop. Most tests replace
 * the user by the hook alert_answer, which keeps the text of an alert and presses a button at
 * once. Others queue keys and clicks or advance the clock of the desktop by hand. The hooks and
 * flags are global, so the fixture sets them before each test and clears the hooks after it.
 */
#include "foundation/dialogs/dialog_tools.h"
#include "foundation/dialogs/messages.h"
#include "foundation/dialogs/net_hooks.h"
#include "platform/base/bytes.h"
#include "platform/controls/look.h"
#include "platform/desktop.h"
#include "platform/files/resources.h"

#include <filesystem>
#include <gtest/gtest.h>

using namespace canvora;

namespace {

struct Messages : testing::Test {
    Desktop desk;
    ResFile resources = mtb_open_res_file(program_folder() + "Canvora.rsr", false);
    static inline std::string told;     // by the last alert

    Messages()
    {
        press_ticks = 0;
        user_abort = false;
        alert_answer = [](int16_t, const std::string& text) { return told = text, 1; };
    }
    // This body runs before the members go, so a progress dialog left open is closed while the
    // desktop and the resource file still exist.
    ~Messages() override
    {
        end_progress();
        alert_answer = nullptr;
        net_hooks = {};
        mtb_close_res_file(resources);
    }
    static int dialogs() { return int(window_list().size()); }
};

}  // namespace

TEST_F(Messages, TextsAreDataNeverFormats)
{
    // The marks inside the name must come out unchanged, so an inserted value isn't searched for
    // marks again.
    show_message_with(251, "100% ^0 %s ^1");
    EXPECT_EQ(told, "“100% ^0 %s ^1” could not be opened. It may be missing or damaged.");
    // A mark without a value becomes empty, and unknown marks or a lone percent sign stay as they
    // are.
    const struct { const char* format; std::initializer_list<std::string> values; const char* text; } cases[] = {
        {"%s (frame %d of %d)", {"%d", "2", "7"}, "%d (frame 2 of 7)"},
        {"%d %d", {"1"}, "1 "},
        {"100%% %x %", {"1"}, "100% %x %"},
    };
    for (const auto& c : cases)
        EXPECT_EQ(fill_format(c.format, c.values), c.text);
    EXPECT_EQ(report_not_implemented(5, type_code("OOPS"), "fill"), type_code("!IMP"));
    EXPECT_EQ(told, "The code “OOPS” was reported. The routine fill isn't available.");
}

TEST_F(Messages, CanBeShownAfterTheProgramsDiskHasFailed)
{
    const std::string copy = user_cache_folder() + "Failing.rsr";
    std::filesystem::copy_file(program_folder() + "Canvora.rsr", copy, std::filesystem::copy_options::overwrite_existing);
    mtb_close_res_file(resources);
    resources = mtb_open_res_file(copy, false);
    // Has to come before the file is cut to nothing, as the message can then only come from
    // memory.
    load_messages();
    std::filesystem::resize_file(copy, 0);
    told.clear();
    show_message_with(251, "lake");
    EXPECT_EQ(told, "“lake” could not be opened. It may be missing or damaged.");
}

TEST_F(Messages, MissingAlertsAnswerTheSecondButton)
{
    EXPECT_EQ(show_caution_alert(30000), 2);
    EXPECT_EQ(told, "ALRT not found");
    // Cleared so that the silence of the second alert can be seen.
    told.clear();
    EXPECT_EQ(show_stop_alert(30000), 2);
    EXPECT_EQ(told, "");
}

TEST_F(Messages, NetPaintingGoesOnWhileAnAlertWaits)
{
    // Without the hook the alert really waits for events.
    alert_answer = nullptr;
    static int polls;
    polls = 0;
    net_hooks.poll = [] {
        // Return is pressed only by the third poll, so the alert can't end unless polling goes on
        // while it waits.
        if (++polls == 3)
            Desktop::key(key_return, char_return);
        return true;
    };
    EXPECT_EQ(show_message(6), 1);
    EXPECT_GE(polls, 3);
}

TEST_F(Messages, CommandPeriodStopsUntilTheOwnerClearsIt)
{
    desk.key(0, '.');
    EXPECT_FALSE(user_cancelled()) << "without Command it is a letter";
    // The control key of the host stands for Command.
    desk.key(0, '.', host::control);
    desk.click(5, 5);
    EXPECT_TRUE(user_cancelled());
    // Asking doesn't clear the flag; begin_progress does that below.
    EXPECT_TRUE(user_cancelled());
    Event event;
    EXPECT_FALSE(mtb_event_available(event_bit(mouse_down) | event_bit(key_down), event)) << "the click was meant for the work";
    begin_progress("Work");
    EXPECT_FALSE(user_abort);
}

TEST_F(Messages, ProgressShowsOnlyWhenItIsWorthIt)
{
    const struct { const char* what; uint32_t ticks; int value; int dialogs; } cases[] = {
        {"within 90 ticks", 90, 0x1000, 0},
        {"after them", 92, 0x1000, 1},
        {"three quarters done", 200, 0xC000, 0},
        {"just below", 200, 0xBFFF, 1},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        begin_progress("Work");
        // 60 ticks are a second: 92 ticks become 1533 ms, just past the 1500 ms of 90 ticks.
        desk.ms += c.ticks * 1000 / 60;
        EXPECT_FALSE(update_progress(c.value));
        EXPECT_EQ(dialogs(), c.dialogs);
        end_progress();
        EXPECT_EQ(dialogs(), 0);
    }
    begin_progress_ex("One", false);
    begin_progress_ex("Two", false);
    EXPECT_EQ(dialogs(), 1) << "the second ends the first";
    // While this is set, end_progress leaves the dialog open. It is cleared again so that the
    // fixture can close the dialog.
    progress_suppressed = true;
    end_progress();
    EXPECT_EQ(dialogs(), 1);
    progress_suppressed = false;
}

TEST_F(Messages, TheMarkerOnlyMovesForwards)
{
    begin_progress_ex("Work", false);
    Dialog* dialog = static_cast<Dialog*>(window_list().front());
    const Rect track = dialog_item(dialog, 3).rect;
    // Looks along one row for the first pixel in the marker's colour; the middle lies 3 pixels
    // further right. Gives -1 if there is none.
    const auto marker = [&] {       // its middle, counted from the left of the track
        for (int h = track.left; h < track.right; ++h)
            if (desk.pixel(dialog->origin.h + h, dialog->origin.v + track.bottom - 7) == 0x333366)
                return h - track.left + 3;
        return -1;
    };
    // The middle is 5 + 200 * value / 0x10000, so 0x8000 gives 105. 0x4000 would give 55, but the
    // marker stays at 105.
    const struct { int value, middle; } steps[] = {{0, 5}, {0x8000, 105}, {0x4000, 105}, {0xFFFF, 205}};
    for (const auto& step : steps) {
        update_progress(step.value);
        EXPECT_EQ(marker(), step.middle) << step.value;
    }
}

TEST_F(Messages, DialogsOpenAtTheirPlace)
{
    const struct { int percent, free_above; } cases[] = {{0, 0}, {25, 25}, {100, 100}};
    for (const auto& c : cases) {
        Dialog* dialog = open_dialog_at(99, nullptr, c.percent);
        // The height left below the menu bar on a screen of 800 by 600; the percentage says how
        // much of it lies above the dialog.
        const int room = 600 - look::menu_bar_height - rect_height(dialog->port_rect);
        EXPECT_EQ(dialog->origin.v, look::menu_bar_height + room * c.free_above / 100);
        EXPECT_EQ(dialog->origin.h, (800 - rect_width(dialog->port_rect)) / 2);
        mtb_dispose_dialog(dialog);
    }
    EXPECT_EQ(open_dialog(30000), nullptr);
}

TEST_F(Messages, ModelessDialogsTakeClicksAndKeys)
{
    Dialog* dialog = open_dialog(1602);     // fields 7, 9 and 11, buttons 1 and 2, 3 is drawn
    // Turns a point in the dialog into a screen position and gives the item hit, or 0 if the
    // dialog didn't take the event.
    const auto send = [&](uint16_t kind, char32_t character, Point local) {
        Event event;
        event.kind = kind;
        event.character = character;
        event.where = {int16_t(dialog->origin.v + local.v), int16_t(dialog->origin.h + local.h)};
        int item = 0;
        return modeless_dialog_select(event, dialog, item) ? item : 0;
    };
    const auto click = [&](int item) {
        const Rect r = dialog_item(dialog, item).rect;
        return send(mouse_down, 0, {int16_t(r.top + 5), int16_t(r.left + 5)});
    };
    EXPECT_EQ(click(9), 9);
    // A key reports the field that is active afterwards: 9 for the digit, then 11 and 7 after the
    // tabs.
    EXPECT_EQ(send(key_down, '7', {}), 9);
    EXPECT_EQ(send(key_down, char_tab, {}), 11);
    EXPECT_EQ(send(key_down, char_tab, {}), 7) << "round to the first";
    EXPECT_EQ(mtb_get_dialog_item_text(dialog, 9), "7");
    EXPECT_EQ(click(3), 3);
    enable_dialog_item(dialog, 1, false);
    // A disabled button doesn't report its click.
    EXPECT_EQ(click(1), 0);
    EXPECT_EQ(send(mouse_down, 0, {2, 2}), 0) << "beside all items";
}
