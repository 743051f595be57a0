#include "shell/documents/document_commands.h"

#include "picture/document/picture.h"
#include "picture/feature_hooks.h"
#include "picture/view/canvas_overlays.h"
#include "script/recorder/recording.h"
#include "shell/commands/command_control.h"
#include "shell/commands/commands.h"
#include "shell/commands/conditions.h"
#include "shell/commands/image_menus.h"
#include "shell/documents/document_edits.h"
#include "shell/documents/document_frame.h"
#include "shell/documents/document_scripts.h"
#include "shell/documents/document_window.h"
#include "shell/documents/documents.h"
#include "shell/documents/new_picture_dialog.h"
#include "shell/documents/screen_mode.h"
#include "shell/documents/selection_handles.h"
#include "shell/documents/tracing_paper.h"
#include "shell/documents/zoom.h"
#include "shell/tools/tools.h"
#include "shell/tools/view_tools.h"

namespace canvora {

static void zoom_by(int steps)
{
    if (current_picture)
        set_document_zoom(current_picture->view.zoom_index + steps);
}

static void run_wet_paint()
{
    if (!current_picture)
        return;
    set_wet_paint(*current_picture, !current_picture->wet.plane.table, true);
    record_wet_paint();
}

static constexpr Command commands[] = {
    {"New File", [](const CommandArgs&) { run_new_file(); }},
    {"Close", [](const CommandArgs&) {
         if (close_document())
             record_close();
     }},
    {"Set Current Image", [](const CommandArgs& args) {
         if (Picture* document = picture_of_item(args.choice))
             activate_document(*document);
     }},
    {"Zoom In", [](const CommandArgs&) { zoom_by(1); }},
    {"Zoom Out", [](const CommandArgs&) { zoom_by(-1); }},
    {"Zoom To Fit Screen", [](const CommandArgs&) { run_zoom_to_fit_screen(); }},
    {"Set Zoom Factor", [](const CommandArgs& args) {
         set_document_zoom(command_arg_index(args.control) - max_zoom_index);
     }},
    {"Toggle Screen Mode", [](const CommandArgs&) { run_toggle_screen_mode(); }},
    {"Tracing Paper", [](const CommandArgs&) { run_tracing_paper(); }},
    {"Wet Paint", [](const CommandArgs&) { run_wet_paint(); }},
    {"Set Tool", [](const CommandArgs& args) { select_tool(Tool(command_arg_index(args.control) + 1)); }},
};

void init_documents()
{
    register_document_scripts();
    register_view_tools();
    window_hooks.draw_selection = draw_selection;
    window_hooks.update_scroll_bars = update_document_scroll_bars;
}

void register_document_commands()
{
    init_documents();
    register_commands(commands);
    add_condition_source([](Conditions& conditions) {
        conditions[Condition::screen_mode] = in_screen_mode();
        conditions[Condition::tracing_paper] = current_picture && is_traced(*current_picture);
        conditions[Condition::grid_shown] = canvas_grid_shown;
        conditions[Condition::floater_marquee_shown] = show_object_handles;
    });
}

}  // namespace canvora
