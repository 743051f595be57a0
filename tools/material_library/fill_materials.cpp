/*
 * Makes gradations and weaves out of their blocks. For both, the headline is read first, then the
 * lines of the body build up the material, which is stored in the library of its format and drawn
 * as a sample. The material is stored before its sample is made, and a line that can't be read
 * ends in fail before either happens.
 */
#include "materials.h"

#include "foundation/basics/directions.h"
#include "foundation/basics/fixed_math.h"
#include "materials/gradations/gradation_fill.h"
#include "materials/gradations/gradation_library.h"
#include "materials/weaves/pattern_language.h"
#include "materials/weaves/weave_fill.h"
#include "materials/weaves/weave_library.h"

using namespace canvora;

constexpr int sample_side = 120;

static void store(const Block& block, const ItemFile& library, const std::string& name, std::span<const uint8_t> data)
{
    // The written bytes are drawn once before they are stored, so that data which the library's
    // own format can't draw is turned down here.
    if (!library.format.draw_sample(data) || !store_library_item(library, name, data))
        fail(block.headline, "it can't be stored");
}

static GradationType next_type(Words& words)
{
    int type = 0;
    // The order has to follow the values of GradationType: linear is 0 and spiral is 3.
    for (const std::string_view name : {"linear", "circular", "radial", "spiral"}) {
        if (take_word(words, name))
            return GradationType(type);
        ++type;
    }
    fail(words.line, "the type is linear, circular, radial or spiral");
}

void make_gradation(const Block& block, Words& headline, Output& out)
{
    const std::string name = next_item_name(headline);
    Gradation gradation;
    gradation.type = next_type(headline);
    // 90 degrees become a quarter of radians_per_turn.
    gradation.angle = Fixed(next_number(headline, 0, 359) * radians_per_turn / 360);
    gradation.spirality = take_word(headline, "turns") ? real_to_fixed(next_real(headline, -10, 10)) : fixed_one;
    RampSegment segment;
    segment.linear = !take_word(headline, "eased");
    if (take_word(headline, "rising"))
        segment.blend = RampBlend::rising_hue;
    else if (take_word(headline, "falling"))
        segment.blend = RampBlend::falling_hue;
    expect_end(headline);
    for (const Line& line : block.body) {
        Words words(line);
        const Fixed position = real_to_fixed(next_real(words, 0, 1));
        gradation.points.push_back({position, next_color(words), 0});
        expect_end(words);
        gradation.kind = GradationKind::edited;
        // Between n points lie n - 1 segments. The first point makes none, the third adds the
        // second segment, and each new one starts as a copy of the settings in the headline.
        gradation.segments.resize(gradation.points.size() - 1, segment);
    }
    store(block, {gradation_format, out.settings}, name, write_gradation(gradation));

    GradationRamp ramp;
    build_ramp(gradation, ramp);
    Pic& sample = *out.samples.emplace_back(new_pic(sample_side, sample_side));
    const GradationFrame frame = setup_gradation_rect(gradation, sample.bounds, {sample_side / 2, sample_side / 2});
    for (int y = 0; y < sample_side; ++y)
        fill_gradation_row(frame, y, 0, std::span(sample.pixels).subspan(size_t(y * sample_side), sample_side), ramp);
}

static void read_tieup(Words& words, Weave& weave)
{
    const std::string digits = next_word(words);
    if (int(digits.size()) != weave.shafts || digits.find_first_not_of("01") != digits.npos)
        fail(words.line, "a tie-up has a 0 or 1 for each shaft");
    uint32_t bits = 0;
    // The first digit goes to the lowest bit: 1100 gives 3.
    for (size_t shaft = 0; shaft < digits.size(); ++shaft)
        bits |= uint32_t(digits[shaft] == '1') << shaft;
    make_tieup(weave, bits, take_word(words, "step") ? int(next_number(words, 1, 7)) : 1);
}

static void read_texts(Words& words, Weave& weave, std::string WeaveThreads::*text, std::string_view alphabet)
{
    weave.warp.*text = next_quoted(words);
    // A single text serves both directions; a second one is for the weft alone.
    weave.weft.*text = at_end(words) ? weave.warp.*text : next_quoted(words);
    if (!getpat(weave.warp.*text, alphabet) || !getpat(weave.weft.*text, alphabet))
        fail(words.line, "a text has a mistake");
}

// What shows between the threads is their mean color.
static void read_yarn(Words& words, Weave& weave)
{
    uint32_t sums[3] = {}, count = 0;
    for (; !at_end(words); ++count) {
        const int position = symbol_position(next_word(words)[0], weave.color_alphabet);
        const uint32_t color = weave.color_table[uint8_t(position - 1)] = next_color(words);
        for (int i = 0; i < 3; ++i)
            sums[i] += color >> 8 * i & 255;
    }
    // The mean covers the colors of this line. FF0000 and 0000FF give 7F007F, as fractions are
    // dropped. Without any color the background stays as it was.
    if (count > 0)
        weave.background = sums[2] / count << 16 | sums[1] / count << 8 | sums[0] / count;
}

void make_weave(const Block& block, Words& headline, Output& out)
{
    const std::string name = next_item_name(headline);
    Weave weave = new_weave();
    const bool flat = take_word(headline, "flat");
    expect_end(headline);
    weave.fiber = flat ? FiberType::flat : FiberType::shaded;
    weave.warp.size = weave.weft.size = flat ? 1 : 3;
    weave.warp.gap = weave.weft.gap = flat ? 0 : 1;
    for (const Line& line : block.body) {
        Words words(line);
        if (take_word(words, "tieup"))
            read_tieup(words, weave);
        else if (take_word(words, "threads"))
            read_texts(words, weave, &WeaveThreads::thread_text, thread_alphabet);
        else if (take_word(words, "colors"))
            read_texts(words, weave, &WeaveThreads::color_text, weave.color_alphabet);
        else if (take_word(words, "yarn"))
            read_yarn(words, weave);
        // A line that begins with none of these words fails here, since nothing of it has been
        // taken.
        expect_end(words);
    }
    // Stored before the texts are expanded, so the library gets them as they stand in the block.
    // The sample needs the expanded ones.
    store(block, {weave_format, out.settings}, name, write_weave(weave));
    expand_weave_texts(weave);
    render_weave_rect(weave, {}, *out.samples.emplace_back(new_pic(184, 184)));
}
