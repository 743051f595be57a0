#pragma once

// The tool that picks the outlines of the current document and moves, scales, turns, skews,
// copies and deletes them.

namespace canvora {

void register_path_adjuster();

}  // namespace canvora
