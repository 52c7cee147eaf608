#pragma once

#include "widgets/chat/ChatText.h"

// What a person has written, or a passage of it: a bubble that fits its text, with the time beside it while
// the mouse is here.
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
