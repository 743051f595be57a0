#include "platform/host/host_qt.h"

#include "platform/base/does_nothing.h"

#include <QGuiApplication>
#include <QThread>

#include <atomic>
#include <cstdio>
#include <cstdlib>
#include <unistd.h>
#include <utility>

// The library ends the process when it can't reach the display server, and when that goes away.
// All that comes before is a message, so both are handled where messages arrive.

namespace canvora::host {

void (*display_is_lost)() = does_nothing;

namespace {

QtMessageHandler usual_messages = nullptr;
std::atomic<bool> leaving = false;

// In plain words.
void end_without_display(QtMsgType type, const QMessageLogContext&, const QString&)
{
    if (type != QtFatalMsg)
        return;
    say_no_display();
    _exit(1);
}

void end_with_display(QtMsgType type, const QMessageLogContext& context, const QString& text)
{
    usual_messages(type, context, text);
    if (!text.contains("Wayland connection") && !text.contains("X11 connection"))
        return;
    if (QThread::currentThread() != qApp->thread()) {
        // The program may be in the middle of a step. It will notice too, once that is done.
        leaving.wait(false);
        return;
    }
    // Whoever has something to tell now, and waits for the user, comes here again.
    std::exchange(display_is_lost, does_nothing)();
    _exit(1);       // the library's own exit would destroy what is in use
}

}  // namespace

void say_no_display() { fputs("Canvora needs a display, and there is none that it can reach.\n", stderr); }

bool display_is_named()
{
    for (const char* name : {"QT_QPA_PLATFORM", "DISPLAY", "WAYLAND_DISPLAY"}) {
        const char* value = getenv(name);
        if (value && *value)
            return true;
    }
    return false;
}

std::unique_ptr<QGuiApplication> connect_to_display()
{
    static char name[] = "canvora";
    static char* arguments[] = {name, nullptr};
    static int count = 1;
    usual_messages = qInstallMessageHandler(end_without_display);
    auto application = std::make_unique<QGuiApplication>(count, arguments);
    leaving = false;
    qInstallMessageHandler(end_with_display);
    return application;
}

void leave_display()
{
    qInstallMessageHandler(nullptr);
    leaving = true;
    leaving.notify_all();
}

}  // namespace canvora::host
