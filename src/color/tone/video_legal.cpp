#include "color/effects/effect_list.h"
#include "foundation/basics/fixed_math.h"
#include "foundation/dialogs/messages.h"

#include <array>
#include <cmath>

// Video Legal Colors darkens the colors that a television signal can't carry.

namespace canvora {

namespace {

constexpr int16_t systems_menu = 124;

struct VideoSystem {
    double matrix[3][3];                // luma and the two color differences, from red, green and blue
    double gamma, setup;
};
constexpr VideoSystem systems[] = {
    {{{0.299, 0.587, 0.114}, {0.596, -0.274, -0.322}, {0.211, -0.523, 0.312}}, 2.2, 7.5},       // NTSC
    {{{0.299, 0.587, 0.114}, {-0.147, -0.289, 0.436}, {0.615, -0.515, -0.100}}, 2.8, 0},        // PAL
};

// Signals count in 1/8,192.
struct VideoLegalTables {
    int16_t signals[3][3][256];
    Fixed gamma = 0;
    int chroma_limit = 0, ceiling = 0;
};

VideoLegalTables build_video_legal_tables(const VideoSystem& system)
{
    VideoLegalTables tables;
    for (int level = 0; level < 256; ++level) {
        const double encoded = std::pow(level / 255.0, 1 / system.gamma);
        for (int i = 0; i < 9; ++i)
            tables.signals[i / 3][i % 3][level] = int16_t(system.matrix[i / 3][i % 3] * encoded * 8192);
    }
    tables.gamma = real_to_fixed(system.gamma);
    tables.chroma_limit = int(409600 / (100 - system.setup));
    tables.ceiling = int((120 - system.setup) / (100 - system.setup) * 8192);
    return tables;
}

uint32_t legal_color(const VideoLegalTables& tables, uint32_t pixel)
{
    const int red = pixel >> 16 & 255, green = pixel >> 8 & 255, blue = pixel & 255;
    const auto signal = [&](int row) {
        return tables.signals[row][0][red] + tables.signals[row][1][green] + tables.signals[row][2][blue];
    };
    const int luma = signal(0), chroma_squared = signal(1) * signal(1) + signal(2) * signal(2);
    const int room = std::min(tables.ceiling - luma, tables.chroma_limit);
    if (chroma_squared <= room * room)
        return pixel;
    const bool ceiling_binds = room < tables.chroma_limit;
    const int allowed = ceiling_binds ? tables.ceiling : tables.chroma_limit;
    const int wanted = integer_sqrt(chroma_squared) + (ceiling_binds ? luma : 0);
    if (wanted <= allowed)
        return pixel;
    const Fixed factor = fixed_pow(mtb_fixed_ratio(allowed, wanted), tables.gamma);
    return (pixel & 0xFF000000) |
           uint32_t(fixed_mul(factor, red) << 16 | fixed_mul(factor, green) << 8 | fixed_mul(factor, blue));
}

Engine video_legal_engine(const Values& values, const Target&)
{
    return [tables = build_video_legal_tables(systems[values[0].number - 1])](const Source&, const Block& block) {
        for (int y = block.area.top; y < block.area.bottom; ++y) {
            for (uint32_t& pixel : std::span(block.row(y), size_t(block.width())))
                pixel = legal_color(tables, pixel);
        }
    };
}

}  // namespace

const Effect video_legal_effect = {
    .command = "Video Legal Colors",
    .token = {"enforce_video_legal", needs_document, "system %d", {{FieldType::word, {1, 2}, menu_choice_row(systems_menu)}},
              play_effect_token},
    .start = {1},
    .progress_title = {general_strings, 192},
    .dialog = 105,
    .knobs = {{Knob::popup, 5, 0}},
    .prepare = video_legal_engine,
};

}  // namespace canvora
