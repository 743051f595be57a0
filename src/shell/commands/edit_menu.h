#pragma once

namespace canvora {

void name_undo_items();         // what Undo and Redo would take back or do again

}  // namespace canvora
