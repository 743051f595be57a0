#pragma once
#include <cstdint>

// How a floater, shape or plug-in picture is laid over what lies beneath it. The caller
// asks for a blender once for each object, then gives it the object's rows piece by piece.

namespace canvora {

// Numbers as stored in documents and scripts. Unlisted numbers act as composite_normal.
enum CompositeMethod : int16_t {
    composite_normal = 0,
    composite_dye = 1,              // adds densities, as ink on paper
    composite_hls_color = 2,        // hue and saturation of the source, lightness beneath
    composite_complement = 3,       // inverts what lies beneath; only the shape counts
    composite_multiply = 4,
    composite_luma_pick = 5,        // only where the source is lighter
    composite_lightness_to_hue = 6,
    composite_normal_again = 8,
    composite_dissolve = 9,
    composite_multiply_again = 11,
    composite_screen = 12,
    composite_overlay = 13,
    composite_soft_light = 14,
    composite_hard_light = 15,
    composite_darken = 17,
    composite_lighten = 18,
    composite_difference = 19,
    composite_hue = 21,
    composite_saturation = 22,
    composite_color = 23,
    composite_luminosity = 24,
};

// Lays `count` source pixels over those beneath, whose top bytes (the selection) stay.
// A source pixel's top byte is its transparency: 0 opaque, 255 clear.
// The destination may be the row beneath itself.
using CompositeRowFn = void (*)(uint32_t* destination, const uint32_t* beneath, const uint32_t* source, int count,
                                uint16_t opacity);

struct RowBlender {
    CompositeRowFn blend = nullptr;
    uint16_t opacity = 0;

    void operator()(uint32_t* destination, const uint32_t* beneath, const uint32_t* source, int count) const
    {
        blend(destination, beneath, source, count, opacity);
    }
    void operator()(uint32_t* destination, const uint32_t* source, int count) const
    {
        blend(destination, destination, source, count, opacity);
    }
};

// The settings that decide how an object is composited.
struct CompositeLook {
    int16_t method = composite_normal;
    uint16_t opacity = 0xFFFF;
    bool floater_mask_on = false;       // off: clear pixels are laid as if opaque
    bool floater_mask_inverted = false;
    bool mask_on = false;               // on: the selection beneath masks it, and selected pixels are protected
    bool mask_inverted = false;         // with mask_on: unselected pixels are protected instead
    bool show_mask = false;             // the transparency as gray instead of the colors
};

RowBlender select_composite_method(const CompositeLook& look);

// For the fill or the stroke of a shape, which know no masks.
RowBlender select_shape_composite(int method, uint16_t opacity);

// The normal method through the source's transparency, for callers without an object.
void blend_normal(uint32_t* destination, const uint32_t* source, int count, uint16_t opacity);

}  // namespace canvora
