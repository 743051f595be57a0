#pragma once
#include "platform/base/geometry.h"

#include <cstdint>
#include <memory>
#include <span>
#include <vector>

// Pics are small images in one piece: dabs, nozzle images, previews, patterns, paper.
// Rectangles are in the Pic's own coordinates and must lie inside it; a wrong one is
// reported and changes nothing.

namespace canvora {

struct Picture;

template <typename Pixel>
struct PicOf {
    Rect bounds;                    // top and left are 0
    std::vector<Pixel> pixels;      // row by row without gaps
};
using Pic = PicOf<uint32_t>;        // color in the low three bytes, transparency or selection on top
using GrayPic = PicOf<uint8_t>;     // grain, masks, coverage

// Cleared to 0. Null when there is no room; callers tell the user. May evict.
std::unique_ptr<Pic> new_pic(int height, int width);
std::unique_ptr<GrayPic> new_gray_pic(int height, int width);

// One Pic for drawing in between, without an allocation: up to 78,744 pixels, for one user at a time.
// Its pixels are undefined. Null when it is lent already or too small.
Pic* get_quick_pic(int height, int width);
void return_quick_pic();

// The second is for papers and masks. Both rectangles must have the same size.
void copy_pic_rect(const Pic& source, const Rect& from, Pic& target, const Rect& to);
void copy_gray_pic_rect(const GrayPic& source, const Rect& from, GrayPic& target, const Rect& to);
// These store 0 in the top bytes that they mix. `amount`, `opacity` and `strength`: 65,536 is all.
void blend_pic_rect(const Pic& source, const Rect& from, Pic& target, const Rect& to, int32_t amount);
void composite_pic_rect(const Pic& source, const Rect& from, Pic& target, const Rect& to);
void composite_pic_rect_faded(const Pic& source, const Rect& from, Pic& target, const Rect& to, int32_t opacity);
void darken_pic_by_gray_pic(const GrayPic& source, const Rect& from, Pic& target, const Rect& to, int32_t strength);

void fill_pic_rect(Pic& pic, const Rect& rect, uint32_t value);
// For grounds with a texture. These keep the top bytes. The offsets say which pattern pixel lies at the top left.
void fill_pic_with_gray_pattern(Pic& pic, int x_offset, int y_offset, const GrayPic& pattern);
void fill_pic_with_pattern(Pic& pic, int x_offset, int y_offset, const Pic& pattern);
void tint_pic_rect(Pic& pic, const Rect& rect, uint32_t color, int32_t amount);

// Copies as new Pics; null when there is no room or nothing to copy.
std::unique_ptr<Pic> copy_picture_to_pic(const Picture& picture);
std::unique_ptr<Pic> copy_clone_source_to_pic();        // for effects that take their structure from it
std::unique_ptr<GrayPic> copy_paper_to_gray_pic();
std::unique_ptr<Pic> render_paper_to_pic(uint32_t color1, uint32_t color2);     // by the paper's grain
std::unique_ptr<Pic> resize_pic(const Pic& pic, int height, int width);

}  // namespace canvora
