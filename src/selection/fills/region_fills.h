#pragma once
#include "selection/fills/fill_target.h"

// The paint bucket's fills of the pixels that hang together with the clicked one. They follow
// bucket_settings and are one undo step. `seed` and `limit` lie inside the target. Both return
// false when the user cancelled, or after a message.

namespace canvora {

constexpr int bucket_undo_name = 117;

// The pixels whose color, or whose value in a plane, is like that of the seed.
bool fill_color_region(const FillTarget& target, Point seed, const Rect& limit);
// The pixels whose top byte is above the mask threshold.
bool fill_selection_region(const FillTarget& target, Point seed, const Rect& limit);

}  // namespace canvora
