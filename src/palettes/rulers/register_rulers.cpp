/*
 * Connects rulers, guides, the layout grid and grid paper to the shell. register_rulers hands over
 * a table of commands, one effect, a source of conditions, the mouse actions of the rulers, and
 * the hooks for snapping and drawing. The commands for rulers and guides flip switches in the
 * current document and mark it changed, while those for the grid work on state that is kept
 * outside the document.
 */
#include "palettes/rulers/register_rulers.h"

#include "color/effects/effect.h"
#include "palettes/rulers/grid.h"
#include "palettes/rulers/grid_paper.h"
#include "palettes/rulers/guide_lines.h"
#include "palettes/rulers/ruler_clicks.h"
#include "palettes/rulers/ruler_dialogs.h"
#include "palettes/rulers/ruler_drawing.h"
#include "palettes/rulers/snapping.h"
#include "picture/document/picture.h"
#include "picture/feature_hooks.h"
#include "picture/view/canvas_overlays.h"
#include "platform/windows/windows.h"
#include "shell/commands/commands.h"
#include "shell/commands/conditions.h"
#include "shell/documents/documents.h"
#include "shell/documents/tracing_paper.h"
#include "shell/tools/tools.h"

namespace canvora {

// These switches are saved with the document.
template <class Record> static void toggle(Record Picture::*record, bool Record::*on)
{
    if (!current_picture)
        return;
    // The two member pointers pick a record of the picture and a switch in it, so one template
    // serves rulers and guides alike.
    current_picture->*record.*on ^= true;
    current_picture->changed = true;
    invalidate_window(current_picture->window);
}

static void toggle_grid()
{
    if (current_picture)
        show_grid(!canvas_grid_shown);
}

static void edit_layout_grid()
{
    // A hidden grid needs no redraw. A visible one is not tied to one document, so the document
    // windows are all invalidated.
    if (grid_options(layout_grid, GridUse::layout) && canvas_grid_shown)
        invalidate_document_windows();
}

void register_rulers()
{
    static constexpr Command commands[] = {
        {"Toggle Rulers", [](const CommandArgs&) { toggle(&Picture::rulers, &RulerRecord::shown); }},
        {"Toggle Snap To Rulers", [](const CommandArgs&) { toggle(&Picture::rulers, &RulerRecord::snap_to_rulers); }},
        {"Ruler Options", [](const CommandArgs&) { ruler_options(); }},
        {"Toggle Guides", [](const CommandArgs&) { toggle(&Picture::guides, &GuideRecord::shown); }},
        {"Toggle Snap To Guides", [](const CommandArgs&) { toggle(&Picture::guides, &GuideRecord::snap_to_guides); }},
        {"Toggle Grid", [](const CommandArgs&) { toggle_grid(); }},
        {"Toggle Snap To Grid", [](const CommandArgs&) { snap_to_grid = !snap_to_grid; }},
        {"Grid Options", [](const CommandArgs&) { edit_layout_grid(); }},
        {"Grid Paper", [](const CommandArgs&) { run_effect(grid_paper_effect); }},
    };
    register_commands(commands);
    register_effect(grid_paper_effect);
    add_condition_source([](Conditions& conditions) { conditions[Condition::snaps_to_grid] = snap_to_grid; });
    ruler_action = ruler_actions;
    ruler_hooks.snap_to_guides = snap_point_to_guides;
    ruler_hooks.draw_guides = draw_guides;
    // The cross comes second, when draw_rulers has put the port's clip back. While no origin is
    // being dragged, the second call draws nothing.
    ruler_hooks.draw_rulers = [](Picture& document) {
        draw_rulers(document);
        xor_ruler_origin(document);
    };
    ruler_hooks.draw_grid = draw_layout_grid;
}

}  // namespace canvora
