#include "picture/document/picture.h"
#include "picture/pixels/color_math.h"
#include "picture/small_pool.h"
#include "picture/undo/blend_by_alpha.h"
#include "picture/undo/picture_rows.h"
#include "picture/undo/undo.h"

using namespace canvora;

namespace {

struct PictureRows : SmallPool {};

using Pixels = std::vector<uint32_t>;

Pixels read(const TiledBuffer& plane, int row, int column, int count)
{
    Pixels pixels(count);
    read_tiled_row(plane, row, column, pixels);
    return pixels;
}

TEST_F(PictureRows, GoThroughTheMask)
{
    const Owned<Picture> picture = new_picture(200, 200);
    const Pixels before = {0x00102030, 0xFF102030, 0x80102030}, change = {0x77FFFFFF, 0x77FFFFFF, 0x77FFFFFF};
    for (const bool mask_on : {false, true}) {
        for (const bool down : {false, true}) {
            picture->selection = {};
            picture->selection.marquee_shown = mask_on;
            picture->selection.selection_bounds = whole_picture(*picture);
            // Across the border of two tiles.
            const auto write = down ? write_tiled_column : write_tiled_row;
            const auto write_masked = down ? write_picture_column_masked : write_picture_row_masked;
            write(picture->image, 119, 119, before);
            EXPECT_TRUE(write_masked(*picture, 119, 119, change));
            Pixels after(3);
            (down ? read_tiled_column : read_tiled_row)(picture->image, 119, 119, after);
            EXPECT_EQ(after[0] >> 24, 0u);
            EXPECT_NEAR(after[0] & 255, 255, 1);
            EXPECT_EQ(after[1], mask_on ? 0xFF102030 : 0xFFFFFFFF);
            EXPECT_EQ(after[2] >> 24, 0x80u);
            EXPECT_NEAR(after[2] & 255, mask_on ? 0x30 + (0xFF - 0x30) * 127 / 255 : 255, 1);
        }
    }
}

TEST_F(PictureRows, BlendByTheAlphaOfEitherRow)
{
    for (const bool four_lanes : {false, true}) {
        fast_blending = four_lanes;
        Pixels row(600, 0xFF000000), changed(600, 0x00FFFFFF);
        blend_row_by_alpha(row.data(), changed.data(), 600, AlphaOf::destination);
        EXPECT_EQ(row, Pixels(600, 0xFF000000));
        blend_row_by_alpha(row.data(), changed.data(), 600, AlphaOf::source);
        for (const uint32_t pixel : row)
            ASSERT_TRUE(pixel == 0x00FFFFFF || pixel == 0x00FEFEFE) << std::hex << pixel;
    }
    fast_blending = false;
}

TEST_F(PictureRows, RememberTheRowBeforeTheStep)
{
    const Owned<Picture> picture = new_document_picture(10, 300, {});
    const Pixels old(300, 1), changed(140, 2);
    write_tiled_row(picture->image, 5, 0, old);
    UndoRecord* record = new_image_undo_record(*picture, false, 1);
    ASSERT_TRUE(record);
    EXPECT_TRUE(write_tiled_row_with_undo(record, picture->image, 5, 100, changed));
    EXPECT_TRUE(write_tiled_row_with_undo(record, picture->image, 5, 120, {{3}}));
    EXPECT_EQ(read(picture->image, 5, 119, 2), (Pixels{2, 3}));
    Pixels before(300);
    read_row_before_change(*picture, 5, 0, before);
    EXPECT_EQ(before, old);

    // Where the step has not been, the picture itself is asked.
    EXPECT_EQ(&buffer_before_change(*picture, 1, 0), &record->saved_tiles);
    EXPECT_EQ(&buffer_before_change(*picture, 2, 0), &picture->image);

    const Owned<Picture> floater = new_picture(10, 10);
    current_picture = picture.get();
    record = new_floater_undo_record(*picture, floater.get(), false, 1);
    EXPECT_TRUE(write_tiled_row_with_undo(record, floater->image, 0, 0, {{3}}));
    EXPECT_EQ(&buffer_before_change(*floater, 0, 0), &record->saved_tiles);
}

}  // namespace
