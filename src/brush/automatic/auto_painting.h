#pragma once
#include "foundation/basics/rects.h"

#include <cstdint>
#include <functional>
#include <optional>

// What the commands share that paint by themselves with the current brush.

namespace canvora {

bool cloning_active();                  // there is a clone source, and the brush takes its pixels or colors
// Returns false, after a beep, if a brush that clones still lacks destination points.
bool clone_points_are_set();

// Returns true if the user has clicked, pressed the cancel key or turned to another program. The
// click is taken away.
bool user_interrupted();

FixedPoint random_point_in(const Rect& area);       // draws x first

// A script tells how often to paint, and it is done at full speed. The user watches and stops it.
struct Repetition {
    std::optional<int32_t> count;       // none: until the user stops it
    double times_to_cover = 1;          // the area once; by hand that takes two seconds
    int32_t most = INT32_MAX;           // by hand: stop after that many
};
struct Repeated {
    int32_t count = 0;
    bool interrupted = false;
};
Repeated repeat_painting(const Repetition& how, const std::function<void()>& paint);

void register_auto_clone();
void register_auto_swirlen();
void register_stroke_playback();

}  // namespace canvora
