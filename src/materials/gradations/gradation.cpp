#include "materials/gradations/gradation.h"

#include "color/active_colors.h"
#include "foundation/basics/fixed_math.h"
#include "picture/pixels/color_math.h"
#include "platform/base/bytes.h"

#include <algorithm>
#include <tuple>

namespace canvora {

Gradation current_gradation;
std::string current_gradation_name;
uint32_t gradation_changes = 0;
GradationRamp grad_ramp;

// The stored record

constexpr int active_colors_count = -1;
constexpr size_t reserved_bytes = 16;
constexpr uint16_t linear_segment_flag = 2;

GradationType gradation_type_of(int number) { return GradationType(number >= 0 && number <= 3 ? number : 0); }
GradationOrder gradation_order_of(int number) { return GradationOrder(number >= 0 && number <= 5 ? number : 0); }

static void read_points(ByteReader& in, int count, Gradation& gradation)
{
    gradation.points.resize(size_t(count));
    for (RampPoint& point : gradation.points) {
        skip_bytes(in, 4);
        point.position = std::clamp(read_i32(in), 0, fixed_one);
        point.color = read_u32(in) & 0xFFFFFF;
        point.slope = std::clamp(read_i32(in), 0, 3 * fixed_one);
    }
    gradation.segments.resize(size_t(count - 1));
    for (RampSegment& segment : gradation.segments) {
        segment.linear = read_u16(in) & linear_segment_flag;
        const int blend = read_i16(in);
        segment.blend = RampBlend(blend >= 1 && blend <= 3 ? blend : 1);
        segment.handle = std::clamp(read_i32(in), 0, fixed_one);
    }
}

std::optional<Gradation> read_gradation(std::span<const uint8_t> stored)
{
    ByteReader in{stored};
    Gradation gradation;
    const int kind = read_i16(in);
    gradation.kind = GradationKind(kind);
    gradation.type = gradation_type_of(read_i16(in));
    const int count = read_i16(in);
    gradation.order = gradation_order_of(read_i16(in));
    gradation.angle = read_i32(in);
    gradation.spirality = read_i32(in);
    skip_bytes(in, reserved_bytes);
    if (gradation.kind == GradationKind::edited) {
        if (count < 2 || count > max_ramp_points)
            return {};
        read_points(in, count, gradation);
    } else if (kind < 1 || kind > 3) {
        return {};
    } else if (count == active_colors_count) {
        gradation.kind = GradationKind::two_colors;
    } else if (count >= 1) {
        gradation.kind = GradationKind::captured;
        gradation.colors.resize(size_t(count));
        for (uint32_t& color : gradation.colors)
            color = read_u32(in) & 0xFFFFFF;
    } else {
        return {};
    }
    return in.failed ? std::nullopt : std::optional(std::move(gradation));
}

std::vector<uint8_t> write_gradation(const Gradation& gradation)
{
    const bool two_colors = gradation.kind == GradationKind::two_colors;
    ByteWriter out;
    write_i16(out, int16_t(gradation.kind));
    write_i16(out, int16_t(gradation.type));
    write_i16(out, two_colors ? int16_t(active_colors_count) : int16_t(gradation.colors.size() + gradation.points.size()));
    write_i16(out, int16_t(gradation.order));
    write_i32(out, gradation.angle);
    write_i32(out, gradation.spirality);
    write_zeros(out, reserved_bytes);
    if (two_colors) {
        write_u32(out, background_color());
        write_u32(out, current_color());
    }
    for (const uint32_t color : gradation.colors)
        write_u32(out, color);
    for (const RampPoint& point : gradation.points) {
        write_zeros(out, 4);
        write_i32(out, point.position);
        write_u32(out, point.color);
        write_i32(out, point.slope);
    }
    for (const RampSegment& segment : gradation.segments) {
        write_u16(out, segment.linear ? linear_segment_flag : 0);
        write_i16(out, int16_t(segment.blend));
        write_i32(out, segment.handle);
    }
    return std::move(out.bytes);
}

// Colors

static Fixed fold_by_order(GradationOrder order, Fixed t)
{
    const Fixed mirrored = 2 * t < fixed_one ? 2 * t : 2 * fixed_one - 2 * t;
    const Fixed twice = 2 * t < fixed_one ? 2 * t : 2 * t - fixed_one;
    const Fixed folded[] = {t, mirrored, twice, 0xFFFF - t, 0xFFFF - mirrored, 0xFFFF - twice};
    return std::max(folded[int(order)], 0);
}

static uint32_t gradation_color_at(const Gradation& gradation, Fixed u)
{
    if (gradation.colors.empty()) {
        if (u <= 0 || u >= fixed_one)
            return u <= 0 ? background_color() : current_color();
        return mix_pixels(background_color(), current_color(), uint16_t(u));
    }
    const uint64_t place = (gradation.colors.size() - 1) * uint64_t(u);
    const size_t i = size_t(place >> 16);
    if (i + 1 == gradation.colors.size())
        return gradation.colors[i];
    return mix_pixels(gradation.colors[i], gradation.colors[i + 1], uint16_t(place));
}

static uint32_t mix_colors_hls(uint32_t from, uint32_t to, uint16_t weight, bool falling)
{
    constexpr int hue_turn = 4096;
    const HLS12 a = rgb_to_hls12(from), b = rgb_to_hls12(to);
    int last_hue = b.hue;
    if (falling ? a.hue < b.hue : b.hue < a.hue)
        last_hue += falling ? -hue_turn : hue_turn;
    const auto mix = [weight](int first, int last) { return first + (fixed_mul((last - first) * 16, weight) >> 4); };
    return hls12_to_rgb({int16_t(mix(a.hue, last_hue) & (hue_turn - 1)), int16_t(mix(a.saturation, b.saturation)),
                         int16_t(mix(a.lightness, b.lightness))});
}

static uint32_t edited_ramp_color_at(const Gradation& gradation, Fixed u)
{
    const std::vector<RampPoint>& points = gradation.points;
    size_t i = 0;
    while (i + 1 < points.size() && points[i + 1].position <= u)
        ++i;
    if (points[i].position >= u || i + 1 == points.size())
        return points[i].color;

    const RampPoint &from = points[i], &to = points[i + 1];
    const RampSegment& segment = gradation.segments[i];
    Fixed f = fixed_div(u - from.position, to.position - from.position);
    if (!segment.linear) {
        // The cubic through (0, 0) and (1, 1) that has the points' slopes.
        const Fixed a = from.slope, b = to.slope;
        f = std::max(fixed_mul(fixed_mul(fixed_mul(a + b - 2 * fixed_one, f) + 3 * fixed_one - 2 * a - b, f) + a, f), 0);
    }
    if (f >= fixed_one)
        return to.color;
    if (segment.blend == RampBlend::rgb)
        return mix_pixels(from.color, to.color, uint16_t(f));
    return mix_colors_hls(from.color, to.color, uint16_t(f), segment.blend == RampBlend::falling_hue);
}

namespace {

// Mixing takes from the noise of strokes. A swatch that happens to be drawn must not change a replay.
struct OwnNoise {
    NoisePlace before = noise_place();
    OwnNoise() { set_noise_place({}); }
    ~OwnNoise() { set_noise_place(before); }
};

}  // namespace

uint32_t editor_color_at(const Gradation& edited, Fixed position)
{
    const OwnNoise noise;
    return edited_ramp_color_at(edited, position) & 0xFFFFFF;
}

void build_ramp(const Gradation& gradation, GradationRamp& ramp)
{
    const OwnNoise noise;
    const auto color_at = gradation.kind == GradationKind::edited ? edited_ramp_color_at : gradation_color_at;
    for (int i = 0; i <= last_ramp_entry; ++i)
        ramp[size_t(i)] = color_at(gradation, fold_by_order(gradation.order, i * 16)) & 0xFFFFFF;
    std::fill(ramp.begin() + last_ramp_entry + 1, ramp.end(), ramp[last_ramp_entry]);
}

void build_gradation_ramp()
{
    static std::optional<std::tuple<uint32_t, uint32_t, uint32_t, bool>> built_for;
    const bool two_colors = current_gradation.kind == GradationKind::two_colors;
    const std::tuple now(gradation_changes, two_colors ? current_color() : 0, two_colors ? background_color() : 0, fast_blending);
    if (built_for == now)
        return;
    build_ramp(current_gradation, grad_ramp);
    built_for = now;
}

}  // namespace canvora
