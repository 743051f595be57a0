/*
 * Hands a web address or a local HTML page to the desktop's browser through xdg-open. Both entry
 * points check their argument and return without waiting, so true means that an attempt was made.
 * A failure comes back as a no_browser event, which needs Qt's event loop to run.
 */
#include "platform/host/host_qt.h"

#include "platform/host/host_queue.h"

#include <QFileInfo>
#include <QProcess>
#include <QUrl>

#include <unistd.h>
#include <vector>

namespace canvora::host {

// Some desktops keep xdg-open as long as the browser, so nobody waits for its end.
static void open_in_browser(const QString& page)
{
    static std::vector<QProcess*>& running = *new std::vector<QProcess*>;       // deleting one would end its browser
    QProcess* opener = running.emplace_back(new QProcess);
    opener->setProcessChannelMode(QProcess::ForwardedChannels);
    opener->setStandardInputFile(QProcess::nullDevice());
    opener->setChildProcessModifier([] { setsid(); });      // it stays when the program's terminal is closed
    const auto end = [opener, page](bool opened) {
        if (!opened) {
            Event event;
            event.kind = Kind::no_browser;
            event.ms = steady_ms();
            event.paths = {page.toStdString()};
            append_event(std::move(event));
        }
        std::erase(running, opener);
        // This runs inside a signal of the opener itself, so deleting it at once would pull it
        // from under its caller.
        opener->deleteLater();
    };
    QObject::connect(opener, &QProcess::finished, [end](int result, QProcess::ExitStatus status) {
        end(status == QProcess::NormalExit && result == 0);
    });
    // What never started doesn't finish either.
    QObject::connect(opener, &QProcess::errorOccurred, [end](QProcess::ProcessError error) {
        // A crash also emits finished, so handling it here would run the ending twice.
        if (error == QProcess::FailedToStart)
            end(false);
    });
    opener->start("xdg-open", {page});
}

bool open_address(const std::string& address)
{
    const QUrl url(QString::fromStdString(address), QUrl::StrictMode);
    // "example.org/a" has no scheme and so no host: refused.
    if (!url.isValid() || url.host().isEmpty() || (url.scheme() != "http" && url.scheme() != "https"))
        return false;
    open_in_browser(QString::fromLatin1(url.toEncoded()));
    return true;
}

bool open_page(const std::string& path)
{
    const QFileInfo page(QString::fromStdString(path));
    // The suffix is compared with case: "a.b.html" passes, "a.HTML" doesn't.
    if (!page.isFile() || page.suffix() != "html")
        return false;
    // Absolute, so a name that starts with a dash can't pass for an option.
    open_in_browser(page.canonicalFilePath());
    return true;
}

}  // namespace canvora::host
