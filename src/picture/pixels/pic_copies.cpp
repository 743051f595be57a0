/*
 * Copies tiled pictures and the brush hooks' paper row by row into one flat block of pixels. Each
 * function returns null when its source is missing or the block can't be made, and the paper
 * renderer builds on the gray copy.
 */
#include "picture/document/picture.h"
#include "picture/feature_hooks.h"
#include "picture/pixels/color_math.h"
#include "picture/pixels/pic.h"

namespace canvora {

std::unique_ptr<Pic> copy_picture_to_pic(const Picture& picture)
{
    std::unique_ptr<Pic> pic = new_pic(picture.height, picture.width);
    if (!pic)
        return nullptr;
    const std::span<uint32_t> pixels = pic->pixels;
    for (int y = 0; y < picture.height; ++y)
        read_tiled_row(picture.image, y, 0, pixels.subspan(size_t(y) * picture.width, picture.width));
    // The new block has used up memory, so tiles are released until the reserve is free again.
    keep_memory_reserve();
    return pic;
}

std::unique_ptr<Pic> copy_clone_source_to_pic()
{
    return clone_source_picture ? copy_picture_to_pic(*clone_source_picture) : nullptr;
}

std::unique_ptr<GrayPic> copy_paper_to_gray_pic()
{
    // These zeros stay if the hook sets no size, and then no picture is made.
    int height = 0, width = 0;
    brush_hooks.get_paper_size(height, width);
    std::unique_ptr<GrayPic> pic = height > 0 ? new_gray_pic(height, width) : nullptr;
    if (!pic)
        return nullptr;
    const std::span<uint8_t> pixels = pic->pixels;
    for (int y = 0; y < height; ++y)
        brush_hooks.read_paper_row(y, 0, pixels.subspan(size_t(y) * width, width));
    return pic;
}

std::unique_ptr<Pic> render_paper_to_pic(uint32_t color1, uint32_t color2)
{
    const std::unique_ptr<GrayPic> paper = copy_paper_to_gray_pic();
    std::unique_ptr<Pic> pic = paper ? new_pic(paper->bounds.bottom, paper->bounds.right) : nullptr;
    if (!pic)
        return nullptr;
    // Times 257 spreads a byte over 16 bits: 128 becomes 32896 and 255 becomes 65535.
    for (size_t i = 0; i < pic->pixels.size(); ++i)
        pic->pixels[i] = mix_pixels(color1, color2, uint16_t(paper->pixels[i] * 257));
    return pic;
}

}  // namespace canvora
