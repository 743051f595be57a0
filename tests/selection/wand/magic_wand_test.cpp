#include "selection/fills/painted.h"

#include "platform/host/host.h"
#include "selection/tools/rectangle_selection.h"
#include "selection/wand/magic_wand.h"
#include "shell/tools/tools.h"

namespace canvora {

struct MagicWand : Painted {
    // Stripes of 50 pixels: blue, a blue 5 cells of green away, green, and blue again.
    static Picture& stripes()
    {
        constexpr uint32_t colors[] = {0xFF0000FF, 0xFF0014FF, 0xFF00FF00, 0xFF0000FF};
        return paint(200, 150, [&](int x, int) { return colors[x / 50]; });
    }
    MagicWand()
    {
        stripes();
        select_tool(magic_wand_tool);
        take_recorded();
        set_wand_options({0, 0, false});
    }
    static std::string selected()
    {
        std::string stripes;
        for (int x = 25; x < 200; x += 50)
            stripes += word(x, 130) >> 24 == 0 ? '#' : '.';
        return stripes;
    }
};

TEST_F(MagicWand, ClicksAndSettingsMakeOneStepThatReplays)
{
    const auto before = words();
    click({10, 10});
    EXPECT_EQ(selected(), "#...");
    EXPECT_EQ(current_picture->selection.selection_bounds, (Rect{0, 0, 150, 50}));
    EXPECT_EQ(frisket_draw_mode_value(current_picture), MaskMode::inside);
    set_wand_options({5 * fixed_one, 0, false});
    EXPECT_EQ(selected(), "##..");
    click({125, 10}, host::shift);
    EXPECT_EQ(selected(), "####");
    click({125, 10}, host::control);
    EXPECT_EQ(selected(), "##..");
    drag({{60, 20}, {190, 140}}, host::shift | host::control);
    EXPECT_EQ(selected(), ".#.#");
    EXPECT_EQ(word(75, 10) >> 24, 255u);

    const std::string script = take_recorded();
    const auto by_hand = words();
    EXPECT_EQ(current_picture->history.undo.size(), 1u);
    run("Undo");
    EXPECT_EQ(words(), before);
    EXPECT_FALSE(query_selection(current_picture));
    run("Redo");
    EXPECT_EQ(words(), by_hand);

    stripes();
    ASSERT_TRUE(play(script));
    EXPECT_EQ(words(), by_hand);
}

TEST_F(MagicWand, SmoothsItsEdgeAndIsNoRectangleAfterOne)
{
    finish_rectangle_selection({5, 150, 20, 190}, CombineMode::replace);
    set_wand_options({64 * fixed_one / 4, 0, true});
    click({10, 10});
    EXPECT_FALSE(query_selection(current_picture).unmasked);
    EXPECT_EQ(word(160, 10) >> 24, 255u);
    EXPECT_EQ(word(98, 70) >> 24, 0u);
    EXPECT_EQ(word(99, 70) >> 24, (30 + 2 * 22) * 255u >> 8);
    EXPECT_EQ(word(100, 70) >> 24, 255u);
}

TEST_F(MagicWand, WritesIntoAMaskOfItsOwnThatUndoTakesAway)
{
    Picture& document = *current_picture;
    const auto before = words();
    set_wand_options({0, 0, false, WandDestination::mask});
    for (int round = 0; round < 2; ++round) {
        click({10, 10});
        click({125, 10});
        ASSERT_EQ(document.masks.planes.size(), 1u);
        EXPECT_EQ(sample_mask_plane(document, document.masks.planes.front(), 125, 140), 0);
        EXPECT_EQ(sample_mask_plane(document, document.masks.planes.front(), 10, 10), 255);
        EXPECT_EQ(words(), before);
        run("Undo");
        EXPECT_TRUE(document.masks.planes.empty());
    }
}

TEST_F(MagicWand, BeginsAnewAfterAnyOtherChange)
{
    // From white on the right, the colors are picked one by one.
    const auto pick_three = [] {
        click({125, 10});
        click({75, 10}, host::shift);
        click({25, 10}, host::shift);
        ASSERT_EQ(selected(), "####");
    };
    const struct { const char* what; void (*change)(); } cases[] = {
        {"Undo", [] { run("Undo"); }},
        {"Deselect", [] { run("Deselect"); }},
        {"Invert", [] { run("Invert Select"); }},
        {"Select All", [] { run("Select All"); }},
        {"a stroke", [] { ASSERT_TRUE(play("stroke_start\npnt x 60 y 30 time 0\npnt x 80 y 30 time 9\nstroke_end")); }},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        stripes();
        take_recorded();
        pick_three();
        c.change();
        const auto before = words();
        set_wand_options({1 * fixed_one, 0, false});
        EXPECT_EQ(words(), before);             // the settings wait for the next click
        set_wand_options({0, 0, false});
        click({25, 10}, host::shift);
        EXPECT_EQ(selected(), "#...");
        const auto by_hand = words();
        const std::string script = take_recorded();
        stripes();
        ASSERT_TRUE(play(script));
        EXPECT_EQ(words(), by_hand);
    }
}

TEST_F(MagicWand, LeavesMasksAloneThatTheUserNamedOrRetouched)
{
    Picture& document = *current_picture;
    set_wand_options({0, 0, false, WandDestination::mask});
    const std::function<void()> claims[] = {
        [] { ASSERT_TRUE(play("mask_attributes \"Sky\" mask_type 2 index 1 red 0 green 0 blue 0 opacity 128 visibility 1")); },
        [] { run("Invert Mask"); },
    };
    for (size_t i = 0; i < std::size(claims); ++i) {
        click({125, 10});
        ASSERT_EQ(document.masks.planes.size(), i + 1);
        claims[i]();
    }
    const int kept = sample_mask_plane(document, document.masks.planes.back(), 125, 10);
    click({10, 10});
    click({75, 10});
    ASSERT_EQ(document.masks.planes.size(), 3u);
    EXPECT_EQ(sample_mask_plane(document, *std::next(document.masks.planes.begin()), 125, 10), kept);
}

TEST_F(MagicWand, OptionsAndDamagedClicksLeaveOtherSelectionsAlone)
{
    finish_rectangle_selection({5, 5, 20, 20}, CombineMode::replace);
    const auto before = words();
    ASSERT_TRUE(play("magic_wand_options tolerance 3 feather 9 antialias 1 destination 0\n"));
    EXPECT_EQ(wand_settings.feather, 9 * fixed_one);
    const std::string middle = "0000000000050005000000000000000000000000000000000000";
    for (const std::string& blob : {"0001000600060006" + middle + "0000000300400000",
                                    "0001000600060005" + middle + "0000000900400000"}) {
        EXPECT_FALSE(play("magic_wand_down size 42\n  hex_data " + blob + "\n"));
        EXPECT_EQ(take_messages().at(0), "The colors of a magic wand click in this script are damaged.");
    }
    EXPECT_EQ(words(), before);
}

}  // namespace canvora
