#pragma once
#include "canvas.h"
#include "shapes.h"

#include <functional>

// How a shape is colored. Each pixel gets a tone, which chooses its color from the ramp; gradients,
// grain and the light from the top left all work by adding to the tone. Lengths are in pixels.

// A number for every place of the image, mostly from -1 to 1.
struct Field {
    float amount = 0;
    std::function<float(Vec pixel)> value;
};

struct Paint {
    std::vector<Rgba> ramp = {rgba_of(0x000000), rgba_of(0xFFFFFF)};
    float tone = 0.5f, opacity = 1;
    std::vector<Field> shades;          // add to the tone
    std::vector<Field> fades;           // take from the opacity
    std::vector<Field> bumps;           // raise the surface
    std::vector<Field> frays;           // move the edge
    float softness = 0;                 // the width of the edge
    float hollow = 0;                   // if not 0, the paint fades away this far from the edge
    struct Edge {
        float width = 0, amount = 0;
    } rim, relief;                      // tone added towards the edge; light on its rounded shoulder
    float gloss = 0;
    struct {
        float distance = 0, blur = 0, opacity = 0;
    } shadow;
    bool inside = false;                // only within the last shape that was painted without this
    bool cropped = false;               // doesn't come in again at the top or bottom of a pattern
};

struct Easel {
    Canvas canvas;
    Plane last_shape = {};              // how much it covered of each pixel
};

// The shape is bent already; the bends serve to bend the fields with it.
void paint_shape(Easel& easel, const Shape& shape, const Paint& paint, const std::vector<Bend>& bends);
void paint_ground(Easel& easel, const Paint& paint);
