#pragma once
#include "paint.h"
#include "resource_compiler/paper_layers.h"

#include <random>

// Carries out the lines of an image. The head of resources/libraries/figures.txt tells how they are written.

// What images may call by name.
struct Figures {
    std::map<std::string, Paper> textures;
    std::map<std::string, std::vector<Line>> figures;
};

struct Drawing {
    const Figures& known;
    Easel easel;
    std::mt19937 random;
};

// `frame` tells where the origin of the lines lies. Throws CompileError.
void draw_lines(Drawing& drawing, std::span<const Line> lines, const Frame& frame);
