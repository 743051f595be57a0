#pragma once
#include "platform/base/fixed.h"

#include <array>
#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <vector>

// A weave describes cloth as a weaver's draft does. Each warp thread (a column) is drawn through a
// shaft, each weft thread (a row) is woven with a treadle, and the tie-up says which shafts a
// treadle raises. A raised warp thread lies on top. There always is a current weave.

namespace canvora {

constexpr int max_shafts = 32;          // and treadles
constexpr size_t max_weave_text = 1023;
constexpr int max_weave_scale = 1024;

// The threads of one direction.
struct WeaveThreads {
    int size = 2, gap = 1;              // pixels; the size is at least 1
    std::string thread_text, color_text;        // in the pattern language

    // What the texts expand to. Empty for a text with a mistake; the cloth is then all background.
    std::vector<uint8_t> sequence;      // shafts or treadles, from 0
    std::vector<uint32_t> colors;
};

enum class FiberType : int16_t { flat = 1, shaded = 2 };
using TieUp = std::array<std::array<uint8_t, max_shafts>, max_shafts>;      // [treadle][shaft]; 1 raises it

struct Weave {
    std::string name;
    bool changed = true;                // since it was loaded
    FiberType fiber = FiberType::flat;
    int16_t reserved = 3;
    WeaveThreads warp, weft;
    int shafts = 8, treadles = 8;
    TieUp tieup = {};
    uint32_t background = 0x80808080;
    std::string color_alphabet = ".KWROYLGCBPM";
    std::array<uint32_t, 256> color_table = {};     // by position in the alphabet, less one
};

Weave new_weave();                      // a black and white twill
void expand_weave_texts(Weave& weave);  // after its texts or its color table have changed

// Treadle 0 raises the shafts whose bits are set; each next one raises those `step` further.
void make_tieup(Weave& weave, uint32_t bits, int step);

// The scale is the distance of the threads in pixels, the thickness the fraction of it that they cover.
void set_weave_thread_size(WeaveThreads& threads, Fixed scale, Fixed thickness);
Fixed weave_scale(const WeaveThreads& threads);
Fixed weave_thickness(const WeaveThreads& threads);

// The big-endian record of libraries and scripts. Reading returns nothing if it is damaged.
constexpr size_t stored_weave_size = 6420;
std::optional<Weave> read_weave(std::span<const uint8_t> stored);
std::vector<uint8_t> write_weave(const Weave& weave);

Weave& current_weave();

}  // namespace canvora
