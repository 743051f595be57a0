#include "shell/tools/brush_draw_style.h"

#include "picture/feature_hooks.h"
#include "shell/commands/announcements.h"
#include "shell/commands/command_control.h"
#include "shell/commands/commands.h"

namespace canvora {

BrushDrawStyle brush_draw_style = BrushDrawStyle::freehand;

void set_brush_draw_style(BrushDrawStyle style)
{
    brush_draw_style = style;
    brush_hooks.erase_cursor_mark();            // where the next line would have begun
    announce_int("Brush Draw Style", int(style));
}

void register_brush_draw_style()
{
    static constexpr Command commands[] = {{"Set Brush Draw Style", [](const CommandArgs& args) {
        if (command_arg_has_index(args.control))
            set_brush_draw_style(command_arg_index(args.control) == 1 ? BrushDrawStyle::straight_lines
                                                                      : BrushDrawStyle::freehand);
    }}};
    register_commands(commands);
}

}  // namespace canvora
