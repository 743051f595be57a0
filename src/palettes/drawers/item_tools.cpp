/*
 * Turns a stored picture into an icon, and finds the document under a point for an item dropped
 * there.
 */
#include "palettes/drawers/item_tools.h"

#include "foundation/dialogs/pixmaps.h"
#include "picture/document/picture.h"
#include "platform/windows/windows.h"
#include "shell/documents/documents.h"

#include <algorithm>

namespace canvora {

std::unique_ptr<Pic> icon_of_stored_picture(std::span<const uint8_t> picture, int height, int width)
{
    std::unique_ptr<Pic> icon = new_pic(height, width);
    if (!icon)
        return nullptr;
    // Starts white, since the picture need not paint its whole frame.
    std::ranges::fill(icon->pixels, 0xFFFFFF);
    PixMap map;
    set_pixmap_pixels(map, height, width, icon->pixels.data());
    Port port;
    port.map = &map;
    port.port_rect = map.bounds;
    const PortScope scope(&port);
    mtb_draw_picture(picture, map.bounds);
    // Clears the top byte, so that only the colour is left.
    for (uint32_t& pixel : icon->pixels)
        pixel &= 0xFFFFFF;
    return icon;
}

Picture* activate_document_at(Point& where)
{
    Window* window = nullptr;
    Picture* document = mtb_find_window(where, window) == in_content ? document_of(window) : nullptr;
    if (!document)
        return nullptr;
    if (document != current_picture)
        activate_document(*document);
    const PortScope port(window);
    // Converts with the port of the window that was hit; on failure the point stays global.
    mtb_global_to_local(where);
    return document;
}

}  // namespace canvora
