/*
 * Draws the screen's background: the wallpaper, or a plain colour with the note when no picture is
 * loaded. The constructor connects changes of the screen's size and of the wallpaper folder, so
 * the window follows both while it is open.
 */
#include "Desktop.h"

#include <QGuiApplication>
#include <QPainter>
#include <QScreen>

#include "platform/state/Settings.h"
#include "platform/state/Wallpaper.h"

Desktop::Desktop(const QString& note) : _note(note) {
    setAttribute(Qt::WA_X11NetWmWindowTypeDesktop);
    setWindowTitle("Desktop");
    const auto fill = [this] { setGeometry(screen()->geometry()); };
    fill();
    connect(screen(), &QScreen::geometryChanged, this, fill);
    const auto showWallpaper = [this] {
        // A failed load leaves the pixmap null, and paintEvent then draws the note.
        _wallpaper.load(QString::fromStdString(platform::setting("wallpaper")));
        update();
    };
    // Watch the folder first, so that no change is missed.
    _changes.addPath(QString::fromStdString(platform::wallpaperFolder().string()));
    showWallpaper();
    connect(&_changes, &QFileSystemWatcher::directoryChanged, this, showWallpaper);
}

void Desktop::paintEvent(QPaintEvent*) {
    // The program's start polls this through isPainted, to wait until the desktop is visible.
    _isPainted = true;
    QPainter painter(this);
    if (!_wallpaper.isNull()) {
        // Fills the screen and keeps the picture's proportions.
        const auto size = _wallpaper.size().scaled(this->size(), Qt::KeepAspectRatioByExpanding);
        QRect place({}, size);
        place.moveCenter(rect().center());
        painter.setRenderHint(QPainter::SmoothPixmapTransform);
        return painter.drawPixmap(place, _wallpaper);
    }
    painter.fillRect(rect(), QColor(0x2b, 0x4a, 0x6f));
    painter.setPen(QColor(255, 255, 255, 210));
    auto font = painter.font();
    font.setPixelSize(17);
    painter.setFont(font);
    const QRect place = rect().adjusted(40, 40, -40, -40);
    painter.drawText(place, Qt::AlignHCenter | Qt::AlignBottom | Qt::TextWordWrap, _note);
}
