#pragma once
#include <cstdint>

// The one random sequence behind strokes and effects. Sessions record its state, so that a
// replay paints the same strokes: whoever draws a number more or less changes the picture.

namespace canvora {

int32_t random_seed();                  // the state; the clock gives the first one
void set_random_state(int32_t state);

int32_t random_next();                  // advances the state and returns it
uint16_t random_u16();                  // 0 to 65,535, evenly
void random_run(int32_t* states, int count);    // what random_next would return, many at once
int32_t random_deviation();             // 0 to 65,536, small values most often

}  // namespace canvora
