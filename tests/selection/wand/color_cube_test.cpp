#include "selection/wand/color_cube.h"

#include <gtest/gtest.h>

#include <random>

namespace canvora {

static SoftCube soft_cube_of(uint32_t color, int tolerance, int feather = 0)
{
    ColorCube cube;
    add_color_to_cube(cube, color);
    dilate_color_cube(cube, tolerance);
    return build_soft_cube(cube, feather);
}

TEST(ColorCube, ToleranceCountsCellsAndRedWrapsAround)
{
    const struct { uint32_t picked; int tolerance; uint32_t color; bool held; } cases[] = {
        {0x808080, 0, 0x838387, true},  {0x808080, 0, 0x848080, false}, {0x808080, 1, 0x877C80, true},
        {0x808080, 1, 0x808088, false}, {0x808080, 2, 0x808088, true},  {0xFF0000, 2, 0x070000, true},
        {0xFF0000, 2, 0x080000, false}, {0x00FFFF, 2, 0x0000FF, false}, {0x00FFFF, 2, 0x00FF00, false},
    };
    for (const auto& c : cases)
        EXPECT_EQ(color_in_soft_cube(soft_cube_of(c.picked, c.tolerance), c.color), c.held)
            << std::hex << c.picked << ' ' << c.color;
}

TEST(ColorCube, FeatherFallsByCellsAndIsInterpolatedBetweenThem)
{
    const SoftCube cube = soft_cube_of(0x808080, 0, 195);       // 60 for each cell
    EXPECT_EQ(sample_soft_cube(cube, 0x808080), 0);
    EXPECT_EQ(sample_soft_cube(cube, 0x828080), 30);
    EXPECT_EQ(sample_soft_cube(cube, 0x847C88), 180);
    EXPECT_EQ(sample_soft_cube(cube, 0x80808A), 75);
    EXPECT_EQ(sample_soft_cube(cube, 0xFFFFFF), 255);
}

TEST(ColorCube, PacksIntoRunsOrPlainBytesAndRefusesDamage)
{
    using Bytes = std::vector<uint8_t>;
    ColorCube cube;
    EXPECT_EQ(pack_color_cube_cells(cube), (Bytes{0x00, 0x40, 0}));
    add_color_to_cube(cube, 0x240410);      // red byte 1, green 1, blue 2: at 2048 + 32 + 2
    EXPECT_EQ(pack_color_cube_cells(cube), (Bytes{0x22, 0x08, 1, 0x40, 0xDD, 0x37, 0}));
    std::mt19937 random(1);
    for (const int more_colors : {10, 3000, 300'000}) {
        for (int i = 0; i < more_colors; ++i)
            add_color_to_cube(cube, uint32_t(random()));
        EXPECT_EQ(unpack_color_cube_cells(pack_color_cube_cells(cube)), cube);
    }
    EXPECT_EQ(pack_color_cube_cells(cube).size(), 16384u);
    for (const Bytes& damaged : {Bytes{0x00, 0x40, 1, 7}, Bytes{0, 0, 2, 7}, Bytes{0, 0}})
        EXPECT_FALSE(unpack_color_cube_cells(damaged));
}

}  // namespace canvora
