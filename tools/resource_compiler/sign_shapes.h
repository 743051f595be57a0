#pragma once
#include "source.h"

// The lines of a sign, painted with smooth edges. docs/resources.md tells how to write them.

struct SignPicture {
    int width = 0, height = 0;
    std::vector<uint32_t> pixels;       // the top byte is transparency: 0xFF shows nothing
};

SignPicture paint_sign(const std::vector<Line>& lines, int width, int height);
