#pragma once
#include <cstddef>
#include <cstdint>
#include <cstring>
#include <span>
#include <string>
#include <string_view>
#include <type_traits>
#include <vector>

// Stored bytes: four-character codes, and readers and writers for big-endian records.
// Fields are read one by one, never by laying a struct over the bytes.

namespace canvora {

// The type of a resource, file or chunk, as its four characters.
consteval uint32_t type_code(const char (&text)[5])
{
    uint32_t code = 0;
    for (int i = 0; i < 4; ++i)
        code = code << 8 | uint8_t(text[i]);
    return code;
}

std::string type_code_text(uint32_t code);     // "RIFF"; what can't be shown becomes '?'

// A read past the end gives 0 and sticks as a failure, so a record is read straight
// through and checked once.
struct ByteReader {
    std::span<const uint8_t> rest;
    bool failed = false;
};

uint32_t read_big_endian(ByteReader& in, size_t size);
inline uint8_t read_u8(ByteReader& in) { return uint8_t(read_big_endian(in, 1)); }
inline uint16_t read_u16(ByteReader& in) { return uint16_t(read_big_endian(in, 2)); }
inline uint32_t read_u32(ByteReader& in) { return read_big_endian(in, 4); }
inline int16_t read_i16(ByteReader& in) { return int16_t(read_u16(in)); }
inline int32_t read_i32(ByteReader& in) { return int32_t(read_u32(in)); }
std::span<const uint8_t> read_bytes(ByteReader& in, size_t size);  // empty when fewer are left
void skip_bytes(ByteReader& in, size_t size);
// A length byte and its characters in a field of `field_size` bytes; a length beyond the field fails.
std::string read_counted_string(ByteReader& in, size_t field_size);
// Stored text as UTF-8: older files hold one byte for each character.
std::string text_from_stored(std::span<const uint8_t> bytes);

struct ByteWriter {
    std::vector<uint8_t> bytes;
};

void write_big_endian(ByteWriter& out, uint32_t value, size_t size);
inline void write_u8(ByteWriter& out, uint8_t value) { out.bytes.push_back(value); }
inline void write_u16(ByteWriter& out, uint16_t value) { write_big_endian(out, value, 2); }
inline void write_u32(ByteWriter& out, uint32_t value) { write_big_endian(out, value, 4); }
inline void write_i16(ByteWriter& out, int16_t value) { write_u16(out, uint16_t(value)); }
inline void write_i32(ByteWriter& out, int32_t value) { write_u32(out, uint32_t(value)); }
void write_bytes(ByteWriter& out, std::span<const uint8_t> bytes);
void write_zeros(ByteWriter& out, size_t count);
// Text of any sensible length, as the program's own resources have it: a u16 length, then its bytes.
std::string read_text(ByteReader& in);
void write_text(ByteWriter& out, std::string_view text);    // cut at a whole character beyond 65,535 bytes
// Text too long for the field is cut at a whole character; the rest of the field is zeros.
void write_counted_string(ByteWriter& out, std::string_view text, size_t field_size);

// Fields of data in memory order, as resources of the program's own types have it after
// loading. Outside the data a read gives 0 and a write does nothing.
template <class T> T get_field(std::span<const uint8_t> data, size_t offset)
{
    T value = 0;
    if (offset <= data.size() && data.size() - offset >= sizeof(T))
        std::memcpy(&value, data.data() + offset, sizeof(T));
    return value;
}
template <class T> void set_field(std::span<uint8_t> data, size_t offset, std::type_identity_t<T> value)
{
    if (offset <= data.size() && data.size() - offset >= sizeof(T))
        std::memcpy(data.data() + offset, &value, sizeof(T));
}

// At most `max_bytes` of UTF-8 text, never ending inside a character.
std::string_view cut_text(std::string_view text, size_t max_bytes);
std::string_view cut_characters(std::string_view text, size_t most);       // the first ones
bool is_utf8(std::string_view text);
void append_utf8(std::string& text, char32_t character);
char32_t next_utf8(std::string_view& text);     // takes one character off; U+FFFD for a wrong byte, 0 at the end

// Decodes runs until `out` is full or `in` ends, whichever comes first. Both are advanced.
void mtb_unpack_runs(std::span<const uint8_t>& in, std::span<uint8_t>& out);

}  // namespace canvora
