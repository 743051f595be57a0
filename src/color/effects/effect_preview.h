#pragma once
#include "platform/base/geometry.h"

#include <cstdint>
#include <functional>
#include <span>

// The box in an effect's dialog that shows the result on a part of the target, pixel for pixel.
// The user drags it to see another part. There is one preview at a time; while none is open,
// all functions here do nothing.
//
//     open_effect_preview(dialog, preview_item, &target, rect, render);    // `8 user 280 210`
//     ... after each change of a setting: update_effect_preview() ...
//     close_effect_preview();                                              // before the dialog goes
//
// The preview draws its item, pans, sets the cursor, and renders again when the user chooses
// another color, paper or gradation. Other materials call invalidate_effect_preview when they change.

namespace canvora {

struct Dialog;
struct Event;
struct MaskPlane;
struct Picture;

// Writes the result for `visible`, a rectangle of the target, into rows of `row_width` pixels.
// Only the colors count: the preview adds the wet layer, or lays a floater over the document with
// its own transparency. Mixing starts at set_noise_place({}), and the old place is put back.
// Returns false if there is no result; the box is gray then.
using PreviewRenderer = std::function<bool(const Rect& visible, uint32_t* pixels, int row_width)>;

// `picture_or_null` is the current document or one of its image floaters, and `source_rect` lies
// in its own pixels. With null the box stays gray. Returns false when there is no memory.
// With a plane, the effect changes that mask of the picture, and the preview shows it as grays.
// With `renders_wet_paint` the renderer lays the wet layer itself.
bool open_effect_preview(Dialog* dialog, int item, Picture* picture_or_null, const Rect& source_rect,
                         const MaskPlane* plane_or_null, PreviewRenderer render, bool renders_wet_paint = false);
void close_effect_preview();
bool effect_preview_open();             // then the preview sets the cursor over it

// Returns the part of the target that the box shows.
Rect get_preview_source_rect();

void update_effect_preview();           // renders and draws at once: for each step of a slider
void invalidate_effect_preview();       // renders with the next update of the dialog

// For renderers of masks: every pixel becomes the gray of its top byte.
void show_top_bytes_as_gray(std::span<uint32_t> pixels);

bool update_preview_cursor(Dialog* dialog, Event& event);       // true if the pointer is over the box

void register_effect_preview();

}  // namespace canvora
