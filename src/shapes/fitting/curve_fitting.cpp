#include "shapes/fitting/curve_fitting.h"

#include "foundation/basics/fixed_math.h"
#include "selection/outlines/frisket_geometry.h"

#include <cmath>
#include <numbers>

namespace canvora {

namespace {

struct Vector {
    double x = 0, y = 0;
};
Vector operator+(Vector a, Vector b) { return {a.x + b.x, a.y + b.y}; }
Vector operator-(Vector a, Vector b) { return {a.x - b.x, a.y - b.y}; }
Vector operator*(double factor, Vector a) { return {factor * a.x, factor * a.y}; }
double dot(Vector a, Vector b) { return a.x * b.x + a.y * b.y; }
double cross(Vector a, Vector b) { return a.x * b.y - a.y * b.x; }
double length(Vector a) { return std::sqrt(dot(a, a)); }
double quotient(double a, double b) { return b == 0 ? a : a / b; }      // a zero divides nothing
Vector unit(Vector a) { return {quotient(a.x, length(a)), quotient(a.y, length(a))}; }
FixedPoint to_fixed(Vector a) { return {real_to_fixed(a.x), real_to_fixed(a.y)}; }

struct FitPoint {
    Vector at;                      // pixels
    Vector in, out;                 // directions of arriving and leaving; the same at a smooth point
    float turn = 0;                 // the sine of the angle between its direction and the next point's
    float straightness = 0;         // 1 when they are the same, and soon 0 when not
    bool corner = false;
    bool straight = false;          // the way to the next point stays a line
};

struct Fit {
    std::vector<FitPoint> points;
    bool closed = false;
    double error_limit = 0;         // pixels that the path may lie beside the line through the points
    std::vector<PathPoint> path = {};

    int count() const { return int(points.size()); }
    FitPoint& operator[](int index) { return points[size_t((index + count()) % count())]; }     // around the ring
};

Fit begin_fit(std::span<const FixedPoint> points, bool closed, double error_limit)
{
    Fit fit = {std::vector<FitPoint>(points.size()), closed, error_limit};
    for (int i = 0; i < fit.count(); ++i)
        fit[i].at = {points[size_t(i)].x / 65536.0, points[size_t(i)].y / 65536.0};
    for (int i = closed ? 0 : 1; i < fit.count(); ++i)
        fit[i].in = fit[i - 1].out = unit(fit[i].at - fit[i - 1].at);
    return fit;
}

// Gives each point but the corners and the ends one direction, and finds how the line bends there.
void measure_turns(Fit& fit)
{
    const int count = fit.count(), end = fit.closed ? 0 : 1;
    for (int i = end; i < count - end; ++i) {
        if (!fit[i].corner)
            fit[i].in = fit[i].out = unit(fit[i].in + fit[i].out);
    }
    for (int i = 0; i < count - end; ++i) {
        fit[i].turn = float(cross(fit[i].out, fit[i + 1].in));
        fit[i].straightness = std::max(0.0f, float(dot(fit[i].out, fit[i + 1].in)));
        for (int squarings = 0; squarings < 5; ++squarings)
            fit[i].straightness *= fit[i].straightness;
    }
    Fit raw = fit;
    for (int i = 2 * end; i < count - 2 * end; ++i) {
        fit[i].turn = (2 * raw[i].turn + raw[i + 1].turn + raw[i - 1].turn) / 4;
        fit[i].straightness = (2 * raw[i].straightness + raw[i + 1].straightness + raw[i - 1].straightness) / 4;
    }
}

bool is_inflection(Fit& fit, int i)
{
    const FitPoint &before = fit[i - 1], &point = fit[i], &after = fit[i + 1];
    return point.straightness > before.straightness && point.straightness > after.straightness &&
           (before.turn * point.turn < 0 || after.turn * point.turn < 0);
}

bool is_extremum(Fit& fit, int i)
{
    const auto runs_on = [](double a, double b, double c) { return (a < b && b < c) || (a > b && b > c); };
    const Vector before = fit[i - 1].at, at = fit[i].at, after = fit[i + 1].at;
    return runs_on(before.x, at.x, after.x) != runs_on(before.y, at.y, after.y);
}

struct Handles {
    double first = 0, second = 0;       // lengths
};

// Each inner point proposes the handles that reach 4/3 of the way to its tangent. The one that
// lies nearest to the middle of its own curve wins.
Handles best_handles(Fit& fit, int from, int to)
{
    const Vector start = fit[from].at, end = fit[to].at, leaving = fit[from].out, arriving = fit[to].in, chord = end - start;
    Handles best = {length(chord) / 3, length(chord) / 3};
    double best_distance = 1'000'000;
    for (int i = from + 1; i < to; ++i) {
        const Vector at = fit[i].at, tangent = fit[i].in;
        const double first = 4.0 / 3 * quotient(cross(at - start, tangent), cross(leaving, tangent));
        const double second = 4.0 / 3 * quotient(cross(end - at, tangent), cross(arriving, tangent));
        const Vector along = unit(chord - 0.5 * (first * leaving + second * arriving));
        const Vector miss = at - (0.5 * (start + end) + 0.375 * (first * leaving - second * arriving));
        const double distance = std::abs(cross(miss, along)) + std::abs(dot(miss, along));
        if (distance < best_distance && first >= 0 && second >= 0) {
            best = {first, second};
            best_distance = distance;
        }
    }
    return best;
}

double distance_from_side(Vector at, Vector from, Vector to)
{
    const Vector side = to - from;
    const double part = std::clamp(quotient(dot(at - from, side), dot(side, side)), 0.0, 1.0);
    return length(at - from - part * side);
}

// Whether a segment with these handles leaves the line through the points, or passes one of them by.
bool strays(Fit& fit, int from, int to, const Handles& handles)
{
    constexpr int pieces = 16;
    const Vector start = fit[from].at, end = fit[to].at;
    const Vector first = start + handles.first * fit[from].out, second = end - handles.second * fit[to].in;
    Vector curve[pieces + 1];
    for (int i = 0; i <= pieces; ++i) {
        const double t = double(i) / pieces, s = 1 - t;
        curve[i] = s * s * s * start + 3 * s * s * t * first + 3 * s * t * t * second + t * t * t * end;
    }
    const auto is_far_from = [&](Vector at, int sides, auto&& corner) {
        for (int i = 0; i < sides; ++i) {
            if (distance_from_side(at, corner(i), corner(i + 1)) <= fit.error_limit)
                return false;
        }
        return true;
    };
    const auto drawn = [&](int i) { return fit[from + i].at; };
    for (int i = 1; i < pieces; ++i) {
        if (is_far_from(curve[i], to - from, drawn))
            return true;
    }
    for (int i = 1; i < to - from; ++i) {
        if (is_far_from(drawn(i), pieces, [&](int corner) { return curve[corner]; }))
            return true;
    }
    return false;
}

void add_line_path_point(Fit& fit, int i)
{
    fit.path.push_back({smooth_path_point, to_fixed(fit[i].at), to_fixed(fit[i].at), to_fixed(fit[i + 1].at)});
}

// Appends one segment, or more where one won't do. A `to` of count() is the first point again.
void fit_segment(Fit& fit, int from, int to)
{
    const FitPoint &start = fit[from], &end = fit[to];
    double turning = 0;
    for (int i = from + 1; i < to; ++i)
        turning += std::abs(fit[i].turn);
    const Handles handles = best_handles(fit, from, to);
    const Vector chord = end.at - start.at;
    const bool overshoots = handles.first * dot(unit(chord), start.out) > length(chord) ||
                            handles.second * dot(unit(chord), end.in) > length(chord);
    const bool fits = turning <= std::numbers::pi / 2 && !overshoots && !strays(fit, from, to, handles);
    if (!fits && to - from == 1) {
        add_line_path_point(fit, from);
    } else if (!fits) {
        fit_segment(fit, from, (from + to) / 2);
        fit_segment(fit, (from + to) / 2, to);
    } else {
        fit.path.push_back({smooth_path_point, to_fixed(start.at), to_fixed(start.at + handles.first * start.out),
                            to_fixed(end.at - handles.second * end.in)});
    }
}

// Polygons

double side_length(Fit& fit, int i) { return length(fit[i + 1].at - fit[i].at); }

// A side stays straight when it is long, or when both its neighbors clearly leave its line.
void mark_straight_sides(Fit& fit, const FixedRect& bounds)
{
    const int64_t mean_extent = (int64_t(bounds.max.x) - bounds.min.x + bounds.max.y - bounds.min.y) / 2;
    for (int i = 0; i < fit.count(); ++i) {
        const Vector side = fit[i + 1].at - fit[i].at;
        const double before = quotient(cross(fit[i].at - fit[i - 1].at, side), length(side));
        const double after = quotient(cross(side, fit[i + 2].at - fit[i + 1].at), side_length(fit, i + 1));
        fit[i].straight = length(side) > double(mean_extent) / 65536 / 3 || (std::abs(before) >= 2 && std::abs(after) >= 2);
    }
}

void mark_corners(Fit& fit)
{
    constexpr double cos_10 = 0.98481, cos_45 = 0.7071, cos_70 = 0.342;
    const auto bend = [&](int i) { return dot(fit[i].out, fit[i].in); };
    const auto stands_out_from = [&](int i) { return bend(i) > cos_10 || fit[i].corner; };
    const auto is_sharp = [&](int i) { return bend(i) > 0 && bend(i) < cos_70; };
    for (int i = 0; i < fit.count(); ++i)
        fit[i].corner = bend(i) <= 0;
    for (int i = 0; i < fit.count(); ++i) {
        fit[i].corner |= bend(i) < cos_45 && stands_out_from(i + 1) && stands_out_from(i - 1);
        fit[i].corner |= fit[i].straight && bend(i) < cos_10;
        fit[i + 1].corner |= fit[i].straight && bend(i + 1) < cos_10;
    }
    for (int i = 0; i < fit.count(); ++i) {
        const bool is_short = 3 * side_length(fit, i) <= std::max(side_length(fit, i - 1), side_length(fit, i + 1));
        if (is_short && is_sharp(i) && is_sharp(i + 1))
            fit[i].straight = fit[i].corner = fit[i + 1].corner = true;
    }
}

void segment_and_fit_polygon(Fit& fit)
{
    const int last = fit.count() - 1;
    int start = 0;
    const auto end_run = [&](int i) {
        if (!fit[i - 1].straight) {
            fit_segment(fit, start, i);
        } else {
            if (i - 1 > start)
                fit_segment(fit, start, i - 1);
            add_line_path_point(fit, i - 1);
        }
        start = i;
    };
    for (int i = 1; i < last; ++i) {
        if (fit[i - 1].straight || fit[i].corner || is_inflection(fit, i) || is_extremum(fit, i))
            end_run(i);
    }
    if (fit[last - 1].straight || fit[last].corner || fit[last].straight) {
        end_run(last);
        add_line_path_point(fit, last);
    } else {
        fit_segment(fit, start, last + 1);
    }
}

}  // namespace

void thin_points(std::vector<FixedPoint>& points)
{
    constexpr double nearby = fixed_one / 16;
    const auto way = [](FixedPoint from, FixedPoint to) { return Vector{double(to.x) - from.x, double(to.y) - from.y}; };
    const auto product = [](double a, double b) { return std::floor(a * b / fixed_one + 0.5); };
    std::vector<FixedPoint> kept;
    for (size_t i = 0; i < points.size(); ++i) {
        if (i + 1 < points.size()) {
            const Vector ahead = way(points[i], points[i + 1]);
            if (std::abs(ahead.x) <= nearby && std::abs(ahead.y) <= nearby)
                continue;
        }
        if (kept.size() >= 2) {
            const Vector first = way(kept[kept.size() - 2], kept.back()), second = way(kept.back(), points[i]);
            if (product(first.x, second.y) == product(second.x, first.y) && dot(first, second) > 0)     // no turning back
                kept.pop_back();
        }
        kept.push_back(points[i]);
    }
    points = std::move(kept);
}

std::vector<PathPoint> fit_curve(std::span<const FixedPoint> points, bool closed)
{
    constexpr double error_limit = 5, shortest_segment = 20;
    if (points.size() < 2)
        return {};
    Fit fit = begin_fit(points, closed, error_limit);
    measure_turns(fit);
    const int last = fit.count() - 1;
    int start = 0;
    for (int i = 1; i <= last; ++i) {
        if (i < last && length(fit[i].at - fit[start].at) < shortest_segment)
            continue;
        if (((closed || (i >= 2 && i < last - 1)) && is_inflection(fit, i)) || (i < last && is_extremum(fit, i))) {
            fit_segment(fit, start, i);
            start = i;
        }
    }
    fit_segment(fit, start, closed ? last + 1 : last);
    if (!closed)
        fit.path.push_back({0, points.back(), points.back(), points.back()});
    return std::move(fit.path);
}

void fit_frisket_path(Frisket& frisket)
{
    constexpr double error_limit = 1.5;
    thin_points(frisket.polygon);
    if (!frisket.group && frisket.polygon.size() > 2) {
        FixedRect bounds;
        for (const FixedPoint point : frisket.polygon)
            fixed_rect_add_point(point, bounds);
        Fit fit = begin_fit(std::span(frisket.polygon).first(frisket.polygon.size() - 1), true, error_limit);
        mark_straight_sides(fit, bounds);
        mark_corners(fit);
        measure_turns(fit);
        segment_and_fit_polygon(fit);
        frisket.path = std::move(fit.path);
        frisket.flags |= frisket_path_closed | frisket_selected | frisket_polygon_stale;
    }
    for (Frisket& child : frisket.children)
        fit_frisket_path(child);
    update_frisket_bounds(frisket);
}

}  // namespace canvora
