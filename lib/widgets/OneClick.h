#pragma once

#include <utility>

#include <QElapsedTimer>
#include <QMouseEvent>

// A button for which a double click is one click: the second one would take back what the customer wanted,
// such as a pause. So is whatever has been clicked while the windows were busy, which comes all at once:
// nobody has seen yet what the first click has done.
template <typename Button>
class OneClick final : public Button {
public:
    using Button::Button;

protected:
    void mousePressEvent(QMouseEvent* event) override {
        constexpr qint64 unseenMs = 300;
        _isSecond = _sinceClick.isValid() && _sinceClick.elapsed() < unseenMs;
        if (!_isSecond) Button::mousePressEvent(event);
    }
    void mouseDoubleClickEvent(QMouseEvent*) override { _isSecond = true; }
    void mouseReleaseEvent(QMouseEvent* event) override {
        if (std::exchange(_isSecond, false)) return;
        _sinceClick.start();
        Button::mouseReleaseEvent(event);
    }

private:
    bool _isSecond = false;
    QElapsedTimer _sinceClick;
};
