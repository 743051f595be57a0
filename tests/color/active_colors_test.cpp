#include "color/active_colors.h"

#include "brush/dabs/dab.h"
#include "brush/dabs/dab_writers.h"
#include "color/register_colors.h"
#include "foundation/files/program_files.h"
#include "palettes/appearance.h"
#include "picture/document/object_list.h"
#include "picture/pixels/color_math.h"
#include "picture/undo/undo.h"
#include "shell/commands/command_control.h"
#include "shell/commands/commands.h"
#include "shell/commands/conditions.h"
#include "shell/preferences/preferences.h"
#include "shell/preferences/preferences_file.h"

#include "picture/feature_hooks.h"
#include "script/play_lines.h"
#include "shell/document_fixture.h"

#include <map>

using namespace canvora;

namespace {

struct Colors : DocumentTest {
    static inline std::map<std::string, int> shown;
    std::unique_ptr<Recording> heard = create_memory_recording();

    static void SetUpTestSuite()
    {
        register_color_commands();
        register_color_scripts();
    }
    Colors()
    {
        register_dropper();
        active_colors = {};
        current_brush = {};
        propagate_active_color();
        palette_hooks.show_int = [](std::string_view name, int value) { shown[std::string(name)] = value; };
        heard->active = true;
    }
    ~Colors() override { palette_hooks = {}; }

    // What was recorded since it was last asked for.
    std::string recorded()
    {
        const std::string lines = recorded_lines(*heard);
        heard->tokens.clear();
        return lines;
    }
    static void run_with_value(const char* command, double value)
    {
        CommandControl slider;
        slider.holds = CommandControl::slider;
        slider.value = Fixed(value * fixed_one);
        run_command_by_name(command, {{}, 0, &slider});
    }
    static void expect_colors(uint32_t current, uint32_t background)
    {
        EXPECT_EQ(current_color(), current);
        EXPECT_EQ(background_color(), background);
        EXPECT_EQ(active_colors.current.hls, rgb_to_hls(current));
        EXPECT_EQ(active_colors.background.hls, rgb_to_hls(background));
        EXPECT_EQ(dab_params.paint_color, current) << "brushes paint with it";
        EXPECT_EQ(dab_params.second_color, background);
    }
};

}  // namespace

TEST_F(Colors, OneOfTwoIsChanged)
{
    expect_colors(0, 0xFFFFFF);
    set_active_color(0x102030);
    EXPECT_EQ(recorded(), "color red 16 green 32 blue 48\n");
    activate_color(ColorSide::background);
    EXPECT_EQ(shown["Color Red"], 255);
    set_active_color(0x0000FF);
    expect_colors(0x102030, 0x0000FF);
    EXPECT_EQ(recorded(), "background_color red 0 green 0 blue 255\n");
    EXPECT_EQ(shown["Color Blue"], 255);
    EXPECT_EQ(shown["Color Hue"], 0);
    EXPECT_EQ(shown["Color Saturation"], 100);

    run_command_by_name("Swap Colors");
    expect_colors(0x0000FF, 0x102030);
    run_command_by_name("Swap Colors");
    expect_colors(0x102030, 0x0000FF);
    const std::string lines = recorded();
    EXPECT_EQ(std::count(lines.begin(), lines.end(), '\n'), 4);
}

// Each kind of control hears only some kinds of announcement.
TEST_F(Colors, AreAnnouncedAsTheirControlsNeedIt)
{
    palette_hooks = {};
    palette_hooks.show_formatted = [](std::string_view name, uint32_t number) { shown[std::string(name)] = int(number); };
    palette_hooks.show_state = [](std::string_view name, bool on) { shown[std::string(name)] = on; };
    shown.clear();
    set_active_color(0x123456);
    set_printable_colors_only(true);
    EXPECT_EQ(shown, (std::map<std::string, int>{{"Current Color", 0x123456}, {"Printable Color Only", 1}}));
    set_printable_colors_only(false);
}

TEST_F(Colors, SlidersChangeOneChannel)
{
    run_with_value("Set Red", 254.6);
    run_with_value("Set Green", 0.4);
    run_with_value("Set Blue", 127.5);
    expect_colors(0xFF0080, 0xFFFFFF);
    run_with_value("Set Green", 4000);
    run_with_value("Set Blue", -4000);
    expect_colors(0xFFFF00, 0xFFFFFF);
}

TEST_F(Colors, BrushesVaryThem)
{
    set_active_color(0x4080C0);
    EXPECT_EQ(varied_current_color(), 0x4080C0u);
    recorded();
    run_with_value("Set Color Variability Value", 0.5);
    EXPECT_EQ(recorded(), "value_variability_slider 50 percent\n");
    EXPECT_EQ(current_brush.method.value_variability, 0x8000);
    bool varied = false;
    for (int i = 0; i < 20; ++i)
        varied = varied || varied_current_color() != 0x4080C0;
    EXPECT_TRUE(varied);
    expect_colors(0x4080C0, 0xFFFFFF);
}

TEST_F(Colors, RampsFollowThem)
{
    current_brush.method.method = 16;
    set_active_color(0x123456);
    set_brush_method_procs();           // as at the beginning of a stroke
    ASSERT_TRUE(dab_params.color_ramp);
    EXPECT_EQ(dab_params.color_ramp[255], 0x123456u);
    current_brush = {};
    stroke = {};
}

TEST_F(Colors, Scripts)
{
    run_command_by_name("Set Paper Color");                 // from a function key, without a document
    Picture& document = open(30, 20);
    const struct { const char *what, *lines, *recorded; uint32_t current, background; } cases[] = {
        {"of three the last one counts, even at the end",
         "color red 1 green 1 blue 1\ncolor red 2 green 2 blue 2\ncolor red 3 green 4 blue 5",
         "color red 3 green 4 blue 5\n", 0x030405, 0xFFFFFF},
        {"each of the two counts", "color red 9 green 8 blue 7\nbackground_color red 0 green 0 blue 0",
         "color red 9 green 8 blue 7\nbackground_color red 0 green 0 blue 0\n", 0x090807, 0},
        {"paper", "set_paper_color red 255 green 0 blue 1", "set_paper_color red 255 green 0 blue 1\n", 0x090807, 0},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        EXPECT_EQ(play_lines(c.lines), c.recorded);
        expect_colors(c.current, c.background);
    }
    EXPECT_EQ(document.paper_color, 0xFF0001);
    run_command_by_name("Set Paper Color");
    EXPECT_EQ(document.paper_color, 0x090807);

    for (const char* line : {"hue_variability_slider 20 percent\n", "random_cloning checked\n",
                             "printable_colors_only checked\n"})
        EXPECT_EQ(play_lines(line), line);
    EXPECT_EQ(current_brush.method.hue_variability, 13107);
    EXPECT_EQ(current_brush.method.flags, method_random_clone_source);
    EXPECT_EQ(play_lines("random_cloning unchecked\n"), "random_cloning unchecked\n");
    EXPECT_EQ(current_brush.method.flags, 0);

    const auto start = create_memory_recording();
    color_hooks.put_colors(*start);
    expect_colors(0x090807, 0);
    active_colors = {};
    EXPECT_TRUE(play_now(open_memory_session(start->tokens), SessionKind::script));
    expect_colors(0x090807, 0);
}

TEST_F(Colors, LayoutIsKept)
{
    std::string kept_as;
    ASSERT_EQ(open_preferences(kept_as), PreferencesState::good);
    shown.clear();
    run_command_by_name("RGB Colors");
    EXPECT_TRUE(shown.contains("Color Red")) << "the other page shows the color";
    run_command_by_name("Toggle HSV RGB Square");
    Conditions now = current_conditions();
    EXPECT_TRUE(now[Condition::rgb_colors] && now[Condition::color_shows_rgb]);
    EXPECT_FALSE(now[Condition::standard_colors] || now[Condition::compact_colors]);
    general_prefs.color_layout = ColorLayout::standard;
    load_general_prefs();
    EXPECT_TRUE(general_prefs.color_layout == ColorLayout::rgb);
    mtb_close_res_file(std::exchange(prefs_res_file, no_res_file));
}

// The dropper

TEST_F(Colors, PickedWhereTheyAreSeen)
{
    Picture& document = open(200, 100);
    set_current_tool(dropper_tool);
    recorded();
    fill_all_tiles(document, 0xFF112233);
    Owned<Picture> floater = new_picture(20, 20);
    fill_all_tiles(*floater, 0x00445566);
    floater->bounds = make_rect(10, 10, 30, 30);
    list_insert_after(*document.objects.prev, *floater.release());
    ASSERT_TRUE(new_tiled_buffer(document.wet.plane, 200, 100));
    document.wet.holds_paint = true;
    document.wet.active_rect = make_rect(50, 50, 51, 51);
    const uint32_t wet = 0xFC000000;
    write_tiled_row(document.wet.plane, 50, 50, {&wet, 1});

    const auto picked = [&](int x, int y) {
        const Point at = picture_to_window_point(document.view, {int16_t(y), int16_t(x)});
        click(document, at.h, at.v);
        return current_color();
    };
    EXPECT_EQ(picked(5, 5), 0x112233u);
    EXPECT_EQ(picked(12, 12), 0x445566u) << "through the floater";
    EXPECT_EQ(picked(50, 50), 0u) << "wet paint";
    EXPECT_EQ(recorded(), "color red 17 green 34 blue 51\n"
                          "color red 68 green 85 blue 102\n"
                          "color red 0 green 0 blue 0\n");
}

TEST_F(Colors, PickedWhileDragging)
{
    Picture& document = open(200, 100);
    set_current_tool(dropper_tool);
    recorded();
    std::vector<uint32_t> row(200);
    for (int x = 0; x < 200; ++x)
        row[size_t(x)] = uint32_t(x);
    for (int y = 0; y < 100; ++y)
        write_tiled_row(document.image, y, 0, row);
    const Point at = picture_to_window_point(document.view, {20, 30});
    press(document, at.h, at.v);
    EXPECT_EQ(current_color(), 30u);
    Event event;
    event.where = global(document, at.h + 9, at.v);
    last_click_object->idle(last_click_object, event);
    EXPECT_EQ(current_color(), 39u);
    EXPECT_EQ(recorded(), "") << "not yet";
    release(document, at.h + 9, at.v);
    EXPECT_EQ(recorded(), "color red 0 green 0 blue 39\n");

    // Beyond the edge: the last pixel, or the next copy of a pattern.
    for (const bool tiles : {false, true}) {
        document.tiling.on = tiles;
        press(document, at.h, at.v);
        event.where = global(document, at.h + 205, at.v);
        last_click_object->idle(last_click_object, event);
        release(document, at.h + 205, at.v);
        EXPECT_EQ(current_color(), tiles ? 35u : 199u);
    }
}

TEST_F(Colors, PickedFromMasks)
{
    Picture& document = open(200, 100);
    set_current_tool(dropper_tool);
    recorded();
    const Point at = picture_to_window_point(document.view, {20, 30});
    set_active_color(0x010203);
    recorded();
    click(document, at.h, at.v, shift_key);
    EXPECT_EQ(current_color(), 0x010203u) << "the selection has no color";
    EXPECT_EQ(recorded(), "");

    MaskPlane& plane = document.masks.planes.emplace_back();
    ASSERT_TRUE(new_tiled_buffer(plane.plane, (200 + 3) / 4, 100));
    const uint8_t level = 128;
    write_plane_row(plane.plane, 20, 30, {&level, 1});
    set_current_mask(document, &add_mask_record(document, document, MaskKind::stored, "", &plane));
    click(document, at.h, at.v, shift_key);
    EXPECT_EQ(current_color(), 0x808080u);
}
