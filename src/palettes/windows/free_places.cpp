/*
 * Finds a spot for a floating window and moves it there: either just onto the desktop, or to the
 * nearest spot clear of the other visible floating windows. Places are worked out for the frame,
 * and one helper turns them into moves of the window's origin.
 */
#include "palettes/windows/free_places.h"

#include "foundation/basics/rects.h"
#include "foundation/dialogs/screen_tools.h"
#include "shell/events/window_object.h"

#include <algorithm>
#include <vector>

namespace canvora {

static void move_frame_to(Window& window, const Rect& place)
{
    // The origin moves by as much as the frame has to: with the origin at 120, the frame's left at
    // 119 and the place's at 200, it goes to 201.
    const Rect frame = window_frame(&window);
    mtb_move_window(&window, window.origin.h + place.left - frame.left, window.origin.v + place.top - frame.top, false);
}

void move_onto_desktop(Window& window) { move_frame_to(window, place_on_desktop(window_frame(&window))); }

// The nearest free place lies, in each direction, where the window is now or against another one.
Rect place_clear_of_palettes(const Window& window)
{
    constexpr int gap = 4;
    const Rect wanted = place_on_desktop(window_frame(&window));
    const int width = rect_width(wanted), height = rect_height(wanted);
    std::vector<Rect> taken;
    std::vector<int> lefts = {wanted.left}, tops = {wanted.top};
    for (const Window* other : window_list()) {
        if (other == &window || !other->visible || !is_floating_window(other))
            continue;
        const Rect frame = taken.emplace_back(window_frame(other));
        // For a window 50 wide and another frame from 90 to 160, this adds the lefts 36 and 164.
        lefts.insert(lefts.end(), {frame.left - gap - width, frame.right + gap});
        tops.insert(tops.end(), {frame.top - gap - height, frame.bottom + gap});
    }
    Rect best = wanted;
    int64_t nearest = INT64_MAX;
    for (const int top : tops) {
        for (const int left : lefts) {
            // Pulling a candidate back onto the desktop can lay it over a palette again, so the
            // corrected place is the one tested.
            const Rect place = place_on_desktop(make_rect(top, left, top + height, left + width));
            const int64_t dh = place.left - wanted.left, dv = place.top - wanted.top, distance = dh * dh + dv * dv;
            // The wanted place is tried first at distance 0, so a window that is already clear
            // stays there.
            if (distance < nearest &&
                std::ranges::none_of(taken, [&](const Rect& frame) { return rects_intersect(frame, place); })) {
                nearest = distance;
                best = place;
            }
        }
    }
    return best;
}

void move_clear_of_palettes(Window& window) { move_frame_to(window, place_clear_of_palettes(window)); }

}  // namespace canvora
