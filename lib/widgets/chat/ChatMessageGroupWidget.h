#pragma once

#include <QPicture>

#include "widgets/chat/ChatColumn.h"
#include "widgets/chat/Passages.h"
#include "widgets/theme/ThemeController.h"

// Messages of one person that follow each other: a portrait, the name, and a bubble for each message.
class ChatMessageGroupWidget final : public ChatColumn {
    Q_OBJECT

public:
    ChatMessageGroupWidget(const QString& sender, bool isOwn, const ThemeController& theme, QWidget* parent);

    void addPassage(Passage passage, qint64 time);

    bool continues(const QString& sender, bool isOwn) const { return sender == _sender && isOwn == _isOwn; }

protected:
    void paintEvent(QPaintEvent* event) override;

private:
    const QString _sender;
    const bool _isOwn;
    const QColor _background;
    const QColor _foreground;
    const QColor _timeColor;
    const QPicture _avatar;
};
