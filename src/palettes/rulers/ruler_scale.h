#pragma once
#include "platform/base/geometry.h"

// Where the ticks of a document's rulers lie, and where places of the picture lie in its window.
// Origins and guides from files can be anything, so all is computed in doubles and clipped later.

namespace canvora {

struct Picture;
struct PictureView;

constexpr int ruler_thickness = 15;

// The top ruler measures x and holds the vertical guides, the left one y and the horizontal guides.
enum class Ruler { top, left };
constexpr Ruler both_rulers[] = {Ruler::top, Ruler::left};

Rect ruler_rect(const Picture& document, Ruler ruler);      // in the window; there also while it is hidden
Rect ruler_corner_rect(const Picture& document);
inline int along(Ruler ruler, Point point) { return ruler == Ruler::top ? point.h : point.v; }

// The same for both rulers. Tick k lies k minor intervals from the origin.
struct RulerScale {
    double major_units = 0;         // from one label to the next
    double major_pixels = 0;        // the same in picture pixels
    int subdivisions = 1;
    double minor_pixels() const { return major_pixels / subdivisions; }
};
RulerScale ruler_scale(const Picture& document);
double ruler_resolution(const Picture* document_or_null);   // pixels per inch; always usable

double view_scale(const PictureView& view);                 // window pixels for one of the picture

struct Place {
    double x = 0, y = 0;
};
inline double along(Ruler ruler, Place place) { return ruler == Ruler::top ? place.x : place.y; }
Place picture_place_to_window(const PictureView& view, Place place);
Place ruler_origin_in_window(const Picture& document);
int window_pixel(double position);      // rounds down as the view does; far places stay beyond any window

}  // namespace canvora
