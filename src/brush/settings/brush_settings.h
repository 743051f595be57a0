#pragma once
#include "platform/base/fixed.h"

#include <array>
#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <vector>

// A brush variant is a named set of brush settings, kept in a brush library. The brush in
// use is a copy of one, which the user then changes: `current_brush`. Sizes are radii in
// pixels, angles radians, both 16.16.

namespace canvora {

// What a setting follows along a stroke. Stored in variants and scripts.
enum class ExpressionSource : uint8_t {
    none = 1, velocity, direction, pressure, tilt, bearing, clone_source, random,
    sequence,                           // for nozzle ranks only
};

enum DabFlag : uint16_t {
    dab_is_pixel = 0x01,                // the dab is a single pixel
    dab_is_captured = 0x04,             // from a picture
    dab_has_bristles = 0x08,
    dab_is_nozzle = 0x10,               // only in old variants
};

// Natural logarithms of pixels: the brush goes from e^(size - plus_minus) to e^(size + plus_minus).
struct BrushSizeSliders {
    Fixed size = 0, plus_minus = 0;
    bool operator==(const BrushSizeSliders&) const = default;
};

// The shape of one dab. The defaults here and below are the soft round brush that is current
// before a library is loaded.
struct BrushDabSettings {
    uint16_t flags = 0;                 // DabFlag; none: computed from the tip profile
    Fixed min_size = 0x30000, max_size = 0xA0000;
    Fixed size_step = 0x1199A;          // ratio between neighboring sizes, 1.01 to 2.0
    Fixed angle = 0;
    Fixed squeeze = fixed_one;          // height over width; 1.0 is round
    int16_t tip_profile = 2;            // 1 to 6, see dab_shape.h
    Fixed angle_range = 0;              // 0: one angle
    Fixed angle_step = 0;
    Fixed bristle_thickness = 0x4000, bristle_clumpiness = 0x8000;
    Fixed bristle_hair_scale = 0x50000, bristle_scale_size = 0;
    std::array<uint32_t, 2> controls_options = {};     // which extra controls its palette holds
    BrushSizeSliders sizes_set_from = {};              // not stored; ask brush_size_sliders
    bool operator==(const BrushDabSettings&) const = default;
};

enum MethodFlag : uint16_t {
    method_random_grain = 0x04,         // the paper lies elsewhere for every dab
    method_random_clone_source = 0x10,
    method_soft_bristle_edge = 0x20,
};

enum CloneOption : uint8_t {
    clone_obeys_selection = 1,          // only what is selected in the source is painted
    clone_copies_selection = 2,         // and it becomes selected where it is painted
    clone_four_point_tiling = 4,
};

enum StrokeType : int16_t {             // from 10 on served by plug-ins
    single_stroke, multi_stroke, rake_stroke, nozzle_stroke,
    first_plugin_stroke = 10,
};

// How a dab changes pixels; see methods.h. The numbers are stored in variants and scripts.
enum BrushMethod : int16_t {
    no_method = 0,
    cover_flat_method = 1, cover_soft_method = 2, cover_light_grain_method = 4, cover_soaked_method = 5,
    cover_hard_grain_method = 7, cover_grainy_method = 8,
    buildup_soft_method = 3, buildup_soaked_method = 6, buildup_hard_grain_method = 21, buildup_grainy_method = 9,
    buildup_steep_method = 10,
    clone_soft_method = 11, clone_soaked_method = 12, clone_flat_method = 13, clone_grainy_method = 14,
    clone_whole_dabs_method = 18,
    paper_color_method = 15, color_ramp_method = 16, bleach_method = 19, darken_method = 20,
    grainy_color_ramp_method = 34,
    smear_smooth_method = 17, smear_smooth_grain_method = 25, smear_rough_method = 26, smear_rough_grain_method = 27,
    wet_paint_method = 22, wet_bleach_method = 23, wet_buildup_method = 24,
    // Of old variants; they paint only into masks.
    mask_soft_method = 28, mask_flat_method = 29, mask_grainy_method = 30, mask_hard_grain_method = 31,
    mask_soaked_method = 32, mask_raise_method = 33,
    first_mask_method = mask_soft_method, last_mask_method = mask_raise_method,
    first_plugin_method = 100,
};

constexpr bool is_wet_method(int method) { return method >= wet_paint_method && method <= wet_buildup_method; }
constexpr bool is_mask_method(int method) { return method >= first_mask_method && method <= last_mask_method; }
constexpr bool is_clone_method(int method)
{
    return (method >= clone_soft_method && method <= clone_grainy_method) || method == clone_whole_dabs_method;
}

// How dabs are laid.
struct BrushMethodSettings {
    int16_t method = cover_soft_method; // BrushMethod, or any number of a plug-in
    uint16_t flags = 0;                 // MethodFlag
    StrokeType stroke_type = single_stroke;
    Fixed spacing = 0x2666;             // fraction of the dab's size
    Fixed min_spacing = 0x8000;         // pixels
    Fixed opacity = 0x3852, grain = fixed_one;
    Fixed jitter = 0;                   // fraction of the dab's size
    Fixed hue_variability = 0, saturation_variability = 0, value_variability = 0;

    ExpressionSource size_expression = ExpressionSource::pressure;
    ExpressionSource opacity_expression = ExpressionSource::pressure;
    ExpressionSource grain_expression = ExpressionSource::none;
    ExpressionSource jitter_expression = ExpressionSource::none;
    ExpressionSource color_expression = ExpressionSource::none;
    ExpressionSource angle_expression = ExpressionSource::none;
    ExpressionSource resaturation_expression = ExpressionSource::none;
    ExpressionSource bleed_expression = ExpressionSource::none;
    std::array<ExpressionSource, 3> rank_expressions = {ExpressionSource::none, ExpressionSource::none,
                                                        ExpressionSource::none};   // for nozzles

    uint16_t resaturation_complement = 0;   // 0xFFFF: the brush takes up no new color
    uint16_t bleed = 0;                     // how much of what lies beneath is taken along
    bool dryout_enabled = false;
    Fixed dryout = 0;                       // pixels until the color is used up

    bool use_clone_color = false;
    uint8_t clone_type = 0;                 // CloneType
    uint8_t clone_options = 0;              // CloneOption
    int16_t clone_location_randomness = 0, clone_time_randomness = 0;   // pixels, ticks

    Fixed wet_fringe = 0;                   // 0 to 1.0
    int16_t wet_diffusion = 0;              // steps

    int16_t bristle_count = 5;              // or strokes of a multi stroke
    bool spread_bristles = false;
    Fixed rake_contact_angle = 0, rake_brush_scale = 0, rake_turn_amount = 0;
    bool operator==(const BrushMethodSettings&) const = default;
};

struct BrushSettings {
    BrushDabSettings dab;
    BrushMethodSettings method;
    bool operator==(const BrushSettings&) const = default;
};
extern BrushSettings current_brush;

// Settings that a plug-in keeps beside the variant, as a resource of its own.
struct PluginSettings {
    std::string plugin;                 // at most 31 bytes
    uint32_t type = 0;
    std::string name;                   // at most 43 bytes
    bool operator==(const PluginSettings&) const = default;
};

enum VariantFlag : uint16_t {
    variant_selected = 0x0001,          // the variant that its brush opens with
    variant_has_colors = 0x0002,        // its two colors become current with it
    variant_has_brush_plugin = 0x0100,
    variant_has_floater_plugin = 0x0200,
};

struct BrushVariant : BrushSettings {
    PluginSettings floater_plugin, brush_plugin;
    uint32_t color = 0, background_color = 0;
    uint16_t flags = 0;                 // VariantFlag
    std::string name;                   // at most 63 bytes
    bool operator==(const BrushVariant&) const = default;
};

// Convert from and to the data of a 'QVVG' resource, as mtb_get_resource gives it. Reading brings
// older versions up to date, and returns nothing if the data is too short.
std::optional<BrushVariant> read_brush_variant(std::span<const uint8_t> data);
std::vector<uint8_t> write_brush_variant(const BrushVariant& variant);

}  // namespace canvora
