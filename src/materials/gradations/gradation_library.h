#pragma once
#include "materials/gradations/gradation.h"
#include "materials/libraries/item_library.h"

// The user's gradations: their library, the commands that change the current one, and what scripts
// say of them. Scripts name gradations and hold their options, but not the edits of a ramp.

namespace canvora {

extern const ItemFormat gradation_format;
extern ItemLibrary gradation_library;

void register_gradations();
void open_default_grad_library();

void build_ramp_for_step();             // build_gradation_ramp() for a step in a picture, which a replay can't repeat after edits
void show_gradation();                  // call after any change of the current one
void refresh_two_color_gradation();     // call after the active colors have changed
void record_gradation_options();        // its type, order, angle and spirality
void put_gradation_options(Recording& recording);

void take_edit_back(Gradation before);  // for the editor's Cancel: its ramp is as it was

}  // namespace canvora
