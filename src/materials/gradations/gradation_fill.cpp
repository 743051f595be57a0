/*
 * Turns pixel places into entries of a color ramp. Setup measures the area, as projections for
 * linear gradations and as the farthest distance for radial and spiral ones, and leaves the
 * results in a GradationFrame. Rows are then filled from that frame and the ramp alone, so they
 * can come in whatever order and in pieces. Linear rows advance by a constant step, while the
 * round types look up directions in tables.
 */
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
    // Rows count downward but angles run counterclockwise, hence the minus: a quarter turn points
    // up.
    frame.down = -mtb_fraction_sin(gradation.angle);
    frame.turn = fixed_div(gradation.angle, radians_per_turn);
    frame.spirality = gradation.spirality;
    return frame;
}

void extend_gradation_range(GradationFrame& frame, int x, int y)
{
    if (frame.type == GradationType::linear) {
        // Whole pixels times a 2.30 direction, shifted by 14, give 16.16.
        const int64_t projection =
            (int64_t(x - frame.origin.h) * frame.across >> 14) + (int64_t(y - frame.origin.v) * frame.down >> 14);
        frame.lowest = std::min(frame.lowest, projection);
        frame.highest = std::max(frame.highest, projection);
    } else if (frame.type != GradationType::circular) {
        const Fixed dx = to_coordinate(x - frame.center.h) * fixed_one, dy = to_coordinate(y - frame.center.v) * fixed_one;
        frame.farthest = std::max(frame.farthest, fixed_hypot(dx, dy));
    }
}

// A frame that took in no projection still has `lowest` above `highest`. That is tested first,
// because subtracting those initial values would overflow.
void finish_gradation_setup(GradationFrame& frame)
{
    // An area no deeper than half a pixel takes the first color.
    if (frame.highest < frame.lowest || frame.highest - frame.lowest <= fixed_one / 2)
        return;
    const int64_t range = frame.highest - frame.lowest;
    // The share of the ramp in one pixel, as a 2.30 fraction: 10,737,418 for a range of 100
    // pixels. With more than half a pixel of range it stays below 2^31, so the products with the
    // direction fit 64 bits.
    const int64_t per_pixel = int64_t(fixed_one) * fraction_one / range;
    frame.step_x = frame.across * per_pixel >> 30;
    frame.step_y = frame.down * per_pixel >> 30;
    frame.offset = -frame.lowest * fraction_one / range;
}

GradationFrame setup_gradation_rect(const Gradation& gradation, const Rect& rect, Point center)
{
    GradationFrame frame = begin_gradation_setup(gradation, rect, center);
    // Both projections and distances have their extremes at the corners of a rectangle, so four
    // points will do.
    for (const int y : {rect.top, rect.bottom})
        for (const int x : {rect.left, rect.right})
            extend_gradation_range(frame, x, y);
    finish_gradation_setup(frame);
    return frame;
}

// Needs places from 0 to INT32_MAX. The end of the ramp, 2^30, gives entry 4096, and the highest
// place gives 8191, which the repeated last color still covers. Negative steps work because
// unsigned sums wrap around.
CANVORA_WIDE_LOOPS static void step_through_ramp(uint32_t* __restrict out, const uint32_t* __restrict ramp, int count,
                                                 uint32_t place, uint32_t step)
{
    for (int i = 0; i < count; ++i, place += step)
        out[i] = ramp[int32_t(place >> 18)];
}

static void fill_linear_row(const GradationFrame& frame, int y, int x, std::span<uint32_t> out, const GradationRamp& ramp)
{
    int64_t place = (y - frame.origin.v) * frame.step_y + (x - frame.origin.h) * frame.step_x + frame.offset;
    // Places change evenly along a row, so when both ends are in range the pixels between need no
    // clamping. `out` must not be empty, which fill_gradation_row sees to.
    const int64_t last = place + int64_t(out.size() - 1) * frame.step_x;
    if (std::min(place, last) >= 0 && std::max(place, last) <= INT32_MAX)
        return step_through_ramp(out.data(), ramp.data(), int(out.size()), uint32_t(place), uint32_t(frame.step_x));
    for (uint32_t& pixel : out) {
        pixel = ramp[size_t(std::clamp<int64_t>(place >> 18, 0, last_ramp_entry))];
        place += frame.step_x;
    }
}

// Bounds the arrays on the stack; fill_gradation_row cuts longer rows into runs of this size.
constexpr int round_run = 256;

// The same as gradation_turn_angle and approx_distance give. Arithmetic and look-ups have loops of
// their own, so that the arithmetic is vectorised. Doubles hold these quotients exactly enough for
// their whole parts, and unlike integers they divide in lanes.
CANVORA_WIDE_LOOPS static void fill_round_run(const GradationFrame& frame, int dy, int first_dx, int count,
                                              uint32_t* __restrict out, const uint32_t* __restrict ramp)
{
    const DirectionTables& tables = direction_tables();
    const int32_t height = std::abs(dy);
    int32_t slopes[round_run], turns[round_run], reaches[round_run];    // the last two: 65,536 is all of the ramp
    for (int i = 0; i < count; ++i) {
        const int32_t width = std::abs(first_dx + i);
        // The shorter side over the longer in 4096ths: 30 by 40 gives 3072. At the center both are
        // 0, and the 1 keeps the division defined.
        slopes[i] = int32_t(double(std::min(width, height) << 12) / double(std::max(std::max(width, height), 1)));
    }
    for (int i = 0; i < count; ++i) {
        turns[i] = tables.turns[size_t(slopes[i])];
        reaches[i] = tables.secants[size_t(slopes[i])];
    }
    if (frame.type != GradationType::circular) {
        const double farthest = std::max(frame.farthest, 1);
        // Radial gradations hold the last color beyond the farthest point. Spirals wind on, and
        // their limit just keeps the value within the integer.
        const double limit = frame.type == GradationType::radial ? fixed_one : INT32_MAX;
        for (int i = 0; i < count; ++i) {
            // The longer side times the secant is the distance: 40 times 1.25 is 50. With a
            // farthest distance of 100 that becomes 32,768, the middle of the ramp.
            const double reach = double(std::max(std::abs(first_dx + i), height)) * reaches[i] * fixed_one / farthest;
            reaches[i] = int32_t(reach < limit ? reach : limit);
        }
    }
    if (frame.type != GradationType::radial) {
        const Fixed spirality = frame.type == GradationType::spiral ? frame.spirality : 0;
        const uint32_t start = uint32_t(frame.turn), whole = uint32_t(spirality >> 16), part = uint32_t(spirality) & 0xFFFF;
        for (int i = 0; i < count; ++i) {
            const uint32_t reach = uint32_t(reaches[i]);
            // Whole turns fall to the mask below, so overflow beyond the low 16 bits does not
            // matter. A spirality of 2.0 at a reach of 24,576 adds 49,152, three quarters of a
            // turn.
            const uint32_t winding = whole * reach + ((part * reach + 0x8000) >> 16);       // the low half of fixed_mul
            turns[i] = int32_t((uint32_t(unfold_turn(turns[i], dy, first_dx + i)) + start + winding) & 0xFFFF);
        }
    }
    const int32_t* places = frame.type == GradationType::radial ? reaches : turns;
    for (int i = 0; i < count; ++i)
        out[i] = ramp[places[i] >> 4];
}

void fill_gradation_row(const GradationFrame& frame, int y, int x, std::span<uint32_t> out, const GradationRamp& ramp)
{
    if (out.empty())
        return;
    if (frame.type == GradationType::linear)
        return fill_linear_row(frame, y, x, out, ramp);
    for (int done = 0, count = int(out.size()); done < count; done += round_run)
        fill_round_run(frame, y - frame.center.v, x + done - frame.center.h, std::min(count - done, round_run),
                       out.data() + done, ramp.data());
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
            // The root is the distance times 256. The corner of a square swatch, 45.25 pixels out,
            // gives 11,585 and so entry 4096; in one of half the height the corners get to about
            // 3238.
            int entry = fixed_mul(integer_sqrt((dy * dy + dx * dx) << 16), corner_to_last_entry);
            // Times 16, an entry becomes a reach in 65,536ths, and the cast to 16 bits drops whole
            // turns.
            if (frame.type == GradationType::spiral)
                entry = uint16_t(int64_t(frame.turn) + gradation_turn_angle(dy, dx) + fixed_mul(frame.spirality,
                                                                                                entry * 16)) >> 4;
            row[size_t(x)] = ramp[size_t(entry)];
        }
    }
}

}  // namespace canvora
