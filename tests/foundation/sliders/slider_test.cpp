#include "foundation/dialogs/dialog_tools.h"
#include "foundation/dialogs/number_fields.h"
#include "foundation/files/program_files.h"
#include "foundation/sliders/dialog_sliders.h"
#include "platform/desktop.h"
#include "platform/dialogs/dialog_plan.h"

#include <gtest/gtest.h>

using namespace canvora;

namespace {

constexpr uint32_t filled = 0x777777, empty = 0xDDDDDD;

struct SliderTest : testing::Test {
    Desktop desktop;
    Window* window = mtb_new_window({100, 100, 200, 400}, "", true, plain_box, nullptr, false, nullptr);
    Fixed value = 0;
    int changes = 0;
    // The track runs from 62 to 162, rows 11 to 21: one pixel for each whole number.
    std::unique_ptr<Slider> slider = new_slider({10, 50, 25, 174}, 0, 100 * fixed_one, &value, window,
                                                [this] { ++changes; }, "Size", integer_readout, 2 * fixed_one);

    SliderTest()
    {
        app_res_file = mtb_open_res_file(program_folder() + "Canvora.rsr", false);
        set_decimal_separator('.');
    }
    ~SliderTest() override
    {
        mtb_close_res_file(app_res_file);
        app_res_file = no_res_file;
        set_decimal_separator(0);
    }

    void drag(int from, int to, int v = 13)
    {
        Desktop::press(100 + from, 100 + v);
        Desktop::move(100 + to, 100 + v);
        Desktop::release(100 + to, 100 + v);
        Event press;
        ASSERT_TRUE(mtb_get_next_event(event_bit(mouse_down), press));
        track_slider(*slider, {int16_t(v), int16_t(from)});
        Desktop::take_all();
    }
    static uint32_t pixel(int h, int v) { return Desktop::pixel(100 + h, 100 + v) & 0xFFFFFF; }
};

}  // namespace

TEST_F(SliderTest, ReadoutsPrintTheirUnits)
{
    const struct { int format; double value; const char *shown, *typed; } cases[] = {
        {1, 3.14159 / 2, " 90°", " 90"}, {2, 0, "2.0", "2.0"}, {3, 2.5, " 2.5", " 2.5"}, {4, -0.25, "-0.25", "-0.25"},
        {5, 0.125, "0.125", "0.125"}, {6, 1.5, "2", "2"}, {6, -1.5, "-1", "-1"}, {7, 0.125, " 13%", " 13"},
        {8, 10, "22026.5", "22026.5"}, {9, 1, "2.72", "2.72"}, {10, 1.01, "  1%", "  1"}, {10, 2, "100%", "100"},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.format);
        EXPECT_EQ(readout_formatter(c.format)(Fixed(c.value * fixed_one), true), c.shown);
        EXPECT_EQ(readout_formatter(c.format)(Fixed(c.value * fixed_one), false), c.typed);
    }
    EXPECT_EQ(readout_formatter(0), nullptr);
    EXPECT_EQ(readout_formatter(11), nullptr);
}

TEST_F(SliderTest, PressesChangeTheValueByWhereTheyLand)
{
    const struct { const char* what; int start, from, to, v, end; } cases[] = {
        {"track", 50, 87, 87, 13, 25},
        {"track, dragged beyond the end", 50, 87, 300, 13, 100},
        {"thumb keeps its grab point", 50, 113, 138, 20, 75},
        {"thumb, not moved", 50, 113, 113, 20, 50},
        {"lower step box", 50, 55, 55, 13, 48},
        {"upper step box stops at the end", 99, 168, 168, 13, 100},
        {"gap before the track", 50, 61, 61, 13, 50},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        set_slider_value(*slider, c.start * fixed_one);
        changes = 0;
        drag(c.from, c.to, c.v);
        EXPECT_EQ(value, c.end * fixed_one);
        EXPECT_EQ(changes > 0, c.end != c.start);
        EXPECT_EQ(slider->pressed_box, 0);
    }
}

TEST_F(SliderTest, KeepsTheThumbInsideAndTheValueTrue)
{
    value = 30 * fixed_one;
    redraw_slider(*slider);
    EXPECT_EQ(pixel(91, 12), filled);
    EXPECT_EQ(pixel(92, 12), empty);

    value = INT32_MAX;
    redraw_slider(*slider);
    EXPECT_EQ(slider_thumb_rect(*slider).left + 3, slider->track.right - 1);
    EXPECT_EQ(value, INT32_MAX);

    slider->minimum = slider->maximum = value = 5;
    redraw_slider(*slider);
    drag(100, 120);
    EXPECT_EQ(slider->thumb_pos, 0);
    EXPECT_EQ(changes, 0);
}

TEST_F(SliderTest, MovingLeavesNothingBehind)
{
    const auto picture = [] {
        std::vector<uint32_t> pixels;
        for (int i = 0; i < 30 * 220; ++i)
            pixels.push_back(pixel(i % 220, i / 220));
        return pixels;
    };
    {
        PortScope port(window);
        mtb_erase_rect(window->port_rect);
    }
    redraw_slider(*slider);
    const std::vector<uint32_t> first = picture();
    set_slider_value(*slider, 100 * fixed_one);
    EXPECT_NE(picture(), first);
    set_slider_value(*slider, 0);
    redraw_slider(*slider);
    EXPECT_EQ(picture(), first);
}

TEST_F(SliderTest, ADialogTracksItsSliderAndGivesItKeys)
{
    mtb_hide_window(window);
    DialogPlan plan;
    plan.visible = true;
    plan.parts = {{.item = 3, .height = 18, .width = 240, .text = {}}};
    Dialog* dialog = new_dialog_from_plan(plan, nullptr);
    const Slider& shown = new_dialog_slider(dialog, 3, {.value = &value, .changed = [this] { ++changes; }});
    EXPECT_EQ(dialog_slider(dialog, 3), &shown);
    EXPECT_EQ(dialog_slider(dialog, 1), nullptr);

    const int h = dialog->origin.h + shown.track.left + 20, v = dialog->origin.v + shown.track.top + 2;
    Desktop::press(h, v);
    Desktop::release(h + 300, v);
    EXPECT_EQ(next_dialog_hit(), 3);
    EXPECT_EQ(value, fixed_one);

    changes = 0;
    Desktop::key(key_tab, char_tab);
    Desktop::key(key_left, char_left);
    EXPECT_EQ(next_dialog_hit(), 3);
    EXPECT_EQ(value, fixed_one - fixed_one / 100);
    EXPECT_EQ(changes, 1);
    mtb_dispose_dialog(dialog);
}
