/*
 * Turns tokens and their fields into big-endian bytes and back. append_token writes header and
 * body; token_at checks the header through stored_token_size and hands out the body as a view.
 * read_field and write_field choose by type among the readers and writers of single fields, which
 * have to agree on size and padding. A bad field marks the reader as failed and gives 0 or an
 * empty text, so a caller can read a whole body and test once at the end.
 */
#include "script/tokens/tokens.h"

#include "script/tokens/keywords.h"

#include <algorithm>
#include <bit>
#include <cassert>
#include <cmath>

namespace canvora {

bool is_one_of(const Token& token, std::initializer_list<TokenName> names)
{
    return std::ranges::any_of(names, [&](TokenName name) { return name.code == token.code; });
}

bool append_token(std::vector<uint8_t>& out, const Token& token)
{
    if (token.body.size() > max_token_body)
        return false;
    // The length counts the header and the padding: a body of 5 bytes gives 8 + 5 + 1 = 14.
    const size_t start = out.size(), body = token.body.size(), length = token_header_size + body + (body & 1);
    // This may move the storage of `out`, so token.body must not point into it.
    out.resize(start + length);         // the byte after an odd body is 0
    uint8_t* to = out.data() + start;
    const uint8_t header[token_header_size] = {
        uint8_t(token.code >> 8), uint8_t(token.code), uint8_t(token.sub_code >> 8), uint8_t(token.sub_code),
        uint8_t(length >> 24), uint8_t(length >> 16), uint8_t(length >> 8), uint8_t(length),
    };
    std::copy(std::begin(header), std::end(header), to);
    std::copy(token.body.begin(), token.body.end(), to + token_header_size);
    return true;
}

size_t stored_token_size(std::span<const uint8_t> header)
{
    ByteReader in{header};
    const uint16_t code = read_u16(in);
    read_u16(in);
    const uint32_t length = read_u32(in);
    // The mask refuses odd lengths and those that need more than 24 bits. The longest that
    // append_token writes, 0xFFFFFE, just passes.
    const bool valid = !in.failed && code < command_code_count && length >= token_header_size && !(length & 0xFF000001);
    return valid ? length : 0;
}

TokenResult token_at(std::span<const uint8_t> bytes, Token& out)
{
    if (bytes.size() < token_header_size)
        return TokenResult::end;
    const size_t length = stored_token_size(bytes.first(token_header_size));
    if (length == 0)
        return TokenResult::damaged;
    // The header is good but the body isn't all there yet. This is `end` and not `damaged`, so a
    // caller can tell a cut-off token from a wrong one.
    if (length > bytes.size())
        return TokenResult::end;
    // The body is a view into `bytes` and must not outlive them. It includes the padding: 5 bytes
    // that were appended come back as 6.
    out = {uint16_t(bytes[0] << 8 | bytes[1]), uint16_t(bytes[2] << 8 | bytes[3]),
           bytes.subspan(token_header_size, length - token_header_size)};
    return TokenResult::good;
}

FieldValue read_field(ByteReader& in, FieldType type)
{
    switch (type) {
    case FieldType::byte:
        return read_u8(in);
    case FieldType::word:
        return read_i16(in);
    case FieldType::float32:
        return read_float(in);
    case FieldType::real:
        return read_real(in);
    case FieldType::text:
        return read_padded_text(in);
    default:
        // whole, fixed, fraction and color all take four bytes and come back as the raw number,
        // not scaled.
        return read_i32(in);
    }
}

void write_field(ByteWriter& out, FieldType type, const FieldValue& value)
{
    switch (type) {
    case FieldType::float32:
        return write_float(out, float(value.real));
    case FieldType::real:
        return write_real(out, value.real);
    case FieldType::text:
        return write_padded_text(out, value.text);
    default:
        break;
    }
    assert(value.number != 0 || value.real == 0);       // else a real was given for a 16.16 or whole number
    if (type == FieldType::byte)
        write_u8(out, uint8_t(value.number));
    else if (type == FieldType::word)
        write_i16(out, int16_t(value.number));
    else
        write_i32(out, value.number);
}

// Sign and an exponent that is 16383 above, the same 16 bits again, then 64 bits of which
// the highest is the whole 1. Zero has no bits at all.
double read_real(ByteReader& in)
{
    const uint16_t sign_and_exponent = read_u16(in);
    skip_bytes(in, 2);
    const uint64_t high = read_u32(in), low = read_u32(in);
    // Tested only after all 12 bytes are read, so that the reader stands behind the field for zero
    // too.
    if (sign_and_exponent == 0)
        return 0;
    // The low 11 bits are cut off, not rounded. The whole 1 is then worth 2^52, hence the 52 taken
    // from the exponent: for 1.0 this is 2^52 * 2^-52.
    const double bits = double((high << 32 | low) >> 11);        // the 53 that a double holds
    const double value = std::ldexp(bits, (sign_and_exponent & 0x7FFF) - 16383 - 52);
    // The exponent reaches far beyond that of a double. The reader is left empty and failed, so
    // the fields behind this one can't be taken for good either.
    if (!std::isfinite(value)) {
        in = {{}, true};
        return 0;
    }
    return sign_and_exponent & 0x8000 ? -value : value;
}

void write_real(ByteWriter& out, double value)
{
    if (value == 0 || !std::isfinite(value))
        return write_zeros(out, 12);
    int exponent = 0;
    // frexp gives 0.5 to 1 where the format wants 1 to 2, so the exponent is stored one lower. 1.0
    // comes as 0.5 and 1, and is stored as 0x3FFF with only the highest of the 64 bits set.
    const double fraction = std::frexp(std::abs(value), &exponent);     // 0.5 to 1
    const uint64_t bits = uint64_t(std::ldexp(fraction, 53)) << 11;
    const uint16_t sign_and_exponent = uint16_t((value < 0 ? 0x8000 : 0) | (exponent - 1 + 16383));
    write_u16(out, sign_and_exponent);
    write_u16(out, sign_and_exponent);
    write_u32(out, uint32_t(bits >> 32));
    write_u32(out, uint32_t(bits));
}

float read_float(ByteReader& in)
{
    const float value = std::bit_cast<float>(read_u32(in));
    if (std::isfinite(value))
        return value;
    in = {{}, true};
    return 0;
}

// read_float would fail on an infinite value, and with it the whole body; a 0 can be read.
void write_float(ByteWriter& out, float value) { write_u32(out, std::isfinite(value) ? std::bit_cast<uint32_t>(value) : 0); }

std::string read_padded_text(ByteReader& in)
{
    const size_t length = read_u8(in);
    const auto text = read_bytes(in, length);
    // The length byte counts too: 4 characters take 5 bytes and one of padding, 3 take 4 and none.
    if (length % 2 == 0)
        skip_bytes(in, 1);
    return in.failed ? std::string() : text_from_stored(text);
}

void write_padded_text(ByteWriter& out, std::string_view text)
{
    // Cut first, because the length has to fit into one byte.
    text = cut_text(text, max_token_text);
    write_counted_string(out, text, text.size() + 1 + (text.size() + 1) % 2);
}

}  // namespace canvora
