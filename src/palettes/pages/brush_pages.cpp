/*
 * Connects the brush's sliders and popups to the current settings. Sliders read from current_brush
 * and pass their moves to move_brush_slider, while the popups take their items and chosen entry
 * from brush_choice or method_choice whenever they are filled.
 */
#include "palettes/pages/brush_pages.h"

#include "brush/settings/brush_choice.h"
#include "brush/settings/brush_sliders.h"
#include "brush/settings/method_choice.h"
#include "palettes/kit/control_procs.h"
#include "platform/controls/menus.h"

namespace canvora {

static void take_items(PaletteObject& popup, int menu_id)
{
    // If the menu can't be copied, the popup keeps the items it had.
    if (const std::unique_ptr<Menu> menu = copy_menu_resource(int16_t(menu_id)))
        popup.menu->items = menu->items;
}

static void fill_variants(PaletteObject& popup)
{
    for (const LibraryVariant& variant : brush_choice.variants) {
        MenuItem item{variant.name == "-" ? "–" : variant.name};        // a hyphen alone would be a line
        item.enabled = variant.available;
        append_menu_item(popup.menu.get(), item);
    }
    popup.chosen = int16_t(brush_choice.variant);
}

static void fill_method_category_popup(PaletteObject& popup)
{
    constexpr int methods_menu = 191;
    take_items(popup, methods_menu);
    mtb_disable_menu_item(popup.menu.get(), plugin_methods + 1);        // there are no plug-ins
    popup.chosen = method_choice.category;
}

static void fill_submethod_popup(PaletteObject& popup)
{
    constexpr int first_category_menu = 150;
    // Each known category has a menu of its own, so category 3 takes its items from menu 153. From
    // unknown_methods on there is none to take.
    if (method_choice.category < unknown_methods)
        take_items(popup, first_category_menu + method_choice.category);
    popup.chosen = method_choice.item;
}

void register_brush_pages()
{
    std::vector<SliderProcs> sliders;
    for (const BrushSlider& slider : brush_sliders()) {
        // Both callbacks refer to the slider itself, so the list behind brush_sliders() must live
        // as long as they do.
        sliders.push_back({slider.command, [&slider] { return slider.setting.get(current_brush); },
                           [&slider](Fixed value) { move_brush_slider(slider, value); }});
    }
    register_sliders(sliders);
    static constexpr PopupFill fills[] = {
        {"Brush Variant", fill_variants}, {"Brush Method", fill_method_category_popup},
        {"Brush Submethod", fill_submethod_popup}};
    register_popup_fills(fills);
}

}  // namespace canvora
