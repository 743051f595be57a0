#include "brush/settings/brush_settings.h"

#include "brush/dabs/dab_shape.h"
#include "platform/base/bytes.h"

#include <algorithm>
#include <type_traits>

namespace canvora {

BrushSettings current_brush;

// The record of a variant in the order of the machine's memory: byte order is converted with
// the resource. Numbers that follow from others are written for those who read them, and
// ignored when they are read.

static constexpr size_t record_size = 516, method_start = 114;
static constexpr int current_version = 5;
static constexpr size_t short_name = 32, settings_name = 44, variant_name = 64;

// Names too long for their field are damaged and count as none.
static std::string read_name(std::span<const uint8_t> data, size_t offset, size_t field)
{
    const size_t length = data[offset];
    return length < field ? text_from_stored(data.subspan(offset + 1, length)) : std::string();
}

static void write_name(std::span<uint8_t> data, size_t offset, size_t field, std::string_view name)
{
    name = cut_text(name, field - 1);
    data[offset] = uint8_t(name.size());
    std::copy(name.begin(), name.end(), data.begin() + offset + 1);
}

// Fields that need no more than copying, in one table for both ways.
template <class Record, class Copy> static void copy_dab_fields(Record& dab, Copy&& copy)
{
    copy(0, dab.flags);
    copy(2, dab.min_size);
    copy(6, dab.max_size);
    copy(10, dab.size_step);
    copy(14, dab.angle);
    copy(18, dab.squeeze);
    copy(54, dab.tip_profile);
    copy(74, dab.angle_range);
    copy(78, dab.angle_step);
    copy(82, dab.bristle_thickness);
    copy(86, dab.bristle_clumpiness);
    copy(90, dab.bristle_hair_scale);
    copy(94, dab.bristle_scale_size);
    copy(98, dab.controls_options[0]);
    copy(102, dab.controls_options[1]);
}

template <class Record, class Copy> static void copy_method_fields(Record& method, Copy&& copy)
{
    copy(2, method.method);
    copy(4, method.flags);
    copy(6, method.grain);
    copy(10, method.spacing);
    copy(14, method.min_spacing);
    copy(18, method.jitter);
    copy(24, method.hue_variability);
    copy(28, method.saturation_variability);
    copy(32, method.value_variability);
    copy(37, method.size_expression);
    copy(39, method.jitter_expression);
    copy(40, method.clone_location_randomness);
    copy(42, method.clone_time_randomness);
    copy(47, method.grain_expression);
    copy(58, method.bristle_count);
    copy(61, method.color_expression);
    copy(62, method.resaturation_complement);
    copy(64, method.bleed);
    copy(67, method.opacity_expression);
    copy(68, method.opacity);
    copy(75, method.angle_expression);
    copy(76, method.wet_fringe);
    copy(80, method.wet_diffusion);
    copy(85, method.rank_expressions[0]);
    copy(87, method.rank_expressions[1]);
    copy(88, method.rake_contact_angle);
    copy(92, method.clone_type);
    copy(93, method.bleed_expression);
    copy(94, method.clone_options);
    copy(95, method.resaturation_expression);
    copy(96, method.rake_brush_scale);
    copy(100, method.rake_turn_amount);
    copy(104, method.dryout);
    copy(109, method.rank_expressions[2]);
    copy(110, method.stroke_type);
}

template <class T> struct StoredForm { using type = T; };
template <class T> requires std::is_enum_v<T> struct StoredForm<T> { using type = std::underlying_type_t<T>; };
template <class T> using Stored = typename StoredForm<T>::type;

// What copies one field from or into a record.
static auto reading(std::span<const uint8_t> record)
{
    return [record]<class T>(size_t at, T& field) { field = T(get_field<Stored<T>>(record, at)); };
}
static auto writing(std::span<uint8_t> record)
{
    return [record]<class T>(size_t at, const T& field) { set_field<Stored<T>>(record, at, Stored<T>(field)); };
}

static int16_t method_of_first_version(int method, uint16_t flags)
{
    constexpr uint16_t grainy = 0x01;
    constexpr int16_t now[] = {no_method,           cover_soft_method,     buildup_soft_method,
                               cover_flat_method,   cover_flat_method,     cover_soaked_method,
                               buildup_soaked_method, buildup_grainy_method, cover_grainy_method};
    const int code = flags & grainy ? method + 4 : method;
    return int16_t(code >= 1 && code <= 8 ? now[code] : code);
}

static StrokeType derive_stroke_type(const BrushSettings& brush, bool multi)
{
    constexpr uint16_t rake = 0x02;
    if (brush.dab.flags & dab_is_nozzle)
        return nozzle_stroke;
    return brush.method.flags & rake ? rake_stroke : multi ? multi_stroke : single_stroke;
}

static void bring_up_to_date(BrushSettings& brush, int version, bool multi)
{
    BrushMethodSettings& method = brush.method;
    if (version < 1)
        method.method = method_of_first_version(method.method, method.flags);
    if (version < 3) {
        method.opacity = method.grain;
        method.opacity_expression = method.grain_expression;
    }
    if (version < current_version) {
        method.stroke_type = derive_stroke_type(brush, multi);
        method.clone_type = 0;          // there was no other
    }
    if (brush.dab.bristle_thickness == 0) {
        const BrushDabSettings usual;
        brush.dab.bristle_thickness = usual.bristle_thickness;
        brush.dab.bristle_clumpiness = usual.bristle_clumpiness;
        brush.dab.bristle_hair_scale = usual.bristle_hair_scale;
        brush.dab.bristle_scale_size = usual.bristle_scale_size;
    }
}

static PluginSettings read_plugin(std::span<const uint8_t> data, size_t offset)
{
    return {read_name(data, offset, short_name), get_field<uint32_t>(data, offset + 32),
            read_name(data, offset + 36, settings_name)};
}

static void write_plugin(std::span<uint8_t> data, size_t offset, const PluginSettings& plugin)
{
    write_name(data, offset, short_name, plugin.plugin);
    set_field<uint32_t>(data, offset + 32, plugin.type);
    write_name(data, offset + 36, settings_name, plugin.name);
}

std::optional<BrushVariant> read_brush_variant(std::span<const uint8_t> data)
{
    if (data.size() < record_size)
        return std::nullopt;
    const auto fields = data.subspan(method_start);
    BrushVariant variant;
    BrushMethodSettings& method = variant.method;
    copy_dab_fields(variant.dab, reading(data));
    copy_method_fields(method, reading(fields));
    method.use_clone_color = get_field<uint16_t>(fields, 44) != 0;
    method.spread_bristles = fields[73] != 0;
    method.dryout_enabled = get_field<uint16_t>(fields, 82) == 1;
    method.wet_fringe = std::clamp(method.wet_fringe, 0, fixed_one);
    bring_up_to_date(variant, get_field<int16_t>(fields, 0), get_field<uint16_t>(fields, 56) != 0);
    method.hue_variability = get_field<Fixed>(data, 230);
    method.saturation_variability = get_field<Fixed>(data, 234);
    method.value_variability = get_field<Fixed>(data, 238);
    for (ExpressionSource* source : {&method.color_expression, &method.angle_expression, &method.bleed_expression,
                                     &method.resaturation_expression, &method.rank_expressions[0],
                                     &method.rank_expressions[1], &method.rank_expressions[2]}) {
        if (*source == ExpressionSource{})
            *source = ExpressionSource::none;
    }
    variant.floater_plugin = read_plugin(data, 242);
    variant.brush_plugin = read_plugin(data, 322);
    variant.color = get_field<uint32_t>(data, 442);
    variant.background_color = get_field<uint32_t>(data, 446);
    variant.flags = get_field<uint16_t>(data, 450);
    variant.name = read_name(data, 452, variant_name);
    return variant;
}

std::vector<uint8_t> write_brush_variant(const BrushVariant& variant)
{
    std::vector<uint8_t> record(record_size);
    const std::span<uint8_t> data = record, fields = data.subspan(method_start);
    const BrushMethodSettings& method = variant.method;
    copy_dab_fields(variant.dab, writing(data));
    copy_method_fields(method, writing(fields));

    const Fixed squeeze = std::max(variant.dab.squeeze, 1);
    const DabAxes round = dab_axes(variant.dab.angle, fixed_one), axes = dab_axes(variant.dab.angle, squeeze);
    const Fixed derived[8] = {round.a, -round.b, mtb_fixed_div(round.b, squeeze), mtb_fixed_div(round.a, squeeze),
                              axes.a, axes.b, axes.c, axes.d};
    for (size_t i = 0; i < std::size(derived); ++i)
        set_field<Fixed>(data, 22 + 4 * i, derived[i]);
    set_field<Fixed>(fields, 48, round.a);
    set_field<Fixed>(fields, 52, round.b);

    set_field<int16_t>(fields, 0, current_version);
    set_field<uint16_t>(fields, 44, method.use_clone_color);
    set_field<uint8_t>(fields, 72, is_wet_method(method.method));
    fields[73] = method.spread_bristles;
    set_field<uint16_t>(fields, 82, method.dryout_enabled);
    set_field<Fixed>(data, 230, method.hue_variability);
    set_field<Fixed>(data, 234, method.saturation_variability);
    set_field<Fixed>(data, 238, method.value_variability);
    write_plugin(data, 242, variant.floater_plugin);
    write_plugin(data, 322, variant.brush_plugin);
    set_field<uint32_t>(data, 442, variant.color);
    set_field<uint32_t>(data, 446, variant.background_color);
    set_field<uint16_t>(data, 450, variant.flags);
    write_name(data, 452, variant_name, variant.name);
    return record;
}

}  // namespace canvora
