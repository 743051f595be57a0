/*
 * Loads pictures and shades from resources and makes the bytes that store them. Both loaders go
 * through find_picture, which checks the rectangle and works out the bytes per pixel from the
 * length of the data; a pixel size of 0 makes them return null. In the other direction, both kinds
 * share the resource_data template.
 */
#include "palettes/kit/palette_pictures.h"

#include "foundation/files/rect_fields.h"
#include "palettes/kit/palette_format.h"

#include <cstring>

namespace canvora {

namespace {

struct StoredPicture {
    int height = 0, width = 0;
    // Points into the resource's own data and owns nothing, so it must be used while the resource
    // is still there.
    std::span<const uint8_t> pixels;
    size_t pixel_size = 0;              // bytes; 0: it can't be used
};

StoredPicture find_picture(ResFile file, uint32_t type, int16_t id)
{
    ResFileScope scope(file);
    const Resource* resource = mtb_get_resource(type, id);
    if (!resource || resource->data.size() < sizeof(Rect))
        return {};
    const Rect bounds = get_rect_field(resource->data, 0);
    const int height = rect_height(bounds), width = rect_width(bounds);
    if (height <= 0 || width <= 0 || height > largest_palette_side || width > largest_palette_side)
        return {};
    const auto pixels = std::span(resource->data).subspan(sizeof(Rect));
    // The division rounds down. For 10 by 20 pixels, 800 bytes give 4, 799 give 3, and 199 give 0,
    // which means too few.
    return {height, width, pixels, pixels.size() / (size_t(height) * size_t(width))};
}

// Five bits for each channel.
uint32_t widen(uint16_t pixel)
{
    // Repeats the top three bits at the bottom so that the full range is reached: 31 becomes 248 +
    // 7 = 255, 16 becomes 132, and 0 stays 0.
    const auto channel = [&](int shift) { const uint32_t bits = pixel >> shift & 31; return bits << 3 | bits >> 2; };
    return channel(10) << 16 | channel(5) << 8 | channel(0);
}

template <class Pixel> std::vector<uint8_t> resource_data(const PicOf<Pixel>& picture)
{
    const std::span<const std::byte> pixels = std::as_bytes(std::span(picture.pixels));
    std::vector<uint8_t> data(sizeof(Rect) + pixels.size());
    set_rect_field(data, 0, picture.bounds);
    // Without pixels, the index behind the rectangle would lie past the end of the data.
    if (!pixels.empty())
        std::memcpy(&data[sizeof(Rect)], pixels.data(), pixels.size());
    return data;
}

}  // namespace

std::shared_ptr<Pic> load_palette_picture(ResFile file, int16_t id)
{
    const StoredPicture stored = find_picture(file, palette_picture_type, id);
    std::shared_ptr<Pic> picture = stored.pixel_size ? new_pic(stored.height, stored.width) : nullptr;
    if (!picture)
        return nullptr;
    for (size_t i = 0; i < picture->pixels.size(); ++i) {
        // A size of 3 is read as 16-bit pixels. A single byte is repeated in three channels, so
        // 0x80 gives 0x808080.
        picture->pixels[i] = stored.pixel_size >= 4   ? get_field<uint32_t>(stored.pixels, 4 * i)
                             : stored.pixel_size >= 2 ? widen(get_field<uint16_t>(stored.pixels, 2 * i))
                                                      : stored.pixels[i] * 0x010101u;
    }
    return picture;
}

std::unique_ptr<GrayPic> load_palette_shade(ResFile file, int16_t id)
{
    const StoredPicture stored = find_picture(file, palette_shade_type, id);
    std::unique_ptr<GrayPic> picture = stored.pixel_size ? new_gray_pic(stored.height, stored.width) : nullptr;
    if (picture)
        std::memcpy(picture->pixels.data(), stored.pixels.data(), picture->pixels.size());
    return picture;
}

std::vector<uint8_t> picture_resource_data(const Pic& picture) { return resource_data(picture); }
std::vector<uint8_t> picture_resource_data(const GrayPic& picture) { return resource_data(picture); }

}  // namespace canvora
