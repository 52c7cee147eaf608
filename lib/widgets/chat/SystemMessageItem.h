#pragma once

#include <QPicture>

#include "widgets/chat/ChatText.h"
#include "widgets/theme/ThemeController.h"

// A line of the system between what people say: a sign, a text, and the time while the mouse is here.
class SystemMessageItem final : public ChatText {
    Q_OBJECT

public:
    SystemMessageItem(const ThemeController& theme, QWidget* parent);

    // The path of an SVG, or nothing.
    void setIcon(const QString& path);

protected:
    void paintEvent(QPaintEvent* event) override;

private:
    QPicture _icon;
};
