/*
 * Decodes LZW codes into one growing output buffer in which the table's strings are mere places.
 * begin_lzw must come first; then decoding and take_lzw_bytes alternate, and the state between
 * calls lives in the LzwDecoder. Bytes that were taken can be dropped only when no string in use
 * lies among them: after a clear code, or beyond table_end once the table is full. When decoding
 * returns false the state is not written back, so the decoder has to begin anew.
 */
#include "fileio/formats/lzw.h"

#include "fileio/formats/pixel_rows.h"

#include <cstring>

namespace canvora {

namespace {

constexpr uint32_t single_bytes = 256, table_size = 4096;
constexpr int widest_code = 12;
constexpr size_t copy_block = 16;

// Moves what was not taken yet down to `place`.
void drop_taken_output(LzwDecoder& decoder, size_t place)
{
    if (decoder.taken <= place)
        return;
    std::memmove(&decoder.output[place], &decoder.output[decoder.taken], decoder.written - decoder.taken);
    decoder.written -= decoder.taken - place;
    decoder.taken = place;
}

// TIFF has the highest bit first, and widens its codes one code earlier than GIF.
template <bool tiff>
bool decode(LzwDecoder& kept, std::span<const uint8_t>& input, size_t count)
{
    // A full table takes no more strings until a clear code, so what lies beyond table_end is
    // needed only until it is taken. This keeps the output from growing if the clear code never
    // comes.
    if (kept.next_code == table_size)
        drop_taken_output(kept, kept.table_end);
    size_t wanted = kept.taken + count;
    // The last string may start just before `wanted` and run on for nearly table_size bytes, and
    // its copy may overshoot by part of a block. Resizing has to come before `out` is fetched, as
    // it can move the buffer.
    if (const size_t room = wanted + table_size + copy_block; kept.output.size() < room)
        kept.output.resize(room);

    // Locals, because every byte that is written might change the fields of a record.
    uint8_t* const out = kept.output.data();
    LzwDecoder::String* const table = kept.table.data();
    LzwDecoder::String previous = kept.previous;
    std::span<const uint8_t> in = input;
    const uint32_t clear_code = kept.clear_code;
    uint32_t next_code = kept.next_code;
    uint64_t bits = kept.bits;
    int bit_count = kept.bit_count, width = kept.width;
    size_t written = kept.written, table_end = kept.table_end;

    while (written < wanted) {
        if (bit_count < width) {
            if (in.empty())
                break;
            // At most 11 bits are left here, so 32 more always fit into the 64.
            const bool four = in.size() >= 4;
            const uint64_t more = !four ? in[0] : tiff ? __builtin_bswap32(little_u32(in.data())) : little_u32(in.data());
            bits = tiff ? bits << (four ? 32 : 8) | more : bits | more << bit_count;
            bit_count += four ? 32 : 8;
            in = in.subspan(four ? 4 : 1);
            continue;
        }
        bit_count -= width;
        const uint32_t code = uint32_t(tiff ? bits >> bit_count : bits) & ((1u << width) - 1);
        if (!tiff)
            bits >>= width;
        // Catches the clear code and the end code, which follows it. Smaller codes wrap around to
        // huge numbers and pass.
        if (code - clear_code < 2) {
            if (code != clear_code)
                return false;
            next_code = clear_code + 2;
            width = kept.first_width;
            previous = {};
            // Dropping works on the fields, so `written` goes out and comes back, and `wanted`
            // moves along with `taken`. With 1,256 taken, 1,300 written and a count of 100 they
            // become 256, 300 and 356.
            kept.written = written;
            drop_taken_output(kept, single_bytes);
            written = kept.written;
            wanted = kept.taken + count;
            continue;
        }
        // The new string is the previous one and the first byte of this one, which will follow it.
        const bool adds = previous.length != 0 && next_code < table_size;
        // The previous string ends where this one begins, so one more byte of length takes in this
        // one's first byte. A previous string at 300 with length 3 gives {300, 4}, ending at 304 =
        // written + 1.
        if (adds) {
            table[next_code++] = {previous.start, previous.length + 1};
            table_end = written + 1;
        }
        if (code >= next_code)
            return false;
        const LzwDecoder::String string = table[code];
        std::memmove(out + written, out + string.start, copy_block);    // enough for most strings
        for (size_t i = copy_block; i < string.length; i += copy_block)
            std::memmove(out + written + i, out + string.start + i, copy_block);
        // The code may name the string just added. After "A" the code for "AA" copies the A and
        // one byte not yet written; that last byte equals the string's first.
        if (adds && code == next_code - 1)      // its last byte didn't exist before the copy
            out[written + string.length - 1] = out[string.start];
        previous = {uint32_t(written), string.length};
        written += string.length;
        // With 9 bits GIF widens when next_code reaches 512, TIFF at 511. At 12 bits the width
        // stays.
        if (next_code + tiff >= 1u << width && width < widest_code)
            ++width;
    }
    input = in;
    kept.previous = previous;
    kept.next_code = next_code;
    kept.bits = bits;
    kept.bit_count = bit_count;
    kept.width = width;
    kept.written = written;
    kept.table_end = table_end;
    return true;
}

}  // namespace

void begin_lzw(LzwDecoder& decoder, int minimum_code_size)
{
    // The output starts with the 256 single bytes, so their codes are places like the others, and
    // nothing is ever dropped below them. A code size of 8 gives clear code 256, end code 257,
    // first new string 258 and 9 bits.
    decoder.table.resize(table_size);
    decoder.output.resize(std::max<size_t>(decoder.output.size(), single_bytes));
    for (uint32_t i = 0; i < single_bytes; ++i) {
        decoder.table[i] = {i, 1};
        decoder.output[i] = uint8_t(i);
    }
    decoder.taken = decoder.written = single_bytes;
    decoder.clear_code = 1u << minimum_code_size;
    decoder.next_code = decoder.clear_code + 2;
    decoder.width = decoder.first_width = minimum_code_size + 1;
    decoder.bits = 0;
    decoder.bit_count = 0;
    decoder.previous = {};
}

bool decode_gif_lzw(LzwDecoder& decoder, std::span<const uint8_t>& in, size_t count) { return decode<false>(decoder, in, count); }

bool decode_lzw_strip(LzwDecoder& decoder, std::span<const uint8_t>& in, size_t count)
{
    return decode<true>(decoder, in, count);
}

const uint8_t* take_lzw_bytes(LzwDecoder& decoder, size_t count)
{
    if (decoder.written - decoder.taken < count)
        return nullptr;
    decoder.taken += count;
    return &decoder.output[decoder.taken - count];
}

}  // namespace canvora
