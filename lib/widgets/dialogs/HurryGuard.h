#pragma once

#include <QElapsedTimer>
#include <QObject>

class QWidget;

// For a window that opens by itself and takes the keyboard. Who was typing or clicking elsewhere has not read
// it yet: keys and clicks don't count in its first moment, nor for as long as somebody types on.
class HurryGuard final : public QObject {
public:
    // When the window is shown.
    void start(const QWidget& window);

protected:
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    QElapsedTimer _rest;
};
