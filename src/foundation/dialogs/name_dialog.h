#pragma once
#include <cstdint>
#include <string>

namespace canvora {

constexpr size_t max_item_name = 31;    // bytes, for the items of all libraries

// Runs a dialog whose item 3 is a field for `name`, until the user gives one that is neither empty
// nor too long. Returns false on Cancel.
bool ask_for_name(int16_t dialog_id, std::string& name);

}  // namespace canvora
