/*
 * Reads and writes big-endian records, converts stored text to UTF-8 and unpacks run-length data.
 * Readers take bytes off the front of ByteReader::rest; a read that asks for too many empties it
 * and sets `failed`, so later reads of one byte or more fail too. Writers append to
 * ByteWriter::bytes. The text functions share character_length, which decides what counts as
 * UTF-8, or continues_character, which finds the borders between characters.
 */
#include "platform/base/bytes.h"

#include <algorithm>
#include <cstring>

namespace canvora {

namespace {

// The second half of the one-byte character set that older files hold.
constexpr char16_t old_characters[128] = {
    0x00C4, 0x00C5, 0x00C7, 0x00C9, 0x00D1, 0x00D6, 0x00DC, 0x00E1, 0x00E0, 0x00E2, 0x00E4, 0x00E3, 0x00E5,
    0x00E7, 0x00E9, 0x00E8, 0x00EA, 0x00EB, 0x00ED, 0x00EC, 0x00EE, 0x00EF, 0x00F1, 0x00F3, 0x00F2, 0x00F4,
    0x00F6, 0x00F5, 0x00FA, 0x00F9, 0x00FB, 0x00FC, 0x2020, 0x00B0, 0x00A2, 0x00A3, 0x00A7, 0x2022, 0x00B6,
    0x00DF, 0x00AE, 0x00A9, 0x2122, 0x00B4, 0x00A8, 0x2260, 0x00C6, 0x00D8, 0x221E, 0x00B1, 0x2264, 0x2265,
    0x00A5, 0x00B5, 0x2202, 0x2211, 0x220F, 0x03C0, 0x222B, 0x00AA, 0x00BA, 0x03A9, 0x00E6, 0x00F8, 0x00BF,
    0x00A1, 0x00AC, 0x221A, 0x0192, 0x2248, 0x2206, 0x00AB, 0x00BB, 0x2026, 0x00A0, 0x00C0, 0x00C3, 0x00D5,
    0x0152, 0x0153, 0x2013, 0x2014, 0x201C, 0x201D, 0x2018, 0x2019, 0x00F7, 0x25CA, 0x00FF, 0x0178, 0x2044,
    0x20AC, 0x2039, 0x203A, 0xFB01, 0xFB02, 0x2021, 0x00B7, 0x201A, 0x201E, 0x2030, 0x00C2, 0x00CA, 0x00C1,
    0x00CB, 0x00C8, 0x00CD, 0x00CE, 0x00CF, 0x00CC, 0x00D3, 0x00D4, 0xF8FF, 0x00D2, 0x00DA, 0x00DB, 0x00D9,
    0x0131, 0x02C6, 0x02DC, 0x00AF, 0x02D8, 0x02D9, 0x02DA, 0x00B8, 0x02DD, 0x02DB, 0x02C7,
};

// Bytes after the first one of a character have the form 10xxxxxx.
bool continues_character(char c) { return (uint8_t(c) & 0xC0) == 0x80; }

// Bytes of the character that begins the text; 0 when they are no UTF-8.
size_t character_length(std::string_view text)
{
    // The text must not be empty; callers test that first.
    const uint8_t first = uint8_t(text[0]);
    if (first < 0x80)
        return 1;
    // 0xC0 and 0xC1 could only begin longer forms of ASCII, and 0xF5 and up would lie beyond
    // U+10FFFF.
    const size_t length = first >= 0xC2 && first < 0xE0 ? 2 : first >= 0xE0 && first < 0xF0 ? 3
                        : first >= 0xF0 && first < 0xF5 ? 4 : 0;
    if (length == 0 || text.size() < length || !std::all_of(text.begin() + 1, text.begin() + length, continues_character))
        return 0;
    // Longer forms of short characters, halves of pairs, and codes beyond the last one.
    const uint8_t second = uint8_t(text[1]);
    // For example, ED A0 80 would decode to 0xD800, half of a pair, and F4 90 80 80 to 0x110000.
    const bool wrong = (first == 0xE0 && second < 0xA0) || (first == 0xED && second >= 0xA0)
                    || (first == 0xF0 && second < 0x90) || (first == 0xF4 && second >= 0x90);
    return wrong ? 0 : length;
}

}  // namespace

std::string type_code_text(uint32_t code)
{
    std::string text;
    // The highest byte comes first, so 0x52494646 gives "RIFF". The result has four characters
    // whatever the code.
    for (int shift = 24; shift >= 0; shift -= 8) {
        const uint8_t c = uint8_t(code >> shift);
        text += c >= 0x20 && c < 0x7F ? char(c) : '?';
    }
    return text;
}

uint32_t read_big_endian(ByteReader& in, size_t size)
{
    if (in.rest.size() < size) {
        in = {{}, true};
        return 0;
    }
    // The bytes 12 34 give 0x1234. A size above 4 would keep just the last four bytes.
    uint32_t value = 0;
    for (uint8_t byte : in.rest.first(size))
        value = value << 8 | byte;
    in.rest = in.rest.subspan(size);
    return value;
}

// The result points into the reader's data and must not outlive it. An empty result can also come
// from a size of 0; `failed` tells the two apart.
std::span<const uint8_t> read_bytes(ByteReader& in, size_t size)
{
    if (in.rest.size() < size) {
        in = {{}, true};
        return {};
    }
    const auto bytes = in.rest.first(size);
    in.rest = in.rest.subspan(size);
    return bytes;
}

void skip_bytes(ByteReader& in, size_t size) { read_bytes(in, size); }

std::string read_counted_string(ByteReader& in, size_t field_size)
{
    // The whole field is taken whatever the length byte says, so the next read starts at the next
    // field.
    const auto field = read_bytes(in, field_size);
    if (field.empty())
        return {};
    // The length byte itself takes up one byte: in a field of 32, a length of 31 passes and 32
    // fails.
    if (field[0] >= field.size()) {
        in = {{}, true};
        return {};
    }
    return text_from_stored(field.subspan(1, field[0]));
}

std::string text_from_stored(std::span<const uint8_t> bytes)
{
    const std::string text(bytes.begin(), bytes.end());
    // UTF-8, which includes plain ASCII, is tried first. A single wrong sequence sends the whole
    // text through the table.
    if (is_utf8(text))
        return text;
    std::string out;
    for (uint8_t byte : bytes) {
        if (byte < 0x80)
            out += char(byte);
        else
            append_utf8(out, old_characters[byte - 0x80]);
    }
    return out;
}

bool is_utf8(std::string_view text)
{
    while (!text.empty()) {
        const size_t length = character_length(text);
        if (length == 0)
            return false;
        text.remove_prefix(length);
    }
    return true;
}

// The first byte carries the length mark and the highest bits, each later one six more bits:
// U+20AC becomes E2 82 AC.
void append_utf8(std::string& text, char32_t c)
{
    if (c < 0x80) {
        text += char(c);
    } else if (c < 0x800) {
        text += char(0xC0 | c >> 6);
        text += char(0x80 | (c & 0x3F));
    } else if (c < 0x10000) {
        text += char(0xE0 | c >> 12);
        text += char(0x80 | (c >> 6 & 0x3F));
        text += char(0x80 | (c & 0x3F));
    } else {
        text += char(0xF0 | c >> 18);
        text += char(0x80 | (c >> 12 & 0x3F));
        text += char(0x80 | (c >> 6 & 0x3F));
        text += char(0x80 | (c & 0x3F));
    }
}

// A zero byte also gives 0, but it shortens the text; loops that must tell it from the end test
// the text itself.
char32_t next_utf8(std::string_view& text)
{
    if (text.empty())
        return 0;
    const size_t length = character_length(text);
    if (length == 0) {
        // Dropping one byte keeps a caller's loop moving and lets the next call start afresh at
        // the following byte.
        text.remove_prefix(1);
        return 0xFFFD;
    }
    // The mask removes the length mark: 0x1F for two bytes, 0x0F for three, 0x07 for four. ASCII
    // has no mark and is kept as it is.
    char32_t c = length == 1 ? uint8_t(text[0]) : uint8_t(text[0]) & (0xFF >> (length + 1));
    for (size_t i = 1; i < length; ++i)
        c = c << 6 | (uint8_t(text[i]) & 0x3F);
    text.remove_prefix(length);
    return c;
}

void write_big_endian(ByteWriter& out, uint32_t value, size_t size)
{
    // For a size of 2 the shifts are 8, then 0. The size may be at most 4, as a shift by 32 or
    // more is undefined.
    for (size_t left = size; left-- > 0;)
        out.bytes.push_back(uint8_t(value >> (8 * left)));
}

void write_bytes(ByteWriter& out, std::span<const uint8_t> bytes)
{
    out.bytes.insert(out.bytes.end(), bytes.begin(), bytes.end());
}

void write_zeros(ByteWriter& out, size_t count) { out.bytes.resize(out.bytes.size() + count); }

std::string read_text(ByteReader& in)
{
    // The length is read before read_bytes starts, as `in` is passed by reference. If fewer bytes
    // are left, the text is empty and the reader has failed.
    const auto text = read_bytes(in, read_u16(in));
    return std::string(text.begin(), text.end());
}

void write_text(ByteWriter& out, std::string_view text)
{
    // Cutting comes before the length is written, so that the length fits 16 bits and matches the
    // bytes that follow.
    text = cut_text(text, UINT16_MAX);
    write_u16(out, uint16_t(text.size()));
    out.bytes.insert(out.bytes.end(), text.begin(), text.end());
}

void write_counted_string(ByteWriter& out, std::string_view text, size_t field_size)
{
    if (field_size == 0)
        return;
    // One byte of the field goes to the length, which can't exceed 255. Five bytes of text in a
    // field of 32 are followed by 26 zeros.
    text = cut_text(text, std::min<size_t>(field_size - 1, 255));
    write_u8(out, uint8_t(text.size()));
    out.bytes.insert(out.bytes.end(), text.begin(), text.end());
    write_zeros(out, field_size - 1 - text.size());
}

std::string_view cut_text(std::string_view text, size_t max_bytes)
{
    if (text.size() <= max_bytes)
        return text;
    // text[end] is the first byte left out. If it continues a character, the cut moves back to
    // where that character begins: 61 C3 A4 cut at 2 leaves just 61.
    size_t end = max_bytes;
    while (end > 0 && continues_character(text[end]))
        --end;
    return text.substr(0, end);
}

std::string_view cut_characters(std::string_view text, size_t most)
{
    size_t end = 0;
    // `most` goes down only at the first byte of a character, so the loop stops at the start of
    // the first one too many and keeps the last one whole.
    for (; end < text.size(); ++end)
        if (!continues_character(text[end]) && most-- == 0)
            break;
    return text.substr(0, end);
}

// Goes on while even the longest run fits, and works in blocks of a fixed size. What those write
// beyond a run is overwritten by the next one.
static void unpack_runs_in_blocks(std::span<const uint8_t>& in, std::span<uint8_t>& out)
{
    constexpr size_t longest = 128, block = 32;
    size_t read = 0, written = 0;
    const uint8_t* const from = in.data();
    uint8_t* const to = out.data();
    // The margins cover a control byte with 128 bytes of data, and 128 bytes of output, so the
    // block copies below need no checks of their own.
    for (const size_t in_size = in.size(), out_size = out.size();
         read + 2 * longest < in_size && written + longest <= out_size;) {
        const size_t control = from[read++];
        if (control < 0x80) {
            std::memcpy(to + written, from + read, block);
            // Controls below 32 mean at most 32 bytes, which the first copy has already covered.
            if (control >= block)
                std::memcpy(to + written + block, from + read + block, longest - block);
            read += control + 1;
            written += control + 1;
        } else if (control > 0x80) {
            const uint8_t value = from[read++];
            for (size_t i = 0; i < 257 - control; i += block)
                std::memset(to + written + i, value, block);
            written += 257 - control;
        }
    }
    in = in.subspan(read);
    out = out.subspan(written);
}

void mtb_unpack_runs(std::span<const uint8_t>& in, std::span<uint8_t>& out)
{
    // What remains near either end is decoded with every count limited to the bytes left.
    unpack_runs_in_blocks(in, out);
    while (!in.empty() && !out.empty()) {
        const uint8_t control = in[0];
        in = in.subspan(1);
        // 0x80 stands for no run. It must be sorted out before the repeats, where 257 - 128 would
        // give 129.
        if (control == 0x80)
            continue;
        if (control < 0x80) {
            // `in` passes the whole run even if `out` has room for less, so that it stops at a
            // control byte: with control 9 and 4 bytes of room, 4 are copied and 10 skipped.
            const size_t count = std::min<size_t>({control + size_t(1), in.size(), out.size()});
            std::memcpy(out.data(), in.data(), count);
            in = in.subspan(std::min<size_t>(control + size_t(1), in.size()));
            out = out.subspan(count);
        } else if (!in.empty()) {
            // 02 41 42 43 FE 44 gives 41 42 43 44 44 44, as 257 - 254 is 3. A repeat without its
            // value byte writes nothing.
            const size_t count = std::min<size_t>(257 - control, out.size());
            std::memset(out.data(), in[0], count);
            in = in.subspan(1);
            out = out.subspan(count);
        }
    }
}

}  // namespace canvora
