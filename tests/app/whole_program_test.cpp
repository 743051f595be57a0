#include "support/whole_program.h"

#include <gtest/gtest-spi.h>

using namespace canvora;

TEST_F(WholeProgram, AStrokeIsUndoneByKeyAndPaintedAgainByItsScript)
{
    new_document(100, 60, 0xFFEEDD);
    EXPECT_FALSE(is_enabled("Undo"));
    take_recorded();
    drag({{20, 30}, {50, 30}, {80, 30}});
    const std::string script = take_recorded();
    EXPECT_NE(pixel(50, 30), 0xFFEEDDu);
    EXPECT_EQ(pixel(50, 5), 0xFFEEDDu);

    key(0x06, 'z', host::control);
    EXPECT_EQ(pixels(), std::vector<uint32_t>(100 * 60, 0xFFEEDD));
    EXPECT_TRUE(play(script));
    EXPECT_NE(pixel(50, 30), 0xFFEEDDu);
}

TEST_F(WholeProgram, AChangedPictureClosesOnlyWhenTheUserAgrees)
{
    constexpr int ok = 1, dont_save = 3;
    answer_dialog(ok);
    run("New File");
    ASSERT_TRUE(current_picture);
    current_picture->changed = true;
    run("Close");
    EXPECT_TRUE(current_picture);
    answer_alert(dont_save);
    run("Close");
    EXPECT_FALSE(current_picture);
    EXPECT_EQ(take_messages().size(), 2u);
}

TEST_F(WholeProgram, ADialogThatNobodyAnswersFailsTheTest)
{
    EXPECT_NONFATAL_FAILURE(run("New File"), "Nobody answers");
}
