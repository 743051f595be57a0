#pragma once
#include "color/effects/effect_target.h"

// The "Using" setting: what tells, pixel by pixel, how strongly an effect acts.

namespace canvora {

// The numbers of scripts and of the popup's items. The document's mask n is using_masks + n.
enum Using { using_uniform = 1, using_paper, using_luminance, using_clone_source, using_masks };
constexpr int16_t using_menu = 121, amount_using_menu = 122;        // with the same items

bool names_a_source(Picture& document, int number);

// Valid while the document's masks stay as they are.
struct UsingSource {
    // A number that names no source is uniform.
    UsingSource(Picture& document, int number);

    bool uniform() const { return kind == using_uniform; }
    // One byte for each pixel of a row of the block, which must be unchanged yet. Paper, clone
    // source and planes are read at the target's own coordinates; beyond a plane the bytes are 255.
    void read(const Block& block, int row, uint8_t* out) const;

    Using kind = using_uniform;
    Picture* owner = nullptr;           // of the plane
    MaskPlane* plane = nullptr;         // null for a floater's transparency
};

}  // namespace canvora
