#pragma once
#include "platform/base/geometry.h"
#include "shell/commands/announcements.h"

#include <string>

namespace canvora {

// To the six read-outs of a rectangle: "Crop Rect" announces "Crop Rect Left" and its sisters.
inline void announce_bounds(const std::string& name, const Rect& rect)
{
    announce_int(name + " Width", rect_width(rect));
    announce_int(name + " Height", rect_height(rect));
    announce_int(name + " Left", rect.left);
    announce_int(name + " Right", rect.right);
    announce_int(name + " Top", rect.top);
    announce_int(name + " Bottom", rect.bottom);
}
inline void announce_floater_bounds(const Rect& rect) { announce_bounds("Floater", rect); }
inline void announce_path_bounds(const Rect& rect) { announce_bounds("Path", rect); }       // of an outline

}  // namespace canvora
