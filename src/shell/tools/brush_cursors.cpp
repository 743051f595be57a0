#include "shell/tools/brush_cursors.h"

#include <algorithm>
#include <iterator>

namespace canvora {

// Number 5 stands between the first direction and the others.
int brush_cursor_number(BrushCursorLook look) { return look.direction * 4 + look.shape + (look.direction ? 2 : 1); }

BrushCursorLook brush_cursor_look(int number)
{
    if (number == plain_brush_cursor)
        return {};
    const int place = number - (number > plain_brush_cursor ? 2 : 1);
    return {place % 4, place / 4};
}

int16_t brush_cursor_id(int number)
{
    static constexpr int16_t ids[] = {
        228, 236, 244, 128, 213,
        232, 240, 248, 132, 230, 238, 246, 130, 235, 243, 251, 135, 229, 237, 245, 129,
        234, 242, 250, 134, 231, 239, 247, 131, 233, 241, 249, 133,
    };
    return ids[std::clamp(number, 1, int(std::size(ids))) - 1];
}

}  // namespace canvora
