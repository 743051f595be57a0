#include "foundation/basics/rects.h"
#include "foundation/dialogs/number_fields.h"
#include "foundation/dialogs/screen_tools.h"
#include "foundation/dialogs/size_info.h"
#include "foundation/dialogs/units.h"
#include "foundation/files/program_files.h"
#include "platform/desktop.h"
#include "platform/files/files.h"

#include <gtest/gtest.h>

using namespace canvora;

namespace {

struct SizeInfoTest : testing::Test {
    Desktop desktop;
    SizeInfoTest()
    {
        app_res_file = mtb_open_res_file(program_folder() + "Canvora.rsr", false);
        set_decimal_separator('.');
    }
    ~SizeInfoTest() override
    {
        mtb_close_res_file(app_res_file);
        app_res_file = no_res_file;
        set_decimal_separator(0);
    }
};

}  // namespace

TEST_F(SizeInfoTest, TellsThePreferredUnitAndPixels)
{
    SizeInfo info{2550, 3300, 300, 1, unit_inches};
    EXPECT_EQ(length_info(info.width, info), "8.50 inches (2550 pixels)");
    EXPECT_EQ(resolution_info(info), "300.0 pixels per inch");
    info.unit = unit_pixels;
    info.resolution_unit = 2;
    EXPECT_EQ(length_info(info.height, info), "3300 pixels");
    EXPECT_EQ(resolution_info(info), "118.1 pixels per cm");
}

TEST_F(SizeInfoTest, PopupStaysWhileTheButtonIsHeld)
{
    Window* document = mtb_new_window({100, 100, 400, 500}, "Document", true, document_proc, nullptr, true, nullptr);
    Desktop::press(110, 390);
    Event event;
    mtb_get_next_event(event_bit(mouse_down), event);

    // Whoever waits asks for the time.
    static Rect popup;
    set_tick_source([] {
        const Window* front = window_list().front();
        if (front->proc == plain_box && popup == Rect{}) {
            popup = front->port_rect;
            offset_rect(popup, front->origin.h, front->origin.v);
            Desktop::release(110, 390);
        }
        return Desktop::ms * 60 / 1000;
    });
    show_size_info_popup(document, {2550, 3300, 300, 1, unit_inches});
    set_tick_source([] { return Desktop::ms * 60 / 1000; });

    EXPECT_EQ(popup.left, 100);
    EXPECT_EQ(popup.bottom, 400);
    EXPECT_EQ(rect_height(popup), 65);
    EXPECT_EQ(window_list().size(), 1u);
}

TEST_F(SizeInfoTest, PopupsMoveOntoTheDesktop)
{
    const int top = mtb_get_desktop_region().bounds.top;
    const struct { const char* what; Rect from, to; } cases[] = {
        {"inside", {100, 100, 200, 200}, {100, 100, 200, 200}},
        {"below", {550, 100, 650, 200}, {500, 100, 600, 200}},
        {"at the right, over the menus", {0, 750, 100, 850}, make_rect(top, 700, top + 100, 800)},
        {"at the bottom left", {550, -30, 650, 70}, {500, 0, 600, 100}},
        {"too large", {-10, -10, 900, 900}, make_rect(top, 0, top + 910, 910)},
    };
    for (const auto& c : cases)
        EXPECT_EQ(place_on_desktop(c.from), c.to) << c.what;
}
