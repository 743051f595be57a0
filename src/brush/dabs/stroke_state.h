#pragma once
#include "brush/dabs/dab_set.h"
#include "brush/dabs/methods.h"
#include "foundation/basics/rects.h"
#include "picture/pixels/color_math.h"

#include <cstdint>
#include <memory>
#include <optional>

// All that lasts as long as one stroke, in one record. The beginning of a stroke fills it in (see strokes/stroke.h),
// its dabs read it, and its end puts the defaults back, which stand for "no stroke".

namespace canvora {

struct FinalRenderings;
struct Mask;
struct Picture;
struct UndoRecord;

struct StrokePoint {
    Fixed x = 0, y = 0;                 // picture pixels
    int32_t time = 0;                   // ticks of 1/60 s
    Fixed pressure = 0;                 // 0 to 1.0
    int32_t tilt = 0;                   // 0 upright, 0xFFFF flat
    int32_t bearing = 0;                // where the pen leans, 0x10000 a full turn
    bool operator==(const StrokePoint&) const = default;
};

constexpr Fixed no_direction = 100 * fixed_one;

// How far the line of dabs has come.
struct StrokeTip {
    StrokePoint point;                  // the last one, or the last dab after it
    Fixed strongest = 0;                // pressure of all points
    Fixed velocity = 0;                 // pixels in a tick
    int32_t last_time = 0;
    Fixed since_then = 0;               // pixels from the first point of that time
    bool time_passed = false;
    Fixed until_next = 0;               // pixels
    bool moved = false;
    Fixed travelled = 0;                // pixels
    bool is_rake = false;
};

// What was painted, in the target.
struct StrokeDamage {
    Rect unseen, all;                   // `unseen` isn't on the screen yet
    int dabs = 0;                       // since it was drawn last
    uint32_t drawn_at = 0;              // ticks
    bool points_wait = false;           // then only the time counts
};

// A dab that repeats one of a recorded stroke beside it.
struct DabCopy {
    FixedPoint offset;                  // in sizes of the dab
    std::optional<uint32_t> color;      // replaces the paint color
};

struct StrokeState {
    // Set by begin_stroke_target: where the paint goes, and how it gets there.
    Picture* document = nullptr;        // the one that was current; shows the target
    Picture* target = nullptr;          // null: nothing is painted. Between two points a script may delete it
    FixedPoint origin;                  // of the target in the document
    const Mask* mask = nullptr;         // the document's current mask; null when the image is painted
    BrushMethodProcs procs;             // of the brush's method
    bool paints_wet = false;            // into the target's wet layer

    bool is_open = false;          // from begin_stroke to end_stroke; not while a command paints by itself
    enum class Keeping : uint8_t { none, for_playback, for_copies } keeping = Keeping::none;    // of its points
    bool is_tap = false;                // for smears, which else lay nothing before the stroke moves
    Rect dotted;                        // of the window, where dots stand for a multiple stroke

    UndoRecord* undo = nullptr;         // gets each tile before its first change; null: no undo
    uint32_t undo_step = 0;             // undo_step_serial while the newest step is the stroke's
    StrokeDamage damage;
    // The stroke's own noise follows from its first point alone, so that a replay has the same.
    NoisePlace noise, noise_of_others;

    // From dab to dab.
    StrokeTip tip;
    bool has_dab = false;
    uint32_t tile_failures = 0;         // tile_failure_count when the line of dabs began
    Fixed direction = no_direction;     // radians, as mtb_fixed_atan2 returns them
    Fixed dab_size = 0;                 // radius of the nib used last; the spacing follows it
    DabAxes axes;                       // and its axes
    uint16_t resaturation_complement = 0;           // rises while the brush runs dry
    uint32_t mix_color = 0;             // the color that the brush carries
    std::shared_ptr<FinalRenderings> source_floaters;   // of the clone source, as far as they are transformed
    std::shared_ptr<Picture> flat_source;               // the clone source with its objects, if it is turned or bent

    // For a stroke that is played back: moves the recorded points, and paints copies beside them.
    FixedPoint playback_offset;
    std::optional<DabCopy> copy;

    // Called with what changed in the target, once for each copy of a dab on a picture that
    // tiles. The screen is brought up to date after `factor` times the usual number of dabs.
    void (*painted)(const Rect& rect, int factor) = [](const Rect&, int) {};
};
extern StrokeState stroke;

}  // namespace canvora
