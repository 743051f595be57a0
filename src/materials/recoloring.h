#pragma once
#include <cstdint>
#include <functional>
#include <span>

namespace canvora {

// Gives new colors to the effect target of the current document, as far as it is selected, in one
// step of Undo. `recolor` changes a run in place and keeps the top bytes. Returns false when
// nothing was changed: there is no target, the user refused or cancelled, or a message was shown.
bool recolor_effect_target(int undo_name, int progress_title, const std::function<void(std::span<uint32_t>)>& recolor);

}  // namespace canvora
