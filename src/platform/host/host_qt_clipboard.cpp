#include "platform/host/host_qt.h"

#include "platform/host/host_queue.h"

#include <QClipboard>
#include <QGuiApplication>
#include <QImage>
#include <QImageReader>
#include <QPainter>

// Without a clipboard manager on the desktop, what was copied is gone when the program ends.

namespace canvora::host {

void watch_clipboard()
{
    // Copied pictures may be as large as the documents of other programs.
    QImageReader::setAllocationLimit(2048);
    QClipboard* clipboard = QGuiApplication::clipboard();
    QObject::connect(clipboard, &QClipboard::dataChanged, clipboard, [clipboard] {
        if (!clipboard->ownsClipboard())
            append_plain(Kind::clipboard);
    });
}

bool clip_put(const Image& image)
{
    if (!qGuiApp || image.width <= 0 || image.height <= 0)
        return false;
    const QImage borrowed(reinterpret_cast<const uchar*>(image.pixels), image.width, image.height,
                          qsizetype(image.row) * 4, QImage::Format_RGB32);
    // The copy also sets the unused byte, which some programs read as opacity.
    const QImage copy = borrowed.convertToFormat(QImage::Format_RGB888);
    if (copy.isNull())
        return false;
    QGuiApplication::clipboard()->setImage(copy);
    return true;
}

bool clip_get(std::vector<uint32_t>& pixels, int& width, int& height)
{
    if (!qGuiApp)
        return false;
    const QImage image = QGuiApplication::clipboard()->image();
    if (image.isNull())
        return false;
    width = image.width();
    height = image.height();
    pixels.assign(size_t(width) * height, 0xFFFFFFFF);
    // What is transparent shows white paper.
    QImage paper(reinterpret_cast<uchar*>(pixels.data()), width, height, qsizetype(width) * 4, QImage::Format_RGB32);
    QPainter(&paper).drawImage(QRect(0, 0, width, height), image);
    for (uint32_t& pixel : pixels)
        pixel &= 0xFFFFFF;
    return true;
}

void clip_put_text(std::string_view text)
{
    if (qGuiApp)
        QGuiApplication::clipboard()->setText(QString::fromUtf8(text.data(), qsizetype(text.size())));
}

std::string clip_get_text()
{
    return qGuiApp ? QGuiApplication::clipboard()->text().toStdString() : std::string();
}

}  // namespace canvora::host
