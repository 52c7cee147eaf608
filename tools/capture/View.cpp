#include "View.h"

#include <QDir>
#include <QKeyEvent>
#include <QPainter>
#include <memory>

#include "platform/media/Frame.h"

namespace {

constexpr int footer = 28;

} // namespace

View::View(TellCost tellCost) : _tellCost(std::move(tellCost)) {
    setWindowTitle("What a technician sees");
    resize(1024, 640 + footer);
}

void View::push(qdmmedialib::IVideoFrame* frame) {
    const std::unique_ptr<platform::media::Frame> owned(static_cast<platform::media::Frame*>(frame));
    const QImage picture(static_cast<const uchar*>(owned->pixels().address()), owned->width, owned->height,
                         QImage::Format_RGB32);
    {
        const std::lock_guard lock(_mutex);
        _picture = picture.copy();
        _cost = _tellCost();
    }
    QMetaObject::invokeMethod(
        this, [this] { update(); }, Qt::QueuedConnection);
}

QImage View::picture() const {
    const std::lock_guard lock(_mutex);
    return _picture;
}

void View::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    painter.fillRect(rect(), QColor(0x20, 0x24, 0x2a));
    painter.setPen(QColor(0xd8, 0xdc, 0xe2));
    const std::lock_guard lock(_mutex);
    const QRect line(12, height() - footer, width() - 24, footer);
    painter.drawText(line, Qt::AlignVCenter | Qt::AlignLeft,
                     _picture.isNull() ? "There is no picture." : _cost);
    painter.drawText(line, Qt::AlignVCenter | Qt::AlignRight, _note);
    if (_picture.isNull()) return;
    const QRect room = rect().adjusted(0, 0, 0, -footer);
    QRect place({}, _picture.size().scaled(room.size(), Qt::KeepAspectRatio));
    place.moveCenter(room.center());
    painter.setRenderHint(QPainter::SmoothPixmapTransform);
    painter.drawImage(place, _picture);
}

void View::keyPressEvent(QKeyEvent* event) {
    if (event->key() == Qt::Key_S) save();
}

void View::save() {
    const auto file = QDir::current().filePath("capture.png");
    _note = picture().save(file) ? "Saved as " + file : "Can't write " + file;
    update();
}
