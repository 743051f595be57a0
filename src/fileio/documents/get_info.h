#pragma once

namespace canvora {

void run_get_info();        // "Get Info": shows the current document's file name and edits its note

}  // namespace canvora
