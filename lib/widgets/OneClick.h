#pragma once

#include <utility>

#include <QMouseEvent>

// A button for which a double click is one click: the second one would take back what the customer wanted,
// such as a pause.
template <typename Button>
class OneClick final : public Button {
public:
    using Button::Button;

protected:
    void mouseDoubleClickEvent(QMouseEvent*) override { _isSecond = true; }
    void mouseReleaseEvent(QMouseEvent* event) override {
        if (!std::exchange(_isSecond, false)) Button::mouseReleaseEvent(event);
    }

private:
    bool _isSecond = false;
};
