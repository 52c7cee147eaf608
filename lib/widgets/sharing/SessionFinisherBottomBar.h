#pragma once

#include <functional>
#include <string>

#include <QLabel>
#include <QPushButton>
#include <QWidget>

#include "interprocess/messages/AttendedMessages.h"
#include "widgets/AppletUiOptions.h"
#include "widgets/ClosedByOwner.h"

// Says at the bottom of the screen that it is shared, pauses what a technician may do, and ends the session.
// It lies above every program for as long as there is such a technician: whatever the customer works with,
// and whatever is asked, these two buttons are at hand. Without a chat it is the customer's only window, and
// always there.
class SessionFinisherBottomBar final : public QWidget, public ClosedByOwner {
    Q_OBJECT

public:
    explicit SessionFinisherBottomBar(const AppletUiOptions& options);

    void setChatHandler(std::function<void()> handler) { _onChat = std::move(handler); }
    void setPauseHandler(std::function<void()> handler) { _onPause = std::move(handler); }

    void showAccess(const interprocess::ipcmessages::TechnicianAccess& access);
    // Without a chat, the bar is where the keyboard gets to the customer's buttons. But it may come while
    // they type on the desktop: none of these keys is to press one.
    void offerKeyboard();

protected:
    void closeEvent(QCloseEvent* event) override;
    void showEvent(QShowEvent* event) override;
    void paintEvent(QPaintEvent* event) override;

private:
    QPushButton* addButton(const char* name, const QString& title, const QColor& ink, const QColor& paper);
    // What a technician could hide too is never more than the words: the two buttons stay.
    void setShort(bool isShort);
    // Nor does a screen without room for the words keep them away for good.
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
