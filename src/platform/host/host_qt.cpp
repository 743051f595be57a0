#include "platform/host/host_qt.h"

#include "platform/host/host_queue.h"

#include <QBackingStore>
#include <QDeadlineTimer>
#include <QDropEvent>
#include <QFileInfo>
#include <QGuiApplication>
#include <QIcon>
#include <QMimeData>
#include <QPainter>
#include <QScreen>
#include <QSessionManager>
#include <QSocketNotifier>
#include <QTimer>
#include <QWindow>

#include <clocale>
#include <cmath>
#include <map>
#include <span>
#include <sys/mman.h>
#include <thread>
#include <utility>

namespace canvora::host {

bool (*session_may_end)() = [] { return true; };

namespace {

class FrameWindow : public QWindow {
public:
    FrameWindow() : store(this) {}
    bool event(QEvent* event) override;
    void show_pixels(QRegion region);
    void report_size();

    QBackingStore store;
    QSize reported;                 // in pixels, as positions and areas are everywhere but in the library
    QRect before_full_screen;       // until the window has its own size again
    bool has_shown = false;         // what was painted before requestUpdate()
};

std::unique_ptr<QGuiApplication> application;
std::unique_ptr<FrameWindow> window;
std::map<int, std::pair<void (*)(int), std::unique_ptr<QSocketNotifier>>> watched;

// The program's pixels. They change their size only when the resize event is taken, so
// that a frame() in use stays valid while input is pumped.
std::vector<uint32_t> frame_pixels;
int frame_width = 0, frame_height = 0;
constexpr uint32_t workspace_color = 0x4A4A4A;

// In large pages: taking thousands of small ones was a fifth of the program's start.
std::vector<uint32_t> new_frame_pixels(size_t count)
{
    constexpr uintptr_t page = 4096;
    std::vector<uint32_t> pixels;
    pixels.reserve(count);
    madvise(reinterpret_cast<void*>(reinterpret_cast<uintptr_t>(pixels.data()) / page * page), count * 4, MADV_HUGEPAGE);
    pixels.assign(count, workspace_color);
    return pixels;
}

void resize_frame(int width, int height)
{
    if (width == frame_width && height == frame_height)
        return;
    std::vector<uint32_t> pixels = new_frame_pixels(size_t(width) * height);
    for (int y = 0; y < std::min(height, frame_height); ++y)
        std::copy_n(&frame_pixels[size_t(y) * frame_width], std::min(width, frame_width), &pixels[size_t(y) * width]);
    frame_pixels = std::move(pixels);
    frame_width = width;
    frame_height = height;
}

void FrameWindow::report_size()
{
    const QSize size(int(std::ceil(width() * devicePixelRatio())), int(std::ceil(height() * devicePixelRatio())));
    if (size == reported || size.isEmpty())
        return;
    reported = size;
    if (!(windowStates() & Qt::WindowFullScreen))
        before_full_screen = {};
    Event event;
    event.kind = Kind::resize;
    event.ms = steady_ms();
    event.x = size.width();
    event.y = size.height();
    append_event(event);
}

// The top byte of our pixels is 0. Where it counts as opacity, the desktop would shine through.
void copy_opaque(QImage& to, const QImage& from, const QRect& part)
{
    for (int y = part.top(); y <= part.bottom(); ++y) {
        const auto* source = reinterpret_cast<const uint32_t*>(from.constScanLine(y)) + part.left();
        auto* target = reinterpret_cast<uint32_t*>(to.scanLine(y)) + part.left();
        for (int i = 0; i < part.width(); ++i)
            target[i] = source[i] | 0xFF000000;
    }
}

void FrameWindow::show_pixels(QRegion region)
{
    if (!isExposed() || region.isEmpty() || frame_pixels.empty())
        return;
    if (store.size() != size()) {
        store.resize(size());
        region = QRect(QPoint(), reported);
    }
    // The library knows parts of the window in whole units of the desktop. On Wayland it clears them before they are
    // painted, and copies them to its other buffers; so each pixel that they touch is painted, also at 150 %.
    const double ratio = devicePixelRatio();
    QRegion units;
    for (const QRect& r : region)
        units += QRectF(r.x() / ratio, r.y() / ratio, r.width() / ratio, r.height() / ratio).toAlignedRect();
    for (const QRect& r : units)
        region += QRectF(r.x() * ratio, r.y() * ratio, r.width() * ratio, r.height() * ratio).toAlignedRect();
    region &= QRect(QPoint(), reported);
    const QImage drawn(reinterpret_cast<const uchar*>(frame_pixels.data()), frame_width, frame_height,
                       qsizetype(frame_width) * 4, QImage::Format_RGB32);
    store.beginPaint(units);
    if (auto* stored = dynamic_cast<QImage*>(store.paintDevice())) {
        // Wrapped once more, without its scale: pixels go to pixels, also at 1.5.
        QImage screen(stored->bits(), stored->width(), stored->height(), stored->bytesPerLine(), stored->format());
        QPainter painter(&screen);
        painter.setCompositionMode(QPainter::CompositionMode_Source);
        for (const QRect& r : region) {
            // While the window grows, the program has not drawn all of it yet.
            if (!drawn.rect().contains(r))
                painter.fillRect(r, QColor(QRgb(workspace_color)));
            if (screen.format() == QImage::Format_ARGB32_Premultiplied)
                copy_opaque(screen, drawn, r & drawn.rect() & screen.rect());
            else
                painter.drawImage(r.topLeft(), drawn, r);
        }
    }
    store.endPaint();
    store.flush(units);
}

bool FrameWindow::event(QEvent* event)
{
    switch (event->type()) {
    case QEvent::MouseMove:
    case QEvent::MouseButtonPress:      // of a double click too, which then sends another event of its own
    case QEvent::MouseButtonRelease:
        append_mouse(*static_cast<QMouseEvent*>(event), devicePixelRatio());
        return true;
    case QEvent::MouseButtonDblClick:
        return true;
    case QEvent::TabletMove:
    case QEvent::TabletPress:
    case QEvent::TabletRelease:
        event->accept();                // else it comes again as a mouse event
        append_pen(*static_cast<QTabletEvent*>(event), devicePixelRatio());
        return true;
    case QEvent::Wheel:
        append_wheel(*static_cast<QWheelEvent*>(event), devicePixelRatio());
        return true;
    case QEvent::KeyPress:
    case QEvent::KeyRelease:
        append_key(*static_cast<QKeyEvent*>(event));
        return true;
    case QEvent::InputMethodQuery: {
        // Without this answer, dead keys give no accented letters.
        auto* query = static_cast<QInputMethodQueryEvent*>(event);
        if (query->queries() & Qt::ImEnabled)
            query->setValue(Qt::ImEnabled, true);
        query->accept();
        return true;
    }
    case QEvent::InputMethod:
        append_composed_text(static_cast<QInputMethodEvent*>(event)->commitString());
        event->accept();
        return true;
    case QEvent::DragEnter:
    case QEvent::DragMove: {
        auto* drag = static_cast<QDragMoveEvent*>(event);
        if (dropped_paths(*drag->mimeData()).isEmpty())
            drag->ignore();
        else
            drag->acceptProposedAction();
        return true;
    }
    case QEvent::Drop:
        append_drop(*static_cast<QDropEvent*>(event), devicePixelRatio());
        static_cast<QDropEvent*>(event)->acceptProposedAction();
        return true;
    case QEvent::FocusIn:
        append_plain(Kind::focus, true);
        return true;
    case QEvent::FocusOut:
        release_keys();
        append_plain(Kind::focus, false);
        return true;
    case QEvent::Leave:
        append_plain(Kind::taken);
        return true;
    case QEvent::Hide:
        release_button();
        break;
    case QEvent::Close:
        event->ignore();                // the program decides
        append_plain(Kind::close);
        return true;
    case QEvent::UpdateRequest:
        has_shown = true;
        return true;
    case QEvent::Resize:
        report_size();
        break;
    case QEvent::Expose:
        // Hidden or minimised by the desktop: no release will come. On Wayland the compositor may only
        // be late with a frame, and the drag goes on; there the next move tells.
        if (!isExposed() && !QGuiApplication::platformName().startsWith("wayland"))
            release_button();
        report_size();
        show_pixels(QRect(QPoint(), reported));
        return true;
    default:
        break;
    }
    return QWindow::event(event);
}

void answer_logout(QSessionManager& session)
{
    if (session_may_end())
        return;                         // the close event comes when all others agree too
    if (session.allowsInteraction())
        session.cancel();
    append_plain(Kind::close);
}

// Beside a program started where it was built, else where installing put them.
QIcon program_icon()
{
    const QString folder = QCoreApplication::applicationDirPath();
    QIcon icon;
    for (const QString size : {"16", "32", "48", "128"}) {
        const QString built = folder + "/icons/" + size + ".png";
        const QString installed = folder + "/../share/icons/hicolor/" + size + "x" + size + "/apps/canvora.png";
        icon.addFile(QFileInfo::exists(built) ? built : installed);
    }
    return icon;
}

bool start_application()
{
    if (application)
        return true;
    if (!display_is_named())
        return false;
    application = connect_to_display();
    setlocale(LC_NUMERIC, "C");         // the constructor took the user's, which would change our files
    // Only after the constructor, which sets it itself: else half of all mouse moves are merged away.
    QCoreApplication::setAttribute(Qt::AA_CompressHighFrequencyEvents, false);
    QGuiApplication::setQuitOnLastWindowClosed(false);
    QGuiApplication::setDesktopFileName("canvora");
    QGuiApplication::setWindowIcon(program_icon());
    QObject::connect(application.get(), &QGuiApplication::commitDataRequest, application.get(), answer_logout,
                     Qt::DirectConnection);
    watch_clipboard();
    watch_grabs();
    return true;
}

Area to_area(const QRect& r) { return {r.left(), r.top(), r.left() + r.width(), r.top() + r.height()}; }

// The display may have gone or shrunk since the place was chosen.
QRect moved_into_sight(QRect place)
{
    const QScreen* screen = QGuiApplication::screenAt(place.center());
    const QRect room = (screen ? screen : QGuiApplication::primaryScreen())->availableGeometry();
    place.setSize(place.size().boundedTo(room.size()));
    place.moveLeft(std::clamp(place.left(), room.left(), room.left() + room.width() - place.width()));
    place.moveTop(std::clamp(place.top(), room.top(), room.top() + room.height() - place.height()));
    return place;
}

QRect place_when_restored()
{
    const QRect room = window->screen()->availableGeometry();
    const int side = room.width() / 10, above = room.height() / 10;
    return room.marginsRemoved({side, above, side, above});
}

void open_maximized()
{
    const QRect room = window->screen()->availableGeometry();
    window->setWindowStates(Qt::WindowMaximized);
    if (!QGuiApplication::platformName().startsWith("wayland")) {
        window->setGeometry(room);      // it need not grow when it is shown
        // Once restored it would stay as large, with its title above the screen. On its way to full screen, back from
        // minimized and before it is shown, it only seems to be restored. So this looks a few times, since between two
        // looks all is taken that the desktop has told meanwhile.
        auto* look = new QTimer(window.get());
        look->setInterval(25);
        QObject::connect(window.get(), &QWindow::windowStateChanged, look, qOverload<>(&QTimer::start));
        QObject::connect(look, &QTimer::timeout, look, [look, restored = 0]() mutable {
            if (window->windowStates() != Qt::WindowNoState || !window->isExposed()) {
                restored = 0;
                look->stop();
            } else if (++restored == 4) {
                window->setGeometry(place_when_restored());
                look->deleteLater();
            }
        });
        return;
    }
    // A compositor ends the program if a window that it maximized has another size, but returns to
    // the one from before. It tells what it wants before the first pixel is shown.
    window->setGeometry(place_when_restored());
    window->setVisible(true);
    while (!window->isExposed())
        QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
    if (!(window->windowStates() & Qt::WindowMaximized))
        window->setGeometry(room);      // it tiles its windows, and gives this one a place when it is shown
}

// Wayland tells a scale such as 1.5 only once it shows the window; until then the library takes the whole one above. But the
// program lays out its palettes for the frame that it finds.
void wait_for_scale()
{
    const QDeadlineTimer end(5000);     // a display that sleeps shows nothing
    const auto wait_until = [&](const auto& condition) {
        while (!condition() && !end.hasExpired()) {
            QCoreApplication::processEvents();
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
        }
    };
    wait_until([] { return window->isExposed(); });
    window->show_pixels(QRect(QPoint(), window->reported));
    window->requestUpdate();
    wait_until([] { return window->has_shown; });
    window->report_size();
    resize_frame(window->reported.width(), window->reported.height());
}

void start_notifier(int descriptor)
{
    auto& [ready, notifier] = watched[descriptor];
    notifier = std::make_unique<QSocketNotifier>(descriptor, QSocketNotifier::Read);
    QObject::connect(notifier.get(), &QSocketNotifier::activated, notifier.get(),
                     [descriptor, call = ready] { call(descriptor); });
}

void pump(int timeout_ms)
{
    if (!application) {
        if (timeout_ms && waiting_events().empty())
            std::this_thread::sleep_for(std::chrono::milliseconds(timeout_ms));
        return;
    }
    QCoreApplication::processEvents();
    if (timeout_ms && waiting_events().empty()) {
        const QDeadlineTimer end(timeout_ms);
        QTimer wake;                    // else waiting for more may last longer than asked
        wake.setTimerType(Qt::PreciseTimer);
        wake.start(timeout_ms);
        while (waiting_events().empty() && !end.hasExpired())
            QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
    }
    if (release_may_be_repeat()) {
        // The press that goes with it is under way; append_event then joins the two.
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
        QCoreApplication::processEvents();
    }
}

}  // namespace

Area display() { return start_application() ? to_area(QGuiApplication::primaryScreen()->geometry()) : Area{}; }

bool open(const Area& place, const char* title)
{
    if (window)
        return true;
    if (!start_application()) {
        say_no_display();
        return false;
    }
    window = std::make_unique<FrameWindow>();
    window->setTitle(QString::fromUtf8(title));
    window->setMinimumSize(QSize(640, 480) * (scale() / window->devicePixelRatio()));   // room for every dialog
    if (place.left < place.right && place.top < place.bottom) {
        const QRect wanted(place.left, place.top, place.right - place.left, place.bottom - place.top);
        window->setGeometry(QGuiApplication::platformName() == "offscreen" ? wanted : moved_into_sight(wanted));
    } else {
        open_maximized();
    }
    QObject::connect(window.get(), &QWindow::screenChanged, window.get(), [] { window->report_size(); });
    window->create();
    window->report_size();
    resize_frame(window->reported.width(), window->reported.height());
    window->setVisible(true);           // show() would forget that it is maximized
    if (QGuiApplication::platformName().startsWith("wayland") && window->devicePixelRatio() > 1)
        wait_for_scale();
    for (const auto& [descriptor, entry] : watched)
        start_notifier(descriptor);
    return true;
}

void close()
{
    for (auto& [descriptor, entry] : watched)
        entry.second.reset();
    leave_display();
    window.reset();
    application.reset();
}

void raise()
{
    if (!window)
        return;
    window->setWindowStates(window->windowStates() & ~Qt::WindowMinimized);
    window->raise();
    window->requestActivate();
}

void set_full_screen(bool on)
{
    if (!window)
        return;
    if (on && window->before_full_screen.isNull())
        window->before_full_screen = window->geometry();
    window->setWindowStates(window->windowStates().setFlag(Qt::WindowFullScreen, on));
}

Area place()
{
    if (!window || window->windowStates() & Qt::WindowMaximized)
        return {};
    return to_area(window->before_full_screen.isNull() ? window->geometry() : window->before_full_screen);
}

Image frame() { return {frame_pixels.data(), frame_width, frame_height, frame_width}; }

int scale()
{
    if (!window || !window->screen())
        return 1;
    const double ratio = window->devicePixelRatio();
    const QSize display = window->screen()->size();     // in units of the desktop, each rounded
    // At 125 or 150 % an older library for Wayland tells 2 and shrinks the picture: at 1, letters would be smaller than
    // the display can show. There palettes rather stand beside each other, as in any small frame.
    const bool may_shrink = QGuiApplication::platformName().startsWith("wayland") && ratio == std::floor(ratio);
    const UnitsNeeded room = may_shrink ? UnitsNeeded{800, 480} : UnitsNeeded{};
    return whole_scale(ratio, int((display.width() + 0.5) * ratio), int((display.height() + 0.5) * ratio), room);
}

void present(const Area* damage, int count)
{
    if (!window)
        return;
    const QRect all(QPoint(), window->reported);
    QRegion region;
    for (const Area& area : std::span(damage, size_t(count)))
        region += QRect(area.left, area.top, area.right - area.left, area.bottom - area.top) & all;
    window->show_pixels(region);
}

bool next_event(Event& out, int timeout_ms)
{
    pump(timeout_ms);
    if (!take_event(out))
        return false;
    if (out.kind == Kind::resize)
        resize_frame(int(out.x), int(out.y));
    return true;
}

void inject(const Event& event) { append_event(event); }

void watch(int descriptor, void (*ready)(int descriptor))
{
    watched[descriptor].first = ready;
    if (application)
        start_notifier(descriptor);
}

void unwatch(int descriptor)
{
    auto entry = watched.extract(descriptor);
    if (!entry || !entry.mapped().second)
        return;
    // It may be calling this very function.
    entry.mapped().second->setEnabled(false);
    entry.mapped().second.release()->deleteLater();
}

void set_cursor(const Image& argb, int hot_x, int hot_y)
{
    if (!window)
        return;
    // Callers set it again at every step; the display server need not hear of it.
    static std::vector<uint32_t> shown;
    std::vector<uint32_t> pixels = {uint32_t(argb.width), uint32_t(argb.height), uint32_t(hot_x), uint32_t(hot_y)};
    for (int y = 0; y < argb.height; ++y)
        pixels.insert(pixels.end(), argb.pixels + ptrdiff_t(y) * argb.row, argb.pixels + ptrdiff_t(y) * argb.row + argb.width);
    if (pixels == shown && window->cursor().shape() == Qt::BitmapCursor)
        return;
    shown = std::move(pixels);
    QImage image(reinterpret_cast<const uchar*>(&shown[4]), argb.width, argb.height, qsizetype(argb.width) * 4,
                 QImage::Format_ARGB32);
    const double ratio = QGuiApplication::platformName() == "xcb" ? 1 : window->devicePixelRatio();    // X knows only pixels
    // Wayland has only cursors of a whole scale: at 150 % the library would show this one half as large again.
    const double whole = std::ceil(ratio);
    if (whole != ratio)
        image = image.scaled(QSize(argb.width, argb.height) / ratio * whole, Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
    QPixmap pixmap = QPixmap::fromImage(image);
    pixmap.setDevicePixelRatio(whole);
    window->setCursor(QCursor(pixmap, int(hot_x / ratio), int(hot_y / ratio)));
}

}  // namespace canvora::host
