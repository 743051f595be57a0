/*
 * Keeps the current paper as a tile of grain bytes and hands out rows of it for any canvas
 * position, wrapping both ways. Dabs call place_paper_grain first, which sets first_row and
 * first_column, and get_paper_grain_row then adds these to the position. read_paper_grain_row
 * ignores them and subtracts the paper's origin instead.
 */
#include "brush/paper/paper.h"

#include "brush/settings/brush_settings.h"
#include "brush/spans/spans.h"
#include "foundation/basics/random.h"

#include <algorithm>

namespace canvora {

PaperTexture make_paper_texture(int width, int height, std::span<const uint8_t> grain)
{
    PaperTexture paper{.width = width, .height = height, .stride = paper_stride(width), .rows = {}};
    paper.rows.resize(size_t(paper.stride) * height + run_slack);
    for (int row = 0; row < height; ++row)
        for (int column = 0; column < paper.stride; ++column)
            paper.rows[size_t(row) * paper.stride + column] = grain[size_t(row) * width + column % width];
    return paper;
}

void invert_paper_grain(PaperTexture& paper)
{
    // The slack after the last row stays out, as its zeros would pull low down to 0. With grays
    // from 40 to 200, 90 becomes 150, and a second call brings back 90.
    const std::span grays = std::span(paper.rows).first(size_t(paper.stride) * paper.height);
    const auto [low, high] = std::ranges::minmax(grays);
    for (uint8_t& gray : grays)
        gray = uint8_t(low + high - gray);
}

static constexpr uint8_t even_gray[] = {128};
PaperTexture current_paper = make_paper_texture(1, 1, even_gray);

// What lies under the first pixel of the picture.
static int first_row = 0, first_column = 0;

void place_paper_grain()
{
    const PaperTexture& paper = current_paper;
    first_column = paper.origin_column;
    first_row = paper.origin_row;
    if (current_brush.method.flags & method_random_grain) {
        // Scales 16 random bits to a column from 0 to width - 1: for a width of 200, 32768 gives
        // 100.
        first_column = random_u16() * paper.width >> 16;
        first_row = random_u16() * paper.height >> 16;
    }
}

static int place_in(int position, int size)
{
    // The remainder keeps the sign of position: -3 in a size of 10 gives -3, then 7.
    const int place = position % size;
    return place < 0 ? place + size : place;
}

// Of one row of the paper, from a column on and round again.
static void repeat_row(const uint8_t* row, int width, int column, std::span<uint8_t> out)
{
    while (!out.empty()) {
        const size_t piece = std::min(size_t(width - column), out.size());
        std::copy_n(row + column, piece, out.begin());
        out = out.subspan(piece);
        column = 0;
    }
}

static const uint8_t* paper_row(int y)
{
    return &current_paper.rows[size_t(place_in(y, current_paper.height)) * current_paper.stride];
}

const uint8_t* get_paper_grain_row(int x, int y, int count)
{
    const PaperTexture& paper = current_paper;
    const int column = place_in(x + first_column, paper.width);
    const uint8_t* row = paper_row(y + first_row);
    // With a width of 200, and so a stride of 320, column 199 leaves room for 121 pixels. A longer
    // run is put together in the buffer below.
    if (column + count <= paper.stride)
        return row + column;
    // Long runs are those of 8-bit masks.
    static std::vector<uint8_t> run;
    run.resize(std::max(run.size(), size_t(count) + run_slack));
    repeat_row(row, paper.width, column, {run.data(), size_t(count)});
    return run.data();
}

void read_paper_grain_row(int y, int x, std::span<uint8_t> out)
{
    const PaperTexture& paper = current_paper;
    repeat_row(paper_row(y - paper.origin_row), paper.width, place_in(x - paper.origin_column, paper.width), out);
}

}  // namespace canvora
