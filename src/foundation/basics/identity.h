#pragma once
#include <cstdint>

namespace canvora {

// Tells a thing from all others that were ever made, even when it is gone and another one lies at its address.
// What is made later has a higher number. A copy is another thing.
struct Identity {
    uint64_t number = ++made;

    Identity() = default;
    Identity(const Identity&) {}
    Identity& operator=(const Identity&) { return *this; }

private:
    static inline uint64_t made = 0;
};

}  // namespace canvora
