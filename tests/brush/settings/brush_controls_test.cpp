/*
 * Drives brush settings through the same commands that palettes and scripts use, then checks the
 * resulting brush, the recorded script lines and what the palettes were told. The fixture replaces
 * the palette hooks with ones that fill two maps, loads a default variant and starts a recording.
 * Tests then act through slide, choose or play_lines, which change the shared current_brush, and
 * read the results back from recorded and the maps. Because the brush, the hooks and the
 * preferences are global, the order of steps inside a test matters.
 */
#include "brush/settings/brush_controls.h"

#include "brush/dabs/dab_set.h"
#include "brush/settings/brush_sliders.h"
#include "brush/settings/variant_loading.h"
#include "picture/compositing/wet_rows.h"
#include "shell/commands/command_control.h"
#include "shell/commands/commands.h"
#include "shell/commands/conditions.h"
#include "shell/preferences/preferences.h"

#include "brush/brush_commands.h"
#include "brush/canvas.h"
#include "picture/feature_hooks.h"
#include "script/play_lines.h"

#include <map>

using namespace canvora;

namespace {

struct BrushControls : Canvas {
    // Static so that the hooks, which capture nothing, can reach the maps. They outlive a single
    // test, which is why the constructor clears them.
    static inline std::map<std::string, int> shown;
    static inline std::map<std::string, bool> enabled;
    std::unique_ptr<Recording> heard = create_memory_recording();

    static void SetUpTestSuite() { register_brush_commands(); }
    BrushControls()
    {
        shown.clear();
        enabled.clear();
        palette_hooks.show_int = [](std::string_view name, int value) { shown[std::string(name)] = value; };
        // Fixed values are kept raw, not converted to whole numbers, so a setting of 77 is found
        // here as 77. States go into the same map as 0 or 1.
        palette_hooks.show_fixed = [](std::string_view name, Fixed value, bool) { shown[std::string(name)] = value; };
        palette_hooks.show_state = [](std::string_view name, bool on) { shown[std::string(name)] = on; };
        palette_hooks.enable_controls = [](std::string_view name, bool on) { enabled[std::string(name)] = on; };
        EXPECT_TRUE(load_brush_variant({}));
        // Switched on last, so that loading the variant cannot put lines before those a test
        // expects.
        heard->active = true;
    }
    ~BrushControls() override { palette_hooks = {}; }

    // Empties the recording as it reads it, so a call returns only what was recorded since the
    // call before.
    std::string recorded()
    {
        const std::string lines = recorded_lines(*heard);
        heard->tokens.clear();
        return lines;
    }
    static void slide(std::string_view command, Fixed value)
    {
        CommandControl slider;
        slider.holds = CommandControl::slider;
        slider.value = value;
        run_command_by_name(command, {{}, 0, &slider});
    }
    // The item is the number a popup passes on. It may be out of range, as the submethod test does
    // with 20.
    static void choose(std::string_view command, int16_t item)
    {
        CommandControl popup;
        popup.holds = CommandControl::item;
        popup.chosen = item;
        run_command_by_name(command, {{}, 0, &popup});
    }
};

}  // namespace

TEST_F(BrushControls, SlidersSayTheSameInPalettesAndScripts)
{
    // The expected text shows the rounding. 1.5707 radians is 89.99 degrees and prints as 90, 1
    // radian prints as 57, and 9.99 is held as 654705/65536, which prints as 9.99001.
    const struct { const char* command; double value; std::string line; } cases[] = {
        {"Set Brush Size", 1.5, "size_slider    1.50000"},
        {"Set Brush Angle", 1.5707, "base_angle_slider 90 degrees"},
        {"Set Brush Angle Squeeze", 0.25, "thinness_slider 25 percent"},
        {"Set Bristle Hair Scale", 2.5, "hair_scale_slider    2.50000"},
        {"Set Brush Opacity", 0.5, "concentration_slider 50 percent"},
        {"Set Brush Grain", 0.13, "penetration_slider 13 percent"},
        {"Set Dab Placement Randomness", 4, "jitter_slider    4.00000"},
        {"Set Brush Bleed", 0.5, "bleed_slider 50 percent"},
        {"Set Brush Resaturation", 0, "resaturation_slider 0 percent"},
        {"Set Brush Dryout", 9.99, "resat_taper_slider    9.99001"},
        {"Set Wet Brush Diffusion", 7, "post_diffuse_slider    7.00000"},
        {"Set Rake Turn Amount", 1, "turn_angle_slider 57 degrees"},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.command);
        const BrushSettings before = current_brush;
        slide(c.command, fixed(c.value));
        const BrushSettings changed = current_brush;
        // A case must move its setting away from the current value, or playing the line back would
        // prove nothing.
        EXPECT_FALSE(changed == before);
        const std::string line = recorded();
        // Only the first line is compared, since a slider can cause a further line such as
        // "build".
        EXPECT_EQ(line.substr(0, line.find('\n')), c.line);

        // Puts the old value back, so that the changed one can only return by way of the script
        // line.
        current_brush = before;
        EXPECT_EQ(play_lines(line), line) << "what plays is recorded again";
        // Whole percents and degrees are all that a line tells.
        const BrushSlider& slider = *find_brush_slider(c.command);
        // Half a degree is 0.00873 radians and half a percent is 0.005, so 0.0088 just covers the
        // larger rounding loss.
        EXPECT_NEAR(slider.setting.get(current_brush), slider.setting.get(changed), fixed(0.0088));
        // Drops whatever playing has recorded, so that the next case starts with its own line.
        recorded();
    }
    // Relies on the 9.99 dryout from the loop, which the later cases leave in force.
    EXPECT_TRUE(current_brush.method.dryout_enabled);
    slide("Set Brush Dryout", never_dry);
    EXPECT_FALSE(current_brush.method.dryout_enabled);
}

TEST_F(BrushControls, ScriptsStayWithinTheSliders)
{
    // Limits apply to scripts too: 0.6 ends as 1 bristle and 25 as 20. 32767.9 must be limited
    // before it is rounded, because 32768 does not fit a signed 16.16 value.
    play_lines("n_multi_slider 0.6\npost_diffuse_slider 25\nclone_jitter_time_slider 32767.9\n");
    EXPECT_EQ(current_brush.method.bristle_count, 1);
    EXPECT_EQ(current_brush.method.wet_diffusion, 20);
    EXPECT_EQ(current_brush.method.clone_time_randomness, 15);

    // Wet paint dries with it, whichever brush is in use by then.
    play_lines("method 2\nwet_fringe_slider 0.25\n");
    EXPECT_EQ(wet_fringe_value, fixed(0.25));
    play_lines("wet_fringe_slider 9\n");
    EXPECT_EQ(wet_fringe_value, fixed_one);
}

TEST_F(BrushControls, DabsAreBuiltAtOnceWhenThatIsQuick)
{
    slide("Set Brush Size", fixed(2));
    EXPECT_TRUE(dab_set_is_stale()) << "it has many sizes";
    EXPECT_TRUE(enabled["Built Brush"]);
    EXPECT_FALSE(enabled["Printable Color Only"]) << "without an output preview";
    EXPECT_FALSE(current_conditions()[Condition::brush_is_built]);
    run_command_by_name("Build Brush");
    EXPECT_FALSE(dab_set_is_stale());
    EXPECT_FALSE(enabled["Built Brush"]);

    // With no variation the size of 2 is a single size, so the set does not stay stale after the
    // slide.
    slide("Set Brush Size Plus Minus", 0);
    EXPECT_FALSE(dab_set_is_stale());
    recorded();
    slide("Set Brush Size", fixed(1));
    EXPECT_FALSE(dab_set_is_stale()) << "one size only";
    EXPECT_EQ(recorded(), "size_slider    1.00000\nbuild\n");

    // The same kind of change that built the dabs from a slider leaves them stale when played,
    // because a script carries its own "build" line.
    play_lines("size_slider 1.5\n");
    EXPECT_TRUE(dab_set_is_stale()) << "a script tells when they are built";
    choose("Set Stroke Type", single_stroke);
    EXPECT_FALSE(dab_set_is_stale());

    // With this preference on, even a brush of many sizes is built at once.
    general_prefs.auto_build_brush = true;
    slide("Set Brush Size Plus Minus", fixed(0.5));
    EXPECT_FALSE(dab_set_is_stale());
    choose("Set Dab Type", 3);
    EXPECT_EQ(get_dab_type(current_brush.dab), DabType::captured);
    EXPECT_TRUE(dab_set_is_stale()) << "nothing was captured";
    EXPECT_TRUE(Messages::told.empty());
    // The preference is global, so it has to be put back for the tests that follow.
    general_prefs.auto_build_brush = false;
}

TEST_F(BrushControls, MethodsAreChosenByKindAndItem)
{
    const struct { int method; MethodChoice choice; } cases[] = {
        {3, {0, 0}}, {10, {0, 4}}, {2, {1, 1}}, {8, {1, 5}}, {34, {2, 4}}, {27, {3, 3}}, {18, {5, 4}},
        {24, {6, 1}}, {103, {7, 3}},
        {28, {1, 1}}, {29, {1, 0}}, {30, {1, 5}}, {31, {1, 4}}, {32, {1, 3}}, {33, {1, 0}}, {0, {8, 3}},
        {35, {8, 3}}, {-1, {8, 3}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.method);
        EXPECT_EQ(choice_of_method(c.method), c.choice);
        // Methods 28 to 33 share a choice with another method and do not survive the round trip:
        // 28 gives {1, 1}, which leads back to 2. Unknown numbers such as 35 and -1 lead back to
        // 0.
        const bool old = c.method >= 28 && c.method <= 33;
        EXPECT_TRUE(old || method_of_choice(c.choice) == (c.choice.category == unknown_methods ? 0 : c.method));
    }
    // A category brings its own starting method, here 19, which need not be its item 0, here 15.
    choose("Set Brush Method", eraser_methods);
    EXPECT_EQ(current_brush.method.method, 19);
    choose("Set Brush Submethod", 0);
    EXPECT_EQ(current_brush.method.method, 15);
    // Item 20 does not exist, so the method stays 15 and no third line is recorded.
    choose("Set Brush Submethod", 20);
    EXPECT_EQ(current_brush.method.method, 15);
    EXPECT_EQ(recorded(), "method 19\nmethod 15\n");

    choose("Set Brush Method", mask_methods);
    choose("Set Brush Submethod", 5);
    EXPECT_EQ(shown["Brush Method"], mask_methods) << "though its methods are those of another category";
    choose("Set Brush Method", plugin_methods);
    EXPECT_EQ(recorded(), "method 2\nmethod 8\nmethod 2\n") << "there is no plug-in to name";
    // Checked before the next choice, so that the one message counted below must come from that
    // choice.
    EXPECT_TRUE(Messages::told.empty());
    choose("Set Brush Method", unknown_methods);
    EXPECT_EQ(Messages::told.size(), 1u);
    EXPECT_EQ(current_brush.method.method, first_plugin_method);
}

TEST_F(BrushControls, ShowOnlyWhatHasAnEffect)
{
    choose("Set Stroke Type", rake_stroke);
    EXPECT_TRUE(enabled["Rake Turn Amount"]);
    EXPECT_TRUE(enabled["Bristle Number"]);
    EXPECT_FALSE(enabled["Clone Type"]);
    run_command_by_name("Toggle Use Clone Color");
    EXPECT_TRUE(enabled["Clone Type"]);
    EXPECT_FALSE(enabled["Current Color"]);
    EXPECT_EQ(recorded(), "stroke_type 2\nuse_clone_color checked\n");
    EXPECT_EQ(play_lines("use_clone_color unchecked\nmultiple_bristles checked\nnew_brush_model unchecked\n"),
              "use_clone_color unchecked\nmultiple_bristles checked\n");
    EXPECT_TRUE(enabled["Current Color"]);
    EXPECT_EQ(current_brush.method.stroke_type, single_stroke);

    CommandControl button;
    run_command_by_name("Toggle Use Clone Color", {{}, 0, &button});
    EXPECT_TRUE(current_brush.method.use_clone_color) << "a button has no state to pass on";

    // Writing the field directly tells the palettes nothing; they follow only when the brush is
    // pushed to them.
    current_brush.method.saturation_variability = 77;
    push_brush_to_controls();
    EXPECT_EQ(shown["Color Variability Saturation"], 77);
}
