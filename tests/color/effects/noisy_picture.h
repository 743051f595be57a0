/*
 * Gives the effect tests documents filled by a formula and ways to compare the result.
 * new_picture_of writes the rows and empties the recorder, select_softly can then lay a graded
 * selection over them, and a test plays its script before expect_colors or result_of looks at the
 * current picture.
 */
#pragma once
#include "selection/selected_picture.h"

namespace canvora {

// A document of several tiles whose neighboring pixels have nothing in common.
struct NoisyPicture : SelectedPicture {
    static constexpr int width = 250, height = 130;

    // Depends only on the coordinates, so expected colors can be computed after the document has
    // changed. Unsigned overflow does the mixing, and the final shift leaves 24 bits with a top
    // byte of 0.
    static uint32_t noise_at(int x, int y)
    {
        const uint32_t mixed = uint32_t(x * 7919 + y * 104729 + 1) * 2654435761u;
        return (mixed ^ mixed >> 13) * 40503u >> 8;
    }
    static int channel(uint32_t color, int index) { return color >> 8 * index & 255; }

    template <class ColorAt> static Picture& new_picture_of(ColorAt color, int columns = width, int rows = height)
    {
        Picture& document = new_document(columns, rows);
        std::vector<uint32_t> row(size_t(columns), 0);
        for (int y = 0; y < rows; ++y) {
            // A top byte of 255 means that the pixel is not selected.
            for (int x = 0; x < columns; ++x)
                row[size_t(x)] = 0xFF000000 | color(x, y);
            write_tiled_row(document.image, y, 0, row);
        }
        take_recorded();
        return document;
    }
    static Picture& new_noisy_document() { return new_picture_of(noise_at); }

    // Selects the left part in full, then less and less from x = 100 on, and nothing from x = 185 on.
    static void select_softly(Picture& document)
    {
        // change_row may hand over the row in pieces, so the column is first + i. At x = 110 the
        // byte is 30, at 185 it is 255.
        for (int y = 0; y < document.height; ++y) {
            change_row(document.image, y, 0, document.width, [](uint32_t* pixels, int first, int count) {
                for (int i = 0; i < count; ++i)
                    pixels[i] = uint32_t(std::clamp((first + i - 100) * 3, 0, 255)) << 24 | (pixels[i] & 0xFFFFFF);
            });
        }
        // The mask bytes were written directly, so the selection's flags and bounds have to be set
        // by hand.
        document.selection.pixel_selection = document.selection.marquee_shown = true;
        document.selection.selection_bounds = whole_picture(document);
    }

    template <class ColorAt> static void expect_colors(ColorAt expected)
    {
        for (int y = 0; y < current_picture->height; ++y) {
            // A failed ASSERT leaves only this function, and the calling test goes on.
            for (int x = 0; x < current_picture->width; ++x)
                ASSERT_EQ(stored(*current_picture, x, y) & 0xFFFFFF, uint32_t(expected(x, y))) << x << ", " << y;
        }
    }

    // What a script makes of one color.
    static uint32_t result_of(uint32_t color, const std::string& script)
    {
        new_picture_of([&](int, int) { return color; }, 8, 8);
        EXPECT_TRUE(play(script)) << script;
        return pixel(3, 3);
    }
};

}  // namespace canvora
