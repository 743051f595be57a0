#pragma once
#include "brush/dabs/dab.h"
#include "picture/document/picture.h"

#include <vector>

// The sample stroke that shows what a brush does, and the background on which it is painted.

namespace canvora {

constexpr int sample_height = 128, sample_width = 130;
constexpr size_t max_sample_points = 180;           // further ones are dropped

enum SampleBackground : int16_t {       // stored; any other number counts as the first
    first_color_background = 1, second_color_background, black_background, upright_stripes, level_stripes,
};

struct LookSample {
    std::vector<StrokePoint> points;
    int16_t background = 0;             // SampleBackground
    uint32_t first_color = 0xFFFFFF, second_color = 0;
    bool operator==(const LookSample&) const = default;
};
extern LookSample look_sample;

// Convert from and to the data of a 'BSDP' resource. Damaged data gives as many points as it holds.
LookSample unpack_look_sample(std::span<const uint8_t> data);
std::vector<uint8_t> pack_look_sample(const LookSample& sample);

uint32_t sample_background_color(int background, int x, int y, int stripe_width);

// Paints look_sample with the current brush; only its background if the brush can't paint now. Records
// nothing and leaves the random sequences alone. Returns null without memory.
Owned<Picture> paint_look_sample();
std::vector<uint8_t> make_brush_look_picture(const Picture& sample);       // the data of a 'PICT'

}  // namespace canvora
