#pragma once
#include <cmath>
#include <numbers>

// Places in an image. x goes right and y down, so that positive angles turn clockwise.

constexpr float full_turn = 2 * std::numbers::pi_v<float>;

struct Vec {
    float x = 0, y = 0;
};
inline Vec operator+(Vec a, Vec b) { return {a.x + b.x, a.y + b.y}; }
inline Vec operator-(Vec a, Vec b) { return {a.x - b.x, a.y - b.y}; }
inline Vec operator*(float factor, Vec a) { return {factor * a.x, factor * a.y}; }
inline float dot(Vec a, Vec b) { return a.x * b.x + a.y * b.y; }
inline float cross(Vec a, Vec b) { return a.x * b.y - a.y * b.x; }
inline float length(Vec a) { return std::sqrt(dot(a, a)); }
inline Vec heading(float radians) { return {std::cos(radians), std::sin(radians)}; }

// Where the origin and the two units of a figure lie in the image.
struct Frame {
    Vec origin, across = {1, 0}, down = {0, 1};
};
inline Vec to_image(const Frame& frame, Vec point) { return frame.origin + point.x * frame.across + point.y * frame.down; }
inline Vec to_figure(const Frame& frame, Vec pixel)
{
    const Vec way = pixel - frame.origin;
    return 1 / cross(frame.across, frame.down) * Vec{cross(way, frame.down), cross(frame.across, way)};
}
inline float pixels_per_unit(const Frame& frame) { return std::sqrt(std::abs(cross(frame.across, frame.down))); }
inline Frame turned(const Frame& frame, float radians)
{
    const Vec way = heading(radians);
    return {frame.origin, way.x * frame.across + way.y * frame.down, way.x * frame.down - way.y * frame.across};
}

// Moves points across by the square of how far down they are in the frame. The opposite amount takes it back.
struct Bend {
    Frame frame;
    float amount = 0;
};
inline Vec bent(const Frame& frame, float amount, Vec pixel)
{
    const float down = to_figure(frame, pixel).y;
    return pixel + amount * down * down * frame.across;
}
