#pragma once

// Commands that go through all frames of the movie in front.

namespace canvora {

struct FrameStack;

// How the paper moves from frame to frame while a script or a stroke is applied.
enum class GrainMode { stays, random, steps };
struct GrainMotion {
    GrainMode mode = GrainMode::stays;
    int step_v = 0, step_h = 3;         // pixels
};
extern GrainMotion grain_motion;

void apply_script_to_movie(FrameStack& stack, int script);      // plays all of it on each frame
void apply_stroke_to_movie(FrameStack& stack);                  // paints a part of the recorded stroke on each

// The points of a stroke that a frame gets. Neighbors overlap by an eighth.
struct PointRange {
    int first = 0, end = 0;
    bool operator==(const PointRange&) const = default;
};
PointRange stroke_part_of_frame(int points, int frames, int index);

// Opens a new document with the frames side by side. Saved, it can be loaded as a nozzle.
void make_nozzle_from_movie(FrameStack& stack);

}  // namespace canvora
