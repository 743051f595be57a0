#include "fileio/clipboard/clipboard.h"

#include "platform/windows/clipboard.h"
#include "selection/selected_picture.h"

using namespace canvora;

struct EditCommands : SelectedPicture {
    ~EditCommands() override { clipboard_picture.reset(); }
};

TEST_F(EditCommands, CutPasteAndClearAreUndoneAndReplayed)
{
    new_colored_document();
    ASSERT_TRUE(play("rectangle_selection top 20 left 30 bottom 100 right 90 style 0"));
    expect_one_step([] { run("Cut"); });
    EXPECT_EQ(stored(*current_picture, 30, 20) & 0xFFFFFF, 0xFFFFFFu);
    expect_one_step([] { run("Paste Normal"); });
    EXPECT_EQ(stored(*image_of(current_picture->current_cruiser), 1, 2) & 0xFFFFFF, color_at(31, 22));
    expect_one_step([] { run("Clear"); });
    expect_same_replay();
}

TEST_F(EditCommands, ForeignPictureBecomesADocumentWithoutSelection)
{
    EXPECT_FALSE(import_clipboard_picture({100, 1, std::vector<uint32_t>(100)}));
    ASSERT_TRUE(import_clipboard_picture({2, 3, {1, 2, 3, 4, 5, 6}}));
    ASSERT_TRUE(play("paste_into_new_picture\npaste left 7 top -1"));
    EXPECT_EQ(stored(*current_picture, 2, 1), 0xFF000006);
    EXPECT_EQ(current_picture->current_cruiser->bounds, make_rect(-1, 7, 1, 10));
}
