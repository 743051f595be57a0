/*
 * Builds the height map of a paper from written layers, added up by weight. Each line is read into
 * a Layer and made into a Paper of its own: blurred noise, creases, strewn fibers, or a regular
 * pattern whose threads may wobble. level brings each layer to the same average and spread before
 * it is added, so that weights can be compared between kinds. Blurring goes over the edges, fibers
 * come in again on the other side, and patterns need a size that fits their period, so that papers
 * can be laid side by side.
 */
#include "paper_layers.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <numeric>
#include <random>

namespace {

struct Layer {
    // A reference for error messages, so the line must outlive the layer.
    const Line& line;
    std::string kind;
    int seed = 0;                       // of noise
    // Stays 0 for noise, creases and fibers, which is how make_layer tells them from patterns; a
    // written period is at least 2.
    int period = 0;                     // pixels from thread to thread
    double blur_across = 0, blur_down = 0;
    double weight = 1;
    double wobble = 0;                  // pixels by which threads leave their places
};

double next_real(Words& words, double lowest, double highest)
{
    const std::string word = next_word(words);
    size_t used = 0;
    double value = 0;
    try {
        value = std::stod(word, &used);
    } catch (const std::exception&) {
    }
    // `used` stays 0 when stod throws, and falls short of the size for a word like `1.5x`. The
    // range is asked in the negative so that a NaN fails too.
    if (used == 0 || used != word.size() || !(value >= lowest && value <= highest))
        fail(words.line, "a number from " + std::to_string(lowest) + " to " + std::to_string(highest) + " belongs here");
    return value;
}

// Along one direction, over the seam.
void blur_lines(Paper& paper, double radius, int step, int count, int next, int lines)
{
    if (radius <= 0)
        return;
    // The bell curve is cut off at three radii; a radius of 9 gives a reach of 27 and 55 weights.
    // They aren't divided by their sum, so the heights grow, and callers must level the paper
    // afterwards.
    const int reach = int(std::ceil(3 * radius));
    std::vector<double> weights, line(size_t(count + 2 * reach)), sums;
    for (int i = -reach; i <= reach; ++i)
        weights.push_back(std::exp(-i * i / (2 * radius * radius)));
    for (int l = 0; l < lines; ++l) {
        double* const start = &paper.heights[size_t(l) * next];
        // Works from a copy with both ends continued from the other side, since the results
        // overwrite the paper. With a count of 256, place -1 reads 255; adding count keeps the
        // remainder from being negative.
        for (int i = -reach; i < count + reach; ++i)
            line[size_t(i + reach)] = start[(i % count + count) % count * step];
        sums.assign(size_t(count), 0);
        for (size_t k = 0; k < weights.size(); ++k)
            for (size_t i = 0; i < sums.size(); ++i)
                sums[i] += weights[k] * line[i + k];
        for (int i = 0; i < count; ++i)
            start[i * step] = sums[size_t(i)];
    }
}

// To an average of 0 and a spread of 1.
void level(Paper& paper)
{
    const double count = double(paper.heights.size());
    const double mean = std::accumulate(paper.heights.begin(), paper.heights.end(), 0.0) / count;
    double squares = 0;
    for (double& height : paper.heights) {
        height -= mean;
        squares += height * height;
    }
    const double spread = std::sqrt(squares / count);
    // A flat paper has no spread and stays at 0 instead of being divided by zero.
    for (double& height : paper.heights)
        height /= spread > 0 ? spread : 1;
}

Paper make_noise(int width, int height, int seed, double across, double down)
{
    Paper paper{width, height, std::vector<double>(size_t(width) * height)};
    std::mt19937 random{uint32_t(seed)};
    // Takes the generator's numbers directly, as the standard fixes their sequence but leaves that
    // of its distributions to each library. The same seed thus gives the same noise.
    for (double& value : paper.heights)
        value = double(random()) / 0xFFFFFFFF;
    blur_lines(paper, across, 1, width, width, height);
    blur_lines(paper, down, width, height, 1, width);
    level(paper);
    return paper;
}

// Bent hairs, strewn in all directions until about half of the paper lies under them.
Paper make_fibers(int width, int height, int seed, double across, double down)
{
    constexpr int length = 60;
    Paper paper{width, height, std::vector<double>(size_t(width) * height)};
    std::mt19937 random{uint32_t(seed)};
    const auto any = [&] { return double(random()) / 0xFFFFFFFF; };
    for (int i = 0; i < width * height / length; ++i) {
        // The order of these draws is part of the result: another order or one more draw changes
        // the paper of every seed.
        double x = any() * width, y = any() * height, way = any() * 2 * std::numbers::pi;
        const double bend = (any() - 0.5) * 0.08;
        for (int step = 0; step < length; ++step, way += bend) {
            x += std::cos(way);
            y += std::sin(way);
            const int column = int(std::floor(x)), row = int(std::floor(y));
            // Hairs that leave the paper come in on the other side: at a width of 256, column -5
            // becomes 251. Where hairs cross, their heights add up.
            paper.at((column + 2 * width) % width, (row + 2 * height) % height) += 1;
        }
    }
    blur_lines(paper, across, 1, width, width, height);
    blur_lines(paper, down, width, height, 1, width);
    level(paper);
    return paper;
}

// One thread lies over the next, which then lies over it. u and v count threads.
double weave_height(double u, double v)
{
    const int column = int(std::floor(u)), row = int(std::floor(v));
    double across = u - column - 0.5, along = v - row - 0.5;
    // Every other square swaps its directions, so the upper thread changes and the weave repeats
    // after two threads. The middle of a square is 0.9 high, its corners -0.3.
    if ((column + row) & 1)
        std::swap(across, along);
    return 0.7 * std::cos(std::numbers::pi * across) + 0.5 * std::cos(std::numbers::pi * along) - 0.3;
}

// All dots have the same few heights, and so do the holes between them. A trace more or less lets them grow in turns,
// evenly strewn over the paper.
double dot_height(double across, double down)
{
    constexpr int turns = 16;
    constexpr double trace = 1e-4;
    const double height = (std::cos(2 * std::numbers::pi * across) + std::cos(2 * std::numbers::pi * down)) / 2;
    // Dots have their middle at whole places, holes at halves, so all of a dot or a hole gets one
    // index. The sum is taken as unsigned, which keeps the remainder right below zero: -7 gives 9.
    // The largest trace is 0.0015.
    const auto index = [&](double place) { return int(std::floor(height > 0 ? place + 0.5 : place)); };
    return height + trace * (unsigned(7 * index(across) + 5 * index(down)) % turns);
}

double pattern_height(const std::string& kind, double u, double v)
{
    const auto wave = [](double turns) { return std::cos(2 * std::numbers::pi * turns); };
    if (kind == "ribs")
        return wave(v);
    if (kind == "wires")                // thin and far apart
        return 2 * std::exp(-40 * std::pow(u - std::round(u), 2));
    // Sum and difference turn the grid by 45 degrees, which puts a second dot in the middle of
    // each square of four.
    if (kind == "dots")
        return dot_height(u + v, u - v);
    return weave_height(u, v);
}

Layer read_layer(const Line& line)
{
    Words words(line);
    Layer layer{line, next_word(words)};
    const bool noise = layer.kind == "noise" || layer.kind == "creases" || layer.kind == "fibers";
    if (noise)
        layer.seed = int(next_number(words, 0, 65535));
    else if (layer.kind == "ribs" || layer.kind == "wires" || layer.kind == "dots" || layer.kind == "weave")
        layer.period = int(next_number(words, 2, 300));
    else
        fail(line, "\"" + layer.kind + "\" is no layer of a paper");
    while (!at_end(words)) {
        // `blur 4` counts for both directions, `blur 4 by 1` blurs less downwards. An option that
        // doesn't suit the kind isn't taken and ends in the error below.
        if (noise && take_word(words, "blur")) {
            layer.blur_across = layer.blur_down = next_real(words, 0, 40);
            if (take_word(words, "by"))
                layer.blur_down = next_real(words, 0, 40);
        } else if (take_word(words, "weight")) {
            layer.weight = next_real(words, -10, 10);
        } else if (!noise && take_word(words, "wobble")) {
            layer.wobble = next_real(words, 0, 20);
        } else {
            fail(line, "blur, weight or wobble belongs here");
        }
    }
    return layer;
}

Paper make_layer(const Layer& layer, int width, int height)
{
    if (layer.kind == "fibers")
        return make_fibers(width, height, layer.seed, layer.blur_across, layer.blur_down);
    if (layer.period == 0) {
        Paper paper = make_noise(width, height, layer.seed, layer.blur_across, layer.blur_down);
        if (layer.kind == "creases") {
            // The noise lies around 0, so folding it down makes sharp ridges where it crossed 0.
            // This shifts the average, hence the second leveling.
            for (double& value : paper.heights)
                value = -std::abs(value);
            level(paper);
        }
        return paper;
    }
    // The weave repeats only after two threads, so a period of 8 needs sides that 16 divides.
    if (width % (2 * layer.period) != 0 || height % (2 * layer.period) != 0)
        fail(layer.line, "the paper must be as wide and as high as an even number of threads");
    Paper paper{width, height, std::vector<double>(size_t(width) * height)};
    // The seeds depend on the period alone, so layers of the same period and wobble bend together.
    // Leveled noise has a spread of 1, which makes wobble the usual shift in pixels.
    Paper across = make_noise(width, height, 100 + layer.period, 9, 9),
          down = make_noise(width, height, 200 + layer.period, 9, 9);
    for (int y = 0; y < height; ++y) {
        for (int x = 0; x < width; ++x) {
            const double u = x + layer.wobble * across.at(x, y), v = y + layer.wobble * down.at(x, y);
            paper.at(x, y) = pattern_height(layer.kind, u / layer.period, v / layer.period);
        }
    }
    level(paper);
    return paper;
}

}  // namespace

Paper add_up_layers(const std::vector<Line>& layers, int width, int height)
{
    // Starts flat at 0 and stays so without layers. The sum isn't leveled again, so the weights
    // also set how strong the whole relief is.
    Paper paper{width, height, std::vector<double>(size_t(width) * height)};
    for (const Line& line : layers) {
        const Layer layer = read_layer(line);
        const Paper added = make_layer(layer, width, height);
        std::ranges::transform(paper.heights, added.heights, paper.heights.begin(),
                               [&](double sum, double value) { return sum + layer.weight * value; });
    }
    return paper;
}
