/*
 * Blends a row by taking some of hue, saturation and lightness from the source pixel and the rest
 * from the one beneath. Small types compute the color for one pixel, recolor fills a buffer with
 * these targets, and the buffer then goes on to be mixed by the weights. Mixing uses up shared
 * noise, so the order of calls shows in the pixels. A run must fit a LaneRun, which holds
 * max_noise_run pixels.
 */
#include "picture/pixels/blend_methods.h"
#include "picture/pixels/color_models.h"
#include "picture/pixels/mix_lanes.h"

// Targets of the methods that exchange hue, saturation and lightness. In a packed word
// these lie from the top byte down; the lowest byte is of no use here.

namespace canvora {

struct HlsColor {
    static uint32_t target(uint32_t d, uint32_t s)
    {
        return hls_to_pixel((pixel_to_hls(s) & 0xFFFF0000) | (pixel_to_hls(d) & 0xFF00));
    }
};
struct LightnessToHue {
    static uint32_t target(uint32_t d, uint32_t s)
    {
        // The source's lightness moves from bit 8 up to bit 24 and so becomes the hue: a gray
        // 0x808080 has lightness 128 and gives hue 128, yellow.
        return hls_to_pixel((pixel_to_hls(s) & 0xFF00) << 16 | (pixel_to_hls(d) & 0x00FFFF00));
    }
};
struct Hue {
    static uint32_t target(uint32_t d, uint32_t s)
    {
        return hsv_to_pixel((pixel_to_hsv(s) & 0xFF000000) | (pixel_to_hsv(d) & 0x00FFFF00));
    }
};
struct Saturation {
    static uint32_t target(uint32_t d, uint32_t s)
    {
        return hsv_to_pixel((pixel_to_hsv(s) & 0x00FF0000) | (pixel_to_hsv(d) & 0xFF00FF00));
    }
};
struct Color {
    static uint32_t target(uint32_t d, uint32_t s)
    {
        // A gray source has saturation 0, so the target is a gray with the value beneath, whatever
        // the hue.
        return hsv_to_pixel((pixel_to_hsv(s) & 0xFFFF0000) | (pixel_to_hsv(d) & 0xFF00));
    }
};
struct Luminosity {
    static uint32_t target(uint32_t d, uint32_t s)
    {
        // Value is the largest channel, not a weighted brightness: pure blue and white both give
        // 255.
        return hsv_to_pixel((pixel_to_hsv(s) & 0xFF00) | (pixel_to_hsv(d) & 0xFFFF0000));
    }
};

template <class Model>
CANVORA_WIDE_LOOPS static void recolor(uint32_t* __restrict targets, const uint32_t* __restrict beneath,
                                       const uint32_t* __restrict source, int count)
{
    for (int i = 0; i < count; ++i)
        targets[i] = Model::target(beneath[i], source[i]);
}

template <class Model>
static void mix_recolored(uint32_t* destination, Row beneath, Row source, uint32_t* weights, int count)
{
    LaneRun targets;
    recolor<Model>(targets.data(), beneath, source, count);
    // The targets are finished colors, so SourceItself passes them on unchanged. They have a
    // buffer of their own, which lets `destination` be the row beneath.
    mix_dithered<SourceItself>(destination, beneath, targets.data(), weights, count);
}

void blend_hls_color(uint32_t* d, Row b, Row s, uint32_t* w, int n) { mix_recolored<HlsColor>(d, b, s, w, n); }
void blend_lightness_to_hue(uint32_t* d, Row b, Row s, uint32_t* w, int n)
{
    mix_recolored<LightnessToHue>(d, b, s, w, n);
}
void blend_hue(uint32_t* d, Row b, Row s, uint32_t* w, int n) { mix_recolored<Hue>(d, b, s, w, n); }
void blend_color(uint32_t* d, Row b, Row s, uint32_t* w, int n) { mix_recolored<Color>(d, b, s, w, n); }
void blend_luminosity(uint32_t* d, Row b, Row s, uint32_t* w, int n) { mix_recolored<Luminosity>(d, b, s, w, n); }

CANVORA_WIDE_LOOPS static void pick_colored(uint32_t* __restrict picked, const uint32_t* __restrict source, int count)
{
    // 0x808080 has spread 0 and gives 0; 0x808081 has spread 1 and gives 1.
    for (int i = 0; i < count; ++i)
        picked[i] = channel_range(source[i]).spread != 0;
}

void blend_saturation(uint32_t* destination, Row beneath, Row source, uint32_t* weights, int count)
{
    // A gray source has no saturation to give.
    LaneRun targets, picked;
    recolor<Saturation>(targets.data(), beneath, source, count);
    pick_colored(picked.data(), source, count);
    mix_picked(destination, beneath, targets.data(), weights, picked.data(), count);
}

}  // namespace canvora
