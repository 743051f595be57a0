#pragma once
#include <cstdint>
#include <string>
#include <string_view>

// Paths in the tokens of scripts.

namespace canvora {

struct ByteReader;
struct ByteWriter;
struct Recording;
struct TextCursor;
struct Token;
struct TokenName;

constexpr int16_t file_name_label = 93;         // in the script list

// A path of any length, as the last field of a token.
void write_token_path(ByteWriter& out, std::string_view path);
std::string read_token_path(ByteReader& in);

// For commands whose only field is a path.
void put_path_token(Recording& out, TokenName name, std::string_view path);
void record_path_token(TokenName name, std::string_view path);
bool parse_path_token(TextCursor& line, TokenName name, Recording& out);
bool write_path_token(const Token& token, std::string& lines);

}  // namespace canvora
