#pragma once

namespace canvora {

// What the current document, its selection and its undo steps allow.
void register_picture_conditions();

}  // namespace canvora
