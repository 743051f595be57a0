#include "brush/paper.h"
#include "brush/wet_layer.h"
#include "picture/color_math.h"
#include "picture/picture.h"
#include "picture/undo.h"
#include "platform/cpu.h"
#include "platform/cursors.h"

#include <algorithm>
#include <array>
#include <functional>
#include <numeric>
#include <span>
#include <vector>

// How wet paint spreads. Each pixel looks two pixels away in eight directions, and gives the
// lightest side three eighths of what it has more; high grain draws paint on. In one pass all
// pixels see the paint as it was before.

namespace canvora {

namespace {

constexpr int reach = 2;                // pixels that paint moves in a pass

// Where paint can go, clockwise from above. Diagonally it goes to one side of the corner.
struct Place {
    int x, y;
};
constexpr std::array<Place, 12> places = {{{0, -2}, {1, -2}, {2, -1}, {2, 0}, {2, 1}, {1, 2},
                                           {0, 2}, {-1, 2}, {-2, 1}, {-2, 0}, {-2, -1}, {-1, -2}}};
constexpr int16_t stays = -1;

// One row, and what surrounds each of its pixels.
struct FlowRow {
    const uint8_t *red, *green, *blue, *grain;
    const int16_t* settled;             // all bits where paint stays
};

struct Flow {
    int16_t step = 2;                   // how much lighter it is there; what is below doesn't count
    int16_t place = stays;
};

// The compiler makes lanes of these only as long as all numbers have 16 bits.
inline int16_t larger(int16_t a, int16_t b) { return a > b ? a : b; }

inline void compare(Flow& best, const FlowRow& from, int x, const FlowRow& to, int there, int16_t place)
{
    const int16_t red = int16_t(to.red[there] - from.red[x]), green = int16_t(to.green[there] - from.green[x]);
    const int16_t lighter = larger(larger(red, green), int16_t(to.blue[there] - from.blue[x]));
    const int16_t rise = int16_t(to.grain[there] - from.grain[x]);
    const int16_t half = int16_t(int16_t(rise + (rise < 0)) >> 1);
    const int16_t step = int16_t(lighter + (lighter > 4 ? half : 0));
    best.place = step > best.step ? place : best.place;
    best.step = larger(step, best.step);
}

inline int16_t higher(int16_t first_grain, int16_t first, int16_t second_grain, int16_t second)
{
    return second_grain < first_grain ? first : second;
}

// Where the paint of each pixel of the middle row would go.
CANVORA_WIDE_LOOPS void find_flow(const std::array<FlowRow, 5>& rows, int count, int16_t* __restrict flow)
{
    const FlowRow above = rows[0], here = rows[2], below = rows[4];
    const uint8_t *up = rows[1].grain, *down = rows[3].grain;
#pragma GCC ivdep
    for (int x = reach; x < count + reach; ++x) {
        Flow straight, diagonal;
        compare(straight, here, x, above, x, 0);
        compare(straight, here, x, here, x + 2, 3);
        compare(straight, here, x, below, x, 6);
        compare(straight, here, x, here, x - 2, 9);
        compare(diagonal, here, x, above, x - 2, higher(up[x - 2], 10, above.grain[x - 1], 11));
        compare(diagonal, here, x, above, x + 2, higher(above.grain[x + 1], 1, up[x + 2], 2));
        compare(diagonal, here, x, below, x + 2, higher(down[x + 2], 4, below.grain[x + 1], 5));
        compare(diagonal, here, x, below, x - 2, higher(below.grain[x - 1], 7, down[x - 2], 8));
        const bool corner = int16_t(4 * diagonal.step) > int16_t(5 * straight.step);
        flow[x] = int16_t((corner ? diagonal.place : straight.place) | here.settled[x]);
    }
}

CANVORA_WIDE_LOOPS void split_channels(const uint32_t* __restrict pixels, int count, uint8_t* __restrict red,
                                       uint8_t* __restrict green, uint8_t* __restrict blue, int16_t* __restrict settled)
{
    for (int i = 0; i < count; ++i) {
        red[i] = uint8_t(pixels[i] >> 16 & 255);
        green[i] = uint8_t(pixels[i] >> 8 & 255);
        blue[i] = uint8_t(pixels[i] & 255);
        settled[i] = int16_t(pixels[i] & wet_settled ? stays : 0);
    }
}

// A pixel while it takes and gives dye. So one addition serves all channels, and its color can
// be read off without another look into tables:
//     bits 0 to 35    the densities of blue, green and red, 12 bits each; sums need 11
//     bits 36 to 59   its levels, as in a pixel
//     bit 63          nothing has changed it
using Dye = uint64_t;
constexpr int density_bits = 12, levels_at = 36;
constexpr Dye untouched = Dye(1) << 63;

constexpr Dye in_each_channel(Dye value) { return value | value << density_bits | value << 2 * density_bits; }

struct DyeTables {
    std::array<std::array<Dye, 256>, 3> by_level;
    std::array<std::array<Dye, 2048>, 3> by_density;        // as far as levels can tell densities apart

    DyeTables()
    {
        for (size_t channel = 0; channel < 3; ++channel) {
            for (size_t level = 0; level < 256; ++level)
                by_level[channel][level] =
                    Dye(density_table[level]) << density_bits * channel | Dye(level) << (levels_at + 8 * channel);
            for (size_t density = 0; density < 2048; ++density)
                by_density[channel][density] = by_level[channel][level_table[density]];
        }
    }
    Dye of_pixel(uint32_t pixel) const
    {
        return by_level[0][pixel & 255] | by_level[1][pixel >> 8 & 255] | by_level[2][pixel >> 16 & 255];
    }
    Dye of_densities(Dye dye) const
    {
        return by_density[0][dye & 2047] | by_density[1][dye >> density_bits & 2047] |
               by_density[2][dye >> 2 * density_bits & 2047];
    }
};

// Three eighths of what `from` has more, in each channel.
inline Dye difference(Dye from, Dye to)
{
    constexpr Dye top = in_each_channel(1 << (density_bits - 1));
    const Dye more = (from | top) - to, is_more = more & top;       // the top bits keep channels from borrowing
    return (more & (is_more - (is_more >> (density_bits - 1)))) * 3 >> 3 & in_each_channel(511);
}

// From a pixel to each of its places, in memory.
using Ways = std::array<ptrdiff_t, places.size()>;

// For each of `sources` in a row, which begins at `before` and `after`.
CANVORA_WIDE_LOOPS void move_paint(const DyeTables& dyes, const Dye* before, Dye* after, std::span<const int> sources,
                                   const int16_t* flow, const Ways& ways)
{
    for (const ptrdiff_t from : sources) {
        const ptrdiff_t to = from + ways[size_t(flow[from])];
        const Dye dye = difference(before[from], before[to]);
        after[from] = dyes.of_densities(after[from] - dye);
        after[to] = dyes.of_densities(after[to] + dye);
    }
}

constexpr uint32_t spread_code = 0x41000000;        // a little wet, and not settled

// Where paint has changed, into a row of the wet layer.
CANVORA_WIDE_LOOPS void store_changes(std::span<const Dye> row, uint32_t* __restrict pixels)
{
    const Dye* __restrict dyes = row.data();
    for (size_t i = 0; i < row.size(); ++i) {
        const uint32_t color = uint32_t(dyes[i] >> levels_at);
        pixels[i] = dyes[i] & untouched ? pixels[i] : spread_code | color;
    }
}

class Diffusion {
public:
    Diffusion(Picture& document, const Rect& area, UndoRecord* record)
        : document(document), area(area), record(record), count(area.right - area.left), stride(count + 2 * reach),
          pixels(size_t(stride)), flow(size_t(stride)), sources(size_t(stride))
    {
        const size_t size = size_t(stride) * rows;
        for (auto* channel : {&red, &green, &blue, &grain})
            channel->resize(size);
        settled.resize(size);
        before.resize(size);
        after.resize(size);
        weights.resize(document.look.mask_on ? size : 0);
    }

    // Each row is read and written once. The two rows below the area give paint to it, but stay
    // as they are: what flows down there is lost. Scripts count on these very pixels.
    void run_pass()
    {
        for (int y = area.top - reach; y < area.top + reach; ++y)
            read(y);
        for (int y = area.top; y < area.bottom + reach; ++y) {
            read(y + reach);
            spread(y);
            write(y - reach);
        }
    }

private:
    static constexpr int rows = 2 * reach + 1;

    Picture& document;
    const Rect area;
    UndoRecord* const record;
    const int count, stride;            // pixels of a row of the area, and with `reach` more at each end
    const DyeTables dyes;

    // Five rows each, one after the other; see start_of.
    std::vector<uint8_t> red, green, blue, grain;
    std::vector<int16_t> settled;
    std::vector<Dye> before, after;
    std::vector<uint8_t> weights;       // how far the selection lets paint change; empty: it doesn't count

    // One row.
    std::vector<uint32_t> pixels;
    std::vector<int16_t> flow;
    std::vector<int> sources;

    size_t start_of(int y) const { return size_t(stride) * (size_t(y + rows) % rows); }

    // Beyond the picture its nearest pixels go on.
    void read_clamped(const TiledBuffer& plane, int y)
    {
        const int first = area.left - reach, left = std::max(first, 0);
        const std::span inside(&pixels[size_t(left - first)], size_t(right_end() - left));
        read_tiled_row(plane, std::clamp(y, 0, document.height - 1), left, inside);
        std::fill(pixels.data(), inside.data(), inside.front());
        std::fill(inside.data() + inside.size(), pixels.data() + stride, inside.back());
    }
    int right_end() const { return std::min<int>(area.right + reach, document.width); }

    void read(int y)
    {
        const size_t start = start_of(y);
        if (!weights.empty()) {
            read_clamped(document.image, y);
            const uint32_t flip = document.look.mask_inverted ? 255 : 0;
            std::transform(pixels.begin(), pixels.end(), &weights[start],
                           [flip](uint32_t pixel) { return uint8_t(pixel >> 24 ^ flip); });
        }
        read_clamped(document.wet.plane, y);
        std::transform(pixels.begin(), pixels.end(), pixels.begin(),
                       [](uint32_t p) { return p == 0 ? no_wet_paint : p; });
        split_channels(pixels.data(), stride, &red[start], &green[start], &blue[start], &settled[start]);
        std::transform(pixels.begin(), pixels.end(), &before[start], [this](uint32_t p) { return dyes.of_pixel(p); });
        std::transform(&before[start], &before[start] + stride, &after[start], [](Dye dye) { return dye | untouched; });
        read_paper_grain_row(y, area.left - reach, {&grain[start], size_t(stride)});
    }

    void spread(int y)
    {
        std::array<FlowRow, rows> around;
        for (int i = 0; i < rows; ++i) {
            const size_t start = start_of(y + i - reach);
            around[size_t(i)] = {&red[start], &green[start], &blue[start], &grain[start], &settled[start]};
        }
        find_flow(around, count, flow.data());

        // In two steps, because whether a pixel has a place to go can't be foreseen.
        const size_t start = start_of(y);
        size_t found = 0;
        for (int x = reach; x < count + reach; ++x) {
            sources[found] = x;
            found += flow[size_t(x)] != stays;
        }
        Ways ways;
        for (size_t i = 0; i < places.size(); ++i)
            ways[i] = ptrdiff_t(start_of(y + places[i].y)) - ptrdiff_t(start) + places[i].x;
        if (weights.empty())
            move_paint(dyes, &before[start], &after[start], {sources.data(), found}, flow.data(), ways);
        else
            move_paint_masked(start, {sources.data(), found}, ways);
    }

    void move_paint_masked(size_t start, std::span<const int> row, const Ways& ways)
    {
        for (const int x : row) {
            const size_t from = start + size_t(x), to = from + size_t(ways[size_t(flow[size_t(x)])]);
            if (weights[from] == 0)
                continue;
            const Dye dye = difference(before[from], before[to]);
            mix(from, dyes.of_densities(after[from] - dye));
            mix(to, dyes.of_densities(after[to] + dye));
        }
    }

    // Paint that flows where nothing may change is lost.
    void mix(size_t at, Dye dye)
    {
        const auto color = [](Dye of) { return uint32_t(of >> levels_at); };
        if (weights[at] == 255)
            after[at] = dye;
        else if (weights[at] > 0)
            after[at] = dyes.of_pixel(mix_pixels(color(after[at]), color(dye), uint16_t(weights[at] * 257)));
    }

    void write(int y)
    {
        if (y < 0)
            return;
        const int first = area.left - reach;
        for (int x = std::max(first, 0), end; x < right_end(); x = end) {
            end = std::min(right_end(), (x / tile_side + 1) * tile_side);
            const std::span<const Dye> row(&after[start_of(y) + size_t(x - first)], size_t(end - x));
            // Tiles that nothing reached are not even saved for undo.
            if (std::accumulate(row.begin(), row.end(), untouched, std::bit_and()) != 0)
                continue;
            Tile* tile = save_tile_before_write(record, document.wet.plane, x / tile_side, y / tile_side);
            if (tile)
                store_changes(row, tile->pixels + y % tile_side * tile_side + x % tile_side);
        }
    }
};

}  // namespace

Rect diffuse_wet_area(Picture& document, const Rect& painted, int passes, UndoRecord* record_or_null)
{
    const auto grown = [&](Rect rect, int by) {
        mtb_inset_rect(rect, -by, -by);
        mtb_intersect_rect(rect, whole_picture(document), rect);
        return rect;
    };
    const Rect area = grown(painted, reach * passes);
    if (mtb_empty_rect(painted) || mtb_empty_rect(area))
        return {};
    constexpr int busy_cursor = 4, takes_time = 4'000'000;      // pixels
    if (int64_t(passes) * rect_width(area) * rect_height(area) > takes_time)
        mtb_set_cursor(get_cursor(busy_cursor));
    Diffusion diffusion(document, area, record_or_null);
    for (int pass = 0; pass < passes; ++pass)
        diffusion.run_pass();
    const Rect touched = grown(area, reach);
    mtb_union_rect(document.wet.active_rect, touched, document.wet.active_rect);
    return touched;
}

}  // namespace canvora
