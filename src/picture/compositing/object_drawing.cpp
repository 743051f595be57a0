/*
 * Defines the program's one shape_drawing and one plugin_floater_drawing, both
 * default-initialized.
 */
#include "picture/compositing/object_drawing.h"

namespace canvora {

ShapeDrawing shape_drawing;
PluginFloaterDrawing plugin_floater_drawing;

}  // namespace canvora
