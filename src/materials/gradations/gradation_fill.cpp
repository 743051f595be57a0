#include "materials/gradations/gradation_fill.h"

#include "foundation/basics/directions.h"
#include "foundation/basics/fixed_math.h"
#include "platform/base/cpu.h"

#include <algorithm>
#include <cstdlib>

namespace canvora {

GradationFrame begin_gradation_setup(const Gradation& gradation, const Rect& rect, Point center)
{
    GradationFrame frame;
    frame.type = gradation.type;
    frame.origin = {rect.top, rect.left};
    frame.center = center;
    frame.across = mtb_fraction_cos(gradation.angle);
    frame.down = -mtb_fraction_sin(gradation.angle);
    frame.turn = fixed_div(gradation.angle, radians_per_turn);
    frame.spirality = gradation.spirality;
    return frame;
}

void extend_gradation_range(GradationFrame& frame, int x, int y)
{
    if (frame.type == GradationType::linear) {
        const int64_t projection =
            (int64_t(x - frame.origin.h) * frame.across >> 14) + (int64_t(y - frame.origin.v) * frame.down >> 14);
        frame.lowest = std::min(frame.lowest, projection);
        frame.highest = std::max(frame.highest, projection);
    } else if (frame.type != GradationType::circular) {
        const Fixed dx = to_coordinate(x - frame.center.h) * fixed_one, dy = to_coordinate(y - frame.center.v) * fixed_one;
        frame.farthest = std::max(frame.farthest, fixed_hypot(dx, dy));
    }
}

void finish_gradation_setup(GradationFrame& frame)
{
    // An area no deeper than half a pixel takes the first color.
    if (frame.highest < frame.lowest || frame.highest - frame.lowest <= fixed_one / 2)
        return;
    const int64_t range = frame.highest - frame.lowest;
    const int64_t per_pixel = int64_t(fixed_one) * fraction_one / range;
    frame.step_x = frame.across * per_pixel >> 30;
    frame.step_y = frame.down * per_pixel >> 30;
    frame.offset = -frame.lowest * fraction_one / range;
}

GradationFrame setup_gradation_rect(const Gradation& gradation, const Rect& rect, Point center)
{
    GradationFrame frame = begin_gradation_setup(gradation, rect, center);
    for (const int y : {rect.top, rect.bottom})
        for (const int x : {rect.left, rect.right})
            extend_gradation_range(frame, x, y);
    finish_gradation_setup(frame);
    return frame;
}

CANVORA_WIDE_LOOPS static void step_through_ramp(uint32_t* __restrict out, const uint32_t* __restrict ramp, int count, uint32_t place,
                                         uint32_t step)
{
    for (int i = 0; i < count; ++i, place += step)
        out[i] = ramp[int32_t(place >> 18)];
}

static void fill_linear_row(const GradationFrame& frame, int y, int x, std::span<uint32_t> out, const GradationRamp& ramp)
{
    int64_t place = (y - frame.origin.v) * frame.step_y + (x - frame.origin.h) * frame.step_x + frame.offset;
    const int64_t last = place + int64_t(out.size() - 1) * frame.step_x;
    if (std::min(place, last) >= 0 && std::max(place, last) <= INT32_MAX)
        return step_through_ramp(out.data(), ramp.data(), int(out.size()), uint32_t(place), uint32_t(frame.step_x));
    for (uint32_t& pixel : out) {
        pixel = ramp[size_t(std::clamp<int64_t>(place >> 18, 0, last_ramp_entry))];
        place += frame.step_x;
    }
}

// The same as gradation_turn_angle and approx_distance give. Doubles hold these quotients exactly
// enough for their whole parts, and unlike integers they divide in lanes.
template <GradationType type>
[[gnu::always_inline]] static inline void fill_round_run(const GradationFrame& frame, int dy, int first_dx, int count,
                                                         uint32_t* __restrict out, const uint32_t* __restrict ramp)
{
    const DirectionTables& tables = direction_tables();
    const int32_t* __restrict turns = tables.turns.data();
    const Fixed* __restrict secants = tables.secants.data();
    const int32_t height = std::abs(dy), start = frame.turn & 0xFFFF;
    const double farthest = std::max(frame.farthest, 1);
    const uint32_t whole_turns = uint32_t(frame.spirality >> 16), part_turn = uint32_t(frame.spirality) & 0xFFFF;
    for (int i = 0; i < count; ++i) {
        const int32_t dx = first_dx + i, width = std::abs(dx);
        const int32_t big = std::max(width, height), small = std::min(width, height);
        const int32_t slope = int32_t(double(small << 12) / double(std::max(big, 1)));
        uint32_t turn = 0, reach = 0;       // both 65,536 for all of the ramp
        if (type != GradationType::radial)
            turn = uint32_t(unfold_turn(turns[slope], dy, dx) + start);
        if (type != GradationType::circular) {
            const double exact = double(big) * secants[slope] * fixed_one / farthest;
            const double limit = type == GradationType::radial ? fixed_one : INT32_MAX;
            reach = uint32_t(int32_t(exact < limit ? exact : limit));
        }
        if (type == GradationType::spiral)      // the low 16 bits of fixed_mul(spirality, reach)
            turn += whole_turns * reach + ((part_turn * reach + 0x8000) >> 16);
        out[i] = ramp[int32_t(type == GradationType::radial ? reach : turn & 0xFFFF) >> 4];
    }
}

CANVORA_WIDE_LOOPS static void fill_round_row(const GradationFrame& frame, int dy, int dx, int count, uint32_t* __restrict out,
                                      const uint32_t* __restrict ramp)
{
    if (frame.type == GradationType::circular)
        fill_round_run<GradationType::circular>(frame, dy, dx, count, out, ramp);
    else if (frame.type == GradationType::radial)
        fill_round_run<GradationType::radial>(frame, dy, dx, count, out, ramp);
    else
        fill_round_run<GradationType::spiral>(frame, dy, dx, count, out, ramp);
}

void fill_gradation_row(const GradationFrame& frame, int y, int x, std::span<uint32_t> out, const GradationRamp& ramp)
{
    if (out.empty())
        return;
    if (frame.type == GradationType::linear)
        fill_linear_row(frame, y, x, out, ramp);
    else
        fill_round_row(frame, y - frame.center.v, x - frame.center.h, int(out.size()), out.data(), ramp.data());
}

void draw_gradation_swatch(const Gradation& gradation, const GradationRamp& ramp, Pic& picture)
{
    constexpr int size = gradation_swatch_size;
    constexpr Fixed corner_to_last_entry = 23170;       // 1 / (2 sqrt 2)
    const int height = picture.bounds.bottom;
    if (picture.bounds.right != size || (height != size && height != size / 2))
        return;
    const GradationFrame frame = setup_gradation_rect(gradation, picture.bounds, {int16_t(height / 2), size / 2});
    for (int y = 0; y < height; ++y) {
        const std::span row = std::span(picture.pixels).subspan(size_t(y * size), size);
        if (frame.type == GradationType::linear || frame.type == GradationType::circular) {
            fill_gradation_row(frame, y, 0, row, ramp);
            continue;
        }
        for (int x = 0; x < size; ++x) {
            const int dy = y - height / 2, dx = x - size / 2;
            int entry = fixed_mul(integer_sqrt((dy * dy + dx * dx) << 16), corner_to_last_entry);
            if (frame.type == GradationType::spiral)
                entry = uint16_t(int64_t(frame.turn) + gradation_turn_angle(dy, dx) + fixed_mul(frame.spirality, entry * 16)) >> 4;
            row[size_t(x)] = ramp[size_t(entry)];
        }
    }
}

}  // namespace canvora
