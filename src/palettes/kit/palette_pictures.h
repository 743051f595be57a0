#pragma once
#include "picture/pixels/pic.h"
#include "platform/files/resources.h"

#include <memory>
#include <vector>

// The pictures of controls as resource files hold them: a rectangle, then the rows of pixels.

namespace canvora {

// Null when it is missing, or has fewer bytes than its rectangle needs. Pixels of 16 and 8 bits are widened.
std::shared_ptr<Pic> load_palette_picture(ResFile file, int16_t id);
std::unique_ptr<GrayPic> load_palette_shade(ResFile file, int16_t id);

// The data of such a resource, as mtb_add_resource takes it.
std::vector<uint8_t> picture_resource_data(const Pic& picture);
std::vector<uint8_t> picture_resource_data(const GrayPic& picture);

}  // namespace canvora
