#pragma once

namespace canvora {

// Between events: changed tiles reach the disk while nothing else is to be done, and the
// user is told when that fails.
void register_tile_upkeep();

// Shows the messages for failures of the swap file that the user has not seen yet.
void report_tile_errors();

}  // namespace canvora
