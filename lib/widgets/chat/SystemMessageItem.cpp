/*
 * Keeps margins free around a ChatText and paints the sign in the left one before the base class
 * paints the text.
 */
#include "widgets/chat/SystemMessageItem.h"

#include <QPainter>

#include "widgets/Drawing.h"
#include "widgets/chat/ChatMetrics.h"

using namespace chatmetrics;

namespace {

constexpr int iconSize = 16;
constexpr int timeWidth = 30;
constexpr int above = 1;
constexpr int below = 4;

} // namespace

SystemMessageItem::SystemMessageItem(const ThemeController& theme, QWidget* parent) : ChatText(parent) {
    setTextMargins({textLeft + indent, above, margin + timeWidth, below});
    setColor(theme.color("Chat.MessageBoxForeground"));
}

void SystemMessageItem::setIcon(const QString& path) {
    _icon = renderSvgPicture(path, {iconSize, iconSize});
    update();
}

void SystemMessageItem::paintEvent(QPaintEvent* event) {
    QPainter painter(this);
    painter.drawPicture(margin + (avatarSize - iconSize) / 2, above, _icon);
    // Qt lets only one painter work on a widget at a time, so this one must end before the base
    // class paints.
    painter.end();
    ChatText::paintEvent(event);
}
