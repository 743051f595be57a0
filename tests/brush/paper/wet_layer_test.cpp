/*
 * Checks the wet paint layer by comparing what it holds with values worked out here in a plainer
 * way. The fixture opens a picture with a wet plane, fills it with random blots and reads it back
 * as one array, so that states before and after an operation can be compared whole. Puddle is a
 * second, simpler spreading on such an array, and the tiled code has to reach the same pixels from
 * the same paint, paper, mask and noise place. Further tests follow paint through strokes,
 * Diffuse, drying, undo and redo.
 */
#include "brush/paper/wet_layer.h"

#include "brush/canvas.h"
#include "brush/strokes/stroke.h"
#include "brush/strokes/stroke_tokens.h"
#include "picture/compositing/sampling.h"
#include "picture/compositing/wet_rows.h"
#include "script/play_lines.h"
#include "shell/commands/commands.h"
#include "shell/documents/document_edits.h"

#include <algorithm>

using namespace canvora;

namespace {

struct WetPaint : Canvas {
    static void SetUpTestSuite()
    {
        register_wet_layer();
        register_stroke_commands();
    }

    // The current paper is a global that use_rough_paper() replaces. A single sample of the middle
    // level 128 is put in its place, so that the grain of one test doesn't reach the next.
    ~WetPaint() override { current_paper = make_paper_texture(1, 1, std::vector<uint8_t>{128}); }

    // Gives 0 to below - 1. `below` has to be positive, since it is the divisor.
    int any(int below) { return int(random() % unsigned(below)); }

    void open_wet(int height, int width)
    {
        open(height, width);
        // The buffer takes the width first, the fixture the height first. A failed ASSERT here
        // leaves only this helper, and the calling test still goes on.
        ASSERT_TRUE(new_tiled_buffer(picture->wet.plane, width, height));
    }
    // Blots of paint, some of it settled, on dry ground.
    void splash()
    {
        Pixels all(size_t(picture->height) * picture->width, 0);
        for (int blot = 0; blot < 40; ++blot) {
            const int x = any(picture->width), y = any(picture->height), size = 5 + any(40);
            const uint32_t color = uint32_t(random()) & 0xFFFFFF, settled = any(3) == 0 ? wet_settled : 0;
            for (int row = std::max(0, y - size); row < std::min(picture->height, y + size); ++row) {
                for (int column = std::max(0, x - size); column < std::min(picture->width, x + size); ++column) {
                    // One value from 0 to 31 is flipped into the three channels alike, so only
                    // their low five bits change: 5 gives 0x050505. Without this the inside of a
                    // blot would be flat and only its rim would have steps to spread along.
                    const uint32_t uneven = color ^ uint32_t(any(32) * 0x010101);
                    // The bit 0x40000000 keeps black paint from becoming 0, which stands for a
                    // place without paint. A later blot replaces an earlier one where they
                    // overlap, its settled flag included.
                    all[size_t(row) * picture->width + column] = 0x40000000 | settled | uneven;
                }
            }
        }
        write_wet(all);
        // write_wet() touches pixels and nothing else, so the flag and the active area have to be
        // set by hand to agree with them.
        picture->wet.holds_paint = true;
        picture->wet.active_rect = whole_picture(*picture);
    }
    void write_wet(const Pixels& all) const
    {
        for (int y = 0; y < picture->height; ++y)
            write_tiled_row(picture->wet.plane, y, 0, {&all[size_t(y) * picture->width], size_t(picture->width)});
    }
    Pixels wet_pixels() const
    {
        // Starts as zeros, and the loop is skipped when the plane has no table. A layer that is
        // turned off therefore reads the same as an empty one; tests that need the difference look
        // at plane.table.
        Pixels all(size_t(picture->height) * picture->width);
        for (int y = 0; y < picture->height && picture->wet.plane.table; ++y)
            read_tiled_row(picture->wet.plane, y, 0, {&all[size_t(y) * picture->width], size_t(picture->width)});
        return all;
    }
    void use_rough_paper()
    {
        std::vector<uint8_t> grain(70 * 50);
        for (uint8_t& level : grain)
            level = uint8_t(random());
        current_paper = make_paper_texture(70, 50, grain);
        // An origin that differs in column and row makes a mix-up of the two, or a forgotten
        // offset, change the grain that is read.
        current_paper.origin_column = 33;
        current_paper.origin_row = 7;
    }
};

// Empty places count as settled, because there is no paint in them that could still spread.
bool is_settled(uint32_t pixel) { return pixel == 0 || pixel & wet_settled; }

int density(uint32_t pixel, int shift) { return density_table[pixel >> shift & 255]; }

// The way back from density(): asks for the density of each channel by its shift, 0, 8 and 16, and
// packs the levels. The top byte stays 0, so callers add their own flags or coverage with |.
template <class Density> uint32_t color(Density&& density_of)
{
    uint32_t result = 0;
    for (int shift = 0; shift < 24; shift += 8)
        result |= uint32_t(level_of_density(density_of(shift))) << shift;
    return result;
}

// One pass over `area` on a picture that is one plain array. `free` is 255 where nothing holds paint back.
struct Puddle {
    int height, width;
    std::vector<uint32_t> pixels;
    std::vector<uint8_t> free;

    // Index of the nearest pixel inside the picture, so reads beyond an edge repeat the edge. In a
    // width of 640, (-2, 5) gives 5 * 640 + 0 = 3200.
    size_t clamped(int x, int y) const
    {
        return size_t(std::clamp(y, 0, height - 1)) * width + std::clamp(x, 0, width - 1);
    }
    static int grain(int x, int y)
    {
        uint8_t level;
        read_paper_grain_row(y, x, {&level, 1});
        return level;
    }

    // Adds dye to one pixel of `after`, in densities and not in levels; the giving pixel passes
    // negative amounts. It works on what earlier calls left there, so several neighbours can add
    // to the same pixel within a pass. Levels are rounded each time, which is why the order of the
    // calls can show in the result.
    void give(std::vector<uint32_t>& after, int x, int y, const std::array<int, 3>& dye) const
    {
        if (free[clamped(x, y)] == 0)
            return;
        uint32_t beyond = 0;
        // Dye that runs over the edge goes into a throwaway pixel. Writing through clamped()
        // instead would pile it up along the border.
        uint32_t& pixel = x < 0 || y < 0 || x >= width || y >= height ? beyond : after[clamped(x, y)];
        const uint32_t old = pixel == 0 ? no_wet_paint : pixel, weight = free[clamped(x, y)];
        const uint32_t changed = color([&](int shift) { return density(old, shift) + dye[size_t(shift / 8)]; });
        // The weight is stretched from 8 to 16 bits by 257, so 128 becomes 32896. Full weight
        // skips the mixing and takes the changed color exactly. The old top byte is dropped,
        // whatever flags it had.
        pixel = 0x41000000 | (weight == 255 ? changed : mix_pixels(old, changed, uint16_t(weight * 257)));
    }

    // One pass: each loose pixel looks two pixels away in eight directions and hands part of its
    // dye to one place. Choices and amounts come from the state at the start of the pass, while
    // changes gather in a copy; reading the copy would let dye travel further in one pass. `area`
    // has to lie inside the picture, because its bottom decides how many rows are copied back.
    void spread(const Rect& area)
    {
        const auto before = [this](int x, int y) {
            const uint32_t pixel = pixels[clamped(x, y)];
            return pixel == 0 ? no_wet_paint : pixel;
        };
        std::vector<uint32_t> after = pixels;
        // Two more rows below the area take part, since dye moves up to two rows and can come up
        // from there into the area. What these rows lose themselves is dropped at the end.
        for (int y = area.top; y < area.bottom + 2; ++y) {
            for (int x = area.left; x < area.right; ++x) {
                const uint32_t here = before(x, y);
                // Settled paint gives nothing away, nor does a fully masked pixel. A settled pixel
                // can still be given dye by a loose neighbour, as give() looks at the mask alone.
                if (here & wet_settled || free[clamped(x, y)] == 0)
                    continue;
                // Clockwise from straight up, so even indexes are straight directions and odd ones
                // diagonals. best_of() and the table `beside` rely on this numbering.
                static constexpr int ways[8][2] = {{0, -2}, {2, -2}, {2, 0}, {2, 2},
                                                   {0, 2}, {-2, 2}, {-2, 0}, {-2, -2}};
                int steps[8];
                for (int i = 0; i < 8; ++i) {
                    const int to_x = x + ways[i][0], to_y = y + ways[i][1];
                    // The lowest difference two levels can have, so the maximum over the channels
                    // is right even where the neighbour is darker in all three. From 0x204060 to
                    // 0x20FF50 the differences are -16, 191 and 0, and the step is 191.
                    steps[i] = -255;
                    const uint32_t there = before(to_x, to_y);
                    for (int shift = 0; shift < 24; shift += 8)
                        steps[i] = std::max(steps[i], int(there >> shift & 255) - int(here >> shift & 255));
                    // Paper sways only steps above 4. With a step of 10, grain 140 here and 100
                    // there, 10 - 20 gives -10 and the direction drops out.
                    if (steps[i] > 4)
                        steps[i] += (grain(to_x, to_y) - grain(x, y)) / 2;
                }
                const auto best_of = [&](std::initializer_list<int> directions) {
                    int best = -1;
                    // A step has to be above 2 to count, and a later direction has to beat the
                    // best strictly, so ties go to the one listed first. -1 means that there is
                    // nowhere to go.
                    for (const int i : directions)
                        if (steps[i] > (best < 0 ? 2 : steps[best]))
                            best = i;
                    return best;
                };
                const int straight = best_of({0, 2, 4, 6}), diagonal = best_of({7, 1, 3, 5});
                int to_x, to_y;
                // A diagonal has to be more than a quarter steeper than the best straight way.
                // Against a straight step of 40, 50 is not enough (200 > 200 fails), but 51 is.
                if (diagonal >= 0 && (straight < 0 || 4 * steps[diagonal] > 5 * steps[straight])) {
                    // Dye on a diagonal doesn't land on the diagonal pixel but on one of two
                    // places beside it: up and to the right these are (1, -2) and (2, -1). Even
                    // entries are empty since `diagonal` is odd.
                    static constexpr int beside[8][4] = {{}, {1, -2, 2, -1}, {}, {2, 1, 1, 2},
                                                         {}, {-1, 2, -2, 1}, {}, {-2, -1, -1, -2}};
                    const auto [x1, y1, x2, y2] = beside[diagonal];
                    // The place with the higher grain takes the dye, and the second one when both
                    // are equal.
                    const bool first = grain(x + x2, y + y2) < grain(x + x1, y + y1);
                    to_x = x + (first ? x1 : x2);
                    to_y = y + (first ? y1 : y2);
                } else if (straight >= 0) {
                    to_x = x + ways[straight][0];
                    to_y = y + ways[straight][1];
                } else {
                    continue;
                }
                std::array<int, 3> dye, taken;
                for (size_t i = 0; i < 3; ++i) {
                    const int shift = int(i) * 8;
                    // Six sixteenths of the difference in density move, channel by channel: 100
                    // against 20 gives 80 * 6 >> 4 = 30. A channel that is denser at the target
                    // moves nothing instead of flowing back.
                    dye[i] = std::max(0, density(here, shift) - density(before(to_x, to_y), shift)) * 6 >> 4;
                    taken[i] = -dye[i];
                }
                give(after, x, y, taken);
                give(after, to_x, to_y, dye);
            }
        }
        // Copies from the top of the picture and not from area.top, because dye may have moved up
        // to two rows above the area. Rows from area.bottom on keep their old pixels.
        std::copy_n(after.begin(), size_t(area.bottom) * width, pixels.begin());
    }
};

}  // namespace

TEST_F(WetPaint, SpansFollowTheirFormulas)
{
    constexpr int size = 120;
    for (int round = 0; round < 2000; ++round) {
        DabPaintParams p;
        p.paint_color = uint32_t(random()) & 0xFFFFFF;
        // 0x10001 makes full scale, 0x10000, one of the possible values.
        p.grain = scaled_level(any(0x10001));
        p.opacity = scaled_level(any(5) ? any(0x10001) : fixed_one);
        p.wet_flag = any(2) ? 2 : 0;
        std::vector<uint32_t> wet(size), canvas(size);
        std::vector<uint8_t> coverage(size), grain(size);
        for (int i = 0; i < size; ++i) {
            wet[size_t(i)] = any(4) ? uint32_t(random()) : 0;
            // Only the top byte of the canvas counts here. Random values alone would seldom hit 0
            // and 255, where the formulas change course, so a third of the pixels take one of
            // these two.
            canvas[size_t(i)] = uint32_t(any(3) ? any(256) : any(2) * 255) << 24;
            coverage[size_t(i)] = uint8_t(random());
            grain[size_t(i)] = uint8_t(random());
        }
        const int mode = 1 + any(3), method = any(3);
        SpanFunction* const functions[] = {span_wet_paint, span_wet_buildup, span_wet_bleach};
        const std::vector<uint32_t> before = wet;
        functions[method]({.pixels = wet.data(), .count = size, .selection_mode = SelectionMode(mode),
                           .coverage = coverage.data(),
                           .grain = grain.data(), .canvas = canvas.data()}, p);
        for (size_t i = 0; i < size; ++i) {
            const uint32_t w = before[i] == 0 ? 0xFFFFFFFF : before[i], old = before[i] >> 24;
            const int64_t clip = p.opacity.fraction, cov = coverage[i], g = int(grain[i]) - 128;
            // How much the selection lets through: mode 3 turns the canvas's top byte round, and
            // mode 1 doesn't use it.
            const int64_t t = mode == 3 ? 255 - (canvas[i] >> 24) : canvas[i] >> 24;
            uint32_t expected = before[i];
            uint32_t code = uint32_t(cov);
            // Bit 0 marks a coverage of its own kind. If both have it, the smaller wins; if one
            // has it, that one wins; otherwise the greater does. Old 0x41 under new 0x80 stays
            // 0x41, old 0x40 becomes 0x80. Bit 1 is cleared later to make room for the wet flag.
            if (before[i] != 0)
                code = old & 1 ? (cov & 1 ? std::min(old, code) : old) : (cov & 1 ? code : std::max(old, code));
            if (mode != 1 && t == 0) {
                // stays
            } else if (method == 0) {
                const int64_t a = mode == 1 ? clip * p.grain.x257 >> 16 : (clip >> 8) * p.grain.x258 * t >> 16;
                // `h` is the grain factor with 256 as one: middle grain, g = 0, gives 0x10000 >> 8
                // = 256. `m` is the share of the paint color in 15 bits, and t = 255 gives clip /
                // 2, the same as in mode 1.
                const int64_t h = (a * g + 0x10000) >> 8, m = mode == 1 ? clip >> 1 : t * clip / 510;
                expected = color([&](int shift) {
                    const int64_t d = density(w, shift);
                    return int(h * (d + ((m * (density(p.paint_color, shift) - d) + 0x4000) >> 15)) >> 8);
                }) | ((code & 0xFD) | p.wet_flag) << 24;
            } else if (method == 1) {
                const int64_t h = (g * p.grain.x257 + 0x10000) >> 8;
                const int64_t f = mode == 1 ? clip * h >> 16 : t * p.opacity.x257 * h >> 16;
                expected = color([&](int shift) {
                    // Adds the paint's density to what is there instead of moving towards the
                    // paint color, so repeated spans get darker.
                    return int(density(w, shift) + (density(p.paint_color, shift) * f >> 8));
                }) | ((code & 0xFD) | p.wet_flag) << 24;
            } else if (before[i] != 0) {
                // `k` is the share of density that stays. With clip 0xFFFF and coverage 255 it is
                // 0xFFFF - 0xFFFE = 1, nearly nothing. The coverage in the top byte is kept from
                // before, and empty pixels stay empty.
                const int64_t k = 0xFFFF - (mode == 1 ? clip * cov * 257 >> 16 : t * clip * cov >> 16);
                expected = color([&](int shift) { return int((k * density(w, shift) + 0x8000) >> 16); }) |
                           ((old & 0xFD) | p.wet_flag) << 24;
            }
            ASSERT_EQ(wet[i], expected) << "method " << method << " mode " << mode << " over " << std::hex << before[i];
        }
    }
}

TEST_F(WetPaint, SpreadsOverTilesAsInOnePuddle)
{
    use_rough_paper();
    open_wet(260, 640);
    const struct { const char* what; Rect area; int passes; bool masked, inverted; } cases[] = {
        {"whole picture", make_rect(0, 0, 260, 640), 2, false, false},
        {"across a corner of tiles", make_rect(110, 100, 130, 140), 5, false, false},
        {"at the edge", make_rect(200, 440, 260, 640), 3, false, false},
        {"outside the selection", make_rect(20, 30, 200, 300), 2, true, false},
        {"inside the selection", make_rect(20, 30, 200, 300), 2, true, true},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        splash();
        limit_painting(!c.masked ? MaskMode::off : c.inverted ? MaskMode::inside : MaskMode::outside);
        Puddle puddle{picture->height, picture->width, wet_pixels(), std::vector<uint8_t>(size_t(260) * 640, 255)};
        if (c.masked) {
            // The mask for the puddle is worked out from the top byte of the image: 0xC0 gives a
            // weight of 192 outside the selection and 63 inside it.
            const Pixels image = pixels();
            std::transform(image.begin(), image.end(), puddle.free.begin(),
                           [&](uint32_t pixel) { return uint8_t(c.inverted ? 255 - (pixel >> 24) : pixel >> 24); });
        }
        Rect grown = c.area;
        // A negative inset grows the area by two pixels per pass, as far as dye can get: 5 passes
        // add 10 on each side. The puddle works on this whole area in each pass.
        mtb_inset_rect(grown, -2 * c.passes, -2 * c.passes);
        mtb_intersect_rect(grown, whole_picture(*picture), grown);
        set_noise_place({});
        for (int pass = 0; pass < c.passes; ++pass)
            puddle.spread(grown);
        // Set again so that the tiled code starts from the same noise place as the puddle did.
        set_noise_place({});
        const Pixels before = wet_pixels();
        const Rect touched = diffuse_wet_area(*picture, c.area, c.passes, nullptr);
        const Pixels after = wet_pixels();
        // Without this the comparison would also pass if neither side had moved any paint.
        EXPECT_NE(after, before);
        EXPECT_EQ(after, puddle.pixels);
        // The returned area may be larger than the change, but no changed pixel may lie outside
        // it. With a width of 640, index 1290 is row 2, column 10.
        for (size_t i = 0; i < after.size(); ++i)
            ASSERT_TRUE(after[i] == before[i] || mtb_point_in_rect({int16_t(i / 640), int16_t(i % 640)}, touched));
    }
}

// A blot spreads across the edges of a tile as it does in the middle.
TEST_F(WetPaint, SpreadsOverTheEdgesOfATile)
{
    constexpr int width = 150, height = 140, passes = 6;
    for (const PictureTiling& tiling : {PictureTiling{true, TilingMode::plain}, {true, TilingMode::shifted_rows, 31},
                                        {true, TilingMode::shifted_columns, 31}}) {
        open_wet(height, width);
        picture->tiling = tiling;
        const auto spread_blot = [&](int left, int top) {
            Pixels all(size_t(width) * height, 0);
            for (int y = 0; y < 24; ++y) {
                for (int x = 0; x < 24; ++x) {
                    // The blot may hang over an edge; tiled_place() finds where such a pixel lies
                    // in the picture. The color varies by at most 6 * 0x030201 = 0x120C06, which
                    // doesn't carry from one channel into the next.
                    const PixelPlace place = tiled_place(*picture, left + x, top + y);
                    all[size_t(place.y) * width + size_t(place.x)] = 0x40204060 + uint32_t(x * y % 7 * 0x030201);
                }
            }
            write_wet(all);
            picture->wet.holds_paint = true;
            set_noise_place({});
            diffuse_wet_area(*picture, whole_picture(*picture), passes, nullptr);
            Pixels around;
            // The window leaves 20 pixels around the blot, and six passes carry dye at most 12, so
            // nothing that spreads is missed.
            for (int y = -20; y < 44; ++y)
                for (int x = -20; x < 44; ++x)
                    around.push_back(get_wet_pixel(*picture, left + x, top + y) & 0xFFFFFF);
            return around;
        };
        const Pixels middle = spread_blot(60, 60);
        // More than 26 * 26 = 676 pixels have to be colored, while the blot alone has 576.
        ASSERT_LT(std::ranges::count(middle, 0xFFFFFFu), 64 * 64 - 26 * 26) << "it spreads";
        for (const auto& [left, top] : {std::pair(-12, 60), {60, -12}, {60, height - 12}, {-12, -12}, {width - 12, height - 12}}) {
            SCOPED_TRACE(std::to_string(int(tiling.mode)) + ": " + std::to_string(left) + ' ' + std::to_string(top));
            const Pixels edge = spread_blot(left, top);
            int strays = 0;
            for (size_t i = 0; i < edge.size(); ++i)
                for (int shift = 0; shift < 24; shift += 8)
                    strays += std::abs(int(edge[i] >> shift & 255) - int(middle[i] >> shift & 255)) > 6;
            EXPECT_EQ(strays, 0);
        }
    }
}

TEST_F(WetPaint, DiffuseLoosensPaintInAndAroundTheSelection)
{
    use_rough_paper();
    open_wet(260, 370);
    picture->selection.object_target = picture->selection.marquee_shown = true;
    picture->selection.target_rect = make_rect(30, 40, 239, 240);
    splash();
    Pixels before = wet_pixels();
    // Sets or clears the settled flag of painted pixels and leaves empty ones at 0, since a flag
    // alone would turn them into paint.
    const auto settle = [](Pixels& all, bool settled) {
        for (uint32_t& pixel : all)
            pixel = pixel == 0 ? 0 : (pixel & ~wet_settled) | (settled ? wet_settled : 0);
    };
    settle(before, true);
    write_wet(before);
    Puddle puddle{260, 370, before, std::vector<uint8_t>(before.size(), 255)};
    // The paint was written settled, so Diffuse has to loosen it first. The puddle starts from
    // loosened paint, spreads once over the target grown by two pixels, and is settled again for
    // the comparison.
    settle(puddle.pixels, false);
    puddle.spread(make_rect(28, 38, 241, 242));
    settle(puddle.pixels, true);
    run_diffuse(*picture);
    EXPECT_EQ(wet_pixels(), puddle.pixels);
    perform_undo();
    EXPECT_EQ(wet_pixels(), before);

    // An active area that doesn't meet the target, columns 300 to 310 against 40 to 240. The undo
    // above emptied the list, so the single step counted below comes from this call.
    picture->wet.active_rect = make_rect(0, 300, 10, 310);
    run_diffuse(*picture);
    EXPECT_EQ(picture->history.undo.size(), 1u) << "a step also where nothing is wet: an undo in a script means this one";
}

TEST_F(WetPaint, AStrokeBesideThePictureSpreadsNothing)
{
    open_wet(100, 100);
    splash();
    const Pixels image = pixels(), wet = wet_pixels();
    current_brush.method.wet_diffusion = 20;
    use_brush(22, 12);
    begin_stroke({fixed(-200), fixed(40), 1, fixed_one});
    end_stroke();
    EXPECT_EQ(wet_pixels(), wet);
    perform_undo();
    EXPECT_EQ(pixels(), image);
}

TEST_F(WetPaint, StrokesSpreadOnceAndAreTakenBackWhole)
{
    use_rough_paper();
    open_wet(300, 300);
    const Pixels image = pixels();
    current_brush.dab.tip_profile = 5;
    current_brush.method.wet_diffusion = 3;
    use_brush(22, 12);
    set_paint_color(0x204080);
    const auto stroke_to = [](double x, double y) {
        begin_stroke({fixed(40), fixed(40), 1, fixed_one});
        continue_stroke({fixed(x), fixed(y), 9, fixed_one});
        end_stroke();
    };
    stroke_to(250, 90);
    const Pixels first = wet_pixels();
    // Paint has to be settled when a stroke ends, or the next stroke would spread it once more.
    EXPECT_TRUE(std::ranges::all_of(first, is_settled));
    EXPECT_EQ(pixels(), image) << "it lies above the image";
    EXPECT_EQ(picture->history.undo.size(), 1u);

    stroke_to(90, 250);
    const Pixels second = wet_pixels();
    // Row 84, column 230 lies on the first stroke, whose line passes it at about row 85, and far
    // from the second.
    EXPECT_EQ(first[size_t(84) * 300 + 230], second[size_t(84) * 300 + 230]) << "older paint rests";
    run_diffuse(*picture);
    const Pixels spread = wet_pixels();
    EXPECT_NE(spread, second);
    EXPECT_TRUE(std::ranges::all_of(spread, is_settled));

    // Steps come back in reverse: Diffuse, the second stroke, the first. After the last one the
    // flag has to be down too, not just the pixels empty.
    perform_undo();
    EXPECT_EQ(wet_pixels(), second);
    perform_undo();
    EXPECT_EQ(wet_pixels(), first);
    perform_undo();
    EXPECT_EQ(wet_pixels(), Pixels(size_t(300) * 300, 0));
    EXPECT_FALSE(picture->wet.holds_paint);
    for (int i = 0; i < 3; ++i)
        perform_redo();
    EXPECT_EQ(wet_pixels(), spread);
    EXPECT_TRUE(picture->wet.holds_paint);
}

TEST_F(WetPaint, DriesIntoTheImage)
{
    open_wet(250, 370);
    splash();
    const Pixels image = pixels(), wet = wet_pixels();
    Pixels dried = image;
    // The expected image comes from the compositor itself, with the whole picture taken as one
    // long row. This test is thus about when paint dries and what undo restores, not about the
    // mixing.
    composite_wet_layer_row(dried.data(), wet.data(), int(dried.size()), 1);

    run_command_by_name("Dry Canvas");
    EXPECT_EQ(pixels(), dried);
    EXPECT_EQ(wet_pixels(), Pixels(wet.size(), 0));
    EXPECT_TRUE(picture->wet.plane.table) << "wet paint stays on";
    EXPECT_FALSE(picture->wet.holds_paint);
    EXPECT_EQ(play_lines("dry"), "") << "nothing is left to do";
    EXPECT_EQ(picture->history.undo.size(), 1u);
    perform_undo();
    EXPECT_EQ(pixels(), image);
    EXPECT_EQ(wet_pixels(), wet);
    EXPECT_TRUE(picture->wet.holds_paint);
    perform_redo();
    EXPECT_EQ(pixels(), dried);
    perform_undo();

    // The round with undo has to come first: its undo brings image and wet paint back for the
    // second round, which leaves nothing to take back.
    for (const bool with_undo : {true, false}) {            // turned off, it dries too
        set_wet_paint(*picture, false, with_undo);
        EXPECT_EQ(pixels(), dried);
        EXPECT_FALSE(picture->wet.plane.table);
        if (with_undo) {
            perform_undo();
            EXPECT_EQ(pixels(), image);
            EXPECT_EQ(wet_pixels(), wet);
        }
    }
}
