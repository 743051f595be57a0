#pragma once
#include "platform/controls/menus.h"

// The open pictures stand at the end of the Window menu, to bring one to the front, and in
// the Clone Source menu.

namespace canvora {

struct Picture;

void rebuild_image_menus();             // after one opened, closed, got another title or came to the front
Picture* picture_of_item(MenuChoice choice);    // null for other items

}  // namespace canvora
