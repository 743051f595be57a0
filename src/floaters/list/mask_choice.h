#pragma once

// Chooses, shows and renames the masks of the current document, by hand and by script.

namespace canvora {

struct Mask;
struct Picture;

// In the eye the mask is shown or hidden; elsewhere it becomes the current one. Recorded.
void click_mask_row(Picture& document, Mask& mask, bool in_eye);
// Asks for the name and the overlay of a stored mask. Returns false on Cancel and for other masks.
bool run_mask_attributes_dialog(Picture& document, Mask& mask);
void record_select_mask(const Picture& document, const Mask& mask);
void record_mask_attributes(const Picture& document, const Mask& mask);

void register_mask_choice();

}  // namespace canvora
