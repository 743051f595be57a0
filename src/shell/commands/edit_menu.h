#pragma once

namespace canvora {

void update_edit_menu();         // names the steps that Undo and Redo would act on

}  // namespace canvora
