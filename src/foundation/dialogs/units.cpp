/*
 * Converts lengths between pixels and display units. Both directions share one factor, the pixels
 * in a unit, so they undo each other; percent goes by a reference length instead.
 */
#include "foundation/dialogs/units.h"

namespace canvora {

// Points and picas are the printer's, 72.27 points to the inch.
static double pixels_in_unit(int unit, double resolution)
{
    switch (unit) {
    case unit_inches: return resolution;
    case unit_cm: return resolution * inches_per_cm;
    // This is 1 / 72.27 of an inch; a pica is twelve of them.
    case unit_points: return resolution * 0.013837000138370002;
    case unit_picas: return resolution * 0.16604400166044;
    case unit_columns: return resolution * 2;
    default: return 1;
    }
}

double pixels_to_units(double value, int unit, double resolution, double reference)
{
    // pixels_in_unit would take percent for pixels. The reference must not be 0 here, though that
    // is its default.
    if (unit == unit_percent)
        return value / reference * 100;
    return value / pixels_in_unit(unit, resolution);
}

double units_to_pixels(double value, int unit, double resolution, double reference)
{
    if (unit == unit_percent)
        return value * reference * 0.01;
    return value * pixels_in_unit(unit, resolution);
}

}  // namespace canvora
