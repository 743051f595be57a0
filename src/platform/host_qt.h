#pragma once
#include "platform/host.h"

#include <QInputMethodEvent>
#include <QKeyEvent>

// Shared by the host_qt*.cpp files only.

namespace canvora::host {

// Appends what a key event means for the program, if anything.
void append_key(const QKeyEvent& event, uint32_t ms);
void append_composed_text(const QString& text, uint32_t ms);
uint8_t modifiers_of(Qt::KeyboardModifiers modifiers);

void watch_clipboard();

}  // namespace canvora::host
