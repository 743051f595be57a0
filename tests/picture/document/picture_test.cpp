/*
 * Checks how pictures are made, filled, resized and freed, reading single pixels back from their
 * tiles. Sizes are given as height, then width. Resizing works on `current_picture`, so its test
 * sets that first; the same test turns the global `disk_full` on for the failing call and off
 * again before those that must succeed.
 */
#include "picture/document/picture.h"

#include "picture/document/object_list.h"
#include "picture/small_pool.h"
#include "picture/undo/undo.h"

using namespace canvora;

class Pictures : public SmallPool {
protected:
    static uint32_t pixel(const TiledBuffer& plane, int x, int y)
    {
        uint32_t value;
        read_tiled_row(plane, y, x, {&value, 1});
        return value;
    }
};

TEST_F(Pictures, ADocumentBeginsAtItsCenterWithItsOwnSelectionAsMask)
{
    // A picture without rows is allowed, but 40000 doesn't fit signed 16-bit coordinates.
    EXPECT_TRUE(new_picture(0, 100));
    EXPECT_FALSE(new_picture(40000, 1));
    const std::string name = "Ein Gemälde mit einem langen Namen.rif";
    const Owned<Picture> picture = new_document_picture(100, 101, {.name = name});
    // The center has the horizontal value first: 101 / 2 is 50.5, or 0x328000, and 100 / 2 is 50,
    // or 0x320000.
    EXPECT_EQ(picture->view.scroll_origin, (FixedPoint{0x328000, 0x320000}));
    EXPECT_EQ(picture->name, name.substr(0, 31));
    EXPECT_EQ(picture->file.spec.name, name);
    ASSERT_TRUE(get_current_mask(picture.get()));
    EXPECT_EQ(get_current_mask(picture.get())->kind, MaskKind::image_selection);
}

TEST_F(Pictures, GiveTheirTilesBack)
{
    const int tiles = count_free_tiles();
    Owned<Picture> picture = new_picture(100, 100);
    EXPECT_LT(count_free_tiles(), tiles);
    picture.reset();
    EXPECT_EQ(count_free_tiles(), tiles);
}

TEST_F(Pictures, FillingKeepsTheSelectionUnlessAskedNotTo)
{
    const Owned<Picture> picture = new_picture(130, 250);
    fill_all_tiles(*picture, 0x80112233);
    fill_picture_rect(*picture, {1, 1, 130, 249}, 0xFF445566, false, true);
    fill_picture_rect(*picture, {0, 119, 121, 240}, 0xFFABCDEF, true, false);
    // Right and bottom edges are exclusive: column 248 is filled, 249 is not. The first fill keeps
    // the top byte 0x80, the second replaces it with 0xFF. At (240, 120), just right of the second
    // rectangle, the first fill still shows.
    const struct { int x, y; uint32_t value; } cases[] = {{0, 1, 0x80112233}, {1, 1, 0x80445566}, {249, 129, 0x80112233},
        {248, 129, 0x80445566}, {119, 0, 0xFFABCDEF}, {239, 120, 0xFFABCDEF}, {240, 120, 0x80445566}};
    for (const auto& c : cases)
        EXPECT_EQ(pixel(picture->image, c.x, c.y), c.value) << c.x << ' ' << c.y;
}

TEST_F(Pictures, ResizingDropsWhatBelongedToTheOldImageOnlyWhenThereIsRoom)
{
    const Owned<Picture> picture = new_document_picture(100, 100, {});
    current_picture = picture.get();
    const auto dress = [&] {
        append_object(*picture, Owned<Group>(new Group));
        picture->annotations = {{}};
        begin_undo(*picture, undo_resolution, 1);
    };
    dress();
    ASSERT_TRUE(new_tiled_buffer(picture->wet.plane, 100, 100));
    picture->wet.holds_paint = true;
    load_tile_to_change(picture->wet.plane, 0, 0)->pixels[0] = 1;

    disk_full = true;
    // A resize that finds no room must fail before it drops anything, so size, objects and wet
    // paint are checked.
    EXPECT_FALSE(resize_current_picture(2000, 2000, true));
    EXPECT_EQ(picture->width, 100);
    EXPECT_FALSE(list_is_empty(picture->objects));
    EXPECT_TRUE(picture->wet.holds_paint);
    disk_full = false;

    EXPECT_TRUE(resize_current_picture(100, 100, false));
    EXPECT_FALSE(list_is_empty(picture->objects)) << "the same size";
    // Even at the same size the undo steps and the wet paint go.
    EXPECT_TRUE(picture->history.undo.empty());
    EXPECT_FALSE(picture->wet.holds_paint);
    EXPECT_EQ(pixel(picture->wet.plane, 0, 0), 0u);

    // Adds an annotation and an undo step again, since the last call cleared the undo list.
    dress();
    EXPECT_TRUE(resize_current_picture(1000, 500, false));
    EXPECT_TRUE(list_is_empty(picture->objects) && picture->annotations.empty() && picture->history.undo.empty());
    EXPECT_EQ(pixel(picture->wet.plane, 499, 999), 0u) << "the wet layer grew too";
    EXPECT_EQ(picture->masks.list.size(), 1u);
}
