/*
 * Defines the one shared instance of each hook record, which starts with the defaults given in its
 * declaration.
 */
#include "picture/feature_hooks.h"

namespace canvora {

WindowHooks window_hooks;
BrushHooks brush_hooks;
ColorHooks color_hooks;
SelectionHooks selection_hooks;
FloaterHooks floater_hooks;
ShapeHooks shape_hooks;
MaterialHooks material_hooks;
FileHooks file_hooks;
MovieHooks movie_hooks;
RulerHooks ruler_hooks;
PaletteHooks palette_hooks;
PluginHooks plugin_hooks;

}  // namespace canvora
