#pragma once
#include "picture/pixels/pic.h"

#include <memory>
#include <span>

// What several kinds of drawers do with their items.

namespace canvora {

struct Picture;

// A stored picture on white, scaled to that size. Null when there is no room.
std::unique_ptr<Pic> icon_of_stored_picture(std::span<const uint8_t> picture, int height, int width);

// For an item that is dropped at a global point: makes the document there the current one, and the point
// local to its window. Null when no document is there.
Picture* activate_document_at(Point& where);

}  // namespace canvora
