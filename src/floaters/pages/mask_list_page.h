#pragma once

// The list on the Masks page: one row for each mask of the current document.

namespace canvora {

void register_mask_list_page();

}  // namespace canvora
