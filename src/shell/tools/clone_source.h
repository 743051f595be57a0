#pragma once

namespace canvora {

struct Picture;

// From now on brushes and effects that clone take the picture. Null changes nothing.
void set_clone_source_image(Picture* picture_or_null);
extern void (*clone_source_was_chosen)();       // the brushes set their clone points anew

void register_clone_source_commands();

}  // namespace canvora
