#pragma once
#include "picture/document/cruiser.h"

// The program's own clipboard. Pictures of other programs come in; what is copied here stays here.

namespace canvora {

struct ClipboardPicture;
struct Picture;

constexpr int no_room_for_clipboard = 133, pasting_title = 135;     // a message and the title of a progress

extern Owned<Cruiser> clipboard_picture;        // pixels or any other object; null while it is empty
extern uint32_t clipboard_changes;              // how often it got other contents

// These return false when nothing was done. Neither records.
bool copy_selection(Picture& document);         // a failure keeps the old contents
bool import_system_clipboard(const ClipboardPicture& foreign);      // refuses extreme sizes silently
void check_system_clipboard();                  // imports what another program has copied since

void copy_resolution(const Picture& source, Picture& target);       // with the units
void report_failed_copy(int message);           // shows nothing if the user cancelled

void register_clipboard_commands();

}  // namespace canvora
