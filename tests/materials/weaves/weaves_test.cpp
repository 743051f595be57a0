/*
 * Checks weaves from the pixels of small swatches up to the whole program: filling rows, storing a
 * weave as bytes, playing and recording scripts, and the editor's dialogs. The swatches turn each
 * pixel into a letter, so that the expected cloth can be read as text. The tests on the whole
 * program queue their dialog answers before the command that uses them and empty the recorder
 * before comparing what it recorded.
 */
#include "materials/weaves/weave_fill.h"
#include "materials/weaves/weave_library.h"
#include "script/recorder/resuming.h"

#include "support/whole_program.h"

using namespace canvora;

// One letter for each pixel: warp P, weft W, background D; darkened they are p, w and E.
static std::vector<std::string> cloth(Weave weave, int height, int width)
{
    weave.color_table = {0x030303, 0x060000};
    weave.background = 0x80000900;
    // The texts are worked out again here, so a caller only has to set them; weave is a copy and
    // the caller's stays as it was.
    expand_weave_texts(weave);
    // Darkening keeps two thirds, 3 to 2, 6 to 4 and 9 to 6; a color outside this table makes at
    // throw and fails the test.
    const std::map<uint32_t, char> letters =
        {{0x030303, 'P'}, {0x020202, 'p'}, {0x060000, 'W'}, {0x040000, 'w'}, {0x000900, 'D'}, {0x000600, 'E'}};
    WeaveFill fill = begin_weave_fill(weave, make_rect(5, 7, 5 + height, 9));
    std::vector<std::string> rows(static_cast<size_t>(height));
    for (int y = 0; y < height; ++y) {
        std::vector<uint32_t> row(static_cast<size_t>(width));
        weave_fill_row(fill, 5 + y, 7, row);
        for (const uint32_t pixel : row)
            rows[size_t(y)] += letters.at(pixel);
    }
    return rows;
}

TEST(WeaveFill, WeavesFlatAndShadedCells)
{
    using Rows = std::vector<std::string>;
    Weave weave = new_weave();
    for (WeaveThreads* threads : {&weave.warp, &weave.weft})
        set_weave_thread_size(*threads, fixed_one, 0);
    EXPECT_EQ(cloth(weave, 2, 10), (Rows{"PPWPWWWWPP", "WPPWPWWWWP"}));

    weave.fiber = FiberType::shaded;
    weave.warp.thread_text = "13";
    for (WeaveThreads* threads : {&weave.warp, &weave.weft})
        set_weave_thread_size(*threads, 5 * fixed_one, fixed_one * 2 / 5);
    EXPECT_EQ(cloth(weave, 5, 10), (Rows{"PPwWWWWWWW", "PPwWWWWWWW", "PPEEEppEEE", "PPEEEPPEEE", "PPEEDPPEED"}));

    weave.warp.thread_text = "Z";       // no such shaft: it stays down
    EXPECT_EQ(cloth(weave, 1, 3), Rows{"WWW"});
    weave.weft.color_text = "(";
    EXPECT_EQ(cloth(weave, 1, 3), Rows{"DDD"});
}

TEST(WeaveRecord, ComesBackAndRefusesWhatDoesNotFit)
{
    const std::vector<uint8_t> good = write_weave(new_weave());
    EXPECT_EQ(write_weave(read_weave(good).value()), good);
    EXPECT_FALSE(read_weave(std::span(good).first(stored_weave_size - 2)));
    const struct { size_t offset, count; uint8_t value; } damages[] =
        {{5, 1, 0}, {6, 1, 0xFF}, {12, 1024, '1'}, {4109, 1, 33}, {4111, 1, 0}};
    for (const auto& damage : damages) {
        // Each damage is done to a new copy, so a refusal can only come from that one change.
        std::vector<uint8_t> bytes = good;
        std::fill_n(bytes.begin() + long(damage.offset), damage.count, damage.value);
        EXPECT_FALSE(read_weave(bytes)) << damage.offset;
    }
}

using Weaves = WholeProgram;

TEST_F(Weaves, ScriptsChangeThemAndComeBackAsText)
{
    new_document(30, 20);
    checkpoint_wanted = false;
    ASSERT_TRUE(play("weaving \"Canvora Settings\" \"Tartan\"\nh_scale_slider 9\nfill_3 with 3\n"));
    EXPECT_FALSE(checkpoint_wanted) << "a replay knows how it was changed";
    take_recorded();
    std::string script =
        "weaving \"Canvora Settings\" \"Denim\"\nfiber_type unchecked\nh_scale_slider 5\nv_thick_slider 50 percent\n"
                         "weaving_draft\nwarp_pattern \"12\"\nweft_pattern \"1\"\n"
                         "warp_color_pattern \"B\"\nweft_color_pattern \"W\"\n";
    for (int row = 0; row < 8; ++row)
        script += "  tieup " + std::to_string(row) + ": 1 0 0 0 0 0 0 0\n";
    script += "end_weaving_draft\nget_color\ncolor red 255 green 0 blue 0\ncolor_set_square_store index 1\nput_color\n";
    ASSERT_TRUE(play(script));
    // The recorder must give back the script letter for letter, so the script is written in the
    // recorder's own order and form.
    EXPECT_EQ(take_recorded(), script);
    ASSERT_TRUE(play("fill_3 with 3\n"));
    EXPECT_EQ(pixel(4, 9), 0x2F4F7Fu);
    EXPECT_EQ(pixel(5, 9), 0xFF0000u);
    EXPECT_TRUE(checkpoint_wanted) << "but not the color set of its colors";
    EXPECT_TRUE(is_enabled("Save Weave"));
    ASSERT_TRUE(play("h_scale_slider 0\nh_thick_slider 900 percent\n"));
    EXPECT_EQ(weave_scale(current_weave().warp), fixed_one);
}

TEST_F(Weaves, EditorChecksColorsInTheirOwnAlphabet)
{
    const auto type_colors = [](const char* text) {
        // Only queued here; it runs when the dialog comes up, and 1 is then its answer.
        answer_dialog([text](Dialog* dialog) {
            mtb_set_dialog_item_text(dialog, 7, text);
            return 1;
        });
    };
    const TieUp before = current_weave().tieup;
    // Answer 13 changes the tie-up, as the second round shows, and the 2 after it drops that
    // change.
    answer_dialog(13);
    answer_dialog(2);
    run("Edit Weave");
    EXPECT_EQ(current_weave().tieup, before);

    answer_dialog(13);
    // The first two texts are refused with a message each and the editor asks again; K-O then
    // passes and gives four colors.
    type_colors("1-8");
    type_colors("K–O");
    type_colors("K-O");
    run("Edit Weave");
    const Texts messages = take_messages();
    ASSERT_EQ(messages.size(), 2u);
    EXPECT_NE(messages[1].find("“–”"), std::string::npos) << messages[1];
    EXPECT_EQ(current_weave().warp.colors.size(), 4u);
    EXPECT_NE(current_weave().tieup, before);
}
