#pragma once
#include "platform/drawing.h"
#include "platform/events.h"

#include <memory>
#include <string>
#include <string_view>

// One editable text. Positions are bytes of UTF-8 and always lie between characters.

namespace canvora {

struct TextEdit {
    Port* port = nullptr;
    Rect dest, view;            // callers read and move both
    std::string text;
    int select_start = 0, select_end = 0;
    int16_t font = 0, size = 0;
    bool active = false, caret_shown = false, auto_view = true;
    bool one_line = true;
    int scroll = 0;             // units the text is shifted to the left or up
    uint32_t caret_tick = 0;
    size_t max_bytes = 255;
};

std::unique_ptr<TextEdit> mtb_text_edit_new(const Rect& dest, const Rect& view);    // in the current port
void mtb_text_edit_activate(TextEdit& edit);
void mtb_text_edit_deactivate(TextEdit& edit);
void mtb_text_edit_idle(TextEdit& edit);                        // blinks the caret
void mtb_text_edit_click(Point local, bool extend, TextEdit& edit);
void mtb_text_edit_key(const Event& key, TextEdit& edit);       // typing, arrows, cut, copy and paste keys
void mtb_text_edit_update(const Rect& rect, TextEdit& edit);
void mtb_text_edit_set_text(std::string_view text, TextEdit& edit);
void mtb_text_edit_set_select(int start, int end, TextEdit& edit);
void mtb_text_edit_show_selection(TextEdit& edit);

}  // namespace canvora
