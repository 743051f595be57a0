#pragma once
#include "foundation/basics/rects.h"

// Where recorded places lie in the picture on which a script is played. Each function is given what the
// token has; when the playback maps no coordinates they return just that.

namespace canvora {

struct PlaybackState;

FixedPoint played_place(const PlaybackState& playback, FixedPoint place);       // in the document
FixedPoint played_corner(const PlaybackState& playback, FixedPoint place);      // of an outline or a shape: see scaled_place
FixedPoint played_way(const PlaybackState& playback, FixedPoint way);           // a distance or a size, across and down
Point played_point(const PlaybackState& playback, Point place);                 // rounded; may lie beyond its edges
Rect played_rect(const PlaybackState& playback, const Rect& rect);              // the same
struct PlayedScale {
    double across = 1, down = 1;
};
PlayedScale played_scale(const PlaybackState& playback);                        // of ways that are stored as real numbers
Fixed played_length(const PlaybackState& playback, Fixed length);               // such as the size of a brush

// A place that counts from the corner of the current object. A script that was recorded on an object may be played
// without one; then the result is the place in the document.
FixedPoint played_place_in_object(const PlaybackState& playback, FixedPoint place);

}  // namespace canvora
