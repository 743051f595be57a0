#pragma once
#include "platform/drawing/region.h"

#include <cstdint>
#include <memory>
#include <span>
#include <string_view>
#include <vector>

// Drawing. Everything is drawn through the current port, in its local coordinates.
//
// Sizes are units: a window's map holds screen_scale() x screen_scale() pixels for each.
// Lines and boxes double with the scale, text and round shapes are drawn in full
// resolution, pictures are doubled pixel by pixel. Maps made here have one pixel a unit.

namespace canvora {

struct PixMap {
    uint8_t* pixels = nullptr;          // top left of `bounds`
    int row_bytes = 0;
    Rect bounds;                        // in units
    int pixel_size = 32;                // 32: 0x00RRGGBB words; 8: grays, 0 is black
    int scale = 1;                      // map pixels for each unit
    std::unique_ptr<uint8_t[]> block;   // set when the map owns its pixels
};

Region open_clip();                     // lets everything through

struct Port {
    ~Port();                            // a port that goes while it is current leaves the fallback

    PixMap* map = nullptr;              // null: nothing is drawn
    Point origin;                       // global position of local (0, 0)
    Rect port_rect;                     // what may be drawn on, local
    Region clip = open_clip();          // set by the program, local
    Region update_clip;                 // between begin_update and end_update: what was invalid
    bool updating = false;
    Region damage;                      // drawn since the last presentation, local

    Point pen;
    int pen_width = 1, pen_height = 1;
    int pen_mode = 8;
    uint8_t pattern[8] = {255, 255, 255, 255, 255, 255, 255, 255};     // a set bit is a dot of the pen
    uint32_t fore = 0x000000, back = 0xFFFFFF;  // 0x00RRGGBB
    int16_t font = 0, font_size = 0, text_mode = 1;
    bool bold = false;
};

int screen_scale();

// Ports. There always is a current one: null sets a fallback on which nothing is drawn.
Port* mtb_get_port();
void mtb_set_port(Port* port);
void mtb_local_to_global(Point& point);
void mtb_global_to_local(Point& point);
void mtb_get_clip(Region& out);
void mtb_set_clip(const Region& clip);
void mtb_clip_rect(const Rect& rect);

// Restores the current port at the end of a block, or the fallback if the port has gone.
struct PortScope {
    explicit PortScope(Port* port);
    ~PortScope();
    PortScope(const PortScope&) = delete;
    PortScope& operator=(const PortScope&) = delete;
    Port* saved;
    PortScope* outer;
};

// For those who write into a port's map themselves: `local` is shown at the next presentation.
void note_damage(Port& port, const Rect& local);

// Pen and colors.
enum PenMode { pen_copy = 8, pen_xor = 10 };
void mtb_pen_normal();                  // 1 x 1, copy, solid; the color stays
void mtb_pen_size(int width, int height);
void mtb_pen_mode(int mode);            // pen_xor inverts: drawing twice restores every pixel
void mtb_pen_pattern(const uint8_t pattern[8]);
extern const uint8_t solid_pattern[8], gray_pattern[8];
const uint8_t* marching_pattern(int phase, bool mirrored = false);      // of selection outlines; phases 0 to 7
void mtb_fore_color(int color);         // 33 black, 30 white, 69 yellow, 205 red, 341 green, 409 blue
void mtb_set_fore_rgb(uint16_t red, uint16_t green, uint16_t blue);      // for colors of 16 bits a channel
void set_fore_color(uint32_t rgb);
void set_back_color(uint32_t rgb);

// Lines hang right and below the pen; a line to its own start is one dot.
void mtb_move_to(int h, int v);
void mtb_line_to(int h, int v);

// Frames lie inside the rectangle; empty rectangles draw nothing.
void mtb_frame_rect(const Rect& r);
void mtb_paint_rect(const Rect& r);
void mtb_erase_rect(const Rect& r);
void mtb_invert_rect(const Rect& r);
void fill_rect(const Rect& r, uint32_t rgb);
void mtb_frame_oval(const Rect& r);
void mtb_paint_oval(const Rect& r);
void mtb_frame_round_rect(const Rect& r, int oval_width, int oval_height);
void paint_round_rect(const Rect& r, int oval_width, int oval_height);
void mtb_paint_region(const Region& region);

// Smooth edges, in units with fractions: ticks, triangles and diamonds of the controls.
struct SmoothPoint { float h, v; };
void paint_polygon(std::span<const SmoothPoint> points, uint32_t rgb);
void draw_smooth_line(std::span<const SmoothPoint> points, float width, uint32_t rgb);
void paint_smooth_round_rect(const Rect& r, float radius, uint32_t face, uint32_t frame);
void paint_smooth_oval(float top, float left, float bottom, float right, uint32_t face, uint32_t frame);

// Pixels.
std::unique_ptr<PixMap> mtb_new_pixmap();       // 32 bits; the caller gives it its pixels
// Scales when the rectangles differ, by taking the nearest pixel. `mask` is in destination
// coordinates, null = all. Modes: 0 and 64 copy (top bytes too), 1 or, 2 exclusive-or,
// 3 clear, 4 to 7 the same with the source inverted, 36 leaves out the port's back color.
void mtb_copy_bits(const PixMap& from, PixMap& to, const Rect& from_rect, const Rect& to_rect, int mode,
                   const Region* mask);
// The same into the current port, which notes the damage.
void copy_bits_to_port(const PixMap& from, const Rect& from_rect, const Rect& to_rect);
// The top byte of each pixel is its opacity.
void draw_argb(const uint32_t* pixels, int width, int height, int h, int v);
void mtb_scroll_rect(const Rect& r, int dh, int dv, Region& uncovered);
// Plays a stored picture scaled into `r`. Opacity comes into the top bytes of the map. False
// when the data is damaged, which ends the drawing there, or holds pixels of an unknown kind.
bool mtb_draw_picture(std::span<const uint8_t> picture, const Rect& r);
// One of plain pixels, up to 4,095 in a row.
std::vector<uint8_t> make_stored_picture(std::span<const uint32_t> pixels, int height, int width);

// Text. Fonts: 0 menus and dialogs, 3 palettes, 4 read-outs of fixed width, 21 palette titles;
// size 0 is the font's own.
void mtb_text_font(int font);
void mtb_text_size(int size);
void mtb_text_mode(int mode);
void text_bold(bool on);
void mtb_draw_string(std::string_view text);    // at the pen, which moves on
int mtb_string_width(std::string_view text);    // rounded up
int mtb_char_width(char32_t character);

}  // namespace canvora
