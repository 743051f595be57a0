/*
 * Turns the state of a dab into a factor from 0 to 1.0 for a setting that follows the pen.
 * evaluate_expression picks the source and clamps what it gives. Velocity alone keeps a value from
 * one call to the next, so its result depends on earlier calls and must be reset for each stroke.
 */
#include "brush/dabs/expressions.h"

#include "brush/dabs/dab.h"
#include "brush/dabs/dab_colors.h"
#include "foundation/basics/fixed_math.h"
#include "foundation/basics/random.h"

#include <algorithm>

namespace canvora {

Fixed velocity_scale = 36 * fixed_one, velocity_power = 0xD70A;     // pixels in a tick; 0.84

static Fixed last_velocity_value = 0;

void reset_velocity_expression() { last_velocity_value = 0; }

// 1.0 at rest. It changes by no more than 0.05 from one dab to the next.
static Fixed slowness(Fixed velocity)
{
    constexpr Fixed largest_change = 0xCCD;
    // At velocity_scale or faster the part is 1.0 and the value about 0; at half of it, 0.5 to the
    // power 0.84 leaves about 0.44. The lower bound of 1 prevents a division by zero.
    const Fixed part = std::min(mtb_fixed_div(velocity, std::max(velocity_scale, 1)), fixed_one);
    const Fixed value = fixed_one - fixed_pow(part, velocity_power);
    // After a reset a pen at rest gives 0.05, then 0.10, and reaches 1.0 at the 20th call.
    last_velocity_value = std::clamp(value, last_velocity_value - largest_change, last_velocity_value + largest_change);
    return last_velocity_value;
}

static Fixed direction_value(ExpressionUse use, const DabState& dab)
{
    constexpr Fixed half_turn = 205'888, full_turn = 411'776;
    if (use == ExpressionUse::magnitude) {
        // Along the brush's own angle or across it.
        const Fixed angle = current_brush.dab.angle;
        // The cosine of the angle between stroke and brush. Squared, it is 1.0 along the brush
        // either way, 0.5 at 45 degrees and 0 across.
        const Fixed along = mtb_fixed_mul(dab.ux, mtb_fraction_cos(angle) >> 14) +
                            mtb_fixed_mul(dab.uy, mtb_fraction_sin(angle) >> 14);
        return mtb_fixed_mul(along, along);
    }
    const Fixed range = use == ExpressionUse::half_turn ? half_turn : full_turn;
    // The angle runs backwards and wraps into one range. With uy = 1.0 and ux = 0, a half turn
    // gives 0.5 and a full turn 0.75; with uy = -1.0 they give 0.5 and 0.25.
    const Fixed turns = mtb_fixed_div(mtb_fixed_atan2(dab.ux, dab.uy), range);
    const Fixed value = 1 - turns;
    return value > fixed_one ? value - fixed_one : value < 0 ? value + fixed_one : value;
}

static Fixed source_value(ExpressionSource source, ExpressionUse use, const DabState& dab)
{
    switch (source) {
    case ExpressionSource::velocity:
        return slowness(dab.velocity);
    case ExpressionSource::direction:
        return direction_value(use, dab);
    case ExpressionSource::pressure:
        return dab.point.pressure;
    case ExpressionSource::tilt:
        return dab.point.tilt;
    // For an angle, 0x4000 and 0xC000 both become 0x8000.
    case ExpressionSource::bearing:
        // Opposite ways to lean are the same angle of a dab.
        return use == ExpressionUse::magnitude ? dab.point.bearing : (dab.point.bearing & 0x7FFF) * 2;
    case ExpressionSource::clone_source:
        return clone_source_luminance({dab.point.x, dab.point.y});
    case ExpressionSource::random:
        return random_u16();
    default:
        return fixed_one;
    }
}

Fixed evaluate_expression(ExpressionSource source, ExpressionUse use, const DabState& dab)
{
    return std::clamp(source_value(source, use, dab), 0, fixed_one);
}

}  // namespace canvora
