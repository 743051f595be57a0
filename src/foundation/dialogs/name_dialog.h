#pragma once
#include <cstdint>
#include <functional>
#include <string>

namespace canvora {

struct Dialog;

// Names of items, scripts and objects have at most 31 characters. Some are stored in fields of so many
// bytes that not every alphabet fits.
constexpr size_t max_name_characters = 31, any_name_bytes = 4 * max_name_characters;
constexpr size_t record_name_bytes = 63;            // of variants, paths, floaters, patterns and nozzles
bool name_fits(std::string_view name, size_t most_bytes = any_name_bytes);
bool name_is_accepted(std::string_view name, size_t most_bytes = any_name_bytes);   // the same, with a message

// Which names a dialog takes. `may_take` can ask whether to replace a namesake: after a No the user goes on with the
// name that is typed there.
struct NameRule {
    size_t most_bytes = any_name_bytes;
    std::function<bool(const std::string& name)> may_take = {};
};

// Runs a dialog whose item 3 is a field for `name`, until the user gives one that is neither empty
// nor too long, and that the rule allows. Returns false on Cancel.
bool ask_for_name(int16_t dialog_id, std::string& name, const NameRule& rule = {});
// The same for an open dialog with more items, whose hits go to `on_hit`. The caller disposes of it.
bool run_name_dialog(Dialog* dialog, std::string& name, const std::function<void(int item)>& on_hit = {},
                     const NameRule& rule = {});

}  // namespace canvora
