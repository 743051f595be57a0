#pragma once
#include "picture/pixels/pic.h"

// The part of a palette that is being composed. All rectangles are those of the palette's window
// and may reach beyond the part. Amounts and strengths: 65,536 is all.

namespace canvora {

struct Texture;

struct Offscreen {
    Pic& picture;
    Rect clip;                          // where the picture lies in the window
};

constexpr int32_t half_strength = 0x8000, full_strength = 0x10000;

void fill_offscreen(Offscreen& to, const Rect& rect, uint32_t color);
void frame_offscreen(Offscreen& to, const Rect& rect, int width, uint32_t color);       // inside the rectangle
void tint_offscreen(Offscreen& to, const Rect& rect, uint32_t color, int32_t amount);
// The texture is fixed to the window. An empty one paints white.
void tile_offscreen(Offscreen& to, const Rect& rect, const Texture& texture);

// Each puts the picture in the middle of `rect` and draws no more than that rectangle.
void copy_to_offscreen(Offscreen& to, const Rect& rect, const Pic& picture, int32_t amount = full_strength);
void composite_offscreen(Offscreen& to, const Rect& rect, const Pic& picture, int32_t opacity = full_strength);
void darken_offscreen(Offscreen& to, const Rect& rect, const GrayPic& shade, int32_t strength);

// A line `distance` outside the bounds, dark at the top and left.
void draw_sunken_outline(Offscreen& to, const Rect& bounds, int distance = 2);
void draw_raised_outline(Offscreen& to, const Rect& bounds, int width);

// Soft shading. `width` is that of the band in which it fades.
void draw_soft_shadow(Offscreen& to, const Rect& bounds, int dx, int dy, int width, int32_t strength);
void draw_soft_inset(Offscreen& to, const Rect& bounds, int width, int32_t strength);
void shade_top_edge(Offscreen& to, const Rect& bounds, int32_t strength);       // fades over the whole height
void shade_left_edge(Offscreen& to, const Rect& bounds, int32_t strength);

}  // namespace canvora
