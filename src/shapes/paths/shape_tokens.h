#pragma once
#include "script/tokens/keywords.h"
#include "script/tokens/tokens.h"
#include "shapes/paths/shape_stream.h"

// Script commands that carry whole shapes. Their token holds the size of the packed list in 32
// bits, and the list. For shapes that are joined to what lies near them, the size of a pixel in the view follows.

namespace canvora {

struct DescribeRows;
struct PlayedToken;
struct Recording;
struct TextCursor;

void record_shapes_token(TokenName name, std::span<const Shape* const> shapes, Fixed view_pixel = 0);
// The size of a window pixel where the playback has the shapes. 0: the token doesn't tell.
Fixed view_pixel_of_shapes_token(const PlayedToken& token);
// Where the playback has them. None after a message.
std::optional<std::vector<Owned<Shape>>> unpack_shapes_token(const PlayedToken& token);

// For their rows of ScriptCommand.
bool parse_shapes_token(TextCursor& line, TokenName name, Recording& out);
bool write_shapes_token(const Token& token, std::string& lines);
bool describe_shapes_token(const Token& token, DescribeRows& rows);

}  // namespace canvora
