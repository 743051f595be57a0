/*
 * Makes a variant the current brush, and converts between stored settings and slider values. Sizes
 * and the dryout distance have logarithmic sliders: setting one goes through fixed_exp, reading it
 * back through fixed_log.
 */
#include "brush/settings/brush_values.h"

#include "brush/cloning/clone_mapping.h"
#include "brush/dabs/dab.h"
#include "brush/saving/pen_pack.h"
#include "brush/settings/brush_sliders.h"
#include "color/active_colors.h"
#include "foundation/basics/fixed_math.h"

#include <algorithm>

namespace canvora {

bool load_brush_variant(const BrushVariant& variant, std::span<const uint8_t> pen_pack)
{
    current_brush = variant;
    limit_brush_settings(current_brush);
    if (variant.flags & variant_has_colors) {
        set_color(ColorSide::background, variant.background_color);
        set_color(ColorSide::current, variant.color);
    }
    use_clone_type(current_brush.method.clone_type);
    // The dabs are built only if the nibs from the pack aren't adopted. Both ways take the limited
    // settings, so this must stay after limit_brush_settings.
    return adopt_dab_set(current_brush.dab, unpack_pen_pack_nibs(pen_pack)) || build_dab_set(current_brush.dab);
}

static Fixed smallest_size(const BrushSizeSliders& sliders)
{
    return fixed_exp(fixed_add(sliders.size, -int64_t(sliders.plus_minus)));
}
static Fixed largest_size(const BrushSizeSliders& sliders) { return fixed_exp(fixed_add(sliders.size, sliders.plus_minus)); }

BrushSizeSliders brush_size_sliders(const BrushDabSettings& dab)
{
    if (dab.min_size == smallest_size(dab.sizes_set_from) && dab.max_size == largest_size(dab.sizes_set_from))
        return dab.sizes_set_from;
    // Sizes below 1 count as 1, as zero has no logarithm. Logarithms of 2.0 and 4.0 give a size of
    // 3.0, plus or minus 1.0.
    const int64_t smallest = fixed_log(std::max(dab.min_size, 1)), largest = fixed_log(std::max(dab.max_size, 1));
    const Fixed size = Fixed((smallest + largest) / 2);
    return {size, Fixed(largest - size)};
}

void set_brush_sizes(BrushDabSettings& dab, const BrushSizeSliders& sliders)
{
    dab.min_size = smallest_size(sliders);
    dab.max_size = largest_size(sliders);
    dab.sizes_set_from = sliders;
}

Fixed dryout_log(const BrushMethodSettings& method)
{
    return method.dryout_enabled ? fixed_log(std::max(method.dryout, 1)) : never_dry;
}

void set_dryout(BrushMethodSettings& method, Fixed slider)
{
    // At never_dry the old distance stays in the settings, but dryout_log ignores it while dryout
    // is off.
    method.dryout_enabled = slider != never_dry;
    if (method.dryout_enabled)
        method.dryout = fixed_exp(slider);
}

}  // namespace canvora
