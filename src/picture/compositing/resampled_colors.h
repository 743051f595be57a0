#pragma once

namespace canvora {

struct Picture;

// When the image of `to` was resampled from that of `from`, colors under clear pixels were mixed with those that are seen.
// This gives all that is seen of a floater its colors anew, each neighbor counted as far as it is seen. Where all is opaque
// nothing changes. May evict. Returns false when a tile can't be had, of which the user is told.
[[nodiscard]] bool resample_seen_colors(const Picture& from, Picture& to);

}  // namespace canvora
