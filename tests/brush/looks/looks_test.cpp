/*
 * Checks that a brush look brings back its brush, paper and sample together, and that a changed
 * brush variant is kept once it is built. Both suites run on one fixture, BrushInHand, under two
 * names. Dialogs and alerts are answered by what a test has set up beforehand, while
 * take_recorded() and take_messages() hand over what has gathered. The tests change current_brush
 * and look_sample directly, then choose something else and come back, which tells a stored value
 * from one that merely stayed in place.
 */
#include "brush/looks/look_library.h"

#include "brush/looks/look_sample.h"
#include "brush/paper/paper_library.h"
#include "brush/saving/library_commands.h"
#include "brush/saving/pen_pack.h"
#include "brush/settings/brush_state.h"
#include "foundation/basics/random.h"
#include "platform/dialogs/dialogs.h"
#include "selection/fills/fill_source.h"

#include "brush/brush_in_hand.h"

using namespace canvora;

using Looks = BrushInHand;
using BuiltVariants = BrushInHand;

TEST_F(Looks, SetBrushAndPaperUntilOneIsChanged)
{
    for (const std::string& name : brush_look_names())
        EXPECT_TRUE(select_brush_look_by_name(name)) << name;
    new_document(40, 30);
    ASSERT_TRUE(select_brush_look_by_name("Rough Chalk"));
    EXPECT_EQ(current_variant_name(), "Blunt Chalk");
    EXPECT_EQ(paper_choice.name, "Rough");
    EXPECT_EQ(paper_choice.scale, 0x18000);
    EXPECT_GE(current_brush_look_index(), 0);
    // A look is current only while the brush and paper still match it, so another paper alone
    // brings the index to -1.
    EXPECT_TRUE(set_current_paper("Laid"));
    EXPECT_EQ(current_brush_look_index(), -1);
    EXPECT_FALSE(select_brush_look_by_name("No Such Look"));
    EXPECT_EQ(take_messages().size(), 1u);
}

TEST_F(Looks, TheSampleOfEveryVariantLeavesNoTrace)
{
    Picture& document = new_source(140, 140);
    ASSERT_TRUE(select_brush_look_by_name("Cold Wash"));
    const Pixels before = pixels();
    for (const std::string& brush : brush_library.brushes) {
        ASSERT_TRUE(choose_brush_in_drawer(brush));
        for (int i = 0; i < int(brush_choice.variants.size()); ++i) {
            ASSERT_TRUE(switch_brush_variant(i));
            // Emptying the recorder here leaves the check below with nothing but what painting the
            // sample adds.
            take_recorded();
            const int32_t seed = random_seed();
            const bool could_undo = is_enabled("Undo");     // a wet brush turns the wet layer on
            const Owned<Picture> sample = paint_look_sample();
            if (current_variant_name() == "Strands" || current_variant_name() == "Broad Wash") {
                // The low 24 bits are the color, so an average other than white around (65, 64)
                // proves that a stroke was painted.
                EXPECT_NE(average_picture_pixels(*sample, 65, 64, 9 * fixed_one) & 0xFFFFFF, 0xFFFFFFu) << brush;
            }
            EXPECT_EQ(random_seed(), seed);
            EXPECT_EQ(is_enabled("Undo"), could_undo);
            EXPECT_EQ(take_recorded(), "");
        }
    }
    EXPECT_EQ(current_picture, &document);
    EXPECT_EQ(pixels(), before);
}

TEST_F(Looks, AreSavedByTheDesignerWithTheirSample)
{
    ASSERT_TRUE(select_brush_look_by_name("Scumble"));
    const size_t count = brush_look_names().size();
    current_brush.method.spacing = 0x5000;
    look_sample.background = level_stripes;
    // A copy, to compare with after another look has been chosen in between.
    const LookSample sample = look_sample;
    // The command opens its dialogs while it runs, so the answers are set up first and in the
    // order of asking. The second one types the name.
    answer_dialog(4);
    answer_dialog([](Dialog* dialog) {
        mtb_set_dialog_item_text(dialog, dialog->edit_field + 1, "Mine");
        return 1;
    });
    answer_dialog(5);
    run("Brush Look Designer");
    EXPECT_EQ(brush_look_names().size(), count + 1);
    ASSERT_TRUE(select_brush_look_by_name("Laid Pencil"));
    const Picture& source = new_source(20, 20);
    ASSERT_TRUE(select_brush_look_by_name("Mine"));
    EXPECT_EQ(get_fill_with(), FillWith::color) << "it comes with a gradation and a weave";
    EXPECT_EQ(clone_source_picture, &source);
    EXPECT_EQ(current_brush.method.spacing, 0x5000);
    EXPECT_EQ(paper_choice.name, "Linen");
    EXPECT_EQ(look_sample, sample);

    std::vector<uint8_t> cut = pack_look_sample(sample);
    // The points begin after 52 bytes and take 24 each, so these 105 bytes hold two points and 5
    // bytes of a third, which has to be dropped.
    cut.resize(52 + 2 * 24 + 5);
    EXPECT_EQ(unpack_look_sample(cut).points.size(), 2u);
}

TEST_F(BuiltVariants, KeepChangesUntilTheDefaultIsRestored)
{
    ASSERT_TRUE(choose_brush_in_drawer("Oils"));
    const BrushSettings original = current_brush;
    current_brush.dab.max_size += 3 * fixed_one;
    current_brush.method.spacing = 0x5000;
    answer_alert(1);                    // builds it
    ASSERT_TRUE(save_pen_pack());
    EXPECT_EQ(take_messages().size(), 1u);
    const BrushSettings changed = current_brush;
    const std::vector<uint8_t> dabs = pack_built_variant({}, dab_set);
    const std::span<const uint8_t> block = find_pen_pack(brush_choice.variants[size_t(brush_choice.variant)].id);
    EXPECT_TRUE(adopt_dab_set(changed.dab, unpack_pen_pack_nibs(block)));
    // Nine bytes short, the block yields no nibs at all rather than some of them.
    EXPECT_TRUE(unpack_pen_pack_nibs(block.first(block.size() - 9)).empty());
    // Going to another brush and back loads the settings anew; without it, the comparison would
    // just see the values set above.
    ASSERT_TRUE(choose_brush_in_drawer("Pens") && choose_brush_in_drawer("Oils"));
    EXPECT_EQ(current_brush, changed);
    EXPECT_EQ(pack_built_variant({}, dab_set), dabs);

    // A replay starts from the built variant, so the original spacing is a change now.
    current_brush.method.spacing = original.method.spacing;
    // The tokens must hold the brush state alone. Were the spacing compared with the default
    // variant, it would pass for unchanged, go unrecorded and stay at 0x5000.
    take_recorded();
    record_brush_state();
    EXPECT_TRUE(play_tokens(take_recorded_tokens()));
    EXPECT_EQ(current_brush.method.spacing, original.method.spacing);

    EXPECT_TRUE(restore_default_variant());
    EXPECT_EQ(current_brush, original);
}
