#include "brush/settings/variant_loading.h"

#include "brush/cloning/clone_mapping.h"
#include "brush/dabs/dab_set.h"
#include "brush/saving/pen_pack.h"
#include "brush/settings/brush_sliders.h"
#include "color/active_colors.h"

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
    return adopt_dab_set(current_brush.dab, unpack_pen_pack_nibs(pen_pack)) || build_dab_set(current_brush.dab);
}

}  // namespace canvora
