#pragma once
#include "brush/dabs/methods.h"

#include <cstdint>

// How a dab finds the pixels under it. Each tile is saved for undo before its first change.

namespace canvora {

struct Tile;

// One tile under a dab, ready to be changed.
struct DabTile {
    Tile* tile = nullptr;
    int left = 0, top = 0;              // in the picture
    int width = 0, height = 0;          // as far as the picture goes
    DabPlace dab;                       // top left corner of the dab's mask, from that of the tile
    const Tile* canvas = nullptr;       // the image under a tile of the wet layer
};

DabWriter write_dab_image;
DabWriter write_dab_direct;             // pushes pixels along the stroke
DabWriter write_dab_wet;                // paints on the wet layer; does nothing while wet paint is off
DabWriter write_dab_channel;            // paints the luminance of the color into the current mask, if there is one

RowDriver drive_rows_image, drive_rows_image_grain, drive_rows_wet, drive_rows_channel, drive_rows_channel_grain;

// Builds dab_params.color_ramp from the second color to the paint color, as they are now.
void build_color_ramp();

}  // namespace canvora
