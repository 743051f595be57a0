/*
 * Makes pixel maps and sets their geometry, with 4 bytes a pixel for color and 1 for gray.
 * new_offscreen_pixmap allocates pixels that the map owns; the other makers return a map without
 * pixels, which needs a size and a pointer from the setters before use.
 */
#include "foundation/dialogs/pixmaps.h"

#include "foundation/basics/memory_room.h"

#include <new>

namespace canvora {

static void set_geometry(PixMap& map, int height, int width, int pixel_bytes)
{
    map.pixel_size = pixel_bytes * 8;
    map.bounds = make_rect(0, 0, height, width);
    // Rows follow each other without padding: 100 pixels of 4 bytes make 400.
    map.row_bytes = width * pixel_bytes;
}

std::unique_ptr<PixMap> new_offscreen_pixmap(int height, int width)
{
    if (height < 0 || width < 0 || height > 32767 || width > 32767)
        return nullptr;
    // The limits above keep this below 2^32, even for the largest map.
    const size_t bytes = size_t(height) * size_t(width) * 4;
    if (!make_room_for(int64_t(bytes)))
        return nullptr;
    auto map = new_pixmap_header();
    // The empty parentheses clear the pixels, and nothrow turns a failed allocation into the null
    // tested next.
    map->block.reset(new (std::nothrow) uint8_t[bytes]());
    if (!map->block)
        return nullptr;
    map->pixels = map->block.get();
    set_pixmap_size(*map, height, width);
    return map;
}

std::unique_ptr<PixMap> new_pixmap_header() { return std::make_unique<PixMap>(); }

void set_pixmap_size(PixMap& map, int height, int width) { set_geometry(map, height, width, 4); }

void set_pixmap_pixels(PixMap& map, int height, int width, void* pixels)
{
    set_geometry(map, height, width, 4);
    map.pixels = static_cast<uint8_t*>(pixels);
}

std::unique_ptr<PixMap> new_gray_pixmap()
{
    auto map = std::make_unique<PixMap>();
    map->pixel_size = 8;
    return map;
}

void set_gray_pixmap_pixels(PixMap& map, int height, int width, uint8_t* pixels)
{
    set_geometry(map, height, width, 1);
    map.pixels = pixels;
}

}  // namespace canvora
