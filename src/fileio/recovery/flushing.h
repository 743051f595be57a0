#pragma once
#include <string>
#include <vector>

// Checkpoints are written without waiting for the disk. For power cuts, a thread brings one of them there from time to
// time, and it stays until a newer one has arrived.

namespace canvora {

// Begins with these files, unless it is still busy or was so lately.
void flush_when_due(const std::vector<std::string>& files);
bool is_kept_for_power_cuts(const std::string& file);

}  // namespace canvora
