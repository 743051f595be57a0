/*
 * Loads the bitmap pieces of push buttons and the knob of choice controls from the program's
 * resources, and assembles buttons of a given width from them. The pieces stay in globals that
 * load_button_pieces fills; until then the builders leave their pictures unchanged. Face and
 * shadow go through the same templates and differ in pixel type.
 */
#include "palettes/controls/button_pieces.h"

#include "foundation/dialogs/messages.h"
#include "foundation/files/program_files.h"
#include "platform/base/bytes.h"

#include <optional>

namespace canvora {

namespace {

template <class Pixel> struct Pieces {
    std::optional<PicOf<Pixel>> left, right, middle;
};
Pieces<uint32_t> face;
Pieces<uint8_t> shadow;
std::optional<Pic> knob;

template <class Pixel> bool load_piece(uint32_t type, int16_t id, std::optional<PicOf<Pixel>>& piece)
{
    // Height is at 4, width at 6, and pixels follow from 8: a piece of 10 by 6 with 4-byte pixels
    // must have 8 + 240 = 248 bytes. `piece` is assigned after these checks, so a failure leaves
    // it empty.
    constexpr size_t header = 8;
    const Resource* resource = mtb_get_resource(type, id);
    if (!resource)
        return false;
    const std::span<const uint8_t> data = resource->data;
    const int16_t height = get_field<int16_t>(data, 4), width = get_field<int16_t>(data, 6);
    if (height <= 0 || width <= 0 || data.size() != header + size_t(height) * size_t(width) * sizeof(Pixel))
        return false;
    piece = {{0, 0, height, width}, std::vector<Pixel>(size_t(height) * size_t(width))};
    std::memcpy(piece->pixels.data(), &data[header], data.size() - header);
    return true;
}

template <class Pixel> void compose(const Pieces<Pixel>& pieces, PicOf<Pixel>& picture)
{
    // The middle is loaded last of its three, so when it is there both ends are too.
    if (!pieces.middle)
        return;
    const PicOf<Pixel> &left = *pieces.left, &right = *pieces.right, &middle = *pieces.middle;
    const int height = picture.bounds.bottom, width = picture.bounds.right;
    if (left.bounds.bottom != height || right.bounds.bottom != height || middle.bounds.bottom != height)
        return debug_message("mismatch in build standard button");
    const int right_start = width - right.bounds.right;
    const auto at = [](const PicOf<Pixel>& piece, int y, int x) { return piece.pixels[size_t(y * piece.bounds.right + x)]; };
    auto out = picture.pixels.begin();
    for (int y = 0; y < height; ++y) {
        // With ends 6 wide and a picture of 40, columns 0 to 5 come from the left, 34 to 39 from
        // the right, and the rest repeat column 0 of the middle. Where the ends overlap, the right
        // one wins.
        for (int x = 0; x < width; ++x)
            *out++ = x >= right_start ? at(right, y, x - right_start) : x < left.bounds.right ? at(left, y, x) : at(middle, y, 0);
    }
}

}  // namespace

bool load_button_pieces()
{
    constexpr uint32_t face_type = type_code("K3BB"), shadow_type = type_code("K3BS");
    const ResFileScope program(app_res_file);
    // Emptied first, so that a failed reload can't mix old pieces with new.
    face = {};
    shadow = {};
    knob.reset();
    // Each middle must stay behind its two ends, because compose takes it as the sign that they
    // are present.
    return load_piece(face_type, 1, face.left) && load_piece(face_type, 2, face.right) && load_piece(face_type, 3, face.middle)
        && load_piece(face_type, 4, knob)
        && load_piece(shadow_type, 4, shadow.left) && load_piece(shadow_type, 5, shadow.right)
        && load_piece(shadow_type, 6, shadow.middle);
}

bool button_pieces_are_loaded() { return face.middle.has_value(); }
const Pic* choice_knob_piece() { return knob ? &*knob : nullptr; }

void build_standard_button(Pic& picture) { compose(face, picture); }
void build_standard_button_shadow(GrayPic& picture) { compose(shadow, picture); }

}  // namespace canvora
