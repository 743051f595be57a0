#pragma once
#include "picture/document/object_list.h"
#include "support/whole_program.h"

namespace canvora {

// The whole program with a document in which every pixel has a color of its own.
struct SelectedPicture : WholeProgram {
    static uint32_t color_at(int x, int y) { return uint32_t(x & 255) << 16 | uint32_t(y & 255) << 8 | 0x40; }

    static Picture& new_colored_document(int width = 200, int height = 150)
    {
        Picture& document = new_document(width, height);
        for (int y = 0; y < height; ++y) {
            std::vector<uint32_t> row(size_t(width), 0);
            for (int x = 0; x < width; ++x)
                row[size_t(x)] = 0xFF000000 | color_at(x, y);
            write_tiled_row(document.image, y, 0, row);
        }
        take_recorded();
        return document;
    }

    static uint32_t stored(const Picture& picture, int x, int y)
    {
        uint32_t value = 0;
        read_tiled_row(picture.image, y, x, {&value, 1});
        return value;
    }
    static int top_byte(const Picture& picture, int x, int y) { return int(stored(picture, x, y) >> 24); }
    static int byte_of(const MaskPlane& mask, int x, int y)
    {
        uint8_t value = 0;
        read_plane_row(mask.plane, y, x, {&value, 1});
        return value;
    }

    // All four bytes of every pixel, the stored masks, and the same of each floater with its place.
    static std::vector<uint32_t> contents(Picture& picture = *current_picture)
    {
        std::vector<uint32_t> all;
        for (int y = 0; y < picture.height; ++y) {
            for (int x = 0; x < picture.width; ++x) {
                all.push_back(stored(picture, x, y));
                for (const MaskPlane& mask : picture.masks.planes)
                    all.push_back(uint32_t(byte_of(mask, x, y)));
            }
        }
        for_each_cruiser_in(picture, [&](Cruiser& object) {
            if (Picture* floater = image_of(&object)) {
                const std::vector<uint32_t> own = contents(*floater);
                all.insert(all.end(), own.begin(), own.end());
            }
            all.insert(all.end(), {uint32_t(object.bounds.left), uint32_t(object.bounds.top)});
        });
        return all;
    }

    // Plays what was recorded since new_colored_document into another such document.
    static void expect_same_replay()
    {
        const std::string script = take_recorded();
        const std::vector<uint32_t> by_hand = contents();
        new_colored_document(current_picture->width, current_picture->height);
        EXPECT_TRUE(play(script)) << script;
        EXPECT_TRUE(contents() == by_hand) << script;
    }

    // `change` is one step: it marks the document, Undo takes it back and Redo repeats it.
    static void expect_one_step(const std::function<void()>& change)
    {
        const std::vector<uint32_t> before = contents();
        current_picture->changed = false;
        change();
        const std::vector<uint32_t> after = contents();
        EXPECT_TRUE(current_picture->changed);
        EXPECT_FALSE(after == before);
        run("Undo");
        EXPECT_TRUE(contents() == before);
        run("Redo");
        EXPECT_TRUE(contents() == after);
    }
};

}  // namespace canvora
