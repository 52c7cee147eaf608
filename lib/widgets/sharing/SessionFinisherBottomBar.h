#pragma once

#include <functional>

#include <QLabel>
#include <QPushButton>
#include <QWidget>

#include "interprocess/messages/AttendedMessages.h"
#include "widgets/AppletUiOptions.h"
#include "widgets/Closeable.h"

// The sharing bar at the bottom of the screen. It says that the screen is shared, and has the buttons that
// pause and end the session. It lies above every program while a technician is there. In a session without a
// chat it is the customer's only window, and always there.
class SessionFinisherBottomBar final : public QWidget, public SessionWindow {
    Q_OBJECT

public:
    explicit SessionFinisherBottomBar(const AppletUiOptions& options);

    void setChatHandler(std::function<void()> handler) { _onChat = std::move(handler); }
    void setPauseHandler(std::function<void()> handler) { _onPause = std::move(handler); }

    void showAccess(const interprocess::ipcmessages::TechnicianAccess& access);
    // Gives the bar the keyboard if no window has it: without a chat, the customer reaches the buttons only
    // here. The focus is on no button, since the customer may be typing on the desktop.
    void offerKeyboard();

protected:
    void closeEvent(QCloseEvent* event) override;
    void showEvent(QShowEvent* event) override;
    void paintEvent(QPaintEvent* event) override;

private:
    QPushButton* addButton(const char* name, const QString& title, const QColor& ink, const QColor& paper);
    // Hides everything but the buttons that pause and end the session.
    void setShort(bool isShort);
    // Shows as many words as the screen has room for.
    void fit();
    void showWords(bool areShown);
    void showText();
    void place();

    const AppletUiOptions _options;
    std::function<void()> _onChat;
    std::function<void()> _onPause;
    QLabel* const _text;
    QPushButton* _pauseButton;
    QPushButton* _hideButton;
    QPushButton* _chatButton = nullptr;
    bool _isTechnicianThere = false;
    bool _isRefused = false;
    QString _words;
    bool _isShort = false;
};
