#include "app/register_features.h"

#include "app/start_up.h"
#include "brush/register_brush.h"
#include "color/register_colors.h"
#include "fileio/register_files.h"
#include "palettes/interface_dialog.h"
#include "picture/picture_commands.h"
#include "script/register_scripts.h"
#include "shell/brush_draw_style.h"
#include "shell/clone_source.h"
#include "shell/document_commands.h"
#include "shell/function_keys.h"
#include "shell/hidden_palettes.h"
#include "shell/last_effect.h"
#include "shell/picture_conditions.h"
#include "shell/preferences_dialogs.h"
#include "shell/program_menu.h"
#include "shell/tile_upkeep.h"

namespace canvora {

void register_features()
{
    register_quit_command();
    register_program_commands();
    register_document_commands();
    register_last_effect_commands();
    register_function_key_commands();
    register_preferences_commands();
    register_interface_dialog();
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
}

}  // namespace canvora
