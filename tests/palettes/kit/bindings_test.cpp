#include "brush/settings/brush_choice.h"
#include "brush/settings/brush_controls.h"
#include "foundation/sliders/slider.h"
#include "palettes/controls/control_drawing.h"
#include "palettes/kit/bindings.h"
#include "palettes/kit/construction.h"
#include "palettes/kit/readout_text.h"
#include "palettes/windows/palette_window.h"
#include "platform/controls/menus.h"
#include "platform/controls/text_edit.h"
#include "shell/commands/announcements.h"
#include "shell/tools/tools.h"
#include "shell/tools/view_tools.h"
#include "support/whole_program.h"

#include <numbers>

using namespace canvora;
using Bindings = WholeProgram;

static std::string shown_item(std::string_view binding)
{
    const PaletteObject& popup = *find_bound_popup(binding);
    return mtb_get_menu_item_text(popup.menu.get(), popup.chosen + 1);
}

static bool anything_is_invalid()
{
    return std::ranges::any_of(palette_ring, [](const auto& palette) {
        return palette->window->visible && !mtb_empty_region(palette->window->update_region);
    });
}

static PaletteObject& add_control(ControlKind kind, std::string binding, std::string command = {})
{
    ControlDefinition definition;
    definition.kind = kind;
    definition.bounds = definition.visible_bounds = {0, 0, 16, 60};
    definition.binding = binding;
    definition.command = command;
    return *build_palette_object(definition, *find_palette(tools_palette), nullptr);
}

TEST(ReadoutText, FillsInOnlyWhatItKnows)
{
    const struct { const char* format; double number; const char* text; } cases[] = {
        {"Angle %d°", 44.6, "Angle 45°"}, {"H %d%%", 7, "H 7%"}, {"%3d", -2, " -2"}, {"%.1f turns", 2.25001, "2.3 turns"},
        {"%06X", 0xAB12, "00AB12"}, {"%s%n", 1, "%s%n"}, {"%999999d", 1, "%999999d"}, {"100%", 1, "100%"},
    };
    for (const auto& c : cases)
        EXPECT_EQ(readout_text(c.format, c.number), c.text);
}

TEST_F(Bindings, ShowWhatAScriptSetsAndRecordNothingMore)
{
    new_document(20, 20);
    ASSERT_TRUE(play("concentration_slider 50 percent\nmethod 6"));
    EXPECT_EQ(find_bound_slider("Brush Opacity")->value, current_brush.method.opacity);
    EXPECT_EQ(shown_item("Brush Method"), "Buildup");
    EXPECT_EQ(shown_item("Brush Submethod"), "Soaked");

    ASSERT_TRUE(choose_brush_in_drawer(brush_library.brushes.back()));
    EXPECT_EQ(shown_item("Current Brush"), brush_library.brushes.back());
    EXPECT_EQ(shown_item("Brush Variant"), current_variant_name());

    take_recorded();
    announce_int("Current Brush", 1);
    announce_int("Current Paper", 7);
    EXPECT_EQ(brush_choice.brush, brush_library.brushes.back());
    EXPECT_EQ(take_recorded(), "");
}

TEST_F(Bindings, ShowTheWholeDegreesByWhichAPageIsTurned)
{
    Picture& document = new_document(20, 20);
    const PaletteObject& angle = *bound_controls("Canvas Rotation Angle").front();
    for (int degrees = 1; degrees < 360; ++degrees) {
        rotate_view(document, degrees * std::numbers::pi / 180);
        EXPECT_EQ(angle.label, "Angle " + std::to_string(degrees) + "°");
    }
}

TEST_F(Bindings, InvalidateOnlyWhatChangedAndIsShown)
{
    repaint_palettes();
    push_brush_to_controls();
    announce_int("Current Tool", brush_tool - 1);
    announce_int("Paper Columns", 77);          // on a page that isn't shown
    EXPECT_FALSE(anything_is_invalid());
    EXPECT_EQ(bound_controls("Paper Columns")[0]->label, "77 wide");

    announce_int("Current Art Material", 1);    // the tabs belong to every page
    EXPECT_TRUE(anything_is_invalid());
}

TEST_F(Bindings, LetThePreviewFollowABrushThatIsChosenAgain)
{
    ASSERT_TRUE(play("size_slider 4"));
    repaint_palettes();
    ASSERT_TRUE(switch_brush_variant(brush_choice.variant));
    EXPECT_FALSE(mtb_empty_region(find_palette(brushes_palette)->window->update_region));
}

TEST_F(Bindings, BringTheCurrentToolToTheTopOfItsStack)
{
    const PaletteRecord& tools = *find_palette(tools_palette);
    const PaletteObject& oval = *find_palette_object(tools, oval_selection_tool);
    select_tool(oval_selection_tool);
    EXPECT_TRUE(oval.selected);
    EXPECT_FALSE(find_palette_object(tools, brush_tool)->selected);

    select_tool(magnifier_tool);
    EXPECT_FALSE(oval.selected);
    EXPECT_EQ(oval.stack->current_member, &oval);
    EXPECT_EQ(find_palette(controls_palette)->current_state->name, "Magnifier");
    EXPECT_EQ(shown_item("Zoom Factor"), "100%");
}

TEST_F(Bindings, LeaveTheUsersWayOfWritingANumber)
{
    PaletteObject& field = add_control(ControlKind::numeric_field, "Canvas Width");
    const auto after = [&](std::string_view typed, Fixed announced) {
        mtb_text_edit_set_text(typed, *field.edit);
        announce_fixed("Canvas Width", announced);
        return field.edit->text;
    };
    EXPECT_EQ(after("2.0", 2 * fixed_one), "2.0");
    EXPECT_EQ(after("2.0", 5 * fixed_one / 2), "2.500");
    EXPECT_EQ(after("", fixed_one), "1.000");
    EXPECT_EQ(after("-", fixed_one), "-");

    take_palette_object(field);
    EXPECT_TRUE(bound_controls("Canvas Width").empty());
    add_control(ControlKind::numeric_field, "canvas width");
    EXPECT_TRUE(bound_controls("canvas width").empty());
}

TEST_F(Bindings, EnableGroupsTogetherButNothingThatCannotRun)
{
    enable_bound_controls("Brush Draw Style", false);
    for (const PaletteObject* radio : bound_controls("Brush Draw Style"))
        EXPECT_TRUE(radio->disabled);

    PaletteObject& slider = add_control(ControlKind::slider, "Canvas Height", "Set Nothing Known");
    enable_bound_controls("Canvas Height", true);
    EXPECT_TRUE(slider.disabled && slider.slider->disabled);

    const PaletteObject& tiling = add_control(ControlKind::check_box, "4-Point Tiling");
    current_brush.method.use_clone_color = true;
    for (const int clone_type : {7, 4, 8, 1}) {
        current_brush.method.clone_type = uint8_t(clone_type);
        enable_brush_controls();
        EXPECT_EQ(tiling.disabled, clone_type < 7) << clone_type;
    }
}
