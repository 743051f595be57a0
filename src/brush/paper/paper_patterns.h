#pragma once
#include "brush/paper/paper.h"

// Papers that are computed: screens of square cells at any angle, and seamless pieces of a picture.

namespace canvora {

struct PaperPattern {
    double spacing = 5;                 // side of a cell in pixels
    double angle = 0;                   // radians
    int pattern = 1;                    // 1 to 8, as in the menu
};

// Takes the nearest multiple of 45 degrees where the paper would be too large.
PaperGrainBytes make_paper_pattern(const PaperPattern& pattern);
// Returns the top left corner of that paper, repeated as need be, without making all of it.
PaperGrainBytes preview_paper_pattern(const PaperPattern& pattern, int width, int height);

// Fades the right and bottom edges into the opposite ones, and cuts them off.
PaperGrainBytes cross_fade_grain(PaperGrainBytes grain, int fade);

}  // namespace canvora
