#pragma once
#include "brush/dabs/stroke_state.h"
#include "brush/settings/brush_settings.h"
#include "brush/spans/spans.h"

#include <array>
#include <cstdint>

// Painting one dab. The stroke driver says where it goes and how the pen was held; the
// current brush decides the rest.

namespace canvora {

constexpr Fixed first_dab_velocity = 10 * fixed_one;

struct DabState {
    StrokePoint point;
    Fixed velocity = first_dab_velocity;            // pixels in a tick
    Fixed ux = 0, uy = 0;                           // direction, of length 1.0; none for the first dab
};

// Paints nothing outside the target, when the brush needs a clone source and there is none,
// or when it follows the direction of the stroke and this is the first dab.
void paint_dab(const DabState& dab);

// What a bristle of a rake brings to its dab in place of the stroke's own.
struct BristleDab {
    Fixed grain = 0, opacity = 0;
    Fixed size = fixed_one;             // gets that of the nib
    uint32_t carried_color = 0;         // gets what the dab leaves on the bristle
};
void lay_rake_dab(const DabState& dab, uint32_t color, BristleDab& bristle);

// For effects that paint by themselves: what the expressions would give, each 0 to 1.0.
struct AutoDab {
    Fixed size = fixed_one, angle = 0, grain = fixed_one, opacity = fixed_one;
    std::array<Fixed, 3> ranks = {};    // choose the picture of a nozzle
    int32_t time = 0;                   // ticks; for a clone source that strays
    bool angle_given = false;           // keep `angle` even if the brush takes its angle from the clone source
};
void paint_dab_at(FixedPoint point, const AutoDab& dab);

// Set the color in use, 0x00RRGGBB, and the one that brushes of two colors mix it with.
void set_paint_color(uint32_t color);
void set_paint_color2(uint32_t color);

// How the pixels of a dab are painted: the one record that every span reads.
struct DabPaintParams {
    uint32_t paint_color = 0, second_color = 0xFFFFFF;
    uint32_t paper_color = 0xFFFFFFFF;
    ScaledLevel grain, opacity;
    SelectionMode selection_mode = SelectionMode::everywhere;
    StrokePoint pen;                    // where the dab lies, and how the pen was held
    uint8_t clone_options = 0;
    const uint32_t* color_ramp = nullptr;           // 256 colors from the second one to the paint color
    const int32_t* densities = density_table.data();    // dye density of each level, see color_math.h
    const uint8_t* levels = level_table.data();
    uint8_t wet_flag = 0;                           // ORed into the top byte; set if paint must not spread
    // For masks: bytes from one value to the next, and the offset of the value in its pixel.
    int channel_step = 4, channel_offset = 0;
};
extern DabPaintParams dab_params;

}  // namespace canvora
