#pragma once

#include <utility>

#include <QElapsedTimer>
#include <QMouseEvent>

// A button for which a double click is one click: the second one would take back what the customer wanted,
// such as a pause. So is whatever has been clicked while the windows were busy, which comes all at once:
// nobody has seen yet what the first click has done.
//
// How long a double click may take is a setting that any program can raise to several seconds. So it takes no
// longer here than the system offers people with slow hands.
template <typename Button>
class OneClick final : public Button {
public:
    using Button::Button;

protected:
    void mousePressEvent(QMouseEvent* event) override {
        const qint64 unseenMs = event->type() == QEvent::MouseButtonDblClick ? 900 : 300;
        _isSecond = _sinceClick.isValid() && _sinceClick.elapsed() < unseenMs;
        if (!_isSecond) Button::mousePressEvent(event);
    }
    void mouseReleaseEvent(QMouseEvent* event) override {
        if (std::exchange(_isSecond, false)) return;
        Button::mouseReleaseEvent(event);
        // Now they can see what it has done.
        _sinceClick.start();
    }

private:
    bool _isSecond = false;
    QElapsedTimer _sinceClick;
};
