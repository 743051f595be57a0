#pragma once

// The marching ants around the selected pixels. Only the current document has them. They are
// traced from its top bytes when they are next drawn, and kept until the selection changes.

namespace canvora {

struct Picture;

// Call after the selection changed or the marquee was hidden: takes the old ants off the window.
void free_marquee_segments(Picture& document);
void forget_marquee();                          // another document became current

int count_marquee_segments(Picture& document);  // for measurements; traces them if need be. May evict.
void draw_marquee_segments(Picture& document);  // into the current port, if there is a selection to show
// Moves the ants on when it is time. Returns the ticks until the next step.
int animate_marquee();

}  // namespace canvora
