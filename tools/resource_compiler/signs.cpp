/*
 * Compiles signs, button faces and knobs into picture resources. read_sign takes the size and
 * paints the lines, stored_columns puts a range of columns behind a head with their bounds, and
 * add_resource files the bytes. A sign gets the first free id and needs a name no other sign has,
 * while faces and knobs have fixed ids, so a second one is refused.
 */
#include "compilers.h"
#include "sign_shapes.h"

#include "platform/base/bytes.h"

#include <algorithm>

using namespace canvora;

namespace {

constexpr uint32_t sign_type = type_code("K3PC"), piece_type = type_code("K3BB"), shadow_type = type_code("K3BS");
constexpr int16_t first_sign_id = 1000;
// The face takes 1 to 3 and leaves 4 to the knob. The shadow's 4 to 6 can't collide with it, as
// they belong to another type.
constexpr int16_t first_face_piece = 1, knob_piece = 4, first_shadow_piece = 4;

SignPicture read_sign(const Block& block, Words& headline)
{
    const int width = int(next_number(headline, 1, 512)), height = int(next_number(headline, 1, 512));
    expect_end(headline);
    return paint_sign(block.body, width, height);
}

// `count` columns from `left` on, with `pixel_size` bytes for each pixel.
std::vector<uint8_t> stored_columns(const SignPicture& picture, int left, int count, size_t pixel_size)
{
    ByteWriter data;
    for (const int side : {0, 0, picture.height, count})
        write_i16(data, int16_t(side));
    for (int y = 0; y < picture.height; ++y) {
        for (int x = left; x < left + count; ++x)
            write_big_endian(data, picture.pixels[size_t(y * picture.width + x)], pixel_size);
    }
    return data.bytes;
}

// The left end, the right end and the middle column.
void add_pieces(const SignPicture& picture, uint32_t type, int16_t id, size_t pixel_size, const Line& source, Compiled& out)
{
    // A width of 9 gives columns 0 to 3, 5 to 8, and 4 as the middle. A width of 8 gives 0 to 3
    // and 4 to 7, and column 4 is stored once more as the middle.
    const int end = picture.width / 2;
    add_resource(out, type, id++, stored_columns(picture, 0, end, pixel_size), source);
    add_resource(out, type, id++, stored_columns(picture, picture.width - end, end, pixel_size), source);
    add_resource(out, type, id, stored_columns(picture, end, 1, pixel_size), source);
}

// It fades out over 8 pixels, half of them outside the button.
SignPicture button_shadow(int button_height)
{
    constexpr int fade = 8;
    SignPicture shadow{2 * fade + 1, button_height + fade, {}};
    const auto depth = [](int at, int size) {
        // Distance to the nearer edge, from the middle of the pixel, then eased at both ends. Of
        // the 17 columns only column 8 reaches the full depth, and that is the one add_pieces
        // stores as the middle.
        const double t = std::min(1.0, (std::min(at, size - 1 - at) + 0.5) / fade);
        return t * t * (3 - 2 * t);
    };
    for (int y = 0; y < shadow.height; ++y) {
        for (int x = 0; x < shadow.width; ++x)
            shadow.pixels.push_back(uint32_t(255.5 - 255 * depth(x, shadow.width) * depth(y, shadow.height)));
    }
    return shadow;
}

}  // namespace

// sign "tool 1" 24 24
//     disc 12 12 5
void compile_sign(const Block& block, Words& headline, Compiled& out)
{
    const std::string name = next_quoted(headline);
    if (name.empty())
        fail(block.headline, "a sign needs its name in quotes");
    // Entries are keyed by type and id, so a name used twice shows only in a search.
    for (const auto& [key, entry] : out.entries) {
        if (key.first == sign_type && entry.name == name)
            fail(block.headline, "this sign stands already at " + place(entry.source));
    }
    int16_t id = first_sign_id;
    while (out.entries.contains({sign_type, id}))
        ++id;
    const SignPicture picture = read_sign(block, headline);
    add_resource(out, sign_type, id, stored_columns(picture, 0, picture.width, 4), block.headline, name);
}

// button_face 9 20
void compile_button_face(const Block& block, Words& headline, Compiled& out)
{
    const SignPicture face = read_sign(block, headline);
    add_pieces(face, piece_type, first_face_piece, 4, block.headline, out);
    add_pieces(button_shadow(face.height), shadow_type, first_shadow_piece, 1, block.headline, out);
}

// knob 20 14
void compile_knob(const Block& block, Words& headline, Compiled& out)
{
    const SignPicture knob = read_sign(block, headline);
    add_resource(out, piece_type, knob_piece, stored_columns(knob, 0, knob.width, 4), block.headline);
}
