/*
 * Checks how single pixels are read from a picture: beyond its edges under each tiling mode,
 * between pixels by bilinear blending, as an average of five, and through the objects lying on it.
 * Pictures whose pixels encode their own position let a wrong coordinate be read off the result.
 * The blending test instead uses random pixels and compares with the formulas written out plainly.
 * fast_blending and shape_hooks are shared by the whole program and are put back after use.
 */
#include "picture/compositing/object_drawing.h"
#include "picture/compositing/sampling.h"
#include "picture/document/object_list.h"
#include "picture/feature_hooks.h"
#include "picture/pixels/color_math.h"
#include "picture/small_pool.h"

#include <random>

using namespace canvora;

namespace {

struct Sampling : SmallPool {
    // Pixel (x, y) is y * 1000 + x.
    static Owned<Picture> numbered(int height, int width)
    {
        Owned<Picture> picture = new_picture(height, width);
        std::vector<uint32_t> row(width);
        for (int y = 0; y < height; ++y) {
            for (int x = 0; x < width; ++x)
                row[x] = y * 1000 + x;
            write_tiled_row(picture->image, y, 0, row);
        }
        return picture;
    }

    void TearDown() override
    {
        // The blending test ends with this switched on, as its last step is 7999 and 7999 / 4 is
        // odd.
        fast_blending = false;
        SmallPool::TearDown();
    }
};

TEST_F(Sampling, ContinuesBeyondTheEdges)
{
    const Owned<Picture> picture = numbered(130, 200);
    // Mode 0 holds to the nearest edge and mode 1 repeats the picture. Mode 2 also shifts the
    // column by 10 for each picture height passed: 195, 261 is two heights down, so column 175,
    // row 1. Mode 3 shifts the row by 10 for each width instead: 401, 125 becomes column 1, row
    // 105.
    const struct { int mode, x, y; uint32_t pixel; } cases[] = {
        {0, -5, -5, 0},        {0, 203, 0, 199},       {0, 7, 999, 129007},
        {1, 200, 130, 0},      {1, -1, -1, 129199},    {1, -201, 261, 1199},
        {2, 5, 130, 195},      {2, 5, -1, 129015},     {2, 195, 261, 1175},    {2, -1, 5, 5199},
        {3, 200, 5, 125000},   {3, -1, 5, 15199},      {3, 401, 125, 105001},  {3, 7, -1, 129007},
    };
    for (const auto& c : cases) {
        picture->tiling = {c.mode > 0, TilingMode(c.mode), 10};
        EXPECT_EQ(get_picture_pixel(*picture, c.x, c.y), c.pixel) << c.mode << ": " << c.x << ", " << c.y;
    }
}

// By the plain formulas, from the four pixels around the point.
uint32_t sampled(const Picture& picture, int64_t x, int64_t y, bool fine, int channel)
{
    // Coordinates refer to pixel centers, so half a pixel comes off before splitting into whole
    // and fraction.
    x -= 0x8000, y -= 0x8000;
    if (!picture.tiling.on) {
        // The upper limit is one unit short of the last pixel, so that the right-hand neighbor
        // still exists. At width 130 the whole part is at most 128 and its neighbor 129. At width
        // 1 the limit would be -1, so it is raised to 0.
        x = std::clamp<int64_t>(x, 0, std::max(picture.width * 65536 - 65537, 0));
        y = std::clamp<int64_t>(y, 0, std::max(picture.height * 65536 - 65537, 0));
    }
    // The fractions have 15 bits, so 0x4000 is halfway.
    const int fx = x >> 1 & 0x7FFF, fy = y >> 1 & 0x7FFF;
    int columns[2];
    for (const int i : {0, 1}) {
        const int a = get_picture_pixel(picture, int(x >> 16) + i, int(y >> 16)) >> 8 * channel & 255;
        const int b = get_picture_pixel(picture, int(x >> 16) + i, int(y >> 16) + 1) >> 8 * channel & 255;
        // Blends down both columns first. The fast form keeps extra low bits here and drops them
        // at the end: with a = 100, b = 200 and fy halfway, 3200 + 6400 = 9600, which is 150 times
        // 64. The fine form ends in sixteenths of a level in both branches.
        if (fast_blending)
            columns[i] = fine ? ((b - a) * 64 * fy >> 16) + a * 32 : ((b - a) * 128 * fy >> 16) + a * 64;
        else
            columns[i] = fine ? a * 16 + ((b - a) * fy >> 11) : a + ((b - a) * 2 * fy >> 16);
    }
    const int difference = columns[1] - columns[0];
    if (fast_blending)
        return ((difference * fx >> 16) + (columns[0] >> 1)) >> (fine ? 0 : 5);
    return columns[0] + (fine ? difference * fx >> 15 : difference * 2 * fx >> 16);
}

TEST_F(Sampling, BlendsTheFourPixelsAround)
{
    std::mt19937 random(4);
    // The sizes of one pixel in a direction are where a neighbor could fall outside and the
    // clamping limit reaches 0.
    for (const auto& [height, width] : {std::pair{250, 130}, {1, 1}, {1, 300}, {121, 1}}) {
        const Owned<Picture> picture = new_picture(height, width);
        std::vector<uint32_t> row(width);
        for (int y = 0; y < height; ++y) {
            for (uint32_t& pixel : row)
                pixel = random();
            write_tiled_row(picture->image, y, 0, row);
        }
        for (int step = 0; step < 8000; ++step) {
            // The mode changes with each step and the kind of blending every fourth, so eight
            // steps go through all pairs.
            picture->tiling = {step % 4 > 0, TilingMode(step % 4), 7};
            fast_blending = step / 4 % 2;
            // Also far outside, and often on the border between two tiles.
            const Fixed x = int(random() % (3 * width << 16)) - (width << 16);
            // Every third point lies in row 120. Less half a pixel that is 119.5 to 120.5, so
            // about half of them blend rows 119 and 120.
            const Fixed y = step % 3 ? int(random() % (3 * height << 16)) - (height << 16) : (120 << 16) + int(random() % 65536);
            const uint32_t pixel = sample_picture_bilinear(*picture, x, y);
            const FinePixel fine = sample_picture_bilinear_fine_alpha(*picture, x, y);
            for (int channel = 0; channel < 4; ++channel) {
                // The plain sample leaves its top byte 0, while the fine one blends that channel
                // too.
                ASSERT_EQ(pixel >> 8 * channel & 255, channel == 3 ? 0 : sampled(*picture, x, y, false, channel));
                ASSERT_EQ(uint32_t(fine[channel]), sampled(*picture, x, y, true, channel));
            }
        }
        picture->tiling.on = false;
        const uint32_t first = get_picture_pixel(*picture, 0, 0);
        // 0x8000 is the exact center of the first pixel, so nothing is blended in, even where the
        // picture is one pixel wide.
        EXPECT_EQ(sample_picture_bilinear_clamped(*picture, 0x8000, 0x8000), first);
    }
}

TEST_F(Sampling, AveragesFivePixels)
{
    const Owned<Picture> picture = numbered(100, 100);
    const auto put = [&](int x, int y, uint32_t pixel) { write_tiled_row(picture->image, y, x, {{pixel}}); };
    // The center and four points two pixels away, which is half the radius of 4.
    put(50, 50, 0x01000000);
    put(48, 50, 0x000000FF);
    put(52, 50, 0x00000000);
    put(50, 48, 0x0000FF00);
    put(50, 52, 0x02FF0002);
    bool is_painted = false;
    const auto average = [&](double radius) {
        return average_picture_pixels(*picture, 50, 50, Fixed(radius * 65536), is_painted);
    };
    EXPECT_EQ(average(1.0), 0x01000000u);
    // Sums are divided by five and rounded up: red and green are 255 / 5 = 0x33, while blue is 255
    // + 2 = 257, giving 0x34.
    EXPECT_EQ(average(4.0), 0x00333334u);

    is_painted = true;
    picture->selection = {};
    picture->selection.marquee_shown = true;
    // From here the top byte of a pixel decides whether it counts. With outside, those with a
    // nonzero one do; with inside, the five pixels count again once their top bytes are all 0.
    picture->selection.mask_mode = MaskMode::outside;
    picture->selection.selection_bounds = whole_picture(*picture);
    EXPECT_EQ(average(4.0), 0x00800001u);       // the two with a top byte
    put(50, 50, 0x00000010);
    put(50, 52, 0x00FF0002);
    EXPECT_EQ(average(4.0), 0x00000010u);       // none: the center alone
    picture->selection.mask_mode = MaskMode::inside;
    EXPECT_EQ(average(4.0), 0x00333337u);
}

TEST_F(Sampling, LaysVisibleObjectsOverThePicture)
{
    const Owned<Picture> document = numbered(50, 50);
    // All ones mean that no object covers the point.
    EXPECT_EQ(get_floaters_pixel(*document, 12, 13), 0xFFFFFFFFu);

    Owned<Picture> floater = numbered(10, 10);
    floater->bounds = {10, 10, 20, 20};
    Picture& object = *floater;
    append_object(*document, std::move(floater));
    // The floater starts at 10, 10, so this is its pixel 2, 3. Its right edge at 20 is already
    // outside, so the canvas shows there.
    EXPECT_EQ(get_composite_pixel(*document, 12, 13) & 0xFFFFFF, 3002u);
    EXPECT_EQ(get_composite_pixel(*document, 20, 13) & 0xFFFFFF, 13020u);
    EXPECT_EQ(get_floaters_pixel(*document, 12, 13) & 0xFFFFFF, 3002u);
    object.flags |= object_hidden;
    EXPECT_EQ(get_composite_pixel(*document, 12, 13), 13012u);

    // A shape whose fill covers its left half.
    DrawnShape shape;
    shape.bounds = {0, 0, 10, 10};
    shape.flags = shape_filled;
    shape.fill_color = 0x123456;
    // The hook gets the point in 16.16 fixed point, so pixel 4 is inside the fill and pixel 5 is
    // not.
    shape_hooks.contains = [](auto&, ShapePart part, FixedPoint point) {
        return part == ShapePart::fill && point.x < 5 << 16;
    };
    list_insert_after(*document->objects.prev, shape);
    EXPECT_EQ(get_floaters_pixel(*document, 4, 3), 0x123456u);
    EXPECT_EQ(get_floaters_pixel(*document, 5, 3), 0xFFFFFFFFu);
    EXPECT_NEAR(get_composite_pixel(*document, 4, 3) & 0xFF, 0x56, 1);
    shape.fill_opacity = 0;
    EXPECT_EQ(get_composite_pixel(*document, 4, 3), 3004u);
    // The shape lives on the stack and the list merely links to it, so it has to leave the list
    // before the test ends.
    list_unlink(shape);
    shape_hooks = {};
}

}  // namespace
