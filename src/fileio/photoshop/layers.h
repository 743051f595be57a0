#pragma once
#include "fileio/photoshop/channels.h"

#include <optional>

// The layers of a Photoshop file.

namespace canvora {

struct LayerArea {
    int64_t top = 0, left = 0, height = 0, width = 0;
};

struct Layer {
    LayerArea area, mask_area;
    std::optional<Channel> colors[3], transparency, mask;
    bool masked = false;            // has a mask, even one without pixels
    bool clear_outside_mask = false;
    bool background = false;        // belongs in the canvas
    bool hidden = false;            // itself, or a folder that it is in
    uint32_t blend_key = 0;
    uint16_t opacity = 0xFFFF;      // times that of its folders
    std::string name;
};

struct Layers {
    std::vector<Layer> with_pixels;         // from back to front
    bool composite_has_alpha = false;       // its first channel after the colors is no mask
};

// Reads the records of the layer section, which lies from the reader's position to `end`. `colors` is 1 or 3.
Outcome find_layers(BufferedReader& file, int64_t end, int colors, Layers& layers);

// Reads a background into the canvas, and the others into floaters. Unless a background covers the
// canvas, its pixels must be set already.
Outcome read_layers(Import& import, std::span<const Layer> layers, int colors);

}  // namespace canvora
