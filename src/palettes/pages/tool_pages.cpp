/*
 * Ties the tools to two palettes: the Tools palette with their buttons and the Controls palette
 * with a page for the current tool. register_tool_pages installs the handlers and hooks, through
 * which other code draws tool icons and changes pages without knowing the palettes.
 * show_current_tool then brings the finished palettes in line with the program's state. A palette,
 * page or button that can't be found is passed over or replaced by the empty page.
 */
#include "palettes/pages/tool_pages.h"

#include "foundation/dialogs/pixmaps.h"
#include "palettes/kit/bindings.h"
#include "palettes/kit/control_procs.h"
#include "palettes/pages/color_page.h"
#include "palettes/windows/palette_window.h"
#include "picture/document/picture.h"
#include "picture/feature_hooks.h"
#include "platform/controls/menus.h"
#include "shell/commands/announcements.h"
#include "shell/documents/zoom.h"
#include "shell/tools/brush_draw_style.h"
#include "shell/tools/tool_buttons.h"

namespace canvora {

// The shape selection tool has no button of its own and shares that of the point selection tool.
// The result is null without the palette or the button.
static PaletteObject* button_of_tool(Tool tool)
{
    const PaletteRecord* tools = find_palette(tools_palette);
    return tools ? find_palette_object(*tools, tool == shape_selection_tool ? point_selection_tool : tool) : nullptr;
}

static void draw_icon(Tool tool, const Rect& rect)
{
    const PaletteObject* button = button_of_tool(tool);
    if (!button || !button->pictures[main_picture])
        return;
    Pic& icon = *button->pictures[main_picture];
    PixMap map;
    // The map refers to the icon's own pixels. Bottom and right serve as height and width, which
    // is right for bounds that start at 0, 0.
    set_pixmap_pixels(map, icon.bounds.bottom, icon.bounds.right, icon.pixels.data());
    copy_bits_to_port(map, icon.bounds, rect);
}

// The palette is empty for a tool without a page.
void show_controls_page(int page)
{
    PaletteRecord* controls = find_palette(controls_palette);
    if (!controls)
        return;
    const int shown = find_palette_state(*controls, page) ? page : 0;
    // Nothing is switched when the page is already up.
    if (shown != controls->current_state_number)
        switch_palette_state(*controls, shown, false);
}

// The items are appended, so the menu has to be empty on entry. Zoom indexes run from
// -max_zoom_index up, and adding max_zoom_index makes them positions from 0: with a maximum of 3,
// index -3 is position 0 and index 0 is position 3. Without a picture, index 0 is chosen.
static void fill_zoom_popup(PaletteObject& popup)
{
    for (int zoom_index = -max_zoom_index; zoom_index <= max_zoom_index; ++zoom_index)
        append_menu_item(popup.menu.get(), {zoom_text(zoom_index)});
    popup.chosen = int16_t(max_zoom_index + (current_picture ? current_picture->view.zoom_index : 0));
}

// Returns null when there is no such palette.
static PaletteRecord* bring_up(StandardPalette id)
{
    PaletteRecord* palette = find_palette(id);
    // A toggle would hide a palette that is already visible, so that one is just selected.
    if (palette && !palette_visible(palette))
        toggle_palette(palette);
    else if (palette)
        select_window_object(palette->window);
    return palette;
}

static void show_objects_page(int page)
{
    if (PaletteRecord* objects = bring_up(objects_palette))
        switch_palette_state(*objects, page, true);
}

// Some tools show the palette that they work with.
static void double_click_tool(Tool tool)
{
    constexpr int masks_page = 1, floaters_page = 2;
    switch (tool) {
    case brush_tool: bring_up(brushes_palette); break;
    case dropper_tool: show_color_palette_page(); break;
    case floater_adjuster_tool: case point_selection_tool: case shape_selection_tool: case pen_tool: case quick_curve_tool:
        show_objects_page(floaters_page);
        break;
    case path_adjuster_tool: show_objects_page(masks_page); break;
    default: tool_palette_action(tool);
    }
}

void register_tool_pages()
{
    static constexpr PopupFill fills[] = {{"Zoom Factor", fill_zoom_popup}};
    // The group counts its items from 0 and the tools start at 1, so item 0 is Tool 1.
    static constexpr GroupClick double_clicks[] = {{"Tool", [](int item) { double_click_tool(Tool(item + 1)); }}};
    register_popup_fills(fills);
    register_group_clicks(double_clicks);
    palette_hooks.draw_tool_icon = draw_icon;
    palette_hooks.show_tool_page = show_controls_page;
}

void show_current_tool()
{
    // The loop ends before shape_selection_tool, because button_of_tool would return the point
    // selection button a second time and its state would then depend on the wrong tool.
    for (int tool = magnifier_tool; tool < shape_selection_tool; ++tool) {
        if (PaletteObject* button = button_of_tool(Tool(tool)))
            set_control_enabled(*button, tool_actions[tool].press != nullptr);
    }
    show_controls_page(page_of_tool(current_tool));
    set_current_tool(current_tool);
    // Sent again here because announcements made before the palettes existed reached no control.
    announce_int("Brush Draw Style", int(brush_draw_style));
    announce_view_angle();
}

}  // namespace canvora
