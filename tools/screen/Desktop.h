#pragma once

#include <QWidget>

// What a screen shows where no window is.
class Desktop : public QWidget {
public:
    explicit Desktop(const QString& note);

private:
    void paintEvent(QPaintEvent*) override;

    const QString _note;
};
