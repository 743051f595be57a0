#include "shell/documents/document_hooks.h"

#include "shell/commands/announcements.h"

namespace canvora {

FileHooks file_hooks;
MovieHooks movie_hooks;
SelectionHooks selection_hooks;
FloaterHooks floater_hooks;
ShapeHooks shape_hooks;
RulerHooks ruler_hooks;
BrushHooks brush_hooks;
KeyHooks key_hooks;
TypingHooks typing_hooks;
Announcements announcements;

}  // namespace canvora
