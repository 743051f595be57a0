#include "picture/tiles/tiled_buffer.h"
#include "picture/small_pool.h"

#include <cstring>
#include <random>

using namespace canvora;

namespace {

struct TiledBuffers : SmallPool {};

// A plane beside a plain array with the pixels that it should have.
template <typename Pixel>
struct CheckedPlane {
    static constexpr bool bytes = sizeof(Pixel) == 1;
    int width, height;
    TiledBuffer buffer;
    std::vector<Pixel> expected;

    CheckedPlane(int width, int height) : width(width), height(height), expected(size_t(width) * height)
    {
        EXPECT_TRUE(new_tiled_buffer(buffer, bytes ? (width + 3) / 4 : width, height));
    }

    Pixel* row(int y) { return &expected[size_t(y) * width]; }

    std::vector<Pixel> read_row(int y, int x, int count)
    {
        std::vector<Pixel> out(count, Pixel(0x55555555));
        if constexpr (bytes)
            read_plane_row(buffer, y, x, out);
        else
            read_tiled_row(buffer, y, x, out);
        return out;
    }

    // A run of noise, along a row or down a column. What could not be stored stays as it was.
    void write(std::mt19937& random, bool may_fail)
    {
        const auto below = [&](int limit) { return int(random() % limit); };
        const bool down = below(4) == 0;
        const int x = below(width), y = below(height);
        const int count = 1 + below(down ? height - y : width - x);
        const bool only_color = !bytes && !down && below(3) == 0;

        std::vector<uint32_t> pixels(count);
        for (uint32_t& pixel : pixels)
            pixel = random();
        bool stored;
        if constexpr (bytes) {
            stored = down ? write_plane_column_from_alpha(buffer, y, x, pixels)
                          : write_plane_row_from_alpha(buffer, y, x, pixels);
        } else if (only_color) {
            stored = write_tiled_row_keep_alpha(buffer, y, x, pixels);
        } else {
            stored = down ? write_tiled_column(buffer, y, x, pixels) : write_tiled_row(buffer, y, x, pixels);
        }
        EXPECT_TRUE(stored || may_fail);

        for (int i = 0; i < count; ++i) {
            const int px = down ? x : x + i, py = down ? y + i : y;
            Pixel& pixel = row(py)[px];
            const Pixel changed = Pixel(bytes ? pixels[i] >> 24
                                        : only_color ? (pixel & 0xFF000000) | (pixels[i] & 0xFFFFFF) : pixels[i]);
            if (stored) {
                pixel = changed;
                continue;
            }
            // Some tiles took their part, others refused it.
            const int keep_reads = std::exchange(SmallPool::failing_reads, 0);
            const Pixel now = read_row(py, px, 1)[0];
            SmallPool::failing_reads = keep_reads;
            EXPECT_TRUE(now == pixel || now == changed);
            pixel = now;
        }
    }

    void check()
    {
        for (int y = 0; y < height; ++y) {
            const std::vector<Pixel> pixels = read_row(y, 0, width);
            ASSERT_EQ(std::memcmp(pixels.data(), row(y), width * sizeof(Pixel)), 0) << "row " << y;
        }
    }

    void clear()
    {
        clear_tiled_buffer(buffer);
        std::fill(expected.begin(), expected.end(), 0);
    }
};

TEST_F(TiledBuffers, NeverLoseAPixel)
{
    const struct { const char* what; int tiles, failing_writes, failing_reads; } cases[] = {
        {"all in memory",        100, 0,   0},
        {"few tiles",            8,   0,   0},
        {"a bad disk",           14,  30,  0},
        {"nothing gets written", 20,  100, 0},
        {"reads fail",           10,  0,   30},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        start_pool(c.tiles);
        std::mt19937 random(1);
        {
            CheckedPlane<uint32_t> image(500, 370), layer(130, 250);
            CheckedPlane<uint8_t> mask(1100, 250);
            failing_writes = c.failing_writes;
            failing_reads = c.failing_reads;
            for (int step = 0; step < 1500; ++step) {
                image.write(random, c.failing_reads > 0);
                layer.write(random, c.failing_reads > 0);
                mask.write(random, c.failing_reads > 0);
                switch (random() % 50) {
                case 0: layer.clear(); break;
                case 1: flush_tiled_buffer(image.buffer); break;
                case 2: release_tiles_for_bytes(200'000); break;
                case 3: case 4: write_oldest_dirty_tile(); break;
                case 5: {
                    CheckedPlane<uint32_t> other(130, 250);
                    other.write(random, c.failing_reads > 0);
                    std::swap(other.buffer, layer.buffer);
                    layer.expected = other.expected;
                    break;
                }
                default: break;
                }
            }
            EXPECT_EQ(disk_error_pending, c.failing_writes + c.failing_reads > 0);
            failing_writes = failing_reads = 0;
            image.check();
            layer.check();
            mask.check();
        }
        EXPECT_EQ(count_free_tiles(), tiles_in_pool);
        disk_error_pending = false;
    }
}

TEST_F(TiledBuffers, HoldTheLargestPicture)
{
    swap_file_calls.reserve = [](int, off_t, off_t) { return 0; };      // 4 GB, of which little is written
    constexpr int side = 32'767;
    TiledBuffer image;
    ASSERT_TRUE(new_tiled_buffer(image, side, side));
    EXPECT_EQ(count_virtual_tiles(), 274 * 274);
    for (uint32_t y = 0; y < 30; ++y)
        write_tiled_row(image, side - 1 - y * 1000, side - 2, {{y, ~y}});
    for (uint32_t y = 0; y < 30; ++y) {
        std::vector<uint32_t> pixels(3);
        read_tiled_row(image, side - 1 - y * 1000, side - 3, pixels);
        EXPECT_EQ(pixels, (std::vector<uint32_t>{0, y, ~y}));
    }
}

}  // namespace
