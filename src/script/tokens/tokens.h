#pragma once
#include "platform/base/bytes.h"

#include <cstdint>
#include <initializer_list>
#include <span>
#include <string>
#include <string_view>
#include <type_traits>

// Whatever is recorded, replayed, shown in the script list or sent to other painters is a
// sequence of tokens: one for each command, stroke event or changed setting. A stored token
// is a header of 8 bytes (u16 command code, u16 sub-code, u32 length with the header) and a
// body of fields, all big-endian.

namespace canvora {

struct TokenName;

constexpr int command_code_count = 295;
constexpr int slider_code_count = 82;
constexpr uint16_t slider_code = 5, short_slider_code = 6;      // the sub-code tells which slider

struct Token {
    uint16_t code = 0;
    uint16_t sub_code = 0;              // a variant, an argument, or which slider
    std::span<const uint8_t> body = {};
};

// The script list keeps its marks in the sub-code; commands look at the low bits only.
enum TokenMark : uint16_t { token_is_open = 0x8000, token_is_selected = 0x4000 };

constexpr size_t token_header_size = 8;
constexpr size_t max_token_body = 0xFFFFFE - token_header_size;
constexpr size_t max_token_text = 255;              // bytes of one text field

// Whether the token is one of these commands, with whatever sub-code.
bool is_one_of(const Token& token, std::initializer_list<TokenName> names);

// Pads an odd body with a zero byte. Returns false for a body above max_token_body.
bool append_token(std::vector<uint8_t>& out, const Token& token);

enum class TokenResult { good, end, damaged };
// The token that begins at the start of `bytes`. `end`: there is none, or not all of it.
TokenResult token_at(std::span<const uint8_t> bytes, Token& out);
// Returns the size of the token that begins with these 8 bytes, or 0 when they are no valid header.
size_t stored_token_size(std::span<const uint8_t> header);

// The fields of a body. Read them with a ByteReader and check it once.
enum class FieldType : uint8_t {
    byte,
    word,           // i16
    whole,          // i32
    fixed,          // 16.16
    fraction,       // 2.30
    float32,
    real,           // 12-byte extended floating point
    color,          // 0x00RRGGBB
    text,           // a length byte and its characters, padded to an even size
};

struct FieldValue {
    int32_t number = 0;
    double real = 0;                    // of float32 and real
    std::string text;

    FieldValue() = default;
    template <class Number> requires(std::is_arithmetic_v<Number> || std::is_enum_v<Number>)
    FieldValue(Number value) : number(std::is_floating_point_v<Number> ? 0 : int32_t(value)), real(double(value)) {}
    template <class Text> requires std::is_convertible_v<Text, std::string_view>
    FieldValue(const Text& value) : text(std::string_view(value)) {}
};

FieldValue read_field(ByteReader& in, FieldType type);
void write_field(ByteWriter& out, FieldType type, const FieldValue& value);

// A real that is infinite or not a number fails the reader and is written as 0.
double read_real(ByteReader& in);
void write_real(ByteWriter& out, double value);
float read_float(ByteReader& in);
void write_float(ByteWriter& out, float value);
std::string read_padded_text(ByteReader& in);
void write_padded_text(ByteWriter& out, std::string_view text); // cut to max_token_text

}  // namespace canvora
