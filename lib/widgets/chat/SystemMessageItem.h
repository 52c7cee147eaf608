#pragma once

#include <QPicture>

#include "widgets/chat/ChatText.h"
#include "widgets/theme/ThemeController.h"

// A line that the client itself writes into the chat: a sign and a text.
class SystemMessageItem final : public ChatText {
    Q_OBJECT

public:
    SystemMessageItem(const ThemeController& theme, QWidget* parent);

    // The path of an SVG file, or an empty one for no sign.
    void setIcon(const QString& path);

protected:
    void paintEvent(QPaintEvent* event) override;

private:
    QPicture _icon;
};
