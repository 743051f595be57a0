#include "fileio/clipboard/clipboard.h"

#include "picture/document/picture_copy.h"
#include "platform/windows/clipboard.h"
#include "selection/selected_picture.h"
#include "selection/state/frisket_rendering.h"
#include "selection/tools/rectangle_selection.h"

using namespace canvora;

struct EditCommands : SelectedPicture {
    ~EditCommands() override { clipboard_picture.reset(); }

    static void select_rectangle() { ASSERT_TRUE(play("rectangle_selection top 20 left 30 bottom 100 right 90 style 0")); }
    static Picture& floater() { return *image_of(current_picture->current_cruiser); }
};

TEST_F(EditCommands, CutPasteAndClearAreUndoneAndReplayed)
{
    new_colored_document();
    select_rectangle();
    expect_one_step([] { run("Cut"); });
    EXPECT_EQ(stored(*current_picture, 30, 20) & 0xFFFFFF, 0xFFFFFFu);
    expect_one_step([] { run("Paste Normal"); });
    EXPECT_EQ(floater().bounds, make_rect(35, 70, 115, 130));
    EXPECT_EQ(stored(floater(), 1, 2) & 0xFFFFFF, color_at(31, 22));
    expect_one_step([] { run("Clear"); });
    key(0x09, 'V', host::control | host::shift);
    EXPECT_EQ(floater().bounds, make_rect(20, 30, 100, 90));
    expect_same_replay();
}

TEST_F(EditCommands, AScaledPlaybackMapsThePlaceOfAPaste)
{
    new_colored_document();
    select_rectangle();
    ASSERT_TRUE(play("copy\nplayback_reference_rectangle top 0 left 0 bottom 40 right 20\npaste left -15 top 10"));
    EXPECT_EQ(floater().bounds, make_rect(40, -15, 120, 45));
}

TEST_F(EditCommands, CutTakesOnlyTheFloaterThatItCopied)
{
    Picture& document = new_colored_document();
    select_rectangle();
    ASSERT_TRUE(play("copy\npaste left 1 top 1"));
    Picture& first = floater();
    ASSERT_TRUE(play("paste left 9 top 9"));
    first.selected = true;
    ASSERT_TRUE(play("cut"));
    EXPECT_EQ(document.objects.next, &first);
    EXPECT_EQ(document.objects.prev, &first);
    EXPECT_EQ(clipboard_picture->bounds.left, 9);
}

TEST_F(EditCommands, AFeatheredOutlineIsCopiedWithItsMarginAndSelectsInANewImage)
{
    Picture& document = new_colored_document();
    document.resolution = 300;
    finish_oval_selection({50, 60, 100, 130}, CombineMode::replace);
    document.selection.feather = 20 * fixed_one;
    document.selection.feather_on = true;
    run("Copy");
    const Picture& copy = *image_of(clipboard_picture.get());
    EXPECT_EQ(copy.bounds, make_rect(30, 40, 120, 150));
    EXPECT_EQ(copy.selection.feather, 20 * fixed_one);
    EXPECT_TRUE(copy.look.floater_mask_on);
    run("Paste In New Image");
    ASSERT_NE(current_picture, &document);
    EXPECT_EQ(current_picture->resolution, 300);
    EXPECT_EQ(stored(*current_picture, 55, 45), color_at(95, 75));
    EXPECT_EQ(top_byte(*current_picture, 2, 2), 255);
}

TEST_F(EditCommands, ClearingAStoredMaskAndItsUndoAreReplayed)
{
    new_colored_document();
    select_rectangle();
    ASSERT_TRUE(play("copy\npaste\nnew_mask mask_type 3 index 1\ninvert_the_mask"));
    expect_one_step([] { run("Clear"); });
    EXPECT_EQ(byte_of(floater().masks.planes.front(), 59, 79), 255);
    run("Undo");
    expect_same_replay();
}

TEST_F(EditCommands, ForeignPictureBecomesADocumentWithoutSelection)
{
    EXPECT_FALSE(import_system_clipboard({100, 1, std::vector<uint32_t>(100)}));
    ASSERT_TRUE(import_system_clipboard({2, 3, {1, 2, 3, 4, 5, 6}}));
    ASSERT_TRUE(play("paste_into_new_picture\npaste left 7 top -1"));
    EXPECT_EQ(stored(*current_picture, 2, 1), 0xFF000006);
    EXPECT_EQ(current_picture->current_cruiser->bounds, make_rect(-1, 7, 1, 10));
}

TEST_F(EditCommands, RectanglesAreClippedMaskedAndMayOverlap)
{
    constexpr int side = 250;
    const struct { const char* what; bool inside; Rect from; Point to; uint32_t mask; } cases[] = {
        {"across tiles",        false, {7, 5, 250, 250},     {0, 0},     0xFFFFFFFF},
        {"beyond both",         false, {-9, -4, 300, 300},   {-20, 30},  0xFFFFFFFF},
        {"only green",          false, {7, 5, 250, 250},     {0, 0},     0x0000FF00},
        {"wholly outside",      false, {0, 0, 10, 10},       {250, 0},   0xFFFFFFFF},
        {"down over itself",    true,  {0, 0, 200, 200},     {3, 5},     0xFFFFFFFF},
        {"up over itself",      true,  {30, 30, 250, 250},   {28, 0},    0x00FF00FF},
        {"along its own rows",  true,  {0, 0, 250, 200},     {0, 1},     0xFFFFFFFF},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        Picture& source = new_colored_document(side, side);
        Picture& target = c.inside ? source : new_document(side, side, 0x123456);
        const std::vector<uint32_t> from = contents(source);
        std::vector<uint32_t> expected = contents(target);
        for (int i = 0; i < side * side; ++i) {
            const Point read = {int16_t(i / side - c.to.v + c.from.top), int16_t(i % side - c.to.h + c.from.left)};
            if (mtb_point_in_rect(read, c.from) && mtb_point_in_rect(read, whole_picture(source)))
                expected[i] = (from[read.v * side + read.h] & c.mask) | (expected[i] & ~c.mask);
        }
        EXPECT_TRUE(copy_picture_rect(source, c.from, target, c.to, {c.mask}));
        EXPECT_TRUE(contents(target) == expected);
    }
}
