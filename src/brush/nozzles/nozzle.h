#pragma once
#include "picture/document/cruiser.h"
#include "platform/base/fixed.h"

#include <array>
#include <optional>
#include <string>
#include <string_view>

// A nozzle is a picture cut into a grid of equal elements, of which a nozzle stroke lays one for
// each dab. The top bytes are their transparency. One nozzle is loaded at a time.

namespace canvora {

struct Picture;

constexpr int max_nozzle_rank_count = 1000;

// Elements are numbered row by row, and the first rank counts fastest.
struct NozzleGrid {
    int ranks = 1;                              // 1 to 3
    std::array<int, 3> counts = {1, 1, 1};      // of each rank; those beyond `ranks` don't count
    int element_height = 0, element_width = 0;
    bool operator==(const NozzleGrid&) const = default;
};

// Returns true if its numbers are in range and the picture holds all its elements.
bool nozzle_grid_fits(const NozzleGrid& grid, const Picture& picture);

// A nozzle's file tells its grid in the picture's note, in any case of letters:
// "image nozzle 8 by 3 items (height 50, width 40)". Returns nothing if the note is no such
// description, or doesn't fit.
std::optional<NozzleGrid> parse_nozzle_description(std::string_view note, const Picture& picture);
std::string nozzle_description(const NozzleGrid& grid);                 // in small letters
void describe_nozzle(Picture& picture, const NozzleGrid& grid);         // as its note, in capitals

// What a library keeps with a nozzle's picture.
struct NozzleSettings {
    NozzleGrid grid;
    bool use_brush_grid = false, add_to_mask = false;
};

struct Nozzle {
    Picture* picture = nullptr;         // null: none is loaded. Changed by use_nozzle and scale_nozzle only
    NozzleGrid grid;
    Picture* loaded = nullptr;          // as it came, in its full size: the same one at a scale of 1.0
    NozzleGrid loaded_grid;
    Fixed scale = fixed_one;
    bool from_file = false;             // by Load Nozzle, not from a library
    std::array<int, 3> sequence = {};   // the element of each rank that was laid last in turn
};
extern Nozzle nozzle;

extern bool nozzle_use_brush_grid;      // elements land on a grid of their own size
extern bool nozzle_add_to_mask;         // what they cover becomes selected, or opaque in a floater

// Replaces the loaded nozzle and announces the new one. Null leaves none.
void use_nozzle(Owned<Picture> picture, const NozzleGrid& grid = {}, bool from_file = false);
// Always works on the pixels as they were loaded. Returns false after a message.
bool scale_nozzle(Fixed scale);
// Returns the image in that size, as resized_item does, and scales the cells with it.
Owned<Picture> resized_nozzle(const Picture& image, NozzleGrid& grid, Fixed scale, bool as_document);

}  // namespace canvora
