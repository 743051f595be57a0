#pragma once

// The commands for selected points and paths: Join Endpoints, Close Selection, Average Points, Make
// Compound and Release Compound, with the conditions that enable them.

namespace canvora {

void register_path_commands();

}  // namespace canvora
