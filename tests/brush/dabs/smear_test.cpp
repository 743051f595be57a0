#include "brush/canvas.h"

#include <algorithm>

using namespace canvora;

namespace {

struct Smears : Canvas {
    PaperTexture paper_before = current_paper;

    Smears()
    {
        init_noise_tables();
        std::vector<uint8_t> grain(70 * 50);
        std::generate(grain.begin(), grain.end(), [&] { return uint8_t(random()); });
        current_paper = make_paper_texture(70, 50, grain);
        set_paint_color(0x3060C0);
    }
    ~Smears() override
    {
        current_paper = paper_before;
        fast_blending = false;
    }

    // One pixel without any haste, by the samplers that everybody uses.
    uint32_t smeared(int x, int y, int coverage, int selection_mode) const
    {
        const BrushMethodSettings& brush = current_brush.method;
        const bool grainy = brush.method == 25 || brush.method == 27, open = selection_mode == 1;
        const uint32_t before = get_picture_pixel(*picture, x, y);
        const int free = int(selection_mode == 3 ? 255 - (before >> 24) : before >> 24);
        if (!open && free == 0)
            return before;
        const int grain = *get_paper_grain_row(x, y, 1);
        const int weight = grainy ? (open ? coverage * grain : coverage * grain * free >> 8) : coverage * (open ? 256 : free);
        const Fixed full = grainy ? (open ? 65'025 : 64'770) : open ? 65'280 : 65'025;
        const auto behind = [&](int place, Fraction part) {
            const Fixed way = mtb_fixed_mul(mtb_fixed_mul(brush.grain, dab_set.nibs[0].size), part >> 14);
            return place * fixed_one + 0x8000 - mtb_fixed_mul(weight, mtb_fixed_div(way, full));
        };
        const Fixed from_x = behind(x, mtb_fraction_cos(stroke.direction)),
                    from_y = behind(y, mtb_fraction_sin(stroke.direction));
        uint32_t color = brush.method == 17 || brush.method == 25
                             ? blend_to_nearest(get_bilinear_neighbours(*picture, false, from_x, from_y))
                             : get_picture_pixel(*picture, from_x >> 16, from_y >> 16);
        const ScaledLevel opacity = scaled_level(brush.opacity);
        if (brush.opacity > 0)
            color = mix_pixels(color, 0x3060C0, uint16_t(grainy ? opacity.x258 * weight >> 8 : opacity.x257 * coverage));
        return (before & 0xFF000000) | (color & 0xFFFFFF);
    }

    Pixels after_dab_at(int x, int y, int selection_mode) const
    {
        Pixels after = pixels();
        const DabMask& mask = dab_set.nibs[0].masks[0];
        for (const DabRun& run : mask.runs) {
            for (int i = 0; i < run.length; ++i) {
                const int row = y - mask.origin_row + run.row, column = x - mask.origin_column + run.column + i;
                if (row >= 0 && row < picture->height && column >= 0 && column < picture->width)
                    after[size_t(row * picture->width + column)] =
                        smeared(column, row, mask.coverage[run.coverage + i], selection_mode);
            }
        }
        return after;
    }
};

}  // namespace

TEST_F(Smears, GiveTheSameBytesAsTheirFormulas)
{
    for (const auto& [method, height, width] :
         {std::array{17, 130, 150}, {25, 130, 150}, {26, 130, 150}, {27, 130, 150}, {17, 1, 9}, {25, 9, 1}}) {
        open(height, width);
        for (int round = 0; round < 90; ++round) {
            // The thin dab of the last rounds reads its colors straight from the tiles.
            current_brush.dab.squeeze = round < 60 ? fixed_one : fixed(0.02);
            if (round % 60 == 0)
                use_brush(method, round < 60 ? 31 : 90);
            const int selection_mode = 1 + round % 3;
            const int x = int(random() % unsigned(width + 50)) - 25, y = int(random() % unsigned(height + 50)) - 25;
            SCOPED_TRACE(testing::Message() << "method " << method << ", width " << width << ", round " << round);
            fast_blending = round & 1;
            limit_painting(MaskMode(selection_mode - 1));
            current_brush.method.grain = Fixed(random() % 0x10001);
            current_brush.method.opacity = random() % 2 ? 0 : fixed(0.3);
            stroke.direction = Fixed(random() % 411'776) - 205'888;
            place_paper_grain();
            set_noise_place({});
            const Pixels expected = after_dab_at(x, y, selection_mode);
            set_noise_place({});
            paint_dab(dab_at(x, y));
            ASSERT_TRUE(pixels() == expected);
        }
    }
}

TEST_F(Smears, StirPaintWithoutDarkeningIt)
{
    constexpr int side = 120;
    for (const bool fast : {false, true}) {
        fast_blending = fast;
        open(side, side);
        for (int y = 0; y < side; ++y)
            write_tiled_row(picture->image, y, 0, Pixels(side, y % 8 < 4 ? 120 : 136));
        current_brush.method.opacity = 0;
        current_brush.method.grain = fixed(0.135);
        use_brush(17, 12);
        for (double turn = 0; turn < 63; turn += 0.06) {
            stroke.direction = mtb_fixed_atan2(fixed(-std::sin(turn)), fixed(std::cos(turn)));
            paint_dab(dab_at(60 + 30 * std::cos(turn), 60 + 30 * std::sin(turn)));
        }
        for (const auto& [x, y] : {std::array{30, 60}, {90, 60}, {60, 30}, {60, 90}})
            EXPECT_NEAR(get_picture_pixel(*picture, x, y), 128, 3) << x << ", " << y;
    }
}

// What is painted over an edge lies on both sides of it, and is pushed on as one.
TEST_F(Smears, PullPaintOverTheEdgesOfPicturesThatTile)
{
    constexpr int side = 100;
    for (int16_t mode : {1, 2, 3}) {
        for (const auto& [x, y, dx, dy] : {std::array{50, 0, 0, 1}, {50, side, 0, -1}, {0, 50, 1, 0}, {side, 50, -1, 0}}) {
            SCOPED_TRACE(testing::Message() << "mode " << mode << " at " << x << ", " << y);
            open(side, side);
            fill_picture_rect(*picture, whole_picture(*picture), 0xFFFFFF, true, false);
            picture->tiling = {.on = true, .mode = TilingMode(mode), .offset = 30};
            current_brush.dab.tip_profile = 6;
            current_brush.method.opacity = current_brush.method.grain = fixed_one;
            use_brush(1, 3);
            paint_dab(dab_at(x - 5 * dx, y - 5 * dy));

            current_brush.method.opacity = 0;
            stroke.direction = mtb_fixed_atan2(dx, dy);
            use_brush(26, 10);
            paint_dab(dab_at(x + 5 * dx, y + 5 * dy));
            EXPECT_EQ(pixels()[size_t((y + 5 * dy) * side + x + 5 * dx)], 0x3060C0u);
        }
    }
}
