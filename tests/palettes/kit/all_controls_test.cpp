#include "palettes/kit/control_procs.h"
#include "palettes/palette_hand.h"
#include "palettes/windows/control_clicks.h"

using namespace canvora;
using Kind = ControlKind;
using AllControls = PaletteHand;

static int shown_value(const PaletteObject& control)
{
    return control.kind == Kind::slider ? control.value : control.kind == Kind::popup ? control.chosen : control.on;
}

// As the end of a click or a drag does.
static void operate(PaletteObject& control, int value)
{
    if (control.kind == Kind::slider) {
        control.value = value;
        if (const SliderProcs* procs = slider_procs(control); procs && procs->move)
            procs->move(value);
    } else if (control.kind == Kind::popup) {
        show_popup_item(control, value);
    } else {
        control.on = value;
    }
    run_control_command(control, 0);
    WholeProgram::handle_events();      // some controls follow the state with the menus
}

static int another_value(const PaletteObject& control)
{
    if (control.kind != Kind::slider)
        return shown_value(control) == 1 ? 0 : 1;
    return control.value > (control.slider_minimum + control.slider_maximum) / 2 ? control.slider_minimum
                                                                                 : control.slider_maximum;
}

// Popups that show nothing yet are left out, since they can't be set back.
static std::vector<PaletteObject*> controls_with_values()
{
    std::vector<PaletteObject*> found;
    const auto add = [&](const PageContent& page) {
        for (const auto& control : page.objects) {
            const Kind kind = control->kind;
            if (kind == Kind::slider || kind == Kind::check_box || (kind == Kind::popup && control->chosen >= 0))
                found.push_back(control.get());
        }
    };
    for (const auto& palette : palette_ring) {
        add(*palette);
        for (const auto& page : palette->states)
            add(*page);
    }
    return found;
}

// Fails for a feature that changes a setting and forgets to announce it.
TEST_F(AllControls, FollowAReplayAndAgreeWithEachOther)
{
    new_document(60, 60);
    key(0x22, 'i');
    drag({{10, 10}, {50, 50}});         // a selected shape, for the controls of objects
    int replayed = 0;
    for (PaletteObject* control : controls_with_values()) {
        SCOPED_TRACE(page_of(*control).name + " [" + control->binding + "]");
        const int before = shown_value(*control);
        take_recorded();
        operate(*control, another_value(*control));
        const int after = shown_value(*control);
        const std::string script = take_recorded();
        operate(*control, before);
        EXPECT_EQ(shown_value(*control), before);
        if (!script.empty()) {
            ASSERT_TRUE(play("script_version_number version 5\n" + script));
            WholeProgram::handle_events();
            EXPECT_NEAR(shown_value(*control), after, control->kind == Kind::slider ? fixed_one / 200 : 0);     // text rounds
            replayed += after != before;
        }
        for (const PaletteObject* twin : bound_controls(control->binding))
            EXPECT_TRUE(twin->kind != control->kind || shown_value(*twin) == shown_value(*control));
        operate(*control, before);
    }
    EXPECT_GT(replayed, 50);
}
