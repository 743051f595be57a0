/*
 * Finds the coefficients of maps between triangles, the unit square and quadrilaterals, and undoes
 * such maps. The solvers rest on cross products, which vanish when directions are parallel; a
 * determinant close to zero leads to a fallback: nothing, the identity or the point itself.
 * bilinear_coefficients also stores the sign by which bilinear_inverse picks its root, and
 * quad_to_square inverts what square_to_quad gives.
 */
#include "brush/cloning/plane_maps.h"

namespace canvora {

static double cross(PlanePoint a, PlanePoint b) { return a.x * b.y - a.y * b.x; }

std::optional<AffineMap> solve_affine3(const PlaneTriangle& from, const PlaneTriangle& to)
{
    const PlanePoint u = from[1] - from[0], v = from[2] - from[0], s = to[1] - to[0], t = to[2] - to[0];
    // Twice the signed area of `from`. Cramer's rule puts it under every coefficient.
    const double determinant = cross(u, v);
    if (std::abs(determinant) <= smallest_divisor)
        return std::nullopt;
    // Dividing last keeps whole results whole: mapped points are cut off, and 9.999 would become 9.
    const PlanePoint along_x = v.y * s - u.y * t, along_y = u.x * t - v.x * s;
    const PlanePoint origin = determinant * to[0] - from[0].x * along_x - from[0].y * along_y;
    const auto divided = [=](PlanePoint p) { return PlanePoint{p.x / determinant, p.y / determinant}; };
    return AffineMap{divided(along_x), divided(along_y), divided(origin)};
}

// The cross product of the diagonals is twice the signed area: 2 for the unit square, -2 with its
// corners reversed.
bool quad_is_negative(const PlaneQuad& quad) { return cross(quad[2] - quad[0], quad[3] - quad[1]) < 0; }

BilinearMap bilinear_coefficients(const PlaneQuad& z)
{
    return {z[0], z[1] - z[0], z[3] - z[0], z[2] - z[3] - z[1] + z[0], quad_is_negative(z)};
}

PlanePoint bilinear_inverse(const BilinearMap& map, PlanePoint p)
{
    // s2 v v + s1 v + s0 = 0
    const PlanePoint way = p - map.origin;
    // From way - v b = u (a + v c): both sides are parallel, so their cross product is 0, which
    // removes u.
    const double s2 = cross(map.c, map.b), s1 = cross(map.a, map.b) + cross(way, map.c), s0 = cross(way, map.a);
    double v = 0;
    if (std::abs(s2) > smallest_divisor) {
        // The absolute value keeps the root real for points that no u and v reach.
        const double root = std::sqrt(std::abs(s1 * s1 - 4 * s2 * s0));
        // s1 has the sign of the area when c is small, so this root is the one that approaches -s0
        // / s1.
        v = (-s1 + (map.negative ? -root : root)) / (2 * s2);
    } else if (std::abs(s1) > smallest_divisor) {
        v = -s0 / s1;
    } else {
        return p;
    }
    // Either coordinate gives u. In a quadrilateral that lies on its side, only y does.
    const PlanePoint rest = way - v * map.b, side = map.a + v * map.c;
    return {std::abs(side.y) > std::abs(side.x) ? rest.y / side.y : rest.x / side.x, v};
}

ProjectiveMap square_to_quad(const PlaneQuad& z)
{
    const PlanePoint first = z[1] - z[2], second = z[3] - z[2], skew = z[0] - z[1] + z[2] - z[3];
    const double divisor = cross(first, second);
    // Also true when only corners 1, 2 and 3 lie on a line.
    if (std::abs(divisor) <= smallest_divisor)
        return {};
    // A parallelogram has no skew, so g and h are 0 and the map is affine.
    const double g = cross(skew, second) / divisor, h = cross(first, skew) / divisor;
    const PlanePoint across = (g + 1) * z[1] - z[0], down = (h + 1) * z[3] - z[0];
    return {across.x, down.x, z[0].x, across.y, down.y, z[0].y, g, h, 1};
}

// The adjugate: a factor common to all terms changes no point.
ProjectiveMap quad_to_square(const PlaneQuad& quad)
{
    const auto [a, b, c, d, e, f, g, h, i] = square_to_quad(quad);
    return {e * i - f * h, c * h - b * i, b * f - c * e,
            f * g - d * i, a * i - c * g, c * d - a * f,
            d * h - e * g, b * g - a * h, a * e - b * d};
}

}  // namespace canvora
