#pragma once
#include "platform/base/geometry.h"

#include <cstdint>
#include <string>

// Documents are pictures with a window. One of them is current: the one in front, which
// commands, strokes and undo address. picture_list holds them in the order of opening.

namespace canvora {

struct FileSpec;
struct Picture;
struct Window;

struct NewDocument {
    int width = 0, height = 0;                      // pixels
    double resolution = 72;                         // pixels per inch
    int16_t width_unit = 1, height_unit = 1;        // DisplayUnit, as the user chose them
    int16_t resolution_unit = 1;                    // 1 per inch, 2 per cm
    uint32_t paper_color = 0xFFFFFF;
};

// Both make it the current document. False after a message.
bool new_untitled_document(const NewDocument& wanted);
bool open_document_window(Picture* picture);        // from new_document_picture, taken over even if it fails
FileSpec untitled_file();                           // the next "Untitled-N"

void open_startup_document(const std::string& path);        // given at the start, or dropped on the program

// Closes the current document, after asking about unsaved changes. False when it stays.
bool close_document();

// "Set Current Image": brings it to the front. This is recorded.
void activate_document(Picture& document);
void switch_to_document(Picture& document);         // the same, but not recorded

void refresh_current_document();                    // call after its contents were replaced

Picture* document_of(const Window* window);         // null for other windows
Rect room_for_documents();                          // the desktop without the palettes at its edges
void invalidate_document_windows();
void highlight_front_document(bool on);             // also its scroll bars and cells

// For what follows the current document: selection controls, the text caret, movie frames.
// Called with null when the last one was closed.
void add_document_listener(void (*current_changed)(Picture* document_or_null));

}  // namespace canvora
