#pragma once
#include "source.h"

// Surfaces that repeat without a seam, added up from layers of noise and threads:
//
//     noise 3 blur 2.5
//     weave 8 weight 0.5 wobble 1.5

struct Paper {
    int width = 0, height = 0;
    std::vector<double> heights;        // 0 in the middle; most lie between -1 and 1

    double& at(int x, int y) { return heights[size_t(y) * width + x]; }
};

Paper add_up_layers(const std::vector<Line>& layers, int width, int height);
