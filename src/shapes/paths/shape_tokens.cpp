/*
 * Records, plays back, parses, prints and describes tokens whose body is a list of whole shapes.
 * token_body lays the body out, and packed_shapes_of and view_pixel_of each read it again from the
 * start, so the three have to agree. A recorded list reaches playback through unpack_shapes_token,
 * while script text goes through parse_shapes_token and comes out of write_shapes_token without
 * its bytes being unpacked.
 */
#include "shapes/paths/shape_tokens.h"

#include "foundation/basics/fixed_math.h"
#include "script/recorder/playback.h"
#include "script/recorder/played_places.h"
#include "script/recorder/recording.h"
#include "script/tokens/command_registry.h"
#include "script/tokens/describe_rows.h"
#include "script/tokens/text_line.h"
#include "shapes/paths/path_walk.h"

namespace canvora {

static std::vector<uint8_t> token_body(std::span<const uint8_t> packed, Fixed view_pixel)
{
    ByteWriter body;
    write_u32(body, uint32_t(packed.size()));
    write_bytes(body, packed);
    // A zero is left out, and the body then ends with the list; view_pixel_of counts on a read
    // past the end giving 0.
    if (view_pixel)
        write_i32(body, view_pixel);
    return std::move(body.bytes);
}

static std::span<const uint8_t> packed_shapes_of(const Token& token)
{
    ByteReader in{token.body};
    return read_bytes(in, read_u32(in));
}

void record_shapes_token(TokenName name, std::span<const Shape* const> shapes, Fixed view_pixel)
{
    record_token({name.code, 0, token_body(pack_shape_list(shapes), view_pixel)});
}

static Fixed view_pixel_of(const Token& token)
{
    ByteReader in{token.body};
    skip_bytes(in, read_u32(in));
    return read_i32(in);
}

Fixed view_pixel_of_shapes_token(const PlayedToken& token) { return played_length(token.playback, view_pixel_of(token)); }

std::optional<std::vector<Owned<Shape>>> unpack_shapes_token(const PlayedToken& token)
{
    std::optional<std::vector<Owned<Shape>>> shapes = unpack_shape_list(packed_shapes_of(token));
    if (!shapes || !token.playback.maps_coordinates)
        return shapes;
    // The bounds from unpacking fit the recorded places, so they are computed again once a shape's
    // points have moved.
    for (const Owned<Shape>& shape : *shapes) {
        for_each_shape_point(*shape, [&](FixedPoint& point) { point = played_corner(token.playback, point); });
        compute_shape_bounds(*shape);
    }
    return shapes;
}

bool parse_shapes_token(TextCursor& line, TokenName name, Recording& out)
{
    int32_t size = 0;
    Fixed view_pixel = 0;
    std::vector<uint8_t> packed;
    if (!parse_long_param(line, "size", size, {0, 100'000'000})
        || (parse_optional_keyword(line, "view_pixel") && !parse_fixed_param(line, {}, view_pixel, {0, 100}))
        || !parse_end_of_line(line))
        return false;
    // Room for the optional pixel is counted even when the line has no view_pixel, and the test
    // comes before the data is read.
    if (size_t(size) + sizeof size + sizeof view_pixel > max_token_body)
        return fail_line(line, TextError::no_memory);
    if (!read_hex_data_block(line, size_t(size), packed))
        return false;
    put_token(out, {name.code, 0, token_body(packed, view_pixel)});
    return true;
}

bool describe_shapes_token(const Token&, DescribeRows& rows)
{
    constexpr int16_t shapes_label = 590;
    return describe_data(rows, shapes_label, rows.body.rest.size());
}

bool write_shapes_token(const Token& token, std::string& lines)
{
    const std::span<const uint8_t> packed = packed_shapes_of(token);
    lines.append(keyword_of(token)) += " size " + std::to_string(packed.size());
    if (const Fixed view_pixel = view_pixel_of(token))
        write_number(lines += " view_pixel ", fixed_to_real(view_pixel), 8, 5);
    lines += '\n';
    write_hex_data_block(lines, packed);
    return true;
}

}  // namespace canvora
