#include "platform/host/host_qt.h"

#include "platform/host/host_queue.h"

#include <QDropEvent>
#include <QGuiApplication>
#include <QLibraryInfo>
#include <QMimeData>
#include <QUrl>
#include <QVersionNumber>

// Mouse, pen, wheel and dropped files. `ratio` is the pixels for one unit of the desktop.

namespace canvora::host {

// Input carries the display server's own milliseconds. The smallest difference seen to our
// clock is the true one; the rest is the time an event waited for us.
uint32_t event_ms(const QInputEvent& event)
{
    static bool known = false;
    static uint32_t offset = 0;
    const uint32_t now = steady_ms(), stamp = uint32_t(event.timestamp());
    if (stamp == 0)
        return now;
    if (!known || int32_t(now - (stamp + offset)) < 0)
        offset = now - stamp;
    known = true;
    return stamp + offset;
}

static uint8_t button_number(Qt::MouseButton button)
{
    return button == Qt::LeftButton ? 1 : button == Qt::RightButton ? 2 : button == Qt::MiddleButton ? 3 : 0;
}

static Event pointer_event(const QSinglePointEvent& from, Kind kind, double ratio)
{
    Event event;
    event.kind = kind;
    event.ms = event_ms(from);
    event.x = from.position().x() * ratio;
    event.y = from.position().y() * ratio;
    event.modifiers = modifiers_of(from.modifiers());
    event.button = button_number(from.button());
    return event;
}

void append_mouse(const QMouseEvent& from, double ratio)
{
    const Kind kind = from.type() == QEvent::MouseMove          ? Kind::move
                      : from.type() == QEvent::MouseButtonPress ? Kind::down
                                                                : Kind::up;
    if (from.buttons() == Qt::NoButton && kind == Kind::move)
        release_lost_button();
    if (kind == Kind::move || button_number(from.button()))
        append_event(pointer_event(from, kind, ratio));
}

void append_pen(const QTabletEvent& from, double ratio)
{
    const Kind kind = from.type() == QEvent::TabletMove    ? Kind::pen_move
                      : from.type() == QEvent::TabletPress ? Kind::pen_down
                                                           : Kind::pen_up;
    if (kind != Kind::pen_move && !button_number(from.button()))
        return;
    Event event = pointer_event(from, kind, ratio);
    // Not every device reports which end comes near; each event tells it.
    event.eraser = from.pointerType() == QPointingDevice::PointerType::Eraser;
    event.pressure = from.pressure();
    event.tilt_x = from.xTilt();
    event.tilt_y = from.yTilt();
    append_event(event);
}

void append_wheel(const QWheelEvent& from, double ratio)
{
    Event event = pointer_event(from, Kind::wheel, ratio);
    QPoint turned = from.angleDelta();
    // The library swaps the axes while Alt is held: always on X, on Wayland since a version between 6.4 and 6.8.
    // The program wants what was turned.
    const bool swaps = QGuiApplication::platformName() == "xcb" || QLibraryInfo::version() >= QVersionNumber(6, 8);
    if (from.modifiers() & Qt::AltModifier && swaps)
        turned = turned.transposed();
    event.wheel_x = turned.x() / 120.0;
    event.wheel_y = turned.y() / 120.0;
    append_event(event);
}

QStringList dropped_paths(const QMimeData& data)
{
    QStringList paths;
    for (const QUrl& address : data.urls()) {
        if (address.isLocalFile())
            paths.append(address.toLocalFile());
    }
    return paths;
}

void append_drop(const QDropEvent& from, double ratio)
{
    Event event;
    event.kind = Kind::drop;
    event.ms = steady_ms();
    event.x = from.position().x() * ratio;
    event.y = from.position().y() * ratio;
    event.modifiers = modifiers_of(from.modifiers());
    for (const QString& path : dropped_paths(*from.mimeData()))
        event.paths.push_back(path.toStdString());
    append_event(event);
}

}  // namespace canvora::host
