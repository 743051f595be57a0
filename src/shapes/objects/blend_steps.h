#pragma once
#include "shapes/paths/shape.h"

// The objects that lie between two shapes, or two groups of shapes. Nothing here touches a document.

namespace canvora {

// Numbers of scripts.
enum class BlendRamp : int16_t { linear = 1, ease_in, ease_out, ease_in_and_out };
enum class BlendColors : int16_t { rgb = 1, hue_increasing, hue_decreasing };

struct BlendSettings {
    int count = 10;                     // of steps between the two, 1 to 100
    float perspective = 1;              // 0.01 to 100; crowds the steps towards one end
    BlendRamp ramp = BlendRamp::linear;
    BlendColors colors = BlendColors::rgb;
    bool arc_length = true;             // pairs points that lie equally far along the paths; else by their numbers
    bool align_starts = true;           // with arc_length: closed paths begin at their lowest points
};

// Whether both have the same groups, shapes and sub-paths, open where the other is open.
bool same_blend_structure(const Cruiser& a, const Cruiser& b, bool same_point_counts);

// The steps from near `from` to near `to`, which have the same structure. Null when a path would get too many points.
Owned<Group> blend_two_objects(const Cruiser& from, const Cruiser& to, const BlendSettings& settings);

}  // namespace canvora
