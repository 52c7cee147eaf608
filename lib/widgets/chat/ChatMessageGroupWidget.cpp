#include "widgets/chat/ChatMessageGroupWidget.h"

#include <utility>

#include <QPainter>

#include "widgets/Drawing.h"
#include "widgets/chat/ChatMessageItemWidget.h"
#include "widgets/chat/ChatMetrics.h"

using namespace chatmetrics;

namespace {

constexpr int bubbleSpacing = 5;

class SenderName final : public ChatText {
public:
    SenderName(const QString& name, const QColor& color, QWidget* parent) : ChatText(parent) {
        setTextMargins({indent, 0, indent, 0});
        setColor(color);
        setText(name);
    }
};

} // namespace

ChatMessageGroupWidget::ChatMessageGroupWidget(const QString& sender, bool isOwn,
                                               const ThemeController& theme, QWidget* parent)
    : ChatColumn({textLeft, 0, margin, 0}, bubbleSpacing, parent),
      _sender(sender),
      _isOwn(isOwn),
      _background(theme.color(isOwn ? "Chat.CustomerMessageBackground" : "Chat.AgentMessageBackground")),
      _foreground(theme.color(isOwn ? "Chat.CustomerMessageForeground" : "Chat.AgentMessageForeground")),
      _timeColor(theme.color("Chat.MessageBoxForeground")),
      _avatar(renderSvgPicture(theme.asset(isOwn ? "Chat.CustomerAvatar" : "Chat.AgentAvatar"), avatar)) {
    append(new SenderName(sender, theme.color("Chat.MessageBoxForeground"), this));
}

void ChatMessageGroupWidget::addPassage(Passage passage, qint64 time) {
    auto* const bubble = new ChatMessageItemWidget(std::move(passage), _background, _foreground, this);
    bubble->setTime(time, _timeColor);
    append(bubble);
}

void ChatMessageGroupWidget::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    painter.drawPicture(margin, 0, _avatar);
}
