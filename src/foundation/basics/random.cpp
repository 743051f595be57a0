#include "foundation/basics/random.h"

#include "platform/base/time.h"

#include <algorithm>
#include <array>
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

void random_run(int32_t* states, int count)
{
    // k steps multiply the state by 16,807 to the k. Eight products from one state don't
    // wait for each other.
    constexpr int lanes = 8;
    static constexpr std::array<uint64_t, lanes> powers = [] {
        std::array<uint64_t, lanes> power{16807};
        for (int k = 1; k < lanes; ++k)
            power[k] = power[k - 1] * 16807 % modulus;
        return power;
    }();
    uint64_t x = uint64_t((random_seed() + 2 * int64_t(modulus)) % modulus);
    for (int start = 0; start < count; start += lanes) {
        const int run = std::min(count - start, lanes);
        for (int k = 0; k < run; ++k) {
            // The modulus is 2^31 - 1, so whole multiples of 2^31 count as ones.
            const uint64_t product = x * powers[k];
            const uint64_t sum = (product & modulus) + (product >> 31);
            states[start + k] = int32_t(sum >= modulus ? sum - modulus : sum);
        }
        state = states[start + run - 1];
        x = uint64_t(state);
    }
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
