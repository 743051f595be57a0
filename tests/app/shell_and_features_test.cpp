#include "app/start_up.h"
#include "foundation/dialogs/dialog_tools.h"
#include "materials/color_sets/color_set_window.h"
#include "palettes/kit/bindings.h"
#include "palettes/kit/control_procs.h"
#include "palettes/windows/palette_window.h"
#include "shell/events/event_loop.h"
#include "shell/tools/tools.h"
#include "support/whole_program.h"

// Where the shell calls features.

using namespace canvora;
using ShellAndFeatures = WholeProgram;

TEST_F(ShellAndFeatures, QuitAsksAboutTheColorSetBeforeItClosesADocument)
{
    new_document(10, 10);
    run("Toggle Color Set Lock");
    ASSERT_TRUE(play("color red 1 green 2 blue 3"));
    run("Add Current Color To Color Set");
    EXPECT_FALSE(quit_application());
    EXPECT_EQ(take_messages(), Texts{"Save the changed color set?"});
    EXPECT_TRUE(current_picture);
}

TEST_F(ShellAndFeatures, ADoubleClickOnAToolShowsItsPalette)
{
    const struct { Tool tool; StandardPalette palette; int page; } cases[] = {
        {brush_tool, brushes_palette, 0}, {dropper_tool, art_materials_palette, standard_color_page},
        {path_adjuster_tool, objects_palette, 1}, {pen_tool, objects_palette, 2}};
    const GroupClick* double_click = group_click_proc(*find_palette_object(*find_palette(tools_palette), brush_tool)->group);
    for (const auto& c : cases) {
        SCOPED_TRACE(c.tool);
        PaletteRecord& palette = *find_palette(c.palette);
        switch_palette_state(palette, 0, false);
        set_palette_visible(palette, false);
        for (int times = 0; times < 2; ++times) {
            double_click->click(c.tool - 1);
            EXPECT_TRUE(palette_visible(&palette));
            EXPECT_EQ(palette.current_state_number, c.page);
        }
    }
}

TEST_F(ShellAndFeatures, NoOtherDocumentBecomesCurrentBeneathADialog)
{
    const Window& behind = *new_document(300, 100).window;
    Picture& front = new_document(100, 100);
    Dialog* dialog = show_dialog(56);
    Event press;
    press.kind = mouse_down;
    press.where = {int16_t(behind.origin.v - 8), int16_t(behind.origin.h + 220)};
    Window* under = nullptr;
    ASSERT_EQ(mtb_find_window(press.where, under), in_drag);
    ASSERT_EQ(under, &behind);
    modal_event_filter(press, dialog);
    EXPECT_EQ(current_picture, &front);
    mtb_dispose_dialog(dialog);
}

TEST_F(ShellAndFeatures, CleanUpShowsAColorSetThatWasNeverShown)
{
    ASSERT_FALSE(color_set_palette_is_shown());
    run("Clean Up Palettes");
    EXPECT_TRUE(color_set_palette_is_shown());
}

TEST_F(ShellAndFeatures, TheOpacitySlidersFollowTheDigitKeys)
{
    constexpr uint16_t key_5 = 0x17, key_2 = 0x13;
    new_document(20, 20);
    key(key_5, '5');
    EXPECT_EQ(find_bound_slider("Brush Opacity")->value, fixed_one / 2);
    run("New Floater");
    select_tool(floater_adjuster_tool);
    key(key_2, '2');
    EXPECT_NEAR(find_bound_slider("Floater Opacity")->value, fixed_one / 5, 2);
}
