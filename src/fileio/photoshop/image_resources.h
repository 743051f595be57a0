#pragma once
#include "fileio/formats/file_contents.h"

#include <span>
#include <string>
#include <vector>

// What the image resources of a Photoshop file tell beside the pixels.

namespace canvora {

struct ImageResources {
    float resolution = 72;                  // pixels per inch
    bool per_centimeter = false;            // how the user sees it

    // Both by the channels that follow the colors. Either may have fewer.
    struct Display {
        uint32_t color = 0;
        uint16_t opacity = 0;
        bool inverted = false;
    };
    std::vector<std::string> channel_names;
    std::vector<Display> channel_displays;

    std::optional<GridSpacing> grid;
    std::vector<Fixed> vertical_guides, horizontal_guides;

    FrisketList paths;                      // one for each subpath that is no hole
};

// Paths are stored as fractions of the picture's size. Returns false when the data is damaged.
bool read_image_resources(std::span<const uint8_t> section, int height, int width, ImageResources& out);

}  // namespace canvora
