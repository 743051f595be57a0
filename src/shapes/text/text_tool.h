#pragma once

// The text tool. Each character becomes filled shapes as it is typed; no text is kept. Backspace takes
// back the characters of the line, until something else changes the document.

namespace canvora {

void leave_text_insertion();        // stops typing and takes the caret away

void register_text_tool();

}  // namespace canvora
