#pragma once
#include <chrono>
#include <cstdint>
#include <cstdlib>
#include <random>

namespace canvora {

// Random damage to files. CANVORA_FUZZ_SECONDS makes a test go on for that long, and CANVORA_FUZZ_SEED varies it.
struct RandomDamage {
    static int setting(const char* name) { return std::getenv(name) ? std::atoi(std::getenv(name)) : 0; }

    std::mt19937 random{uint32_t(setting("CANVORA_FUZZ_SEED"))};
    std::chrono::steady_clock::time_point end =
        std::chrono::steady_clock::now() + std::chrono::seconds(setting("CANVORA_FUZZ_SECONDS"));

    size_t any(size_t count) { return random() % count; }
    bool goes_on(int count, int usual_count) const { return count < usual_count || std::chrono::steady_clock::now() < end; }

    // Some numbers of 1 to 4 bytes become others, most of them extreme ones. Half the places lie in the first
    // `telling` bytes. Now and then the end is missing.
    template <class Bytes> void change(Bytes& bytes, size_t telling)
    {
        constexpr uint32_t edges[] = {0, 1, 0x7F, 0x80, 0xFF, 0x7FFF, 0x8000, 0xFFFF, 0x7FFFFFFF, 0x80000000, 0xFFFFFFFF};
        for (size_t faults = 1 + any(6); faults > 0 && !bytes.empty(); --faults) {
            const uint32_t number = any(3) ? edges[any(std::size(edges))] : uint32_t(random());
            const size_t size = size_t(1) << any(3), range = any(2) ? std::min(telling, bytes.size()) : bytes.size();
            const size_t at = any(range) / size * size;
            const bool little_endian = any(2);
            for (size_t i = 0; i < size && at + i < bytes.size(); ++i)
                bytes[at + i] = typename Bytes::value_type(number >> 8 * (little_endian ? i : size - 1 - i));
        }
        if (any(15) == 0)
            bytes.resize(any(bytes.size() + 1));
    }
};

}  // namespace canvora
