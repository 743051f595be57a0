#pragma once
#include "platform/base/fixed.h"

#include <array>
#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <vector>

// A gradation is a ramp of colors and the way it is laid over an area. There always is a current
// one, at first that of the two active colors. Fills and effects read its colors from `grad_ramp`.

namespace canvora {

enum class GradationKind : int16_t { two_colors = 1, captured = 2, edited = 3 };
enum class GradationType : int16_t { linear, circular, radial, spiral };
enum class GradationOrder : int16_t { forward, mirrored, twice, reversed, reversed_mirrored, reversed_twice };
enum class RampBlend : int16_t { rgb = 1, rising_hue = 2, falling_hue = 3 };

constexpr int max_ramp_points = 24;

struct RampPoint {
    Fixed position = 0;                 // 0 to 1.0
    uint32_t color = 0;
    Fixed slope = 0;                    // of the easing curve, 0 to 3.0
    bool operator==(const RampPoint&) const = default;
};

// What lies between two points.
struct RampSegment {
    bool linear = true;                 // false: eased by the slopes of its points
    RampBlend blend = RampBlend::rgb;
    Fixed handle = fixed_one / 2;       // where the editor shows it, as a fraction of the segment
    bool operator==(const RampSegment&) const = default;
};

struct Gradation {
    GradationKind kind = GradationKind::two_colors;
    GradationType type = GradationType::linear;
    GradationOrder order = GradationOrder::forward;
    Fixed angle = 0;                    // radians, counterclockwise
    Fixed spirality = 0;                // turns of a spiral from its center to its farthest point
    // Captured: at least one, evenly spaced. Empty when the ramp goes from the background color to
    // the current one.
    std::vector<uint32_t> colors;
    // Edited: 2 to max_ramp_points, and one segment fewer. The points may be out of order.
    std::vector<RampPoint> points;
    std::vector<RampSegment> segments;
    bool operator==(const Gradation&) const = default;
};

// The big-endian record of libraries and scripts. Reading returns nothing if it is damaged.
std::optional<Gradation> read_gradation(std::span<const uint8_t> stored);
std::vector<uint8_t> write_gradation(const Gradation& gradation);

GradationType gradation_type_of(int number);        // linear for numbers that mean none
GradationOrder gradation_order_of(int number);      // forward

// Entries 0 to last_ramp_entry run through the gradation; the rest repeat the last one.
constexpr int last_ramp_entry = 4096;
using GradationRamp = std::array<uint32_t, 8192>;

// These always dither alike, and leave the noise of strokes as it was.
void build_ramp(const Gradation& gradation, GradationRamp& ramp);
uint32_t editor_color_at(const Gradation& edited, Fixed position);      // ignores the order

// Whoever changes the current gradation counts up `gradation_changes`, so that the ramp and
// previews follow.
extern Gradation current_gradation;
extern std::string current_gradation_name;
extern uint32_t gradation_changes;

extern GradationRamp grad_ramp;
void build_gradation_ramp();            // brings grad_ramp up to date; call before reading it

}  // namespace canvora
