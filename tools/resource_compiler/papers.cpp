#include "compilers.h"
#include "paper_layers.h"

#include "platform/base/bytes.h"

#include <algorithm>
#include <numeric>

using namespace canvora;

// paper 1 "Cold Press" 256 256
//     noise 3 blur 2.5
//     weave 8 weight 0.5 wobble 1.5
//
// The grain of a paper that repeats itself without a seam, as wide and high as its headline
// tells. Its layers are added up, and then the grays are dealt out evenly: a brush that reaches
// down to a gray of 64 touches a quarter of the paper. Low grays stand out and take paint first.

namespace {

std::vector<uint8_t> deal_out_grays(const Paper& paper)
{
    std::vector<uint32_t> order(paper.heights.size());
    std::iota(order.begin(), order.end(), 0);
    std::stable_sort(order.begin(), order.end(), [&](uint32_t a, uint32_t b) { return paper.heights[a] > paper.heights[b]; });
    std::vector<uint8_t> grays(order.size());
    for (size_t i = 0; i < order.size(); ++i)
        grays[order[i]] = uint8_t(i * 256 / order.size());
    return grays;
}

std::vector<uint8_t> stored_paper(const Paper& paper, const std::vector<uint8_t>& grays)
{
    constexpr int32_t head_size = 22, resolution = 72 << 16;
    ByteWriter out;
    for (int value : {2, paper.width, paper.height, 0, 1})
        write_i16(out, int16_t(value));
    for (int32_t value : {resolution, 0, head_size})
        write_i32(out, value);
    write_bytes(out, grays);
    return out.bytes;
}

// What drawers show: the top left corner.
std::vector<uint8_t> stored_icon(const Paper& paper, const std::vector<uint8_t>& grays)
{
    constexpr int side = 30;
    ByteWriter out;
    for (int value : {0, 0, side, side})
        write_i16(out, int16_t(value));
    for (int y = 0; y < side; ++y)
        for (int x = 0; x < side; ++x)
            write_u32(out, grays[size_t(y % paper.height) * paper.width + x % paper.width] * 0x01010101u);
    return out.bytes;
}

}  // namespace

void compile_paper(const Block& block, Words& headline, Compiled& out)
{
    const int16_t id = int16_t(next_number(headline, 1, 1023));
    const std::string name = next_quoted(headline);
    const int width = int(next_number(headline, 1, 1000));
    const int height = int(next_number(headline, 1, 1000));
    expect_end(headline);
    if (name.empty() || name.size() > 63)
        fail(block.headline, "a paper has a name of at most 63 bytes");
    const Paper paper = add_up_layers(block.body, width, height);
    const std::vector<uint8_t> grays = deal_out_grays(paper);
    add_resource(out, type_code("QVPG"), id, stored_paper(paper, grays), block.headline, name);
    add_resource(out, type_code("QVPI"), id, stored_icon(paper, grays), block.headline, name);
}
