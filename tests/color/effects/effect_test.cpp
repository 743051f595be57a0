/*
 * Plays effects as script lines on documents of known noise and checks pixels, recorded text, undo
 * records and messages. The samples table pairs an effect with a line, and several tests loop over
 * it, while others pick single effects for masks, floaters, wet paint, low memory, a failing disk
 * or a user's stop. A usual round makes a document, plays a line or runs a command, keeps the
 * recorded text and the contents, then repeats the work on a fresh document and compares. The
 * tests work through globals such as current_picture, tile_pool_limit and user_abort, so the order
 * of setup, action and check matters.
 */
#include "color/active_colors.h"
#include "color/effects/effect_list.h"
#include "color/effects/noisy_picture.h"
#include "foundation/dialogs/messages.h"
#include "foundation/sliders/dialog_sliders.h"
#include "picture/compositing/wet_rows.h"
#include "picture/document/picture.h"
#include "picture/pixels/color_math.h"
#include "picture/tiles/swap_file.h"
#include "picture/tiles/tile_pool.h"
#include "picture/undo/undo.h"
#include "selection/masks/mask_list.h"
#include "selection/masks/stored_masks.h"
#include "selection/state/selection_changes.h"
#include "shell/commands/menu_commands.h"
#include "shell/documents/committing.h"
#include "shell/documents/document_edits.h"
#include "shell/preferences/preferences.h"

using namespace canvora;
using Effects = NoisyPicture;

namespace {

// The line must run the effect beside it, because tests play the line but take prepare, dialog and
// settings from the effect. The last entry is two script lines, with its hex_data on the second.
const struct { const Effect& effect; const char* line; } samples[] = {
    {brightness_contrast_effect, "brightness_contrast brightness 0.3 contrast -0.4"},
    {posterize_effect, "posterize levels 3"},
    {negative_effect, "negative"},
    {equalize_effect, "equalize black_point 30 white_point 200 gamma 60 gamma_width 178"},
    {adjust_colors_effect, "adjust_colors using 2 h -0.2 s -0.5 v 0.3"},
    {adjust_selected_colors_effect,
     "adjust_selected_colors using 1 h 0.3 s 0 v 0 hf 0.3 he 0.5 sf 1 se 0.5 vf 1 ve 0 red 200 green 0 blue 0"},
    {color_overlay_effect, "color_overlay opacity 0.6 using 3 model 1"},
    {dye_concentration_effect, "adjust_dye_concentration maximum 3 minimum 0.2 using 2"},
    {express_in_image_effect, "new_express_in_image bias 0.25"},
    {video_legal_effect, "enforce_video_legal system 2"},
    {soften_effect, "soften radius 4.5"},
    {sharpen_effect, "sharpen radius 2 highlight 0.5 shadow 1"},
    {highpass_effect, "highpass radius 3"},
    {motion_blur_effect, "motion_blur radius 12 angle 3.1416 thinness 0.2"},
    {super_soften_effect, "super_soften radius 5 wraps 1"},
    {depth_of_field_effect, "variable_blur_concentration maximum 4 minimum 1 using 3"},
    {zoom_blur_effect, "zoom_blur amount 0.1 in 0 cen_x 0.3 cen_y 0.6"},
    {camera_motion_blur_effect, "path_blur bias 0 size 16\n hex_data 0000000000000000 00038000FFFE4000"},
};

struct EffectOnFloater : NoisyPicture {
    // Returns the floater's own image, while current_picture remains the document beneath it.
    static Picture& new_floater()
    {
        // With a margin of 0 the floater is 170 by 80 and its pixel (0, 0) is the document's (30,
        // 20), so its (5, 5) can be checked against noise_at(35, 25).
        new_noisy_document();
        general_prefs.floater_margin = 0;
        // The word option leaves the document's pixels in place under the floater, so a test can
        // still find the noise there.
        EXPECT_TRUE(play("rectangle_selection top 20 left 30 bottom 100 right 200 style 0\n"
                         "float_selection top 20 left 30 bottom 100 right 200 rectangular option"));
        return *image_of(current_picture->current_cruiser);
    }
};

}  // namespace

// The text recorded by the first run, not the sample line, drives the second run, so a value lost
// or rounded in recording shows up as different pixels.
TEST_F(Effects, AreOneStepAndReplayFromTheirText)
{
    for (const auto& sample : samples) {
        SCOPED_TRACE(sample.line);
        select_softly(new_noisy_document());
        ASSERT_TRUE(play(sample.line));
        const std::string recorded = take_recorded();
        const std::vector<uint32_t> result = contents();
        // Moved between the two runs, so that a result which depends on where the noise place
        // happens to stand can't match by luck.
        set_noise_place({17, 5});
        select_softly(new_noisy_document());
        expect_one_step([&] { EXPECT_TRUE(play(recorded)) << recorded; });
        EXPECT_TRUE(contents() == result);
        // The soft selection has reached 255, nothing selected, at x = 200, so the pixel must be
        // the original noise. Super soften is exempt from this check.
        if (&sample.effect != &super_soften_effect) {
            EXPECT_EQ(stored(*current_picture, 200, 50), 0xFF000000 | noise_at(200, 50)) << "not selected";
        }
        // The mask byte at x = 110 is (110 - 100) * 3 = 30. An effect may change the colors but
        // must leave this byte alone.
        EXPECT_EQ(top_byte(*current_picture, 110, 50), 30);
    }
}

// Renders one rectangle straight from the engine and compares it with the pixels that the played
// command stored.
TEST_F(Effects, PreviewAnyPartAsItWillBe)
{
    // Rows 33 to 126 and columns 71 to 189, an area that starts and ends away from the document's
    // edges, so filters have to read pixels outside the block.
    const Rect visible = make_rect(33, 71, 127, 190);
    for (const auto& sample : samples) {
        // Without a prepare function there is no engine to hand to render_effect.
        if (!sample.effect.prepare)
            continue;
        SCOPED_TRACE(sample.line);
        select_softly(new_noisy_document());
        ASSERT_TRUE(play(sample.line));
        // The engine must start from the pixels before the effect. Without this Undo the preview
        // would apply the effect a second time.
        run("Undo");
        const Target target = *find_effect_target(true, false);
        std::vector<uint32_t> shown(280 * 210);
        const Block block{visible, shown.data(), 280};
        render_effect(sample.effect, sample.effect.prepare(effect_settings(sample.effect), target), target, block);
        // Brings the played result back for the comparison, after the preview has been rendered
        // into its own buffer.
        run("Redo");
        for (int y = visible.top; y < visible.bottom; ++y) {
            // The block's row starts at the left edge of the visible part, hence the subtraction,
            // while y stays a document coordinate.
            for (int x = visible.left; x < visible.right; ++x)
                ASSERT_EQ(block.row(y)[x - visible.left], stored(*current_picture, x, y)) << x << ", " << y;
        }
    }
}

// The first loop cancels on one shared document, which must stay as it was throughout. The second
// accepts the dialogs and replays the recorded text on a fresh document.
TEST_F(Effects, OpenTheirDialogsAndCancelLeavesNoTrace)
{
    new_noisy_document();
    const std::vector<uint32_t> before = contents();
    // These three have no line in the samples, but they can be run from the menu like the others.
    std::vector<const Effect*> effects = {&correct_colors_effect, &color_mask_effect, &color_select_effect};
    for (const auto& sample : samples)
        effects.push_back(&sample.effect);
    for (const Effect* effect : effects) {
        if (!effect->dialog)
            continue;
        SCOPED_TRACE(effect->command);
        // The answer 2 cancels and 1 accepts. The check runs while the dialog is open, and
        // menus_modal() must be false again once the command returns.
        answer_dialog([](Dialog*) {
            EXPECT_TRUE(menus_modal()) << "a palette's button could close the document";
            return 2;
        });
        run(effect->command);
        EXPECT_FALSE(menus_modal());
        EXPECT_TRUE(contents() == before);
        EXPECT_EQ(take_recorded(), "");
        EXPECT_FALSE(newest_undo_record(current_picture));
    }
    for (const Effect* effect : effects) {
        SCOPED_TRACE(effect->command);
        new_noisy_document();
        // An answer is queued only for an effect that will ask for it. The others run at once.
        if (effect->dialog)
            answer_dialog(1);
        run(effect->command);
        const std::string recorded = take_recorded();
        const std::vector<uint32_t> by_hand = contents();
        new_noisy_document();
        EXPECT_TRUE(!recorded.empty() && play(recorded)) << recorded;
        EXPECT_TRUE(contents() == by_hand) << recorded;
    }
}

// The run from the dialog has to use the value as its text states it, or the replay would differ.
TEST_F(Effects, RunWithTheValuesThatTheirTextHolds)
{
    new_noisy_document();
    answer_dialog([](Dialog* dialog) {
        Slider& highlight = *dialog_slider(dialog, 5);
        // The text 0.50781 times 256 is 129.999, which cuts to 129 instead of 130. That small step
        // is enough to change pixels of the noise.
        set_slider_value(highlight, 130 * 256);         // 0.5078125, whose text is a 256th weaker
        highlight.change_proc();
        return 1;
    });
    run("Sharpen");
    const std::string recorded = take_recorded();
    const std::vector<uint32_t> by_hand = contents();
    new_noisy_document();
    ASSERT_TRUE(play(recorded));
    EXPECT_NE(recorded.find("0.50781"), std::string::npos) << recorded;
    EXPECT_TRUE(contents() == by_hand);
}

// The strength is taken from the clone source for 4 and from the color mask for 6. Both are 0 left
// of x = 130 and full from there on, so the same checks serve for both.
TEST_F(Effects, TakeTheirStrengthFromAMaskOrTheCloneSource)
{
    const auto left_is_red = [](int x, int) { return x < 130 ? 0xFF0000u : 0xFFFFFFu; };
    Picture& source = new_picture_of([](int x, int) { return x < 130 ? 0u : 0xFFFFFFu; });
    for (const int number : {4, 6}) {
        SCOPED_TRACE(number);
        Picture& document = new_picture_of(left_is_red);
        clone_source_picture = &source;
        ASSERT_TRUE(play("color_mask hf 0.2 he 0 sf 0.2 se 0 vf 0.2 ve 0 red 255 green 0 blue 0 inv 0"));
        ASSERT_TRUE(play("color_overlay opacity 1 using " + std::to_string(number) + " model 1"));
        EXPECT_EQ(stored(document, 129, 125) & 0xFFFFFF, 0xFF0000u);
        // White loses its green under the full overlay right from the first column. The 1 allows
        // for rounding.
        EXPECT_LE(channel(stored(document, 130, 125), 1), 1);
    }
}

// The document is built with room for its tiles in both rounds, and only then is the limit
// lowered, so that the effect itself has to work with tiles coming and going.
TEST_F(Effects, GiveTheSamePixelsWithFewTilesInMemory)
{
    for (const auto& sample : samples) {
        SCOPED_TRACE(sample.line);
        std::vector<uint32_t> results[2];
        for (const int limit : {1000, 8}) {
            tile_pool_limit = 1000;
            new_picture_of(noise_at, 500, 370);
            tile_pool_limit = limit;
            // A lower limit alone need not free tiles already held, so the surplus is released by
            // hand. The maximum keeps the count from turning negative when fewer tiles are in use
            // than allowed.
            release_tiles_for_bytes(std::max(tiles_in_pool - limit, 0) * int64_t(tile_bytes));
            ASSERT_TRUE(play(sample.line));
            // The comparison as an index puts the roomy run in results[0] and the tight one in
            // results[1].
            results[limit == 8] = pixels();
        }
        EXPECT_TRUE(results[0] == results[1]);
    }
}

// After a failed read the command must report false and a message, and leave no recorded text, no
// undo record and no changed pixel.
TEST_F(Effects, LeaveNoStepAndNoTokenWhenTheSwapDiskFails)
{
    for (const char* line : {"negative", "soften radius 3", "super_soften radius 5 wraps 0",
                             "zoom_blur amount 0.1 in 0 cen_x 0 cen_y 0"}) {
        SCOPED_TRACE(line);
        Picture& document = new_picture_of(noise_at, 700, 600);
        tile_pool_limit = 12;
        release_tiles_for_bytes((tiles_in_pool - tile_pool_limit) * tile_bytes);
        // Read before the failing call is put in, because reading the pixels may itself need tiles
        // from the swap file.
        const std::vector<uint32_t> before = pixels();
        const SwapFileCalls calls = swap_file_calls;
        // A read that returns 0 bytes delivers nothing of the tile that was asked for.
        swap_file_calls.read = [](int, void*, size_t, off_t) { return ssize_t(0); };
        EXPECT_FALSE(play(line));
        // Put back before the checks, since pixels() has to read the tiles again.
        swap_file_calls = calls;
        EXPECT_FALSE(take_messages().empty());
        EXPECT_EQ(take_recorded(), "");
        EXPECT_FALSE(newest_undo_record(&document));
        EXPECT_TRUE(pixels() == before);
    }
}

TEST_F(Effects, TakeBackOnlyThemselvesWhenStopped)
{
    // Soften, but the user stops it in its third tile.
    Effect stopped = soften_effect;
    stopped.prepare = [](const Values& values, const Target& target) -> Engine {
        // The wrapper lets the real engine finish the block and then sets the flag, so changed
        // pixels exist that must be taken back. The lambda is mutable because it counts its
        // blocks.
        return [engine = soften_effect.prepare(values, target), blocks = 0](const Source& before, const Block& block) mutable {
            engine(before, block);
            user_abort = ++blocks == 3;
        };
    };
    for (const bool undo_off : {false, true}) {
        new_noisy_document();
        ASSERT_TRUE(play("negative"));
        // Drops the text of the negative, so that the empty text checked below speaks of the
        // stopped effect alone.
        take_recorded();
        // Switched off only after the negative was recorded, so its undo record exists in both
        // rounds and must remain the only one.
        current_picture->undo_off = undo_off;
        const std::vector<uint32_t> before = contents();
        EXPECT_FALSE(play_effect(stopped, {3.0}));
        EXPECT_TRUE(contents() == before);
        EXPECT_EQ(take_recorded(), "");
        // The flag has to be cleared by the time the effect returns, or it would stop the next
        // command as well.
        EXPECT_FALSE(user_abort);
        ASSERT_EQ(current_picture->history.undo.size(), 1u);
        EXPECT_EQ(newest_undo_record(current_picture)->name_index, negative_effect.token.name.code);
    }
}

// A blur that read neighbors it had already overwritten would give other pixels, so the unblurred
// ones must be at hand even when no undo step is kept.
TEST_F(Effects, BlurTheSameWithoutUndo)
{
    new_noisy_document();
    ASSERT_TRUE(play("soften radius 6"));
    const std::vector<uint32_t> with_undo = contents();
    new_noisy_document().undo_off = true;
    ASSERT_TRUE(play("soften radius 6"));
    EXPECT_TRUE(contents() == with_undo);
}

TEST_F(Effects, LimitStoredValues)
{
    new_noisy_document();
    EXPECT_TRUE(play_effect(posterize_effect, {1}));
    // The recorded text shows the limited value: 1 was given and 2 is recorded.
    EXPECT_EQ(take_recorded(), "posterize levels 2\n");
    EXPECT_TRUE(play_effect(equalize_effect, {0, 900, -4, 900, 178}));
    EXPECT_TRUE(play_effect(video_legal_effect, {77}));
    EXPECT_TRUE(play_effect(motion_blur_effect, {1e9, -5.0, 0.0}));
    EXPECT_TRUE(play_effect(brightness_contrast_effect, {INT32_MIN, INT32_MAX}));
    EXPECT_TRUE(play_effect(zoom_blur_effect, {7.0, 0, INT32_MAX, INT32_MIN}));
    // The hex_data has three bytes, fewer than the eight of a group in the samples. The line must
    // still play.
    EXPECT_TRUE(play("adjust_dye_concentration maximum 1e9 minimum -4 using 200\npath_blur bias 1 size 3\nhex_data 010203"));
    // A mask that doesn't exist can't be limited to a neighboring value, so this one is refused
    // with a message.
    EXPECT_FALSE(play("variable_blur_concentration maximum 3 minimum -9 using 6"));
    EXPECT_EQ(take_messages().front(), "The mask that is to control the blur doesn't exist.");
}

// The same command works on the floater's colors, its own mask or a stored mask, depending on
// which mask is current.
TEST_F(EffectOnFloater, ChangesItsColorsOrItsMasks)
{
    Picture& floater = new_floater();
    Picture& document = *current_picture;
    expect_one_step([] { EXPECT_TRUE(play("negative")); });
    EXPECT_EQ(stored(floater, 5, 5), noise_at(35, 25) ^ 0xFFFFFF);
    // The document below keeps its noise, so the step reached the floater only.
    EXPECT_EQ(stored(document, 35, 25) & 0xFFFFFF, noise_at(35, 25));

    set_current_mask(document, find_mask_by_kind_index(document, MaskKind::floater, 1));
    expect_one_step([] { EXPECT_TRUE(play("negative")); });
    // The complement flips all 32 bits: the color from the first step and now the top byte too,
    // which went from 0 to 255.
    EXPECT_EQ(stored(floater, 5, 5), ~noise_at(35, 25));
    EXPECT_FALSE(is_enabled("Fade"));

    ASSERT_TRUE(new_stored_mask());
    set_current_mask(document, find_mask_by_kind_index(document, MaskKind::floater_stored, 1));
    expect_one_step([] { EXPECT_TRUE(play("highpass radius 2")); });
    // The mask is flat, so highpass makes it middle gray, even in the last corner of the 170 by 80
    // plane.
    EXPECT_EQ(byte_of(floater.masks.planes.front(), 169, 79), 128);
    EXPECT_EQ(stored(floater, 5, 5), ~noise_at(35, 25));
    expect_one_step([] { EXPECT_TRUE(play("color_mask hf 0.2 he 1 sf 1 se 1 vf 1 ve 1 red 255 green 0 blue 0 inv 0")); });
}

TEST_F(EffectOnFloater, AsksBeforeItCommits)
{
    // Static, so that the lambdas can use it without a capture. The first one commits by clearing
    // it and returns true, the second tells whether there is something to commit.
    static bool pending = true;
    object_commits[int(ObjectKind::image)] = {[](Cruiser&) { return !(pending = false); },
                                              [](const Cruiser&) { return pending; }};
    // Nothing may be pending while the floater is made. It is set only when the commands under
    // test come.
    pending = false;
    const Picture& floater = new_floater();
    take_recorded();
    pending = true;
    // With the question declined, the negative must not run, so the floater's first pixel is still
    // the document's (30, 20).
    answer_dialog(2);
    run("Negative");
    EXPECT_EQ(stored(floater, 0, 0), noise_at(30, 20));
    answer_dialog(1);
    run("Negative");
    // The commit is recorded ahead of the effect, so a replay does both in the same order.
    EXPECT_EQ(take_recorded(), "commit_to_floater\nnegative\n");
    pending = true;
    // A script commits on its own, and no answer is queued for a question here.
    EXPECT_TRUE(play("posterize levels 2"));
    EXPECT_FALSE(pending);
}

TEST_F(Effects, ChangeAStoredMaskAcrossItsTiles)
{
    Picture& document = new_picture_of([](int x, int) { return x < 478 ? 0xFF0000u : 0x00FF00u; }, 600, 20);
    expect_one_step([] { EXPECT_TRUE(play("color_mask hf 0.2 he 0.1 sf 1 se 0 vf 1 ve 0 red 255 green 0 blue 0 inv 0")); });
    const MaskPlane& plane = document.masks.planes.front();
    EXPECT_EQ(byte_of(plane, 477, 9), 0);
    EXPECT_EQ(byte_of(plane, 478, 9), 255);
    set_current_mask(document, find_mask_of_plane(document, plane));
    expect_one_step([] { EXPECT_TRUE(play("motion_blur radius 10 angle 0 thinness 0.1")); });
    // The footprint has 23 pixels: x from 470 to 490 in its own row and one each above and below.
    // Of these, 13 in the row lie at 478 or beyond and the two others do as well, so 15 are 255.
    // Adding 11 rounds to the nearest, which gives 166.
    EXPECT_EQ(byte_of(plane, 480, 9), (15 * 255 + 11) / 23);
    EXPECT_EQ(stored(document, 478, 9) & 0xFFFFFF, 0x00FF00u);
}

// Black turns white, and fading by 25 percent leaves 75 percent of 255, or 191. The fade joins the
// step of the negative, so a single Undo returns to black, and it also drops the posterize that
// was waiting for Redo.
TEST_F(Effects, FadeTheLastStepWithoutOneOfTheirOwn)
{
    new_picture_of([](int, int) { return 0x000000u; });
    ASSERT_TRUE(play("negative\nposterize levels 2\nundo\nfade 25"));
    EXPECT_NEAR(channel(pixel(130, 125), 1), 191, 1);
    EXPECT_FALSE(is_enabled("Redo"));
    run("Undo");
    EXPECT_EQ(pixel(130, 125), 0u);
    EXPECT_FALSE(is_enabled("Undo"));
}

TEST_F(Effects, FadeNothingWhenAWetBrushWasChosenBeneathTheDialog)
{
    new_picture_of([](int, int) { return 0x000000u; });
    run("Negative");
    // The comma expression switches the paint to wet while the dialog is open and then accepts it
    // with 1.
    answer_dialog([](Dialog*) { return set_wet_paint(*current_picture, true, true), 1; });
    run("Fade");
    EXPECT_EQ(take_recorded().find("fade"), std::string::npos);
    run("Undo");
    // White is what the negative made, so the Undo must not have taken that back.
    EXPECT_EQ(pixel(130, 125), 0xFFFFFFu);
}

TEST_F(Effects, FadeWetPaintAndPreviewItOnce)
{
    Picture& document = new_document(100, 60);
    ASSERT_TRUE(new_tiled_buffer(document.wet.plane, 100, 60));
    // Saved while the wet layer is still empty, so that the fade has a state without paint to move
    // toward.
    save_wet_layer_undo_rect(document, whole_picture(document), 1);
    const uint32_t paint = 0x80204060;
    write_tiled_row(document.wet.plane, 10, 10, {&paint, 1});
    document.wet.holds_paint = true;
    document.wet.active_rect = whole_picture(document);
    const uint32_t before = pixel(10, 10);

    const Target target = *fade_effect.own_target(false);
    uint32_t shown[2];
    // Rendered before the fade is played. The two must agree, so the preview can neither alter the
    // wet layer nor count its paint twice.
    render_effect(fade_effect, fade_effect.prepare({50}, target), target, {make_rect(10, 10, 11, 12), shown, 2});
    ASSERT_TRUE(play("fade 50"));
    EXPECT_GT(channel(pixel(10, 10), 2), channel(before, 2));
    EXPECT_EQ(shown[0] & 0xFFFFFF, pixel(10, 10));
    // The pixel beside the paint must stay empty, although it was part of the previewed rectangle.
    read_tiled_row(document.wet.plane, 10, 11, {shown, 1});
    EXPECT_EQ(shown[0], 0u);
}
