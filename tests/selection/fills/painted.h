#pragma once
#include "support/whole_program.h"

#include "color/active_colors.h"
#include "picture/compositing/sampling.h"

namespace canvora {

// Documents whose pixels a test sets and reads with their top bytes.
struct Painted : WholeProgram {
    static Picture& paint(int width, int height, const std::function<uint32_t(int x, int y)>& pixel_at)
    {
        Picture& document = new_document(width, height);
        std::vector<uint32_t> row(width);
        for (int y = 0; y < height; ++y) {
            for (int x = 0; x < width; ++x)
                row[x] = pixel_at(x, y);
            write_tiled_row(document.image, y, 0, row);
        }
        return document;
    }
    static uint32_t word(int x, int y) { return get_picture_pixel(*current_picture, x, y); }
    static std::vector<uint32_t> words()
    {
        const int width = current_picture->width;
        std::vector<uint32_t> all(size_t(width) * current_picture->height);
        for (int y = 0; y < current_picture->height; ++y)
            read_tiled_row(current_picture->image, y, 0, std::span(all).subspan(size_t(y) * width, width));
        return all;
    }
    static void use_color(uint32_t rgb) { set_color(ColorSide::current, rgb); }
};

}  // namespace canvora
