#pragma once
#include "foundation/basics/rects.h"

#include <cstdint>
#include <memory>

// A transformed floater is rendered from an untouched source each time that its transform changes,
// until it is committed. These are its records; the work is done in floaters/transforms.

namespace canvora {

struct TransformSource;

// x' = xx x + xy y, y' = yx x + yy y
struct TransformMatrix {
    Fixed xx = fixed_one, xy = 0, yx = 0, yy = fixed_one;
    bool operator==(const TransformMatrix&) const = default;
};

// Files and scripts hold the twelve values in this order.
struct FloaterTransform {
    FixedPoint source;                      // a point of the source
    TransformMatrix forwards, backwards;    // from the source to the document, and its inverse
    FixedPoint dest;                        // where that point lands
    bool operator==(const FloaterTransform&) const = default;
};

struct TransformSettings {
    FloaterTransform transform;
    bool retain_mask = false;               // keeps the source's top bytes; else it is an opaque rectangle
    int16_t interpolation = 0;              // 0 nearest pixel, else bilinear
};

struct PendingTransform {
    std::shared_ptr<TransformSource> source;    // null in a plain floater. Its pixels never change
    TransformSettings settings;                 // `dest` counts from the floater's top left, so it moves along
};

}  // namespace canvora
