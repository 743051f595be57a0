#pragma once
#include <string>
#include <string_view>

// The order in which people expect names in a list, whatever the locale of the process.

namespace canvora {

// Returns the name in small letters and without accents: "Été" gives "ete". Latin, Greek and
// Cyrillic letters are folded; all else stays.
std::string folded_name(std::string_view name);

// Compares two folded names, runs of digits by their value. Returns below 0, 0 or above 0.
int compare_folded_names(std::string_view a, std::string_view b);

}  // namespace canvora
