/*
 * Adds extra controls to a page of the Controls palette, by the Customize dialog or by the two
 * option words kept with the brush variant, and checks what they do. The added controls must work
 * the same setting as the original slider, widen the palette while their page is shown, and vanish
 * with a variant that doesn't ask for them. Their number is limited by the width of the screen.
 */
#include "palettes/custom/controls_extras.h"

#include "brush/settings/brush_choice.h"
#include "brush/settings/brush_settings.h"
#include "shell/tools/tools.h"

#include "palettes/palette_hand.h"

using namespace canvora;

namespace {

struct ControlsExtras : PaletteHand {
    static constexpr int own_width = 744, spacing_page = 6, spacing_box = 27, ok = 1, cancel = 2;

    static PaletteRecord& controls() { return *find_palette(controls_palette); }
    static std::vector<PaletteObject*> copies()
    {
        std::vector<PaletteObject*> found;
        // The page is found by its number, not as the current one, so this also works while
        // another tool shows another page. Added objects without a binding are left out of the
        // count.
        for (const auto& control : find_palette_state(controls(), 4)->objects) {
            if (control->flags & control_added && !control->binding.empty())
                found.push_back(control.get());
        }
        return found;
    }
    // The dialog takes three answers in turn: the page is switched while Jitter is ticked, then
    // the spacing box is ticked, then the dialog is closed.
    static void check_spacing(int then_press)
    {
        answer_dialog([](Dialog* dialog) {
            mtb_set_popup_value(dialog, 5, spacing_page);
            return 22;                  // Jitter, whose page is still shown
        });
        answer_dialog(spacing_box);
        answer_dialog(then_press);
        run("Customize Controls Palette");
    }
    static void ask_for(uint32_t first_word, uint32_t second_word = 0)
    {
        current_brush.dab.controls_options = {first_word, second_word};
        rebuild_controls_palette();
    }
};

TEST_F(ControlsExtras, ChangeTheirSettingAndFollowTheVariant)
{
    // A marker: choosing the variant again would load its own opacity over it.
    current_brush.method.opacity = 0x1234;
    check_spacing(cancel);
    EXPECT_TRUE(copies().empty());
    check_spacing(ok);
    EXPECT_EQ(current_brush.method.opacity, 0x1234) << "the variant isn't chosen again";
    // Jitter was ticked first, yet the spacing control comes first in the page.
    ASSERT_EQ(copies().size(), 2u);
    const PaletteObject& spacing = *copies()[0];
    const Fixed before = current_brush.method.spacing;
    EXPECT_EQ(spacing.value, before);
    tap(spacing);
    EXPECT_NE(current_brush.method.spacing, before);
    EXPECT_EQ(find_bound_slider("Dab Spacing Size")->value, current_brush.method.spacing);

    select_tool(grabber_tool);
    EXPECT_EQ(rect_width(controls().window->port_rect), own_width);
    ask_for(0x80000000);
    EXPECT_EQ(rect_width(controls().window->port_rect), own_width) << "they belong to the Brush page";
    EXPECT_EQ(copies().size(), 1u);
    ASSERT_TRUE(switch_brush_variant(1));
    EXPECT_TRUE(copies().empty());
    EXPECT_EQ(rect_width(controls().window->port_rect), own_width);
    // One control is left for the setting, so the removed copy is no longer found by its binding.
    EXPECT_EQ(bound_controls("Dab Spacing Size").size(), 1u);
}

TEST_F(ControlsExtras, ExistForEveryBitAndFillColumnsAsFarAsTheScreenGoes)
{
    for (int bit = 0; bit <= 32; ++bit) {
        // Bits 0 to 31 go into the first word and 32 stands for a bit of the second. The
        // conditions also avoid a shift by 32, which is undefined.
        ask_for(bit < 32 ? 1u << bit : 0, bit == 32 ? 0x1000000 : 0);
        EXPECT_EQ(copies().size(), 1u) << bit;
    }
    mtb_move_window(controls().window, 400, 900, false);
    ask_for(0xFFFFFFFF);
    // Three controls fill a column of 190. Four columns make 744 + 760 = 1504, which fits a screen
    // 1600 wide; a fifth would make 1694. Starting at 400 the window would pass the edge, so it
    // has to move left to end at 1600.
    ASSERT_EQ(copies().size(), 12u);
    EXPECT_EQ(copies()[2]->bounds.top, 45);
    EXPECT_EQ(copies()[3]->bounds.top, 7);
    EXPECT_EQ(copies()[3]->bounds.left - copies()[0]->bounds.left, 190);
    EXPECT_EQ(window_frame(controls().window).right, 1600);

    ask_for(0xEFF80000);                // twelve, without Jitter
    answer_dialog(22);
    answer_dialog(ok);
    run("Customize Controls Palette");
    // Ticking Jitter would make thirteen, so OK gives a message and the option word keeps its
    // value.
    EXPECT_EQ(take_messages().size(), 1u);
    EXPECT_EQ(current_brush.dab.controls_options[0], 0xEFF80000);
}

}  // namespace
