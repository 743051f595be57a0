#pragma once

// What is laid over the canvas for the eye: the clone source or the neighbors of a movie's frame, which shine through
// it, or a grid. Turning one on takes the other away.

namespace canvora {

struct Picture;

void run_tracing_paper();
bool is_traced(const Picture& document);         // another picture shines through it
bool leave_tracing_paper();             // asks to turn it off before colors are judged; false if it stays on
void show_grid(bool on);

}  // namespace canvora
