#pragma once
#include <string_view>

namespace canvora {

class ResourceChanges;

// Keeps the settings in use as a variant of the current brush, marked as the one that it opens
// with: choose_brush_in_drawer then lists and takes it. `with_colors`: the two colors come back with it.
// Takes the place of a variant of that name. Returns false after a message.
bool save_brush_variant_resource(std::string_view name, bool with_colors);
// The same for any brush, as one of several changes to the open library, and without writing it.
void put_brush_variant(ResourceChanges& changes, std::string_view brush, std::string_view name, bool with_colors);
// Asks if the brush has a variant of that name. Returns false if the user keeps it.
bool may_replace_variant(std::string_view brush, std::string_view name);

}  // namespace canvora
