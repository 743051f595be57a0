/*
 * Writes cursor resources by hand, one of them a byte short, and checks how they are decoded,
 * refused and kept after their file is closed.
 */
#include "platform/base/bytes.h"
#include "platform/files/resources.h"
#include "platform/windows/cursors.h"

#include <cstdlib>
#include <gtest/gtest.h>

using namespace canvora;

TEST(Cursors, AreReadOnceAndNeverCutShort)
{
    ByteWriter mono, color;
    // Sixteen rows of image, then sixteen of mask. The first mask row has i = 16 and so becomes
    // 0xE010.
    for (int i = 0; i < 32; ++i)
        write_u16(mono, uint16_t(i < 16 ? 0x4000 : 0xE000 + i));
    for (int i = 0; i < 256; ++i)
        write_u32(color, 0xFF000000 + uint32_t(i));
    for (ByteWriter* cursor : {&mono, &color}) {
        // The hot spot is row 3, column 20. Columns end at 15, so it is moved to 15.
        write_i16(*cursor, 3);              // row first
        write_i16(*cursor, 20);             // outside the cursor
    }
    const std::string path = std::string(getenv("HOME")) + "/cursors.rsr";
    ASSERT_TRUE(mtb_create_res_file(path));
    const ResFile file = mtb_open_res_file(path, true);
    // 67 of the 68 bytes: a cursor that is cut short gives null, like the missing 902.
    mtb_add_resource(std::vector(mono.bytes.begin(), mono.bytes.end() - 1), type_code("CURS"), 900, "");
    mtb_add_resource(mono.bytes, type_code("CURS"), 901, "");
    mtb_add_resource(color.bytes, type_code("crsr"), 901, "");

    EXPECT_EQ(get_cursor(900), nullptr);
    EXPECT_EQ(get_cursor(902), nullptr);
    const Cursor* cursor = get_cursor(901);
    ASSERT_TRUE(cursor);
    EXPECT_EQ(cursor->data[15], 0x4000);
    EXPECT_EQ(cursor->mask[0], 0xE010);
    EXPECT_EQ(cursor->hot_spot, (Point{3, 15}));
    ColorCursor* painted = mtb_get_color_cursor(901);
    ASSERT_TRUE(painted);
    EXPECT_EQ(painted->pixels[255], 0xFF0000FF);
    mtb_close_res_file(file);
    EXPECT_EQ(get_cursor(901), cursor);     // stays when its file has gone
    EXPECT_EQ(mtb_get_color_cursor(901), painted);
}
