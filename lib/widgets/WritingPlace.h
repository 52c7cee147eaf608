#pragma once

#include <cstdint>

#include <QElapsedTimer>
#include <QObject>

#include "screen/input/InputHook.h"
#include "windef.h"

class QGuiApplication;

// Where the customer writes: in the window that had the keyboard last, which may be another program's. Who
// answers a question, or only clicks on a button here, goes on there. In the chat, the rest of a password
// would be sent.
//
// So the chat counts once the customer has written there, or it had the keyboard before the click.
class WritingPlace final : public QObject {
public:
    // There is one, from the application's beginning to its end.
    explicit WritingPlace(QGuiApplication& application);
    ~WritingPlace() override;
    static WritingPlace& get() { return *_instance; }

    // Before something that nobody here has asked for takes the keyboard.
    void note();
    // False where nobody had the keyboard.
    bool goBack() const;
    // Closed, say: its keyboard goes to the next window, and not by anybody's choice.
    bool isGone() const;
    // Whether the customer has come here by themselves, and has done nothing elsewhere since. Who has rested
    // for long begins anew, and counts as here.
    bool isHere() const;
    void come();

protected:
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    static void onForeground();

    static WritingPlace* _instance;

    const CQDMTerminalInputHookHelper _hand{this};
    HWND _window = nullptr;
    std::uint64_t _lastTouchHere = 0;
    struct WinEventHook* const _hook;
    // Since one of these windows has had the keyboard.
    QElapsedTimer _sinceChange;
};
