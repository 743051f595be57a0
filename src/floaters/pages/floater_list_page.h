#pragma once

// The list on the Floaters page: the objects of the current document from front to back, and
// below each open group its members.

namespace canvora {

void redraw_floater_list();     // also scrolls to an object that has become the current one
void register_floater_list_page();

}  // namespace canvora
