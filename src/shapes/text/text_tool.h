#pragma once

// The text tool. Each character becomes filled shapes as it is typed; no text is kept. Backspace takes
// back the characters of the line, until something else changes the document.

namespace canvora {

void register_text_tool();

}  // namespace canvora
