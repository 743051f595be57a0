#include "brush/automatic/thick_segments.h"

#include "brush/cloning/plane_maps.h"
#include "brush/dabs/dab.h"
#include "foundation/basics/fixed_math.h"
#include "picture/document/picture.h"
#include "picture/undo/undo.h"

namespace canvora {

namespace {

PlanePoint plane_point(FixedPoint point) { return {fixed_to_real(point.x), fixed_to_real(point.y)}; }
double dot(PlanePoint a, PlanePoint b) { return a.x * b.x + a.y * b.y; }
double length_of(PlanePoint way) { return std::sqrt(dot(way, way)); }
PlanePoint way_of(const ThickSegment& segment) { return plane_point(segment.end) - plane_point(segment.start); }
PlanePoint direction_of(const ThickSegment& segment) { return 1 / length_of(way_of(segment)) * way_of(segment); }

// A pixel of a shape: how far it lies from the middle of the band, which is that wide there.
struct Across {
    double distance, radius;
};
constexpr Across outside = {1, 0};

uint8_t coverage_of(const SegmentRenderer& renderer, Across across, SegmentStyle style)
{
    if (across.distance >= across.radius)
        return 0;
    double part = 1 - across.distance / across.radius;
    if (style.hard_edge)
        part = std::min(part * across.radius, 1.0);
    switch (renderer.tip_profile) {
    case 1: part = part * part; break;
    case 2: part = part * part * (3 - 2 * part); break;
    case 4: part = part * (2 - part); break;
    }
    return uint8_t(255 * part + 0.5);
}

void mark_pixels(std::span<uint32_t> pixels, std::span<const uint8_t> coverage, SegmentStyle style)
{
    for (size_t i = 0; i < pixels.size(); ++i) {
        const uint32_t covered = coverage[i];
        if (style.gray && (pixels[i] & 255) < covered)
            pixels[i] = covered * 0x01010101;
        else if (!style.gray && pixels[i] >> 24 < covered)
            pixels[i] = covered << 24 | mix_pixels(0xFFFFFF, dab_params.paint_color, uint16_t(covered * 0x101));
    }
}

// The run lies in one tile. Pixels whose coverage has not risen stay as they are.
void accumulate_run(SegmentRenderer& renderer, int y, int x, std::span<const uint8_t> coverage)
{
    std::array<uint8_t, tile_side> before, highest;
    read_plane_row(renderer.coverage, y, x, std::span(before).first(coverage.size()));
    std::ranges::transform(coverage, before, highest.begin(), [](uint8_t a, uint8_t b) { return std::max(a, b); });
    write_plane_row(renderer.coverage, y, x, std::span(highest).first(coverage.size()));
    if (!renderer.composite)
        return;
    Tile* tile = save_tile_before_write(renderer.undo, renderer.target->image, x / tile_side, y / tile_side);
    const TilePin pin(tile);
    std::array<uint32_t, tile_side> saved;
    read_tiled_row(renderer.undo->saved_tiles, y, x, std::span(saved).first(coverage.size()));
    for (size_t i = 0; tile && i < coverage.size(); ++i) {
        uint32_t& pixel = tile->pixels[size_t(y % tile_side * tile_side + x % tile_side) + i];
        if (highest[i] > before[i])
            pixel = (pixel & 0xFF000000) |
                    mix_pixels(saved[i], dab_params.paint_color, uint16_t(highest[i] * dab_params.opacity.x257));
    }
}

void paint_run(SegmentRenderer& renderer, int y, int x, std::span<const uint8_t> coverage, SegmentStyle style)
{
    if (renderer.accumulate)
        accumulate_run(renderer, y, x, coverage);
    else if (!renderer.target)
        mark_pixels(renderer.buffer.subspan(size_t(y) * renderer.width + x, coverage.size()), coverage, style);
    else if (Tile* tile = save_tile_before_write(renderer.undo, renderer.target->image, x / tile_side, y / tile_side))
        mark_pixels({tile->pixels + y % tile_side * tile_side + x % tile_side, coverage.size()}, coverage, style);
}

// `shape(point)` tells where a pixel lies in the band.
template <class Shape> Rect paint_shape(SegmentRenderer& renderer, const ThickSegment& around, SegmentStyle style, Shape shape)
{
    Rect painted;
    std::array<uint8_t, tile_side> coverage;
    visit_tiles(get_segment_bounds(renderer, around, true), [&](int, int, const Rect& part) {
        for (int y = part.top; y < part.bottom; ++y) {
            int first = part.right, end = part.left;
            for (int x = part.left; x < part.right; ++x) {
                if ((coverage[size_t(x - part.left)] = coverage_of(renderer, shape(PlanePoint{double(x), double(y)}), style))) {
                    first = std::min(first, x);
                    end = x + 1;
                }
            }
            if (first >= end)
                continue;
            paint_run(renderer, y, first, std::span(coverage).subspan(size_t(first - part.left), size_t(end - first)), style);
            mtb_union_rect(painted, make_rect(y, first, y + 1, end), painted);
        }
    });
    return painted;
}

// The part of a disc that lies ahead of its center in both directions.
Rect paint_segment_joint(SegmentRenderer& renderer, FixedPoint point, Fixed radius, PlanePoint first, PlanePoint second,
                         SegmentStyle style)
{
    return paint_shape(renderer, {point, point, radius, radius}, style, [&](PlanePoint pixel) {
        const PlanePoint way = pixel - plane_point(point);
        return dot(way, first) >= 0 && dot(way, second) >= 0 ? Across{length_of(way), fixed_to_real(radius)} : outside;
    });
}

Rect paint_segment_cap(SegmentRenderer& renderer, FixedPoint point, Fixed radius, PlanePoint facing, SegmentStyle style)
{
    return paint_segment_joint(renderer, point, radius, facing, facing, style);
}

// At a bend the edges cut the inner side, so that two bodies don't overlap.
Rect paint_segment_body(SegmentRenderer& renderer, const ThickSegment& segment, PlanePoint end_edge, SegmentStyle style)
{
    const PlanePoint start = plane_point(segment.start), end = plane_point(segment.end), direction = direction_of(segment);
    const PlanePoint start_edge = {renderer.edge_x, renderer.edge_y};
    const double length = length_of(way_of(segment));
    return paint_shape(renderer, segment, style, [&](PlanePoint pixel) {
        const PlanePoint way = pixel - start;
        if (dot(way, direction) < 0 || dot(pixel - end, direction) > 0 || dot(way, start_edge) < 0 ||
            dot(pixel - end, end_edge) > 0)
            return outside;
        const double radius = segment.start_radius +
                              (double(segment.end_radius) - segment.start_radius) * dot(way, direction) / length;
        return Across{std::abs(way.x * direction.y - way.y * direction.x), radius / fixed_one};
    });
}

Rect united(Rect a, const Rect& b)
{
    mtb_union_rect(a, b, a);
    return a;
}

}  // namespace

std::optional<SegmentRenderer> begin_segment_renderer(Picture& target, UndoRecord* undo, bool accumulate, bool composite)
{
    SegmentRenderer renderer;
    renderer.height = target.height;
    renderer.width = target.width;
    renderer.target = &target;
    renderer.undo = undo;
    renderer.accumulate = accumulate;
    renderer.composite = accumulate && composite;
    renderer.tip_profile = accumulate ? current_brush.dab.tip_profile : 0;
    if ((renderer.composite && !undo) ||
        (accumulate && !new_tiled_buffer(renderer.coverage, (target.width + 3) / 4, target.height)))
        return std::nullopt;
    return renderer;
}

SegmentRenderer begin_plain_segment_buffer(std::span<uint32_t> buffer, int width, int height)
{
    SegmentRenderer renderer;
    renderer.height = height;
    renderer.width = width;
    renderer.buffer = buffer;
    std::ranges::fill(buffer, 0xFFFFFF);
    return renderer;
}

Rect get_segment_bounds(const SegmentRenderer& renderer, const ThickSegment& segment, bool add_half)
{
    const auto reach = [&](Fixed radius) { return std::max(fixed_to_real(radius) + (add_half ? 0.5 : 0), 0.5); };
    const PlanePoint a = plane_point(segment.start), b = plane_point(segment.end);
    const double a_reach = reach(segment.start_radius), b_reach = reach(segment.end_radius);
    const auto low = [&](double at_a, double at_b) {
        return std::max(int(std::floor(std::min(at_a - a_reach, at_b - b_reach))), 0);
    };
    const auto high = [&](double at_a, double at_b, int size) {
        return std::min(int(std::ceil(std::max(at_a + a_reach, at_b + b_reach))), size);
    };
    const Rect bounds = make_rect(low(a.y, b.y), low(a.x, b.x), high(a.y, b.y, renderer.height), high(a.x, b.x, renderer.width));
    return mtb_empty_rect(bounds) ? Rect{} : bounds;
}

Rect paint_thick_segment(SegmentRenderer& renderer, const ThickSegment& segment, SegmentStyle style)
{
    if (segment.start == segment.end)
        return {};
    const PlanePoint direction = direction_of(segment);
    PlanePoint edge = direction;        // only its direction counts; a turn right back has none, and cuts nothing
    Rect painted;
    if (!renderer.pending) {
        painted = paint_segment_cap(renderer, segment.start, segment.start_radius, -1 * direction, style);
    } else {
        const ThickSegment before = *renderer.pending;
        const PlanePoint incoming = direction_of(before);
        edge = incoming + direction;
        if (before.end_radius + length_of(way_of(before)) * fixed_one < before.start_radius)
            painted = paint_segment_cap(renderer, before.start, before.start_radius, incoming, style);
        painted = united(painted, paint_segment_body(renderer, before, edge, style));
        painted = united(painted,
                         paint_segment_joint(renderer, segment.start, segment.start_radius, incoming, -1 * direction, style));
    }
    renderer.pending = segment;
    renderer.edge_x = edge.x;
    renderer.edge_y = edge.y;
    return painted;
}

Rect finish_thick_stroke(SegmentRenderer& renderer, SegmentStyle style)
{
    const std::optional<ThickSegment> last = std::exchange(renderer.pending, std::nullopt);
    if (!last)
        return {};
    const Rect body = paint_segment_body(renderer, *last, direction_of(*last), style);
    return united(body, paint_segment_cap(renderer, last->end, last->end_radius, direction_of(*last), style));
}

}  // namespace canvora
