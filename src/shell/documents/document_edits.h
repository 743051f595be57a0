#pragma once
#include <cstdint>

// What the Delete key, the arrow keys and the Wet Paint command do to a document.

namespace canvora {

struct Cruiser;
struct Picture;

// Selected objects are removed, selected pixels get the paper color. Returns false when refused or cancelled.
constexpr int delete_step_name = 49;
bool clear_document_selection(Picture& document, int step_name = delete_step_name);
bool fill_selection_with_paper(Picture& document, bool whole_rectangle, int step_name);    // false: cancelled
// Without Undo it is the program that needs the layer, or no longer: an empty one counts as no change.
void set_wet_paint(Picture& document, bool on, bool with_undo);
void give_back_wet_paint(Picture& document, bool on);      // as a step of the user's had left it before a crash
bool wet_paint_is_chosen(const Picture& document);  // on or off, it is as a step of the user's has left it
bool wet_layer_is_in_use(const Picture& document);  // else it is off, or an empty one that only a wet brush needs

constexpr int move_step = 32;                       // the name of the undo step
constexpr uint16_t move_joins_last_step = 2;        // in the sub-code of float_move_delta

// Moves the selected objects of the current document: one undo step, recorded. With `same_step` the
// move becomes part of the newest step, if that made or moved objects.
void move_selected_objects(Picture& document, int dh, int dv, bool same_step);
void move_selected_object(Picture& document, Cruiser& object, int dh, int dv);     // only moves and redraws

}  // namespace canvora
