#pragma once
#include "platform/host/host.h"

#include <QKeyEvent>
#include <QStringList>

#include <memory>

class QDropEvent;
class QGuiApplication;
class QMimeData;

// Shared by the host_qt*.cpp files only.

namespace canvora::host {

bool display_is_named();            // by the environment
void say_no_display();
std::unique_ptr<QGuiApplication> connect_to_display();     // ends the process, after a message, if there is none
void leave_display();               // before the application is destroyed

uint32_t event_ms(const QInputEvent& event);
uint8_t modifiers_of(Qt::KeyboardModifiers modifiers);

// Append what the event means for the program, if anything.
void append_key(const QKeyEvent& event);
void append_composed_text(const QString& text);
void append_mouse(const QMouseEvent& from, double ratio);
void append_pen(const QTabletEvent& from, double ratio);
void append_wheel(const QWheelEvent& from, double ratio);
void append_drop(const QDropEvent& from, double ratio);
QStringList dropped_paths(const QMimeData& data);

void watch_clipboard();
void watch_grabs();

}  // namespace canvora::host
