#include "foundation/random.h"

#include "platform/time.h"

#include <cstdlib>

namespace canvora {

constexpr int32_t modulus = 0x7FFFFFFF;

static int32_t state = 0;               // 0: no seed yet

void set_random_state(int32_t new_state)
{
    // From a multiple of the modulus the sequence never gets away.
    state = new_state % modulus == 0 ? 0x1234567 : new_state;
}

int32_t random_seed()
{
    if (state == 0)
        set_random_state(int32_t(mtb_tick_count()));
    return state;
}

int32_t random_next()
{
    // 16,807 times the state, modulo 0x7FFFFFFF, without leaving 32 bits.
    const int32_t x = random_seed();
    state = 16807 * (x % 127773) - 2836 * (x / 127773);
    if (state <= 0)
        state += modulus;
    return state;
}

uint16_t random_u16() { return uint16_t(random_next() >> 15); }

int32_t random_deviation()
{
    int32_t sum = random_u16();
    sum += random_u16();
    sum += random_u16();
    return 2 * std::abs(sum / 3 - 32768);
}

}  // namespace canvora
