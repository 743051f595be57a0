#include "selection/outlines/feather.h"

#include "picture/document/picture.h"
#include "selection/outlines/byte_rows.h"

#include <gtest/gtest.h>

#include <random>

namespace canvora {

using Bytes = std::vector<std::vector<uint8_t>>;

// One pass, pixel by pixel: the mean of a line of 2 radius + 1 pixels, rounded down.
static void plain_pass(Bytes& bytes, Rect rect, int dx, int dy, int radius)
{
    const Bytes before = bytes;
    const int height = int(bytes.size()), width = int(bytes[0].size());
    mtb_intersect_rect(rect, make_rect(0, 0, height, width), rect);
    for (int y = rect.top; y < rect.bottom; ++y) {
        for (int x = rect.left; x < rect.right; ++x) {
            int sum = 0;
            for (int i = -radius; i <= radius; ++i)
                sum += before[std::clamp(y + i * dy, 0, height - 1)][std::clamp(x + i * dx, 0, width - 1)];
            bytes[y][x] = uint8_t(sum / (2 * radius + 1));
        }
    }
}

TEST(Feather, EqualsPlainBoxBlursOnPlanesAndTopBytes)
{
    ASSERT_TRUE(tiles_in_pool > 0 || init_tile_pool(false));
    constexpr int height = 130, width = 250;
    const struct { double amount; int distance, radius, blurs; Rect rect; } cases[] = {
        {0.9, 0, 0, 1, {20, 20, 60, 60}},   {2.9, 2, 2, 1, {20, 100, 125, 130}}, {3, 3, 2, 2, {0, 0, 40, 40}},
        {10, 10, 7, 2, {50, 110, 70, 140}}, {50, 50, 35, 2, {0, 0, height, width}}, {500, 127, 90, 2, {5, 5, 6, 6}},
    };
    std::mt19937 random(1);
    for (const auto& c : cases) {
        for (const bool top_bytes : {false, true}) {
            SCOPED_TRACE(testing::Message() << c.amount << (top_bytes ? " top bytes" : " plane"));
            const Owned<Picture> picture = new_picture(height, width);
            fill_all_tiles(*picture, 0x123456);
            const BytePlane plane = bytes_of(*picture, top_bytes ? nullptr : new_mask_plane(*picture, *picture, "a"));
            Bytes expected(height, std::vector<uint8_t>(width));
            for (int y = 0; y < height; ++y) {
                for (int x = 0; x < width; ++x)
                    expected[y][x] = x > 200 ? 255 : uint8_t(random());
                write_byte_row(plane, y, 0, expected[y]);
            }
            Rect rect = c.rect;
            mtb_inset_rect(rect, -c.distance, -c.distance);
            for (int blur = 0; blur < c.blurs; ++blur) {
                plain_pass(expected, rect, 1, 0, c.radius);
                mtb_inset_rect(rect, -c.radius, 0);
                plain_pass(expected, rect, 0, 1, c.radius);
                mtb_inset_rect(rect, 0, -c.radius);
            }
            mtb_intersect_rect(rect, whole_picture(*picture), rect);

            EXPECT_EQ(feather_selection_rect(plane, c.rect, Fixed(c.amount * fixed_one), false), rect);
            std::vector<uint8_t> row(width);
            for (int y = 0; y < height; ++y) {
                read_byte_row(plane, y, 0, row);
                ASSERT_EQ(row, expected[y]) << "row " << y;
            }
            EXPECT_EQ(load_tile(picture->image, 0, 0)->pixels[30 * tile_side + 30] & 0xFFFFFF, 0x123456u);
        }
    }
}

}  // namespace canvora
