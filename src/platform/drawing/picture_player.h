#pragma once
#include "platform/base/bytes.h"
#include "platform/drawing/drawing.h"
#include "platform/drawing/outline.h"

// The state of a stored picture while it is played.

namespace canvora {

// Eight rows of dots, or a plain color that stands for them.
struct StoredPattern {
    uint8_t bits[8] = {};
    bool colored = false;
    uint32_t rgb = 0;
};

struct Player {
    ByteReader in;
    size_t size = 0;            // of the whole picture
    bool version_2 = false;
    bool complete = true;       // false once something was left out
    Port port;                  // a copy of the caller's port
    Region clip;                // the caller's clip
    Rect frame, target;         // picture coordinates of the frame, and where it goes

    StoredPattern pen_pattern, back_pattern, fill_pattern;
    int pen_mode = pen_copy;
    uint32_t fore = 0x000000;
    Point pen, text;            // in picture coordinates
    Point corners;              // height and width of the ovals in round corners
    Rect last_rect;
    Outline last_polygon;       // in local coordinates, as is last_region
    Region last_region;
};

int16_t map_h(const Player& p, int h);
int16_t map_v(const Player& p, int v);
Rect map_rect(const Player& p, const Rect& r);
// Widths and heights above 0 stay at least one unit.
int map_width(const Player& p, int width);
int map_height(const Player& p, int height);

Point read_point(ByteReader& in);
bool read_region(Player& p, Region& out);       // in local coordinates

enum Verb { verb_frame, verb_paint, verb_erase, verb_invert, verb_fill };
void set_pen(Player& p, Verb verb);

// The codes from 0x30 to 0x8F: six kinds of shapes, each with five verbs, with its own
// measures or with the last ones. False when the data is damaged.
bool play_shape(Player& p, uint16_t code);

}  // namespace canvora
