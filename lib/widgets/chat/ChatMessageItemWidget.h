#pragma once

#include "widgets/chat/ChatText.h"

// One message in the chat, or a passage of a long one: a bubble around the text. The time shows beside it
// while the mouse is over it.
class ChatMessageItemWidget final : public ChatText {
    Q_OBJECT

public:
    ChatMessageItemWidget(Passage passage, const QColor& background, const QColor& foreground,
                          QWidget* parent);

protected:
    void paintEvent(QPaintEvent* event) override;

private:
    const QColor _background;
};
