/*
 * Connects the path library with its drawer through the callbacks that register_path_page hands
 * over. The drawer numbers its items from 1 in the order of path_library.names, so item n is entry
 * n - 1 there. Icons, drag outlines and drops each read the path anew by its name, and a path that
 * can't be read counts as an empty list.
 */
#include "palettes/pages/path_page.h"

#include "palettes/drawers/drawer.h"
#include "palettes/drawers/item_tools.h"
#include "palettes/kit/control_procs.h"
#include "picture/document/picture.h"
#include "platform/windows/windows.h"
#include "selection/library/path_library.h"
#include "selection/outlines/packed_friskets.h"
#include "shell/documents/documents.h"

#include <algorithm>

namespace canvora {

// The library's own previews are too small and too rough for the drawer.
static std::shared_ptr<Pic> path_icon(const FrisketList& path)
{
    constexpr int margin = 4, samples = 4, side = drawer_icon_size - 2 * margin, darkest = 208;
    std::shared_ptr<Pic> icon = new_pic(drawer_icon_size, drawer_icon_size);
    if (!icon)
        return nullptr;
    std::ranges::fill(icon->pixels, 0xFFFFFF);
    const std::vector<uint8_t> covered = draw_path_preview(path, side * samples);
    for (int i = 0; i < int(covered.size()); ++i) {
        const int row = margin + i / (side * samples) / samples, column = margin + i % (side * samples) / samples;
        // One pixel gathers 4 x 4 samples, each of which takes 208 / 16 = 13 from red, green and
        // blue at once. With samples of 0 or 1, 8 covered ones leave 255 - 104 = 151 and 16 leave
        // 47, so no channel borrows from its neighbour.
        icon->pixels[size_t(row * drawer_icon_size + column)] -=
            covered[size_t(i)] * uint32_t(darkest / (samples * samples) * 0x010101);
    }
    return icon;
}

static std::vector<LibraryEntry> list_paths()
{
    std::vector<LibraryEntry> entries;
    for (const std::string& name : path_library.names)
        entries.push_back({name, path_icon(read_path(name).value_or(FrisketList{}))});
    return entries;
}

// Zero means that the library's current name is not in the list.
static int current_path_item()
{
    const auto found = std::ranges::find(path_library.names, path_library.current);
    return found == path_library.names.end() ? 0 : int(found - path_library.names.begin()) + 1;
}

// Bounds with min.x beyond max.x become a zero rectangle at the origin, which gives an outline of
// no size.
static FixedRect bounds_of(const DrawerItem& item)
{
    const FixedRect bounds = path_bounds(read_path(item.name).value_or(FrisketList{}));
    return bounds.min.x <= bounds.max.x ? bounds : FixedRect{{}, {}};
}

// The pointer holds the path by its top left corner.
static Rect drag_outline(const DrawerItem& item)
{
    const FixedRect bounds = bounds_of(item);
    const auto length = [](Fixed from, Fixed to) {
        // Widened first, since the difference of two Fixed values can exceed 32 bits.
        const int pixels = int((int64_t(to) - from) / fixed_one);
        return current_picture ? picture_to_window_length(current_picture->view, pixels) : pixels;
    };
    return make_rect(0, 0, length(bounds.min.y, bounds.max.y), length(bounds.min.x, bounds.max.x));
}

static void drop_path(const DrawerItem& item, Point where)
{
    const Picture* document = activate_document_at(where);
    if (!document)
        return;
    const FixedPoint at = window_point_to_picture_fixed(document->view, where), corner = bounds_of(item).min;
    // The path moves by the way from its corner to the pointer: a corner at 10 and a drop at 50
    // give 40. Ways too long for a Fixed are cut to its range.
    const auto way = [](Fixed from, Fixed to) { return Fixed(std::clamp<int64_t>(int64_t(to) - from, -INT32_MAX, INT32_MAX)); };
    place_path(std::string(item.name), {way(corner.x, at.x), way(corner.y, at.y)});
}

void refresh_path_drawer() { refresh_library_drawer(find_library_drawer("Path")); }

void register_path_page()
{
    register_drawer_kind({"Path", packed_friskets_tag, "Open Path Library", list_paths, current_path_item,
                          [](int id) { choose_path(id - 1); }, drag_outline, drop_path});
    // The item number is ignored: what gets placed is the library's current path, with an offset
    // of zero.
    static constexpr GroupClick double_clicks[] = {{"Path", [](int) { place_path(std::string(path_library.current), {}); }}};
    register_group_clicks(double_clicks);
}

}  // namespace canvora
