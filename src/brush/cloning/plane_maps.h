#pragma once
#include <array>
#include <cmath>
#include <optional>

// Maps of the plane that take given points onto others. A quadrilateral's corners are those of
// the unit square in the order (0, 0), (1, 0), (1, 1), (0, 1).

namespace canvora {

struct PlanePoint {
    double x = 0, y = 0;
    bool operator==(const PlanePoint&) const = default;
};
constexpr PlanePoint operator+(PlanePoint a, PlanePoint b) { return {a.x + b.x, a.y + b.y}; }
constexpr PlanePoint operator-(PlanePoint a, PlanePoint b) { return {a.x - b.x, a.y - b.y}; }
constexpr PlanePoint operator*(double k, PlanePoint a) { return {k * a.x, k * a.y}; }

using PlaneTriangle = std::array<PlanePoint, 3>;
using PlaneQuad = std::array<PlanePoint, 4>;

constexpr double smallest_divisor = 1e-7;

struct AffineMap {
    PlanePoint along_x = {1, 0}, along_y = {0, 1}, origin;      // what one step gives, and where (0, 0) goes
    PlanePoint operator()(PlanePoint p) const { return p.x * along_x + p.y * along_y + origin; }
};
// Returns nothing if `from` lies on a line.
std::optional<AffineMap> solve_affine3(const PlaneTriangle& from, const PlaneTriangle& to);

// From the unit square onto a quadrilateral, evenly along its sides.
struct BilinearMap {
    PlanePoint origin, a = {1, 0}, b = {0, 1}, c;
    bool negative = false;              // the corners go round the other way
};
bool quad_is_negative(const PlaneQuad& quad);
BilinearMap bilinear_coefficients(const PlaneQuad& quad);
inline PlanePoint bilinear_forward(const BilinearMap& map, PlanePoint p)
{
    return map.origin + p.x * map.a + p.y * (map.b + p.x * map.c);
}
PlanePoint bilinear_inverse(const BilinearMap& map, PlanePoint p);      // may not be finite

// In perspective: x' = (a x + b y + c) / w, y' = (d x + e y + f) / w, with w = g x + h y + i.
struct ProjectiveMap {
    double a = 1, b = 0, c = 0, d = 0, e = 1, f = 0, g = 0, h = 0, i = 1;
};
// Both return the identity for a quadrilateral that lies on a line.
ProjectiveMap square_to_quad(const PlaneQuad& quad);
ProjectiveMap quad_to_square(const PlaneQuad& quad);
// A point on the horizon stays where it is.
inline PlanePoint apply_projective(const ProjectiveMap& m, PlanePoint p)
{
    const double w = m.g * p.x + m.h * p.y + m.i;
    const double x = (m.a * p.x + m.b * p.y + m.c) / w, y = (m.d * p.x + m.e * p.y + m.f) / w;
    const bool defined = std::abs(w) > smallest_divisor;
    return {defined ? x : p.x, defined ? y : p.y};
}

inline PlanePoint wrap_unit_square(PlanePoint p) { return {p.x - std::floor(p.x), p.y - std::floor(p.y)}; }

}  // namespace canvora
