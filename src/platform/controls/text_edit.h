#pragma once
#include "platform/drawing/drawing.h"
#include "platform/windows/events.h"

#include <memory>
#include <string>
#include <string_view>

// One editable text. Positions are bytes of UTF-8 and always lie between characters.
//
// The text begins at the top left of `dest` and is drawn inside `view` only. Change `text`
// through the operations, so that the selection stays inside it.

namespace canvora {

struct TextEdit {
    Port* port = nullptr;
    Rect dest, view;            // callers read and move both
    std::string text;
    bool edited = false;        // by the user since the text was set, though it may read the same again
    int select_start = 0, select_end = 0;
    bool caret_at_start = false;    // which end of the selection Shift and the arrows move
    int16_t font = 0, size = 0;
    uint32_t fore = 0x000000, back = 0xFFFFFF;
    bool active = false, caret_shown = false;
    bool one_line = true;       // else lines break at the width of `dest` and Return types one
    int scroll = 0;             // units the text is shifted to the left, or up when it has several lines
    uint32_t caret_tick = 0;
    size_t max_bytes = 255;
};

std::unique_ptr<TextEdit> mtb_text_edit_new(const Rect& dest, const Rect& view);    // in the current port
void mtb_text_edit_activate(TextEdit& edit);
void mtb_text_edit_deactivate(TextEdit& edit);
void mtb_text_edit_idle(TextEdit& edit);                        // blinks the caret
// Follows the mouse until it is released. A double click takes words, a triple click all.
void mtb_text_edit_click(Point local, bool extend, TextEdit& edit);
// Typing, arrows (by words with Command or Option), Home, End, and the cut, copy, paste and
// select-all keys. False: the key means nothing to a text.
bool mtb_text_edit_key(const Event& key, TextEdit& edit);
void mtb_text_edit_update(const Rect& rect, TextEdit& edit);
void mtb_text_edit_set_text(std::string_view text, TextEdit& edit);     // caret at the end
void mtb_text_edit_set_select(int start, int end, TextEdit& edit);
void mtb_text_edit_show_selection(TextEdit& edit);      // scrolls to it, after the field was moved or sized
void text_edit_insert(std::string_view text, TextEdit& edit);           // over the selection

}  // namespace canvora
