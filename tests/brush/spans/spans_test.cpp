#include "brush/dabs/dab.h"
#include "brush/spans/span_set.h"
#include "picture/density_fixture.h"
#include "picture/pixels/color_math.h"

#include <functional>
#include <gtest/gtest.h>
#include <random>

using namespace canvora;

namespace {

// One pixel as the formulas say it, without any haste.
struct Pixel {
    const DabPaintParams& p;
    int cov, g;
    uint32_t before;
    int mode, noise;                    // noise of 32,768

    int t() const { return mode == 3 ? 255 - int(before >> 24) : int(before >> 24); }
    bool open() const { return mode == 1; }

    uint32_t each(const std::function<int(int level, int color)>& change, uint32_t color) const
    {
        uint32_t result = before & 0xFF000000;
        for (int shift = 0; shift < 24; shift += 8)
            result |= uint32_t(change(before >> shift & 255, color >> shift & 255)) << shift;
        return result;
    }
    uint32_t cover(int64_t w, uint32_t color) const
    {
        return each([&](int from, int to) { return from + int((w * (to - from) + noise) >> 15); }, color);
    }
    uint32_t dye(int64_t amount) const
    {
        return each([&](int from, int to) {
            return level_table[density_table[from] + (density_table[to] * amount >> 16)];
        }, p.paint_color);
    }
    uint32_t scale(int64_t by, int shift) const
    {
        return each([&](int from, int) { return level_table[by * density_table[from] >> shift]; }, 0);
    }

    int64_t soft(int value) const
    {
        if (!open())
            return (int64_t(t()) * p.opacity.x516 * value + 512) >> 10;
        return fast_blending ? value * p.opacity.x257 >> 1 : (value * p.opacity.x16447 + 64) >> 7;
    }
    int soak() const { return 255 - int((255 - g) * int64_t(p.grain.level) >> 16); }
    int rise(int grain) const
    {
        const int64_t k = open() ? int64_t(cov) * p.grain.fraction >> 16 : int64_t(t()) * p.grain.x257 * cov >> 16;
        return int(std::clamp<int64_t>(8 * (k - (grain >> 3)), 0, 255));
    }
    bool passes() const
    {
        if (!open() && t() == 0)
            return false;
        return (open() ? int64_t(p.grain.fraction) * cov >> 13 : int64_t(t()) * p.grain.x257 * cov >> 13) >= g;
    }
    int64_t of_opacity(int shift) const
    {
        return (open() ? int64_t(p.opacity.fraction) * cov * 257 : int64_t(t()) * p.opacity.fraction * cov) >> shift;
    }
};

struct Span {
    const char* name;
    SpanFunction* SpanSet::*function;
    uint32_t (*formula)(const Pixel&);
    bool dithered = false;
};

const Span spans[] = {
    {"flat", &SpanSet::cover_flat, [](const Pixel& x) {
        return x.cover(x.open() ? x.p.opacity.fraction >> 1 : x.t() * x.p.opacity.x257 >> 1, x.p.paint_color); }},
    {"soft", &SpanSet::cover_soft, [](const Pixel& x) { return x.cover(x.soft(x.cov), x.p.paint_color); }, true},
    {"grain weighted", &SpanSet::cover_grain_weighted, [](const Pixel& x) {
        return x.cover(x.soft(x.g), x.p.paint_color); }},
    {"soaked", &SpanSet::cover_soaked, [](const Pixel& x) {
        const int64_t w = x.open() ? (int64_t(x.p.opacity.x516) * x.soak() * x.cov + 512) >> 10
                                   : int64_t(x.t()) * x.p.opacity.x257 * x.soak() * x.cov >> 17;
        return x.cover(w, x.p.paint_color); }},
    {"grainy", &SpanSet::cover_grainy, [](const Pixel& x) {
        return x.rise(x.g) ? x.cover(x.rise(x.g) * x.p.opacity.x257 >> 1, x.p.paint_color) : x.before; }},
    {"threshold", &SpanSet::cover_threshold, [](const Pixel& x) {
        return x.passes() ? (x.before & 0xFF000000) | x.p.paint_color : x.before; }},
    {"paper", &SpanSet::cover_paper, [](const Pixel& x) { return x.cover(x.soft(x.cov), x.p.paper_color); }},
    {"ramp by top bytes", &SpanSet::cover_ramp_top, [](const Pixel& x) {
        return x.cover(x.soft(x.cov), x.p.color_ramp[x.before >> 24]); }},
    {"ramp by grain", &SpanSet::cover_ramp_grain, [](const Pixel& x) {
        return x.cover(x.soft(x.cov), x.p.color_ramp[x.g]); }},
    {"buildup soft", &SpanSet::buildup_soft, [](const Pixel& x) {
        return x.dye(x.open() ? x.of_opacity(16) : int64_t(x.t()) * x.p.opacity.x258 * x.cov >> 8); }},
    {"buildup soaked", &SpanSet::buildup_soaked, [](const Pixel& x) {
        return x.dye(x.open() ? int64_t(x.p.opacity.x258) * x.cov * x.soak() >> 8
                              : int64_t(x.t()) * x.p.opacity.x257 * x.cov * x.soak() >> 16); }},
    {"buildup grainy", &SpanSet::buildup_grainy, [](const Pixel& x) {
        return x.rise(x.g) ? x.dye(x.rise(x.g) * x.p.opacity.x257) : x.before; }},
    {"buildup steep", &SpanSet::buildup_steep, [](const Pixel& x) {
        return x.rise(0) ? x.dye(x.rise(0) * x.p.opacity.x257) : x.before; }},
    {"buildup threshold", &SpanSet::buildup_threshold, [](const Pixel& x) {
        return x.passes() ? x.dye(x.p.opacity.fraction) : x.before; }},
    {"bleach", &SpanSet::bleach, [](const Pixel& x) {
        return !x.open() && x.t() == 0 ? x.before : x.scale(0xFFFF - x.of_opacity(16), 16); }},
    {"darken", &SpanSet::darken, [](const Pixel& x) { return x.scale(0x8000 + x.of_opacity(17), 15); }},
};

struct Spans : testing::Test {
    std::mt19937 random{1};
    DabPaintParams params;
    uint32_t ramp[256];
    uint32_t row[200];                  // a run and what lies around it
    uint8_t coverage[200], grain[200];

    static void SetUpTestSuite()
    {
        ASSERT_TRUE(load_shipped_densities());
        init_noise_tables();
    }
    ~Spans() override { fast_blending = false; }

    // Extremes as often as anything between.
    int any_byte()
    {
        const int value = int(random() % 320);
        return value < 256 ? value : value < 288 ? 0 : 255;
    }

    void fill()
    {
        const auto color = [&] { return uint32_t(any_byte() << 16 | any_byte() << 8 | any_byte()); };
        params.paint_color = color();
        params.paper_color = random() % 2 ? 0xFFFFFFFF : color();
        params.opacity = scaled_level(Fixed(random() % 3 ? random() % 0x10001 : fixed_one));
        params.grain = scaled_level(Fixed(random() % 3 ? random() % 0x10001 : fixed_one));
        for (uint32_t& entry : ramp)
            entry = color();
        params.color_ramp = ramp;
        for (uint32_t& pixel : row)
            pixel = uint32_t(any_byte()) << 24 | color();
        for (uint8_t& byte : coverage)
            byte = uint8_t(std::max(any_byte(), 1));
        for (uint8_t& byte : grain)
            byte = uint8_t(any_byte());
    }

    void compare(const Span& span, const SpanSet& set)
    {
        fill();
        SpanRecord record;
        const int start = int(random() % 60);
        record.count = 1 + int(random() % 120);
        record.pixels = row + start;
        record.coverage = coverage + start % 7;
        record.grain = grain + start % 5;
        const int selection_mode = int(random() % 5);
        record.selection_mode = SelectionMode(selection_mode);
        uint32_t expected[200];
        std::copy(std::begin(row), std::end(row), expected);
        const uint16_t* noise = nullptr;
        if (span.dithered) {            // once round the ring it gives the same again
            noise = fast_blending ? take_lane_noise(record.count) : take_noise(record.count);
            for (int left = noise_ring_size - record.count; left > 0; --left)
                fast_blending ? take_lane_noise(1) : take_noise(1);
        }
        for (int i = 0; i < record.count && selection_mode >= 1 && selection_mode <= 3; ++i) {
            const int rounding = !noise ? 0x4000 : fast_blending ? noise[i] << 9 : noise[i];
            expected[start + i] = span.formula({params, record.coverage[i], record.grain[i], row[start + i],
                                                selection_mode, rounding});
        }
        (set.*span.function)(record, params);
        ASSERT_TRUE(std::equal(std::begin(row), std::end(row), expected))
            << record.count << " pixels, selection mode " << selection_mode;
    }
};

}  // namespace

TEST_F(Spans, GiveTheSameBytesAsTheirFormulas)
{
    std::vector<std::pair<const char*, const SpanSet*>> sets = {{"plain", &plain_spans}};
    if (span_set != &plain_spans)
        sets.push_back({"AVX2", &avx2_spans});
    if (span_set == &avx512_spans)
        sets.push_back({"AVX-512", &avx512_spans});
    for (const auto& [set_name, set] : sets) {
        for (const Span& span : spans) {
            for (bool four_lanes : {false, true}) {
                SCOPED_TRACE(testing::Message() << set_name << ", " << span.name << (four_lanes ? ", four lanes" : ""));
                fast_blending = four_lanes;
                for (int i = 0; i < 300 && !HasFailure(); ++i)
                    compare(span, *set);
            }
        }
    }
}
