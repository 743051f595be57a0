#pragma once
#include "shell/tools/tools.h"

// What the buttons of the tools palette do besides choosing their tool.

namespace canvora {

struct Point;
struct Rect;

void tool_palette_action(Tool tool);    // after a double click

// While a button that stands for several tools is held, a strip with all of them hangs at
// it; the one where the button is released is selected. `corner` is the button's top left,
// global.
void track_sub_tool_popup(Tool member, Point corner);

}  // namespace canvora
