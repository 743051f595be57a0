// The formulas of the span functions. Included by one file for each kind of processor, which
// says how many pixels go at once and names the set. No functions of the standard library
// here: the linker would keep one copy for all, perhaps one that this processor can't run.

namespace canvora {
namespace {

#if SPAN_LANES == 1
using Words = uint32_t;
using Ints = int32_t;

template <class Number> Words widen(const Number* from) { return *from; }
void store(uint32_t* to, Words value) { *to = value; }
Words all_where(bool condition) { return condition ? ~0u : 0; }
Words first_lanes(int) { return ~0u; }
#else
typedef uint32_t Words __attribute__((vector_size(4 * SPAN_LANES)));
typedef int32_t Ints __attribute__((vector_size(4 * SPAN_LANES)));
typedef uint16_t Shorts __attribute__((vector_size(2 * SPAN_LANES)));
typedef uint8_t Bytes __attribute__((vector_size(SPAN_LANES)));

template <class Row> Row load(const void* from)
{
    Row row;
    __builtin_memcpy(&row, from, sizeof row);
    return row;
}
Words widen(const uint32_t* from) { return load<Words>(from); }
Words widen(const uint16_t* from) { return __builtin_convertvector(load<Shorts>(from), Words); }
Words widen(const uint8_t* from)
{
    return __builtin_convertvector(__builtin_convertvector(load<Bytes>(from), Shorts), Words);
}
void store(uint32_t* to, Words row) { __builtin_memcpy(to, &row, sizeof row); }
Words all_where(Ints condition) { return Words(condition); }

struct LaneNumbers {
    int32_t values[SPAN_LANES];
    constexpr LaneNumbers() : values()
    {
        for (int i = 0; i < SPAN_LANES; ++i)
            values[i] = i;
    }
};
constexpr LaneNumbers lane_numbers;
Words first_lanes(int count) { return all_where(load<Ints>(lane_numbers.values) < count); }
#endif

Words all_of(uint32_t value) { return Words{} + value; }
Words at_most(Words a, uint32_t most)
{
    const Words below = all_where(a < most);
    return (a & below) | (~below & most);
}
Words minus_or_zero(Words a, Words b) { return (a - b) & all_where(a > b); }

constexpr int longest_run = 120;

// For each pixel of a run.
template <class Number> struct SpanRow {
    Number values[longest_run + run_slack + 1];
};

// A formula weighs pixels. It has a function for each case: `open`, of coverage and grain,
// where the selection doesn't count, and `selected`, which also gets from 0 to 255 how free a
// pixel is to be painted.
template <class Open, class Selected> struct Formula {
    Open open;
    Selected selected;
};
template <class Open, class Selected> Formula(Open, Selected) -> Formula<Open, Selected>;

template <bool selected, class Weight>
Words weigh(const SpanRecord& span, int at, const Weight& weight, Words pixels, uint32_t flip)
{
    const Words coverage = widen(span.coverage + at);
    const Words grain = widen((span.grain ? span.grain : span.coverage) + at);
    if constexpr (selected)
        return weight.selected(coverage, grain, (pixels >> 24) ^ flip);
    else
        return weight.open(coverage, grain);
}

// How the change of a channel is rounded, of 32,768 and shifted to the left. The two
// arithmetics of color_math.h have noise of their own.
struct Rounding {
    const uint16_t* values;
    int shift = 0;
};

struct Halves {
    SpanRow<uint16_t> row;
    constexpr Halves() : row()
    {
        for (uint16_t& value : row.values)
            value = 0x4000;
    }
};
constexpr Halves halves;

Rounding next_noise(int count) { return fast_blending ? Rounding{take_lane_noise(count), 9} : Rounding{take_noise(count)}; }

// Moves each channel towards the color by `part` of 32,768.
[[gnu::always_inline]] inline Words cover_step(Words pixels, Words to, Ints part, Ints round)
{
    const Ints blue = Ints((to & 255) - (pixels & 255)), green = Ints((to >> 8 & 255) - (pixels >> 8 & 255)),
               red = Ints((to >> 16 & 255) - (pixels >> 16 & 255));
    // The way of a channel ends between where it begins and the color: nothing is carried.
    return pixels + Words((blue * part + round) >> 15) + (Words((green * part + round) >> 15) << 8) +
           (Words((red * part + round) >> 15) << 16);
}

// `color_at` returns the colors of the lanes from that pixel on.
template <bool selected, class Weight, class ColorAt>
[[gnu::always_inline]] inline void cover_run(const SpanRecord& record, Weight weight, ColorAt color_at,
                                             Rounding rounding)
{
    const SpanRecord span = record;     // a copy can't be changed by what is written to the pixels
    const uint32_t flip = span.selection_mode == SelectionMode::inside ? 255 : 0;
    for (int i = 0; i < span.count; i += SPAN_LANES) {
        const Words pixels = widen(span.pixels + i), to = color_at(i);
        const Ints part = Ints(weigh<selected>(span, i, weight, pixels, flip) & first_lanes(span.count - i));
        const Ints round = Ints(widen(rounding.values + i) << rounding.shift);
        store(span.pixels + i, cover_step(pixels, to, part, round));
    }
}

template <class Weight, class ColorAt>
[[gnu::always_inline]] inline void cover(const SpanRecord& span, const Weight& weight, ColorAt color_at,
                                         Rounding rounding)
{
    if (span.selection_mode == SelectionMode::everywhere)
        cover_run<false>(span, weight, color_at, rounding);
    else if (span.selection_mode == SelectionMode::outside || span.selection_mode == SelectionMode::inside)
        cover_run<true>(span, weight, color_at, rounding);
}

template <class Weight>
[[gnu::always_inline]] inline void cover(const SpanRecord& span, const Weight& weight, uint32_t color,
                                         Rounding rounding = {halves.row.values})
{
    cover(span, weight, [row = all_of(color)](int) { return row; }, rounding);
}

// By coverage, or by another byte. The two arithmetics scale it differently.
auto soft_weight(const ScaledLevel& opacity, bool four_lane = fast_blending)
{
    const uint32_t factor = four_lane ? opacity.x257 : opacity.x16447, half = four_lane ? 0 : 64, shift = four_lane ? 1 : 7;
    const uint32_t selected_factor = opacity.x516;
    const auto open = [=](Words coverage, Words) { return (coverage * factor + half) >> shift; };
    const auto selected = [=](Words coverage, Words, Words free) {
        return (free * selected_factor * coverage + 512) >> 10;
    };
    return Formula{open, selected};
}

void cover_soft(const SpanRecord& span, const DabPaintParams& params)
{
    cover(span, soft_weight(params.opacity), params.paint_color, next_noise(span.count));
}

void cover_paper(const SpanRecord& span, const DabPaintParams& params)
{
    cover(span, soft_weight(params.opacity), params.paper_color);
}

void cover_grain_weighted(const SpanRecord& span, const DabPaintParams& params)
{
    const auto soft = soft_weight(params.opacity);
    const auto open = [=](Words, Words grain) { return soft.open(grain, grain); };
    const auto selected = [=](Words, Words grain, Words free) { return soft.selected(grain, grain, free); };
    cover(span, Formula{open, selected}, params.paint_color);
}

template <class Index> void cover_from_ramp(const SpanRecord& span, const DabPaintParams& params, Index index)
{
    if (!params.color_ramp)
        return;
    SpanRow<uint32_t> colors;
    for (int i = 0; i < span.count; ++i)
        colors.values[i] = params.color_ramp[index(i)];
    const auto color_at = [&](int i) { return widen(colors.values + i); };
    cover(span, soft_weight(params.opacity), color_at, Rounding{halves.row.values});
}

void cover_ramp_top(const SpanRecord& span, const DabPaintParams& params)
{
    cover_from_ramp(span, params, [&](int i) { return span.pixels[i] >> 24; });
}

void cover_ramp_grain(const SpanRecord& span, const DabPaintParams& params)
{
    cover_from_ramp(span, params, [&](int i) { return span.grain[i]; });
}

void cover_flat(const SpanRecord& span, const DabPaintParams& params)
{
    const uint32_t weight = params.opacity.fraction >> 1, x257 = params.opacity.x257;
    const auto open = [=](Words, Words) { return all_of(weight); };
    const auto selected = [=](Words, Words, Words free) { return free * x257 >> 1; };
    cover(span, Formula{open, selected}, params.paint_color);
}

// Grain thins the paint: from 255, where it doesn't count, down to the grain itself.
auto soaking(const ScaledLevel& level)
{
    const uint32_t by = level.level < 0 ? 0 : level.level < fixed_one ? uint32_t(level.level) : uint32_t(fixed_one);
    return [=](Words grain) { return 255 - ((255 - grain) * by >> 16); };
}

auto soaked_weight(const DabPaintParams& params)
{
    const auto soak = soaking(params.grain);
    const uint32_t x516 = params.opacity.x516, x257 = params.opacity.x257;
    const auto open = [=](Words coverage, Words grain) { return (soak(grain) * x516 * coverage + 512) >> 10; };
    const auto selected = [=](Words coverage, Words grain, Words free) {
        return free * x257 * soak(grain) * coverage >> 17;
    };
    return Formula{open, selected};
}

void cover_soaked(const SpanRecord& span, const DabPaintParams& params)
{
    cover(span, soaked_weight(params), params.paint_color);
}

// How far coverage rises above the grain, in coarse steps and up to 255, times the opacity: a
// fraction of 65,536 >> shift.
auto grain_rise(const ScaledLevel& level, uint32_t opacity, uint32_t shift)
{
    const uint32_t fraction = level.fraction, x257 = level.x257;
    const auto strength = [=](Words height, Words grain) {
        return at_most(minus_or_zero(height, grain >> 3) * 8, 255) * opacity >> shift;
    };
    const auto open = [=](Words coverage, Words grain) { return strength(coverage * fraction >> 16, grain); };
    const auto selected = [=](Words coverage, Words grain, Words free) {
        return strength(free * x257 * coverage >> 16, grain);
    };
    return Formula{open, selected};
}

auto grain_rise(const DabPaintParams& params, uint32_t shift) { return grain_rise(params.grain, params.opacity.x257, shift); }

void cover_grainy(const SpanRecord& span, const DabPaintParams& params)
{
    cover(span, grain_rise(params, 1), params.paint_color);
}

// Nothing or `all`.
auto grain_threshold(const ScaledLevel& level, uint32_t all)
{
    const uint32_t fraction = level.fraction, x257 = level.x257;
    const auto open = [=](Words coverage, Words grain) {
        return all_where((coverage * fraction >> 13) >= grain) & all;
    };
    const auto selected = [=](Words coverage, Words grain, Words free) {
        return all_where((free * x257 * coverage >> 13) >= grain) & all_where(free > 0) & all;
    };
    return Formula{open, selected};
}

void cover_threshold(const SpanRecord& span, const DabPaintParams& params)
{
    cover(span, grain_threshold(params.grain, 0x7FFF), params.paint_color);
}

// Dye: a channel's level goes through its density and back, from one table to the other. That
// part goes pixel by pixel. `change(density, channel, weight)` returns the new density.
template <class Weight, class Change>
void change_density(const SpanRecord& span, const DabPaintParams& params, Weight weight, Change change)
{
    SpanRow<uint32_t> weights;
    const uint32_t flip = span.selection_mode == SelectionMode::inside ? 255 : 0;
    for (int i = 0; i < span.count; i += SPAN_LANES) {
        const Words pixels = widen(span.pixels + i);
        store(weights.values + i, span.selection_mode == SelectionMode::everywhere
                                      ? weigh<false>(span, i, weight, pixels, flip)
                                      : weigh<true>(span, i, weight, pixels, flip));
    }
    if (span.selection_mode < SelectionMode::everywhere || span.selection_mode > SelectionMode::inside)
        return;
    const int32_t* densities = params.densities;
    const uint8_t* levels = params.levels;
    for (int i = 0; i < span.count; ++i) {
        const uint32_t pixel = span.pixels[i], by = weights.values[i];
        const uint32_t blue = levels[change(uint32_t(densities[pixel & 255]), 0, by)];
        const uint32_t green = levels[change(uint32_t(densities[pixel >> 8 & 255]), 1, by)];
        const uint32_t red = levels[change(uint32_t(densities[pixel >> 16 & 255]), 2, by)];
        span.pixels[i] = (pixel & 0xFF000000) | red << 16 | green << 8 | blue;
    }
}

template <class Weight> void add_dye(const SpanRecord& span, const DabPaintParams& params, const Weight& weight)
{
    struct Dye {
        uint32_t densities[3];
    } dye;
    for (int channel = 0; channel < 3; ++channel)
        dye.densities[channel] = uint32_t(params.densities[params.paint_color >> 8 * channel & 255]);
    change_density(span, params, weight, [=](uint32_t density, int channel, uint32_t amount) {
        return density + (dye.densities[channel] * amount >> 16);
    });
}

void buildup_soft(const SpanRecord& span, const DabPaintParams& params)
{
    const uint32_t fraction = params.opacity.fraction, x258 = params.opacity.x258;
    const auto open = [=](Words coverage, Words) { return coverage * fraction * 257 >> 16; };
    const auto selected = [=](Words coverage, Words, Words free) { return free * x258 * coverage >> 8; };
    add_dye(span, params, Formula{open, selected});
}

void buildup_soaked(const SpanRecord& span, const DabPaintParams& params)
{
    const auto soak = soaking(params.grain);
    const uint32_t x258 = params.opacity.x258, x257 = params.opacity.x257;
    const auto open = [=](Words coverage, Words grain) { return coverage * x258 * soak(grain) >> 8; };
    const auto selected = [=](Words coverage, Words grain, Words free) {
        return free * x257 * coverage * soak(grain) >> 16;
    };
    add_dye(span, params, Formula{open, selected});
}

void buildup_grainy(const SpanRecord& span, const DabPaintParams& params) { add_dye(span, params, grain_rise(params, 0)); }

void buildup_steep(const SpanRecord& span, const DabPaintParams& params)
{
    const auto rise = grain_rise(params, 0);
    const auto open = [=](Words coverage, Words) { return rise.open(coverage, Words{}); };
    const auto selected = [=](Words coverage, Words, Words free) { return rise.selected(coverage, Words{}, free); };
    add_dye(span, params, Formula{open, selected});
}

void buildup_threshold(const SpanRecord& span, const DabPaintParams& params)
{
    add_dye(span, params, grain_threshold(params.grain, params.opacity.fraction));
}

// Even the weakest bleaching takes a little; only pixels that can't be painted keep all.
void bleach(const SpanRecord& span, const DabPaintParams& params)
{
    const uint32_t fraction = params.opacity.fraction;
    const auto open = [=](Words coverage, Words) { return 0xFFFF - (coverage * fraction * 257 >> 16); };
    const auto selected = [=](Words coverage, Words, Words free) {
        return 0xFFFF - (free * fraction * coverage >> 16) + (all_where(free == 0) & 1);
    };
    change_density(span, params, Formula{open, selected},
                   [](uint32_t density, int, uint32_t rest) { return density * rest >> 16; });
}

void darken(const SpanRecord& span, const DabPaintParams& params)
{
    const uint32_t fraction = params.opacity.fraction;
    const auto open = [=](Words coverage, Words) { return 0x8000 + (coverage * fraction * 257 >> 17); };
    const auto selected = [=](Words coverage, Words, Words free) {
        return 0x8000 + (free * fraction * coverage >> 17);
    };
    change_density(span, params, Formula{open, selected},
                   [](uint32_t density, int, uint32_t growth) { return density * growth >> 15; });
}

// Cloning with one of the options that read the source's selection. Pixels stay untouched where
// `reach` gives 0. With `all_or_nothing`, half selected counts as selected.
template <bool selected, bool all_or_nothing, class Weight, class Reach>
void clone_selected_run(const SpanRecord& record, uint8_t options, Weight weight, Reach reach)
{
    const SpanRecord span = record;
    const uint32_t flip = span.selection_mode == SelectionMode::inside ? 255 : 0;
    for (int i = 0; i < span.count; i += SPAN_LANES) {
        const Words pixels = widen(span.pixels + i), source = widen(span.source + i), unselected = source >> 24;
        Words touched = first_lanes(span.count - i) & all_where(weigh<selected>(span, i, reach, pixels, flip) > 0);
        Words part = weigh<selected>(span, i, weight, pixels, flip);
        if (options & clone_obeys_selection && all_or_nothing)
            touched &= all_where(unselected < 128);
        else if (options & clone_obeys_selection)
            part = part * (255 - unselected) / 255;
        Words painted = cover_step(pixels, source, Ints(part & touched), Ints(all_of(0x4000)));
        if (options & clone_copies_selection)
            painted -= (minus_or_zero(pixels >> 24, unselected) & touched) << 24;
        store(span.pixels + i, painted);
    }
}

uint8_t selection_options(const DabPaintParams& params)
{
    return params.clone_options & (clone_obeys_selection | clone_copies_selection);
}

template <bool all_or_nothing = false, class Weight, class Reach>
void clone(const SpanRecord& span, const DabPaintParams& params, const Weight& weight, const Reach& reach)
{
    const uint8_t options = selection_options(params);
    if (!options)
        cover(span, weight, [source = span.source](int i) { return widen(source + i); }, Rounding{halves.row.values});
    else if (span.selection_mode == SelectionMode::everywhere)
        clone_selected_run<false, all_or_nothing>(span, options, weight, reach);
    else if (span.selection_mode == SelectionMode::outside || span.selection_mode == SelectionMode::inside)
        clone_selected_run<true, all_or_nothing>(span, options, weight, reach);
}

auto whole_run()
{
    return Formula{[one = 1u](Words, Words) { return all_of(one); }, [one = 1u](Words, Words, Words) { return all_of(one); }};
}

auto soft_clone_weight(const DabPaintParams& params)
{
    return soft_weight(params.opacity, fast_blending && !selection_options(params));
}

void clone_soft(const SpanRecord& span, const DabPaintParams& params)
{
    clone(span, params, soft_clone_weight(params), whole_run());
}

void clone_soaked(const SpanRecord& span, const DabPaintParams& params)
{
    clone(span, params, soaked_weight(params), whole_run());
}

void clone_flat(const SpanRecord& span, const DabPaintParams& params)
{
    const auto open = [weight = params.opacity.fraction >> 1](Words, Words) { return all_of(weight); };
    const auto selected = [soft = soft_clone_weight(params)](Words, Words, Words free) { return soft.open(free, free); };
    clone<true>(span, params, Formula{open, selected}, whole_run());
}

void clone_grainy(const SpanRecord& span, const DabPaintParams& params)
{
    clone(span, params, grain_rise(params, 1), grain_rise(params.grain, 1, 0));
}

}  // namespace

const SpanSet SPAN_SET = {cover_flat, cover_soft, cover_grain_weighted, cover_soaked, cover_grainy, cover_threshold,
                          cover_paper, cover_ramp_top, cover_ramp_grain, buildup_soft, buildup_soaked, buildup_grainy,
                          buildup_threshold, buildup_steep, bleach, darken,
                          clone_soft, clone_soaked, clone_flat, clone_grainy};

}  // namespace canvora
