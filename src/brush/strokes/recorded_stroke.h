#pragma once
#include "brush/dabs/dab.h"

#include <span>
#include <vector>

// One stroke is kept as its points, to be painted again with whatever brush is current: the one
// after Record Stroke, or a multiple stroke until its copies are painted.

namespace canvora {

// Of a stroke that is kept for later; further ones are dropped. A multiple stroke keeps all.
constexpr size_t max_recorded_points = 1200;

struct RecordedStroke {
    std::vector<StrokePoint> points;
    // Set by center_recorded_stroke.
    FixedPoint center;                  // where its middle lay in the target
    FixedRect bounds = {{}, {}};        // around (0, 0)
};
extern RecordedStroke recorded_stroke;

extern bool record_stroke_mode;         // the next stroke is kept
extern bool stroke_playback_mode;       // a press of the brush stamps the stroke that was kept

void clear_stroke_buffer();
void keep_stroke_point(const StrokePoint& point);
void center_recorded_stroke();          // moves the middle of its bounds to (0, 0)
Rect recorded_stroke_bounds();          // with a pixel to spare; tells where a replay will paint

// These paint into a stroke or an automatic painting that has begun. All points are moved by `position`.
void replay_recorded_stroke(FixedPoint position, const std::optional<DabCopy>& copy = {});
void replay_stroke_points(std::span<const StrokePoint> points, FixedPoint position, const std::optional<DabCopy>& copy = {});
// Copies at random beside it. With clone color they take theirs from `color_point`.
void replay_multi_stroke(FixedPoint position, FixedPoint color_point);
// As the brush's stroke type asks, with its middle or else its first point at `point` of the target.
void stamp_recorded_stroke(FixedPoint point, bool centered);

// The same at a point of the current document, as one undo step. Doesn't record.
void play_recorded_stroke(FixedPoint point, bool centered);

}  // namespace canvora
