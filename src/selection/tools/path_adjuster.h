#pragma once
#include "picture/document/frisket.h"

#include <functional>

// The tool that picks the outlines of the current document and moves, scales, turns, skews,
// copies and deletes them.

namespace canvora {

// Selects every frisket of the top level, after they were made from shapes or pixels.
void refresh_after_frisket_change();
void deselect_all_friskets();

// If a frisket is selected: saves an undo step of that name, lets `edit` change the list, renders
// the selection again and records it. Returns whether it did.
bool edit_selected_friskets(int undo_name, const std::function<void(FrisketList&)>& edit);
void delete_selected_friskets(int undo_name);

void register_path_adjuster();

}  // namespace canvora
