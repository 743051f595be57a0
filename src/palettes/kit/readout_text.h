#pragma once
#include <string>
#include <string_view>

namespace canvora {

// The format of a text read-out with its number filled in. Formats come from files, so only
// these are known, each with a width: %d rounds, %.Nf has N decimals, %x and %X are
// hexadecimal, %% is itself. Anything else stays as it is written.
std::string readout_text(std::string_view format, double number);

}  // namespace canvora
