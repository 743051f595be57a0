#include "brush/settings/variant_saving.h"

#include "brush/dabs/captured_dab.h"
#include "brush/saving/pen_pack.h"
#include "brush/saving/resource_changes.h"
#include "brush/settings/brush_choice.h"
#include "color/active_colors.h"
#include "foundation/dialogs/messages.h"
#include "materials/library_kinds.h"
#include "platform/base/bytes.h"
#include "platform/dialogs/dialogs.h"

#include <algorithm>

namespace canvora {

static BrushVariant variant_of_current_brush(std::string_view name, bool with_colors)
{
    BrushVariant variant;
    static_cast<BrushSettings&>(variant) = current_brush;
    variant.name = name;
    variant.color = current_color();
    variant.background_color = background_color();
    variant.flags = with_colors ? variant_selected | variant_has_colors : variant_selected;
    return variant;
}

bool may_replace_variant(std::string_view brush, std::string_view name)
{
    constexpr int16_t replace_variant = 28;
    constexpr int kind_of_variant = 129, cancel = 2;
    const std::vector<LibraryVariant> variants = variants_of_brush(brush);
    if (std::ranges::find(variants, name, &LibraryVariant::name) == variants.end())
        return true;
    mtb_set_param_text(mtb_get_indexed_string(general_strings, kind_of_variant));
    return show_caution_alert(replace_variant) != cancel;
}

void put_brush_variant(ResourceChanges& changes, std::string_view brush, std::string_view name, bool with_colors)
{
    constexpr uint32_t variant_type = type_code("QVVG");
    const std::vector<LibraryVariant> variants = variants_of_brush(brush);
    const auto namesake = std::ranges::find(variants, name, &LibraryVariant::name);
    const int16_t id = namesake != variants.end() ? namesake->id : mtb_unique_id(variant_type);
    if (id == 0)
        changes.fail();
    const BrushVariant variant = variant_of_current_brush(name, with_colors);
    put_missing_brush_picture(changes, brush);
    changes.put(write_brush_variant(variant), variant_type, id, brush);
    changes.remove(captured_dab_type, id);
    if (variant.dab.flags & dab_is_captured && !captured_dab.data.empty())
        changes.put(pack_captured_dab(captured_dab), captured_dab_type, id, brush);
    // A built variant would hide the new settings.
    changes.remove(built_dabs_type, id);
    for (const LibraryVariant& other : variants)
        mark_variant_as_used(other.id, other.id == id);
}

bool save_brush_variant_resource(std::string_view name, bool with_colors)
{
    constexpr int library_not_written = 630;
    ResourceChanges changes(brush_library.resources);
    put_brush_variant(changes, brush_choice.brush, name, with_colors);
    const bool stored = changes.write();
    if (!stored)
        show_library_failure(library_not_written, brush_library.file);
    return stored;
}

}  // namespace canvora
