/*
 * Builds, resizes and stores weaves, and holds the one current weave. The texts are the source
 * from which the thread sequences and colors are derived: new_weave and read_weave fill in the
 * texts, alphabet and color table first and call expand_weave_texts last. read_weave and
 * write_weave go through the same fields in the same order, so a change to one needs the matching
 * change in the other.
 */
#include "materials/weaves/weave.h"

#include "foundation/basics/fixed_math.h"
#include "materials/weaves/pattern_language.h"
#include "platform/base/bytes.h"

#include <algorithm>

namespace canvora {

Weave& current_weave()
{
    static Weave weave = new_weave();
    return weave;
}

Weave new_weave()
{
    Weave weave;
    // The bits 0b1011 stand for shafts 0, 1 and 3 under treadle 0. With a step of 1, treadle 1
    // raises 1, 2 and 4, and so on around the 8 shafts, which makes the diagonal.
    make_tieup(weave, 0b1011, 1);
    weave.color_table = {0x000000, 0xFFFFFF, 0xFF0000, 0xFF8000, 0xFFFF00, 0x80FF00,
                         0x00FF00, 0x00FFFF, 0x0000FF, 0x8000FF, 0xFF00FF};
    weave.warp.thread_text = weave.weft.thread_text = "1-8 -> 400";
    weave.warp.color_text = "K -> 400";
    weave.weft.color_text = "W -> 400";
    expand_weave_texts(weave);
    return weave;
}

void expand_weave_texts(Weave& weave)
{
    const auto indices_of = [](std::string_view text, std::string_view alphabet) {
        return symbols_to_indices(expand_pattern(text, alphabet).symbols, alphabet);
    };
    for (WeaveThreads* threads : {&weave.warp, &weave.weft}) {
        threads->sequence = indices_of(threads->thread_text, thread_alphabet);
        threads->colors.clear();
        // The table starts at the alphabet's second symbol, so K reads entry 0 and W entry 1. A
        // byte as index cannot leave the 256 entries.
        for (const uint8_t index : indices_of(threads->color_text, weave.color_alphabet))
            threads->colors.push_back(weave.color_table[index] & 0xFFFFFF);
    }
}

void make_tieup(Weave& weave, uint32_t bits, int step)
{
    const int count = weave.shafts;
    // Adding the count makes a negative step positive, so the shaft index below cannot be
    // negative: with 8 shafts a step of -1 becomes 7.
    step = step % count + count;
    for (int treadle = 0; treadle < count; ++treadle)
        for (int shaft = 0; shaft < count; ++shaft)
            weave.tieup[size_t(treadle)][size_t((shaft + treadle * step) % count)] = bits >> shaft & 1;
}

void set_weave_thread_size(WeaveThreads& threads, Fixed scale, Fixed thickness)
{
    scale = std::clamp(scale, fixed_one, max_weave_scale * fixed_one);
    const auto rounded = [](Fixed value) { return (value + fixed_one / 2) >> 16; };
    // The thickness is at most 1, so the size never exceeds the rounded scale and the gap cannot
    // be negative. A scale of 3 and a thickness of 0.5 give 1.5, which rounds to a size of 2 and
    // leaves a gap of 1.
    threads.size = std::max(rounded(fixed_mul(std::clamp(thickness, 0, fixed_one), scale)), 1);
    threads.gap = rounded(scale) - threads.size;
}

Fixed weave_scale(const WeaveThreads& threads) { return std::min(threads.size + threads.gap, max_weave_scale) * fixed_one; }
Fixed weave_thickness(const WeaveThreads& threads) { return mtb_fixed_ratio(threads.size, threads.size + threads.gap); }

// The stored record

constexpr size_t text_field = max_weave_text + 1, alphabet_field = 256;

static std::string read_ended_text(ByteReader& in, size_t field_size)
{
    const std::span<const uint8_t> field = read_bytes(in, field_size);
    const auto end = std::ranges::find(field, 0);
    if (end == field.end())
        in.failed = true;
    return std::string(field.begin(), end);
}

static void write_ended_text(ByteWriter& out, std::string_view text, size_t field_size)
{
    // One byte is held back for the ending zero, without which read_ended_text would mark the
    // record as failed.
    text = text.substr(0, field_size - 1);
    out.bytes.insert(out.bytes.end(), text.begin(), text.end());
    write_zeros(out, field_size - text.size());
}

std::optional<Weave> read_weave(std::span<const uint8_t> stored)
{
    // A wrong length counts as a failure from the start, but it is tested only once, after the
    // last field.
    ByteReader in{stored, stored.size() != stored_weave_size};
    Weave weave;
    weave.changed = false;
    weave.fiber = read_i16(in) == int(FiberType::shaded) ? FiberType::shaded : FiberType::flat;
    weave.reserved = read_i16(in);
    for (WeaveThreads* threads : {&weave.warp, &weave.weft}) {
        threads->size = read_i16(in);
        threads->gap = read_i16(in);
        if (threads->size < 1 || threads->gap < 0)
            return {};
    }
    for (WeaveThreads* threads : {&weave.warp, &weave.weft}) {
        threads->thread_text = read_ended_text(in, text_field);
        threads->color_text = read_ended_text(in, text_field);
    }
    weave.shafts = read_i16(in);
    weave.treadles = read_i16(in);
    for (auto& row : weave.tieup)
        std::ranges::copy(read_bytes(in, max_shafts), row.begin());
    weave.background = read_u32(in);
    weave.color_alphabet = read_ended_text(in, alphabet_field);
    for (uint32_t& color : weave.color_table)
        color = read_u32(in);
    if (in.failed || std::min(weave.shafts, weave.treadles) < 1 || std::max(weave.shafts, weave.treadles) > max_shafts)
        return {};
    expand_weave_texts(weave);
    return weave;
}

std::vector<uint8_t> write_weave(const Weave& weave)
{
    ByteWriter out;
    for (const int value
         : {int(weave.fiber), int(weave.reserved), weave.warp.size, weave.warp.gap, weave.weft.size, weave.weft.gap})
        write_i16(out, int16_t(value));
    for (const WeaveThreads* threads : {&weave.warp, &weave.weft}) {
        write_ended_text(out, threads->thread_text, text_field);
        write_ended_text(out, threads->color_text, text_field);
    }
    write_i16(out, int16_t(weave.shafts));
    write_i16(out, int16_t(weave.treadles));
    for (const auto& row : weave.tieup)
        write_bytes(out, row);
    write_u32(out, weave.background);
    write_ended_text(out, weave.color_alphabet, alphabet_field);
    for (const uint32_t color : weave.color_table)
        write_u32(out, color);
    // The bytes are a member of a local object, which a plain return would copy.
    return std::move(out.bytes);
}

}  // namespace canvora
