#pragma once

// The Tools palette, and the Controls palette, which shows the page of the current tool.

namespace canvora {

void register_tool_pages();
void show_controls_page(int page);      // the empty page if there is no such one
void show_current_tool();               // once the palettes are built; tools without a press are disabled

}  // namespace canvora
