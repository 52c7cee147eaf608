#pragma once

class QCloseEvent;
class QWidget;

namespace solvane::ui {

enum class UiCloseType { EndSession, Quit };

} // namespace solvane::ui

// Decides what happens when a window is to be closed. The windows stay open until then.
class Closeable {
public:
    virtual ~Closeable() = default;

    // The session ends only after a question.
    virtual void close(solvane::ui::UiCloseType type) = 0;
};

// The base of the chat and of the sharing bar, which never close by themselves.
class SessionWindow {
public:
    void setCloseable(Closeable* closeable) { _closeable = closeable; }

protected:
    ~SessionWindow() = default;

    void endSession() const;
    // The customer closes the window that is active, and means the session. A window that is closed in the
    // background belongs to a program that is to end.
    void refuseToClose(const QWidget& window, QCloseEvent& event) const;
    // A customer who double-clicks "Resume" has resumed, and not paused as well.
    static void takeDoubleClickForOne(QWidget& button);

private:
    Closeable* _closeable = nullptr;
};
