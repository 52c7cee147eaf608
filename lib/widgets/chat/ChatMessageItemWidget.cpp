#include "widgets/chat/ChatMessageItemWidget.h"

#include <utility>

#include <QPainter>

namespace {

constexpr QMargins bubble(10, 5, 10, 5);
constexpr int timeWidth = 30;
constexpr int radius = 5;

} // namespace

ChatMessageItemWidget::ChatMessageItemWidget(Passage passage, const QColor& background,
                                             const QColor& foreground, QWidget* parent)
    : ChatText(parent), _background(background) {
    setTextMargins(bubble + QMargins(0, 0, timeWidth, 0));
    setColor(foreground);
    setPassage(std::move(passage));
}

void ChatMessageItemWidget::paintEvent(QPaintEvent* event) {
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(Qt::NoPen);
    painter.setBrush(_background);
    painter.drawRoundedRect(textRect() + bubble, radius, radius);
    painter.end();
    ChatText::paintEvent(event);
}
