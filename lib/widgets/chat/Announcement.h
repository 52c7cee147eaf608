#pragma once

#include <QWidget>

// Has the customer's screen reader say what is new in the chat. By itself, the reader only says what has the
// focus, where the customer writes. The widget itself is invisible.
class Announcement final : public QWidget {
    Q_OBJECT

public:
    explicit Announcement(QWidget* parent);

    void say(const QString& text);
};
