#pragma once

namespace canvora {

struct Picture;

// From now on brushes and effects that clone take the picture. Null changes nothing.
void set_clone_source_image(Picture* picture_or_null);
void take_clone_source(Picture& picture);       // the same, but not recorded
extern Picture* default_clone_source;           // the current pattern, or null; follows a source that is closed
// The clone source is a movie that steps along with the one in front. Choosing a source turns this off.
extern bool movie_clone_on;

void register_clone_source_commands();

}  // namespace canvora
