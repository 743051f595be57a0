#pragma once

// The page Paths: the drawer of the path library. Its items are dragged into pictures, and
// outlines are dragged onto it to be stored.

namespace canvora {

void refresh_path_drawer();             // after the library or its list of paths has changed
void register_path_page();

}  // namespace canvora
