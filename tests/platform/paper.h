/*
 * Gives drawing tests a bitmap in memory as the current port and reads the result back as colors
 * or as text. The map points into the pixels and the port to the map, so a Paper must stay where
 * it was made for as long as its port is in use.
 */
#pragma once
#include "platform/drawing/drawing.h"

#include <string>
#include <vector>

// A port of its own on white paper. Coordinates begin at 100, as in the middle of a picture.

namespace canvora {

struct Paper {
    Paper(int width, int height, int scale = 1, int pixel_size = 32)
        : pixels(size_t(width * height * scale * scale * pixel_size / 8), 0xFF)
    {
        map.pixels = pixels.data();
        map.row_bytes = width * scale * pixel_size / 8;
        map.pixel_size = pixel_size;
        map.scale = scale;
        map.bounds = make_rect(100, 100, 100 + height, 100 + width);
        port.map = &map;
        port.port_rect = map.bounds;
        // The top byte has to be 0, since at() returns the whole word and text() takes only
        // 0xFFFFFF for white.
        if (pixel_size == 32)
            std::fill_n(reinterpret_cast<uint32_t*>(map.pixels), pixels.size() / 4, 0xFFFFFF);
        mtb_set_port(&port);
    }

    // x and y count device pixels from 0, not port coordinates from 100. Gray 0x80 gives 0x808080.
    uint32_t at(int x, int y) const
    {
        const uint8_t* row = map.pixels + y * map.row_bytes;
        return map.pixel_size == 8 ? row[x] * 0x010101u : reinterpret_cast<const uint32_t*>(row)[x];
    }

    // '#' black, '.' white, '+' between.
    std::string text() const
    {
        std::string text;
        for (int y = 0; y < rect_height(map.bounds) * map.scale; ++y) {
            for (int x = 0; x < rect_width(map.bounds) * map.scale; ++x)
                text += at(x, y) == 0 ? '#' : at(x, y) == 0xFFFFFF ? '.' : '+';
            text += '\n';
        }
        return text;
    }

    std::vector<uint8_t> pixels;
    PixMap map;
    Port port;
};

inline Rect paper_rect(int top, int left, int bottom, int right)
{
    return make_rect(100 + top, 100 + left, 100 + bottom, 100 + right);
}

}  // namespace canvora
