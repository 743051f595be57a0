#pragma once
#include <string_view>

namespace canvora {

// Keeps the settings in use as a variant of the current brush, marked as the one that it opens
// with: choose_brush_in_drawer then lists and takes it. `with_colors`: the two colors come back with it.
// Returns false if the user keeps an existing variant of that name, or after a message.
bool save_brush_variant_resource(std::string_view name, bool with_colors);
// The same for any brush of the open library.
bool save_brush_variant_resource(std::string_view brush, std::string_view name, bool with_colors);

}  // namespace canvora
