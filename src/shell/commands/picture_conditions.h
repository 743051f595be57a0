#pragma once

namespace canvora {

struct Picture;

// Fading mixes the pixels before the last step with those after it.
bool can_fade_last_step(const Picture& picture);

// What the current document, its selection and its undo steps allow.
void register_picture_conditions();

}  // namespace canvora
