#pragma once
#include "picture/document/picture.h"
#include "picture/pixels/pic.h"

#include <algorithm>
#include <utility>

// The image that is being drawn, and its way into the pixels of the program.

// Each from 0 to 1. Red, green and blue are already multiplied by the opacity.
struct Rgba {
    float red = 0, green = 0, blue = 0, opacity = 0;
};
inline Rgba operator+(Rgba a, Rgba b) { return {a.red + b.red, a.green + b.green, a.blue + b.blue, a.opacity + b.opacity}; }
inline Rgba operator*(float factor, Rgba a) { return {factor * a.red, factor * a.green, factor * a.blue, factor * a.opacity}; }
inline Rgba over(Rgba above, Rgba below) { return above + (1 - above.opacity) * below; }
Rgba rgba_of(uint32_t color, float opacity = 1);

struct Canvas {
    Canvas(int columns, int rows, Rgba ground = {}) : width(columns), height(rows), pixels(size_t(columns * rows), ground) {}
    int width, height;
    std::vector<Rgba> pixels;
    canvora::PictureTiling tiling;      // when it is on, what is drawn beyond an edge comes in again
};

// Null beyond the edges of a canvas without tiling.
const Rgba* pixel_at(const Canvas& canvas, int x, int y);
inline Rgba* pixel_at(Canvas& canvas, int x, int y) { return const_cast<Rgba*>(pixel_at(std::as_const(canvas), x, y)); }

void lay_canvas(const Canvas& above, Canvas& below, int left, int top);
canvora::Rect painted_bounds(const Canvas& canvas);
// A part of the canvas, which may reach beyond it, averaged to the given size.
Canvas view_of(const Canvas& canvas, const canvora::Rect& part, int width, int height);

// With the transparency in the top bytes. Clear pixels take the color of the nearest edge, so
// that scaling the image leaves no dark rim.
std::unique_ptr<canvora::Pic> pic_of(const Canvas& canvas);
