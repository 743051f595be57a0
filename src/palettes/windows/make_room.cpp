/*
 * Shifts visible palettes up or down so that open drawers and the edges of the screen leave them
 * usable. Their places are gathered from top to bottom by where the user put them, and then each
 * is moved by the push of the drawers above it, limited by the room on the desktop. The home
 * position itself isn't changed, so a push can be undone later by computing a new one.
 */
#include "palettes/windows/make_room.h"

#include "foundation/basics/rects.h"
#include "palettes/drawers/drawer.h"
#include "palettes/windows/free_places.h"
#include "platform/controls/look.h"
#include "platform/windows/windows.h"

#include <algorithm>
#include <cstdlib>
#include <span>
#include <vector>

namespace canvora {

namespace {

struct Place {
    PaletteRecord* palette = nullptr;
    Rect home;                  // its frame where the user put it
    int drawer_height = 0;      // what its open drawer adds
    int pushed = 0;             // by the drawers above it
};

// How far it stands below where it belongs.
int palette_shift(const PaletteRecord& palette)
{
    // Positive when drawers have pushed it down, negative when it has risen to fit.
    return palette.window->origin.v - corner_on_screen(home_of(*palette.window)).v;
}

Place place_of(PaletteRecord& palette)
{
    Place place = {&palette, window_frame(palette.window)};
    const int top = place.home.top - palette_shift(palette);
    // The present shift is taken out again: a frame at 300 that is shifted by 80 has its home at
    // 220, though not above the desktop.
    offset_rect(place.home, 0, std::max<int>(top, mtb_get_desktop_region().bounds.top) - place.home.top);
    if (const Drawer* drawer = shown_open_drawer(palette)) {
        const PaletteState* page = find_palette_state(palette, drawer->return_page);
        // A window 260 high whose page to return to is 180 high has a drawer of 80.
        place.drawer_height = std::max(0, rect_height(palette.window->port_rect) - (page ? page->height : palette.height));
    }
    return place;
}

bool hangs_below(const Place& lower, const Place& upper)
{
    constexpr int reach = 8;
    // The drawer is taken off first: an upper bottom of 260 with a drawer of 80 gives 180, so a
    // palette at 185 hangs below. They must also overlap sideways by more than 8.
    return lower.home.left < upper.home.right - reach && upper.home.left < lower.home.right - reach
        && std::abs(upper.home.bottom - upper.drawer_height - lower.home.top) <= reach;
}

std::vector<Place> places_from_above()
{
    std::vector<Place> places;
    for (PaletteRecord* palette : all_palettes()) {
        if (palette->window->visible)
            places.push_back(place_of(*palette));
    }
    // Sorted by home rather than by present position, so the pushes of the upper palettes are
    // settled before lower ones use them.
    std::ranges::sort(places, {}, [](const Place& place) { return place.home.top; });
    return places;
}

// Below the open drawers above it, and up where the screen ends.
void shift_palette(Place& place, std::span<const Place> above, bool show_whole)
{
    for (const Place& upper : above) {
        // Pushes add up along a column: if the first drawer adds 80 and the second palette's own
        // adds 40, the third goes down by 120.
        if (hangs_below(place, upper))
            place.pushed = std::max(place.pushed, upper.pushed + upper.drawer_height);
    }
    // Of one that is only pushed, the title bar stays in sight.
    const Rect desktop = mtb_get_desktop_region().bounds;
    const int room_below = show_whole ? desktop.bottom - place.home.bottom
                                      : std::max(0, desktop.bottom - look::palette_title_height - place.home.top);
    const int room_above = std::max(0, place.home.top - desktop.top);
    Window& window = *place.palette->window;
    // Pushed by 80 but 30 too low to fit, it rises by 30; with just 20 above it, it rises by 20
    // and its top stays in sight.
    const int shift = std::max(std::min(place.pushed, room_below), -room_above);
    if (const int step = place.home.top + shift - window_frame(&window).top)
        push_window(window, window.origin.h, window.origin.v + step);
}

// After the screen has lost the room below them. A later change of another palette leaves them there.
void lay_risen_palettes_beside(std::span<const Place> places)
{
    for (const Place& place : places) {
        Window& window = *place.palette->window;
        if (palette_shift(*place.palette) >= 0)
            continue;
        const Rect frame = window_frame(&window), clear = place_clear_of_palettes(window);
        push_window(window, window.origin.h + clear.left - frame.left, window.origin.v + clear.top - frame.top);
    }
}

}  // namespace

void make_room_for_palettes(const PaletteRecord& changed)
{
    std::vector<Place> places = places_from_above();
    for (auto place = places.begin(); place != places.end(); ++place) {
        const bool is_changed = place->palette == &changed;
        // Palettes that have risen stay where they are, unless it is the changed one.
        if (is_changed || palette_shift(*place->palette) >= 0)
            shift_palette(*place, {places.begin(), place}, is_changed);
    }
}

void fit_palettes_to_screen()
{
    std::vector<Place> places = places_from_above();
    for (auto place = places.begin(); place != places.end(); ++place)
        shift_palette(*place, {places.begin(), place}, palette_shift(*place->palette) < 0);
    // Comes after all shifts, since it looks for places among the frames as they now stand.
    lay_risen_palettes_beside(places);
}

}  // namespace canvora
