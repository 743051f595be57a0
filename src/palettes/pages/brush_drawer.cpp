/*
 * Supplies the brushes of the open library to a drawer and makes a chosen one current. The list,
 * the current item and the id of a choice all follow the order of brush_library.brushes, with ids
 * counted from 1 and 0 for a current brush that isn't in the library.
 */
#include "palettes/pages/brush_drawer.h"

#include "brush/settings/brush_choice.h"
#include "palettes/drawers/drawer.h"
#include "palettes/drawers/item_tools.h"
#include "palettes/windows/palette_window.h"
#include "platform/base/bytes.h"

#include <algorithm>

namespace canvora {

// From the brush's picture, which is larger than its stored icon. Null when it has none.
static std::shared_ptr<Pic> brush_icon(const std::string& brush)
{
    constexpr int side = 60;
    Resource* picture = mtb_get_named_resource(type_code("PICT"), brush);
    // A picture of the same name found in another file doesn't count, so the brush gets no icon
    // rather than a foreign one.
    return picture && picture->file == brush_library.resources ? icon_of_stored_picture(picture->data, side, side) : nullptr;
}

static std::vector<LibraryEntry> fill_brush_drawer()
{
    const ResFileScope library(brush_library.resources);
    std::vector<LibraryEntry> entries;
    for (const std::string& brush : brush_library.brushes)
        entries.push_back({brush, brush_icon(brush)});
    return entries;
}

static int current_brush_item()
{
    const auto found = std::ranges::find(brush_library.brushes, brush_choice.brush);
    return found == brush_library.brushes.end() ? 0 : int(found - brush_library.brushes.begin()) + 1;
}

static void make_drawer_brush_current(int id)
{
    // The name is passed as a copy, which stays valid even if the list changes during the call.
    if (id <= int(brush_library.brushes.size()))
        choose_brush_in_drawer(std::string(brush_library.brushes[size_t(id) - 1]));
}

void refresh_brush_drawer() { refresh_library_drawer(find_library_drawer("Brush")); }

void show_brush_in_title()
{
    if (PaletteRecord* palette = find_palette(brushes_palette))
        set_palette_title(*palette);
}

void register_brush_drawer()
{
    register_drawer_kind({"Brush", type_code("QVVG"), "Open Brush Library", fill_brush_drawer, current_brush_item,
                          make_drawer_brush_current});
}

}  // namespace canvora
