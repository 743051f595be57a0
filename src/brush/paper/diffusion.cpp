#include "brush/paper/paper.h"
#include "brush/paper/wet_layer.h"
#include "foundation/basics/memory_room.h"
#include "picture/compositing/sampling.h"
#include "picture/document/picture.h"
#include "picture/pixels/color_math.h"
#include "picture/undo/undo.h"
#include "platform/base/cpu.h"
#include "platform/windows/cursors.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cstring>
#include <span>
#include <vector>

// How wet paint spreads. Each pixel looks two pixels away in eight directions, and gives the
// lightest side three eighths of what it has more; high grain draws paint on. In one pass all
// pixels see the paint as it was before.
//
// Which pixel gives paint to which is found for many pixels at once. The paint itself moves pixel by pixel,
// because each gift is rounded to a level before the next one comes.

namespace canvora {

namespace {

constexpr int reach = 2;                // pixels that paint moves in a pass
constexpr int block = 512;              // pixels that are looked at together; rows have room for whole blocks
constexpr uint32_t spread_code = 0x41000000;        // a little wet, and not settled

// Where paint can go, clockwise from above. Diagonally it goes to one side of the corner.
struct Place {
    int x, y;
};
constexpr std::array<Place, 12> places = {{{0, -2}, {1, -2}, {2, -1}, {2, 0}, {2, 1}, {1, 2},
                                           {0, 2}, {-1, 2}, {-2, 1}, {-2, 0}, {-2, -1}, {-1, -2}}};
constexpr uint8_t stays = 255;

// From a pixel to each of its places, in memory.
using Ways = std::array<ptrdiff_t, places.size()>;

// Which pixel gives paint to which

// A row as it was before the pass, from the first pixel of a block on.
struct FlowRow {
    std::array<const uint8_t*, 3> levels;       // blue, green, red
    const uint8_t* grain;
    const uint8_t* settled;                     // `stays` or 0
};

// The compiler fills its lanes only as long as no number has more bits than it needs.
template <class Number> Number larger(Number a, Number b) { return a > b ? a : b; }

struct Flow {
    int16_t step = 2;                   // how much lighter it is there; what is below doesn't count
    uint8_t place = stays;
};

inline void compare(Flow& best, const FlowRow& from, ptrdiff_t x, const FlowRow& to, ptrdiff_t there, uint8_t place)
{
    const auto lighter_in = [&](size_t channel) {
        const uint8_t level = from.levels[channel][x];
        return uint8_t(larger(to.levels[channel][there], level) - level);
    };
    const int16_t lighter = larger(larger(lighter_in(0), lighter_in(1)), lighter_in(2));
    const int16_t rise = int16_t(to.grain[there] - from.grain[x]);
    const int16_t half = int16_t(int16_t(rise + (uint16_t(rise) >> 15)) >> 1);      // towards zero
    const int16_t step = int16_t(lighter + (lighter > 4 ? half : 0));
    best.place = step > best.step ? place : best.place;
    best.step = larger(step, best.step);
}

inline uint8_t higher(uint8_t first_grain, uint8_t first, uint8_t second_grain, uint8_t second)
{
    return second_grain < first_grain ? first : second;
}

// What the pixels of one block of a row give.
struct alignas(64) Gifts {
    std::array<uint8_t, block> places;                      // or `stays`
    std::array<std::array<uint16_t, block>, 3> levels;      // in each channel: the giver's x 256 + the taker's
    std::array<uint64_t, block / 64> givers;                // a bit for each pixel
};

// The places and givers of the middle row.
CANVORA_WIDE_LOOPS void find_places(const std::array<FlowRow, 5>& rows, Gifts& __restrict gifts)
{
    const FlowRow above = rows[0], here = rows[2], below = rows[4];
    const uint8_t *up = rows[1].grain, *down = rows[3].grain;
#pragma GCC ivdep
    for (ptrdiff_t x = 0; x < block; ++x) {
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
        gifts.places[size_t(x)] = uint8_t((corner ? diagonal.place : straight.place) | here.settled[x]);
    }
    for (size_t word = 0; word < gifts.givers.size(); ++word) {
        uint64_t bits = 0;
        for (size_t bit = 0; bit < 64; ++bit)
            bits |= uint64_t(gifts.places[word * 64 + bit] != stays) << bit;
        gifts.givers[word] = bits;
    }
}

// Then the levels. Reading all twelve places for a whole block is faster than reading the right
// one for each pixel.
CANVORA_WIDE_LOOPS void find_levels(const FlowRow& row, const Ways& ways, Gifts& __restrict gifts)
{
    for (size_t channel = 0; channel < 3; ++channel) {
        const uint8_t* levels = row.levels[channel];
#pragma GCC ivdep
        for (size_t i = 0; i < block; ++i) {
            uint8_t taker = 0;
            for (size_t place = 0; place < places.size(); ++place)      // a condition here would keep the loop scalar
                taker |= levels[ptrdiff_t(i) + ways[place]] & uint8_t(-(gifts.places[i] == place));
            gifts.levels[channel][i] = uint16_t(levels[i] << 8 | taker);
        }
    }
}

// How paint moves

using Dye = std::array<ptrdiff_t, 3>;       // densities of blue, green and red; as wide as an index

struct DyeTables {
    std::array<ptrdiff_t, 256> density;                     // of a level
    std::array<std::array<uint32_t, 2048>, 3> channels;     // of a density: its level in a pixel, and spread_code
    std::array<uint16_t, 256 * 256> share;                  // of Gifts::levels: the density that is given

    DyeTables()
    {
        static_assert(largest_density + largest_density * 3 / 8 < 2048);
        std::ranges::copy(density_table, density.begin());
        for (size_t channel = 0; channel < 3; ++channel)
            for (size_t i = 0; i < channels[channel].size(); ++i)
                channels[channel][i] = spread_code | level_table[i] << 8 * channel;
        for (size_t giver = 0; giver < 256; ++giver)
            for (size_t taker = 0; taker < 256; ++taker)
                share[giver << 8 | taker] = uint16_t(std::max(0, density_table[giver] - density_table[taker]) * 3 / 8);
    }
    // `sign` is 1 to add the dye, -1 to take it away.
    uint32_t dyed(uint32_t pixel, int sign, const Dye& dye) const
    {
        uint32_t result = 0;
        for (size_t channel = 0; channel < 3; ++channel)
            result |= channels[channel][size_t(density[pixel >> 8 * channel & 255] + sign * dye[channel])];
        return result;
    }
};

// `move(from, to, dye)` from left to right, with pixels counted from the first of the block.
template <class Move>
[[gnu::always_inline]] inline void for_each_gift(const DyeTables& dyes, const Gifts& gifts, const Ways& ways, Move move)
{
    for (size_t word = 0; word < gifts.givers.size(); ++word) {
        for (uint64_t bits = gifts.givers[word]; bits != 0; bits &= bits - 1) {
            const size_t from = word * 64 + size_t(std::countr_zero(bits));
            const auto share = [&](size_t channel) { return dyes.share[gifts.levels[channel][from]]; };
            move(ptrdiff_t(from), ptrdiff_t(from) + ways[gifts.places[from]], Dye{share(0), share(1), share(2)});
        }
    }
}

// `pixels` begin with the block.
CANVORA_WIDE_LOOPS void move_paint(const DyeTables& dyes, const Gifts& gifts, const Ways& ways, uint32_t* pixels)
{
    for_each_gift(dyes, gifts, ways, [&](ptrdiff_t from, ptrdiff_t to, const Dye& dye) {
        pixels[from] = dyes.dyed(pixels[from], -1, dye);
        pixels[to] = dyes.dyed(pixels[to], 1, dye);
    });
}

// Each pixel changes only by its weight. Paint that flows where nothing may change is lost.
void move_paint_masked(const DyeTables& dyes, const Gifts& gifts, const Ways& ways, uint32_t* pixels,
                       const uint8_t* weights)
{
    const auto change = [&](ptrdiff_t at, int sign, const Dye& dye) {
        const uint32_t dyed = dyes.dyed(pixels[at], sign, dye);
        if (weights[at] == 255)
            pixels[at] = dyed;
        else if (weights[at] > 0)
            pixels[at] = spread_code | mix_pixels(pixels[at], dyed, uint16_t(weights[at] * 257));
    };
    for_each_gift(dyes, gifts, ways, [&](ptrdiff_t from, ptrdiff_t to, const Dye& dye) {
        if (weights[from] == 0)
            return;
        change(from, -1, dye);
        change(to, 1, dye);
    });
}

// Rows

// Dry pixels become no_wet_paint.
CANVORA_WIDE_LOOPS void split_channels(uint32_t* __restrict pixels, int count, uint8_t* __restrict blue,
                                       uint8_t* __restrict green, uint8_t* __restrict red, uint8_t* __restrict settled)
{
    for (int i = 0; i < count; ++i) {
        const uint32_t pixel = pixels[i] == 0 ? no_wet_paint : pixels[i];
        pixels[i] = pixel;
        blue[i] = uint8_t(pixel);
        green[i] = uint8_t(pixel >> 8);
        red[i] = uint8_t(pixel >> 16);
        settled[i] = uint8_t(pixel >> 24) & (wet_settled >> 24) ? stays : 0;
    }
}

CANVORA_WIDE_LOOPS bool would_change(std::span<const uint32_t> paint, const uint32_t* pixels)
{
    uint32_t changes = 0;
    for (size_t i = 0; i < paint.size(); ++i)
        changes |= paint[i] ^ (pixels[i] == 0 ? no_wet_paint : pixels[i]);
    return changes != 0;
}

CANVORA_WIDE_LOOPS void store_paint(std::span<const uint32_t> paint, uint32_t* __restrict pixels)
{
    for (size_t i = 0; i < paint.size(); ++i)
        pixels[i] = paint[i] == no_wet_paint ? pixels[i] : paint[i];
}

class Diffusion {
public:
    // `wraps`: the area reaches beyond the edges of a picture that repeats itself there.
    Diffusion(Picture& document, const Rect& area, bool wraps, UndoRecord* record)
        : document(document), area(area), wraps(wraps), record(record), count(area.right - area.left), length(count + 2 * reach),
          stride(length + block)
    {
        const size_t size = size_t(stride) * rows;
        for (auto* channel : {&blue, &green, &red, &grain, &settled})
            channel->resize(size);
        after.resize(size);
        weights.resize(side == MaskMode::off ? 0 : size);
    }

    // Each row is read and written once. The two rows below the area give paint to it, but stay
    // as they are: what flows down there is lost. Scripts count on these very pixels.
    void run_pass()
    {
        if (wraps)
            keep_paint();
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
    const bool wraps;
    UndoRecord* const record;
    const MaskMode side = frisket_draw_mode_value(&document);
    const int count, length, stride;    // pixels of a row: in the area, with `reach` more at each end, and in memory
    const DyeTables dyes;

    // Five rows each, one after the other; see start_of.
    std::vector<uint8_t> blue, green, red, grain, settled;      // before the pass
    std::vector<uint32_t> after;        // pixels; no_wet_paint while they are dry
    std::vector<uint8_t> weights;       // how far the selection lets paint change; empty: it doesn't count

    std::vector<uint32_t> before;       // all wet paint, row by row, when it wraps: rows are read again after they were written

    size_t start_of(int y) const { return size_t(stride) * (size_t(y + rows) % rows); }

    void keep_paint()
    {
        const size_t width = size_t(document.width);
        before.resize(width * size_t(document.height));
        for (int y = 0; y < document.height; ++y)
            read_tiled_row(document.wet.plane, y, 0, {&before[size_t(y) * width], width});
    }

    // Beyond the picture its nearest pixels go on.
    void read_clamped(const TiledBuffer& plane, int y, std::span<uint32_t> pixels) const
    {
        const int first = area.left - reach, left = std::max(first, 0);
        const std::span inside = pixels.subspan(size_t(left - first), size_t(right_end() - left));
        read_tiled_row(plane, std::clamp(y, 0, document.height - 1), left, inside);
        std::fill(pixels.begin(), inside.begin(), inside.front());
        std::fill(inside.end(), pixels.end(), inside.back());
    }
    int right_end() const { return std::min<int>(area.right + reach, document.width); }

    void read(int y)
    {
        const int left = area.left - reach;
        const size_t start = start_of(y);
        const std::span pixels(&after[start], size_t(length));
        if (!weights.empty()) {
            if (wraps)
                read_repeated_run(document, y, left, pixels, [&](int row, int column, std::span<uint32_t> piece) {
                    read_tiled_row(document.image, row, column, piece);
                });
            else
                read_clamped(document.image, y, pixels);
            const uint32_t flip = side == MaskMode::inside ? 255 : 0;
            std::ranges::transform(pixels, &weights[start],
                                   [flip](uint32_t pixel) { return uint8_t(pixel >> 24 ^ flip); });
        }
        if (wraps)
            read_repeated_run(document, y, left, pixels, [&](int row, int column, std::span<uint32_t> piece) {
                std::copy_n(&before[size_t(row) * size_t(document.width) + size_t(column)], piece.size(), piece.data());
            });
        else
            read_clamped(document.wet.plane, y, pixels);
        split_channels(pixels.data(), length, &blue[start], &green[start], &red[start], &settled[start]);
        std::fill_n(&settled[start + size_t(reach + count)], block, stays);     // the rest of the last block
        const std::span grains(&grain[start], size_t(length));
        if (wraps)
            for_each_repeated_piece(document, y, left, grains.size(), [&](int row, int column, size_t first, size_t size) {
                read_paper_grain_row(row, column, grains.subspan(first, size));
            });
        else
            read_paper_grain_row(y, left, grains);
    }

    void spread(int y)
    {
        const size_t start = start_of(y);
        Ways ways;
        for (size_t i = 0; i < places.size(); ++i)
            ways[i] = ptrdiff_t(start_of(y + places[i].y)) - ptrdiff_t(start) + places[i].x;
        for (int x = reach; x < reach + count; x += block) {
            const size_t first = start + size_t(x);
            if (!std::memchr(&settled[first], 0, block))
                continue;               // like most of the rectangle around a stroke
            std::array<FlowRow, rows> around;
            for (int i = 0; i < rows; ++i) {
                const size_t at = start_of(y + i - reach) + size_t(x);
                around[size_t(i)] = {{&blue[at], &green[at], &red[at]}, &grain[at], &settled[at]};
            }
            Gifts gifts;
            find_places(around, gifts);
            find_levels(around[reach], ways, gifts);
            if (weights.empty())
                move_paint(dyes, gifts, ways, &after[first]);
            else
                move_paint_masked(dyes, gifts, ways, &after[first], &weights[first]);
        }
    }

    void write(int y)
    {
        if (y < 0 || y >= document.height)
            return;
        const int first = area.left - reach;
        for (int x = std::max(first, 0), end; x < right_end(); x = end) {
            end = std::min(right_end(), (x / tile_side + 1) * tile_side);
            const std::span paint(&after[start_of(y) + size_t(x - first)], size_t(end - x));
            const int column = x / tile_side, row = y / tile_side, place = y % tile_side * tile_side + x % tile_side;
            // Tiles that nothing reached are not even saved for undo.
            const Tile* old = load_tile(document.wet.plane, column, row);
            if (!old || !would_change(paint, old->pixels + place))
                continue;
            if (Tile* tile = save_tile_before_write(record, document.wet.plane, column, row))
                store_paint(paint, tile->pixels + place);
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
    const Rect whole = whole_picture(document);
    Rect area = grown(painted, reach * passes);
    if (mtb_empty_rect(painted) || mtb_empty_rect(area))
        return {};
    // Paint that leaves a picture that repeats itself comes in at its other side, so all of it spreads, with what lies
    // around it. Without the memory for that, the paint stops at the edge.
    const bool meets_edge = area.top < reach || area.left < reach || area.bottom > whole.bottom - reach ||
                            area.right > whole.right - reach;
    const bool wraps = document.tiling.on && meets_edge && make_room_for(int64_t(4) * document.width * document.height);
    if (wraps) {
        area = whole;
        mtb_inset_rect(area, -reach, -reach);
    }
    constexpr int takes_time = 4'000'000;      // pixels
    if (int64_t(passes) * rect_width(area) * rect_height(area) > takes_time)
        mtb_set_cursor(get_cursor(busy_cursor));
    Diffusion diffusion(document, area, wraps, record_or_null);
    for (int pass = 0; pass < passes; ++pass)
        diffusion.run_pass();
    const Rect touched = grown(area, reach);
    mtb_union_rect(document.wet.active_rect, touched, document.wet.active_rect);
    return touched;
}

}  // namespace canvora
