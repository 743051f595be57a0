#pragma once
#include "language.h"

// Reads the numbers, names, ramps and fields that follow a word of an image. Throws CompileError.

// What the words so far have set.
struct Pen {
    Frame frame;
    std::vector<Bend> bends = {};
    Paint paint = {};
    float progress = 0;                 // of the innermost repetition, from 0 to 1
    bool alike = false;                 // the next repetition uses the same random numbers each time
    float jitter = 0;
    int teeth = 0;
    float tooth_height = 0;
    int depth = 0;                      // of figures within figures
};

// The rest of a line, with the pen that it works on.
struct Step {
    Drawing& drawing;
    Words words;
    Pen pen;
};

float any(Step& step);                  // from 0 to below 1
float number(Step& step);               // 5, or 2..8 for any number between, or 2>8 for one that follows the repetition
Vec point(Step& step);
float pixels(Step& step);               // a length
int count(Step& step);

void begin_paint(Step& step);           // reads its ramp
std::function<float(Vec)> read_field(Step& step);

template <class Item> const Item& named(const std::map<std::string, Item>& items, const std::string& name, const Line& line)
{
    const auto found = items.find(name);
    if (found == items.end())
        fail(line, "\"" + name + "\" isn't known");
    return found->second;
}

template <class Item> const Item& one_of(Step& step, const std::vector<Item>& items)
{
    return items[step.drawing.random() % items.size()];
}
