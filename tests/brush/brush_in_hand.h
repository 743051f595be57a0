/*
 * Lets brush tests drive the whole program: the brush goes straight into global state, a stroke is
 * written as script text, and the source to clone has pixels that tell their own coordinates. A
 * typical test calls new_source, then use_brush, then plays the text from line.
 */
#pragma once
#include "brush/dabs/dab_set.h"
#include "brush/settings/brush_choice.h"
#include "picture/compositing/sampling.h"
#include "support/whole_program.h"

// The whole program, with a plain brush of the test's own.
struct BrushInHand : canvora::WholeProgram {
    using Pixels = std::vector<uint32_t>;

    // The reference is to the global brush, so a caller can change further settings before the
    // stroke.
    static canvora::BrushMethodSettings& use_brush(int method, int radius)
    {
        using namespace canvora;
        current_brush = {};
        current_brush.dab.min_size = current_brush.dab.max_size = radius * fixed_one;
        current_brush.dab.tip_profile = 6;
        current_brush.method.method = int16_t(method);
        current_brush.method.opacity = fixed_one;
        EXPECT_TRUE(build_dab_set(current_brush.dab));
        return current_brush.method;
    }

    // Writes steps + 1 points, 4 time units apart, with fractions cut off: from x 80 to 430 in 20
    // steps, the second point is at 97. Since steps is a divisor, it must not be 0.
    static std::string line(int x0, int y0, int x1, int y1, int steps = 1)
    {
        std::string text = "stroke_start\n";
        for (int i = 0; i <= steps; ++i)
            text += "pnt x " + std::to_string(x0 + (x1 - x0) * i / steps) + " y " + std::to_string(y0 + (y1 - y0) * i / steps) +
                    " time " + std::to_string(4 * i) + '\n';
        return text + "stroke_end\n";
    }

    // Top bytes too.
    template <class Pixel> static void fill(canvora::Picture& picture, Pixel pixel_at)
    {
        for (int y = 0; y < picture.height; ++y) {
            for (int x = 0; x < picture.width; ++x) {
                const uint32_t pixel = pixel_at(x, y);
                canvora::write_tiled_row(picture.image, y, x, {&pixel, 1});
            }
        }
    }

    // A clone source whose green is the row and whose blue is the column.
    static uint32_t at(int x, int y) { return uint32_t(y << 8 | x); }
    // In a source wider than 256, two places can share a color: at(256, 0) equals at(0, 1).
    static canvora::Picture& new_source(int width, int height)
    {
        canvora::Picture& source = new_document(width, height);
        fill(source, [](int x, int y) { return 0xFF000000 | at(x, y); });
        canvora::clone_source_picture = &source;
        return source;
    }
};
