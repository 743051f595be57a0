#pragma once

// The frame that a document window draws for itself: two scroll bars and five cells.

namespace canvora {

struct Event;
struct Picture;

void add_scroll_bars(Picture& document);
// After the window got another size: places the scroll bars, and with them the view's content area.
void layout_document_scroll_bars(Picture& document);
void update_document_scroll_bars(Picture& document);    // sets them from the view
void draw_document_window_frame(Picture& document);
void document_frame_click(Event& event);                // of the current document
void show_mask_mode();                  // of the current document: in the palette, and as the sign in its frame

}  // namespace canvora
