#include "brush/looks/look_library.h"
#include "brush/nozzles/nozzle.h"
#include "foundation/files/program_files.h"
#include "materials/records/item_pictures.h"
#include "materials/records/library_items.h"
#include "picture/compositing/sampling.h"

#include "support/whole_program.h"

#include <set>

using namespace canvora;
using ShippedImages = WholeProgram;

static std::shared_ptr<AttrFile> shipped(const char* name, uint32_t type)
{
    return open_item_file(path_to_spec(program_folder() + name), type);
}

static int green_of(uint32_t pixel) { return int(pixel >> 8 & 255); }

// How much a row differs from the one above it, or a column from the one to its left.
static int step_before(const Picture& pattern, bool row, int index)
{
    int sum = 0;
    for (int i = 0; i < (row ? pattern.width : pattern.height); ++i) {
        const auto at = [&](int line) {
            return green_of(row ? get_picture_pixel(pattern, i, line) : get_picture_pixel(pattern, line, i));
        };
        sum += std::abs(at(index) - at(index - 1));
    }
    return sum;
}

TEST_F(ShippedImages, PatternsChangeNoMoreAtTheirEdgesThanWithin)
{
    const auto file = shipped("Canvora.PTL", pattern_file_type);
    ASSERT_TRUE(file && !file->items.empty());
    EXPECT_EQ(file->items.front().name, "Bricks") << "they are listed as they are written";
    for (const AttrItem& item : file->items) {
        const Owned<Picture> pattern = read_item_image(*file, item.name);
        ASSERT_TRUE(pattern) << item.name;
        for (const bool rows : {true, false}) {
            const int count = rows ? pattern->height : pattern->width;
            int largest = 0;
            for (int i = 1; i < count; ++i)
                largest = std::max(largest, step_before(*pattern, rows, i));
            EXPECT_LE(step_before(*pattern, rows, count), largest * 11 / 10) << item.name << (rows ? ", rows" : ", columns");
        }
    }
}

TEST_F(ShippedImages, ElementsOfNozzlesDifferAndHaveAClearMarginInTheirOwnColor)
{
    const auto file = shipped("Canvora.NZL", nozzle_file_type);
    ASSERT_TRUE(file && !file->items.empty());
    for (const AttrItem& item : file->items) {
        SCOPED_TRACE(item.name);
        NozzleSettings settings;
        const Owned<Picture> picture = read_item_image(*file, item.name, &settings);
        ASSERT_TRUE(picture);
        const int side = settings.grid.element_width, columns = picture->width / side;
        std::vector<std::vector<uint32_t>> elements(size_t(settings.grid.counts[0] * settings.grid.counts[1]));
        int wrong_in_margin = 0;
        for (int y = 0; y < picture->height; ++y) {
            for (int x = 0; x < picture->width; ++x) {
                const uint32_t pixel =
                    elements[size_t(y / side * columns + x / side)].emplace_back(get_picture_pixel(*picture, x, y));
                const bool in_margin = (x + 4) % side < 8 || (y + 4) % side < 8;
                wrong_in_margin += in_margin && pixel <= 0xFF000000;        // not clear, or black
            }
        }
        EXPECT_EQ(wrong_in_margin, 0);
        EXPECT_EQ(std::set(elements.begin(), elements.end()).size(), elements.size());
    }
}

TEST_F(ShippedImages, StitchesOfTheLookSeamLieAlongTheStroke)
{
    for (const int rise : {0, 80, -80}) {
        new_document(240, 240);
        ASSERT_TRUE(select_brush_look_by_name("Seam"));
        ASSERT_TRUE(play("stroke_start\npnt x 40 y " + std::to_string(120 - rise) +
                         " time 0\npnt x 200 y " + std::to_string(120 + rise) + " time 60\nstroke_end"));
        int on_the_line = 0, beside_it = 0;
        const std::vector<uint32_t> painted = pixels();
        for (int i = 0; i < 240 * 240; ++i)
            if (green_of(painted[size_t(i)]) < 128)
                ++(std::abs(i / 240 - 120 - (i % 240 - 120) * rise / 80) <= 9 ? on_the_line : beside_it);
        EXPECT_GT(on_the_line, 200) << rise;
        EXPECT_EQ(beside_it, 0) << rise;
    }
}
