#pragma once
#include "picture/document/cruiser.h"

// The program's own clipboard. Pictures of other programs come in; what is copied here stays here.

namespace canvora {

struct ClipboardPicture;
struct Picture;

extern Owned<Cruiser> clipboard_picture;        // pixels or any other object; null while it is empty

// These return false when nothing was done. Neither records.
bool copy_selection(Picture& document);         // a failure keeps the old contents
bool import_clipboard_picture(const ClipboardPicture& foreign);     // refuses extreme sizes silently
void check_system_clipboard();                  // imports what another program has copied since

// Fills `target` with the pixels of `source` from `corner` on. False when there is no room.
bool copy_picture_rect(const Picture& source, Point corner, Picture& target);
void copy_resolution(const Picture& source, Picture& target);

void register_clipboard_commands();

}  // namespace canvora
