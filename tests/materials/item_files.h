#pragma once
#include "materials/records/item_pictures.h"
#include "materials/records/library_items.h"
#include "picture/document/object_list.h"

#include "support/whole_program.h"

#include <fstream>

namespace canvora {

// Libraries of floaters, patterns and nozzles in the user's data folder, and pictures to put into them.
struct ItemFiles : WholeProgram {
    static FileSpec spec_of(const std::string& name) { return path_to_spec(user_data_folder() + name); }

    // Every pixel tells its place.
    static uint32_t color_at(int x, int y, uint32_t red = 0) { return red << 16 | uint32_t(y & 255) << 8 | uint32_t(x & 255); }
    static Owned<Picture> numbered_picture(int height, int width, uint32_t red = 0)
    {
        Owned<Picture> picture = new_picture(height, width);
        picture->bounds = whole_picture(*picture);
        std::vector<uint32_t> row(static_cast<size_t>(width));
        for (int y = 0; y < height; ++y) {
            for (int x = 0; x < width; ++x)
                row[size_t(x)] = color_at(x, y, red);
            EXPECT_TRUE(write_tiled_row(picture->image, y, 0, row));
        }
        return picture;
    }

    // Two squares of 10; the second lies 30 to the right of the first and 20 below it.
    static Owned<Group> two_squares()
    {
        Owned<Group> group(new Group);
        for (const int i : {0, 1}) {
            Owned<Picture> square = numbered_picture(10, 10, uint32_t(i + 1));
            square->bounds = make_rect(5 + 20 * i, 7 + 30 * i, 15 + 20 * i, 17 + 30 * i);
            append_object(*group, std::move(square));
        }
        compute_group_bounds(*group);
        return group;
    }

    static std::vector<uint8_t> bytes_of(const FileSpec& file)
    {
        std::ifstream in(file_path(file), std::ios::binary);
        return {std::istreambuf_iterator<char>(in), {}};
    }

    static void answer_name(std::string name, int field = 3)
    {
        answer_dialog([name, field](Dialog* dialog) {
            mtb_set_dialog_item_text(dialog, field, name);
            return 1;
        });
    }
};

}  // namespace canvora
