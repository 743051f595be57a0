#include "app/register_features.h"

#include "app/start_up.h"
#include "brush/register_brush.h"
#include "color/register_colors.h"
#include "fileio/register_files.h"
#include "floaters/register_floaters.h"
#include "materials/register_materials.h"
#include "palettes/register_palettes.h"
#include "palettes/rulers/register_rulers.h"
#include "script/recorder/register_scripts.h"
#include "selection/register_selection.h"
#include "shapes/register_shapes.h"
#include "shell/commands/last_effect.h"
#include "shell/commands/picture_commands.h"
#include "shell/commands/picture_conditions.h"
#include "shell/commands/program_menu.h"
#include "shell/documents/committing.h"
#include "shell/documents/document_commands.h"
#include "shell/events/hidden_palettes.h"
#include "shell/events/tile_upkeep.h"
#include "shell/preferences/function_keys.h"
#include "shell/preferences/preferences_dialogs.h"
#include "shell/tools/brush_draw_style.h"
#include "shell/tools/clone_source.h"

namespace canvora {

void register_features()
{
    register_quit_command();
    register_program_commands();
    register_document_commands();
    register_committing();
    register_last_effect_commands();
    register_function_key_commands();
    register_preferences_commands();
    register_palettes();
    register_hidden_palettes();
    register_brush_draw_style();
    register_tile_upkeep();
    register_scripts();
    register_picture_conditions();
    register_picture_commands();
    register_clone_source_commands();
    register_brush();
    register_colors();
    register_file_commands();
    register_selection();
    register_materials();
    register_floaters();
    register_shapes();
    register_rulers();
}

}  // namespace canvora
