#pragma once

#include <QWidget>

// Has the customer's screen reader say what is new. By itself it reads what has the focus, and that is where
// the customer writes. Nobody sees this.
class Announcement final : public QWidget {
    Q_OBJECT

public:
    explicit Announcement(QWidget* parent);

    void say(const QString& text);
};
