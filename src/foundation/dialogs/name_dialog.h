#pragma once
#include <cstdint>
#include <functional>
#include <string>

namespace canvora {

struct Dialog;

constexpr size_t max_item_name = 31;    // bytes, for the items of all libraries
constexpr int name_too_long = 335;      // message
bool name_is_accepted(std::string_view name);       // false, after a message, if it is longer

// Runs a dialog whose item 3 is a field for `name`, until the user gives one that is neither empty
// nor too long. Returns false on Cancel.
bool ask_for_name(int16_t dialog_id, std::string& name);
// The same for an open dialog with more items, whose hits go to `on_hit`. The caller disposes of it.
bool run_name_dialog(Dialog* dialog, std::string& name, const std::function<void(int item)>& on_hit = {});

}  // namespace canvora
