#pragma once
#include "brush/dabs/dab_set.h"
#include "brush/settings/brush_settings.h"
#include "brush/spans/spans.h"
#include "foundation/basics/rects.h"
#include "picture/pixels/color_math.h"

#include <array>
#include <cstdint>
#include <optional>

// Painting one dab. The stroke driver says where it goes and how the pen was held; the
// current brush decides the rest.

namespace canvora {

struct Mask;
struct UndoRecord;

struct StrokePoint {
    Fixed x = 0, y = 0;                 // picture pixels
    int32_t time = 0;                   // ticks of 1/60 s
    Fixed pressure = 0;                 // 0 to 1.0
    int32_t tilt = 0;                   // 0 upright, 0xFFFF flat
    int32_t bearing = 0;                // where the pen leans, 0x10000 a full turn
    bool operator==(const StrokePoint&) const = default;
};

constexpr Fixed first_dab_velocity = 10 * fixed_one;

struct DabState {
    StrokePoint point;
    Fixed velocity = first_dab_velocity;            // pixels in a tick
    Fixed ux = 0, uy = 0;                           // direction, of length 1.0; none for the first dab
};

constexpr Fixed no_direction = 100 * fixed_one;

// A dab that repeats one of a recorded stroke beside it.
struct DabCopy {
    FixedPoint offset;                  // in sizes of the dab
    std::optional<uint32_t> color;      // replaces the paint color
};

// What the dabs of one stroke share. The stroke driver sets it up; stroke_target (of
// picture/compositing/sampling.h) is the picture they go to.
struct StrokeState {
    UndoRecord* undo = nullptr;         // gets each tile before its first change; null: no undo
    const Mask* mask = nullptr;         // the document's current mask; null when the image is painted
    Fixed direction = no_direction;     // radians, as mtb_fixed_atan2 returns them
    uint16_t resaturation_complement = 0;           // rises while the brush runs dry
    uint32_t mix_color = 0;             // the color that the brush carries from dab to dab
    DabAxes axes;                       // axes of the nib used last; the spacing follows them

    // For a stroke that is played back: moves the recorded points, and paints copies beside them.
    FixedPoint playback_offset;
    std::optional<DabCopy> copy;

    // Called with what changed in the target, once for each copy of a dab on a picture that
    // tiles. The screen is brought up to date after `factor` times the usual number of dabs.
    void (*painted)(const Rect& rect, int factor) = [](const Rect&, int) {};
};
extern StrokeState stroke;

// Radius of the nib used last; strokes follow it with their spacing.
extern Fixed current_dab_size;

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
// Returns the rectangle that changed; empty if nothing did. `stroke.painted` is not called.
Rect paint_dab_at(FixedPoint point, const AutoDab& dab);

// Notes that a wet brush has painted in `rect`, so that the target shows and dries that area.
void note_wet_paint(const Rect& rect);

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
