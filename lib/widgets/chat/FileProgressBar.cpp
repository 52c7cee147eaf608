/*
 * Draws a bar over a moving pattern, with a text across both. setPercent and the timer change only
 * numbers and ask for a repaint, and paintEvent derives the whole picture from them. The timer
 * runs between the show and hide events, so a hidden bar costs no repaints.
 */
#include "widgets/chat/FileProgressBar.h"

#include <QPainter>
#include <QPainterPath>

namespace {

constexpr int padding = 10;
constexpr int barHeight = 22;
constexpr int radius = 4;
// Ten steps of 1.5 pixels shift the pattern by 15 pixels in a second. If 15 is not a multiple of
// the tile's width, the pattern jumps when _step returns to 0.
constexpr int steps = 10;
constexpr int stepMs = 100;
constexpr double stepWidth = 1.5;

} // namespace

FileProgressBar::FileProgressBar(const ThemeController& theme, const QString& text, QWidget* parent)
    : QWidget(parent),
      _background(theme.asset("Chat.ProgressBarBackground")),
      _textColor(theme.color("Chat.MessageBoxForeground")),
      _disabledColor(theme.color("Chat.Disabled")),
      _chunkColor(theme.color("Chat.ProgressBarChunk")),
      _text(text) {
    setFixedSize(fontMetrics().horizontalAdvance(text) + 2 * padding, barHeight);
    setAccessibleName(text);
    _timer.setInterval(stepMs);
    connect(&_timer, &QTimer::timeout, this, [this] {
        _step = (_step + 1) % steps;
        update();
    });
}

// Does not limit the value. FileTransferItemWidget passes 0 to 100.
void FileProgressBar::setPercent(int percent) {
    _percent = percent;
    setAccessibleDescription(QString::number(percent) + '%');
    update();
}

void FileProgressBar::showEvent(QShowEvent* event) {
    _timer.start();
    QWidget::showEvent(event);
}

void FileProgressBar::hideEvent(QHideEvent* event) {
    _timer.stop();
    QWidget::hideEvent(event);
}

void FileProgressBar::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    QPainterPath outline;
    outline.addRoundedRect(rect(), radius, radius);
    painter.setClipPath(outline);
    painter.drawTiledPixmap(QRectF(rect()), _background, {_step * stepWidth, 0});

    // Whole pixels, rounded down: 33 percent of 150 pixels gives 49.
    const QRect done(0, 0, width() * _percent / 100, height());
    painter.fillRect(done, _chunkColor);
    // The text has one colour on the part that is done, and another one on the rest.
    const auto drawText = [&](const QRegion& region, const QColor& color) {
        painter.save();
        // Intersecting keeps the rounded outline in force, and restore() brings it back alone for
        // the next call.
        painter.setClipRegion(region, Qt::IntersectClip);
        painter.setPen(color);
        painter.drawText(rect(), Qt::AlignCenter, _text);
        painter.restore();
    };
    drawText(done, readableOn(_chunkColor));
    drawText(QRegion(rect()) - done, _textColor);

    if (!isEnabled()) painter.fillRect(rect(), _disabledColor);
}
