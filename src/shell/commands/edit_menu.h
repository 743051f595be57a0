#pragma once

namespace canvora {

void update_edit_menu();         // what Undo and Redo would take back or do again

}  // namespace canvora
