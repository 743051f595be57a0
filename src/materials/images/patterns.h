#pragma once
#include "materials/images/record_library.h"
#include "picture/document/picture.h"

// A pattern is a picture that repeats. The current one is kept in its scaled size, and is the clone
// source until the user chooses a document for that; fills and cloners read it from there.

namespace canvora {

extern RecordLibrary pattern_library;

struct CurrentPattern {
    Picture* picture = nullptr;         // owned; null until one was loaded
    Fixed scale = fixed_one;
    Fixed offset = 0;                   // of rows or columns, as a part of the tile: 0 to 1
};
extern CurrentPattern current_pattern;  // changed by the functions below only

// Returns the pixels by which the rows or columns of such tiles are shifted.
int16_t pattern_offset_for(TilingMode mode, int height, int width, Fixed fraction);

// These record, and do nothing without a pattern. The first returns false after a message.
bool set_pattern_scale(Fixed scale);
void set_pattern_options(TilingMode mode, Fixed offset);

// For a recording that begins.
void put_pattern_change(Recording& recording);
void put_pattern_options(Recording& recording);

void register_patterns();

}  // namespace canvora
