#pragma once

#include <functional>

#include <QDialog>
#include <QIcon>
#include <QLabel>
#include <QPushButton>
#include <QScrollArea>
#include <QTimer>
#include <QToolButton>

#include "interprocess/messages/AttendedMessages.h"
#include "widgets/AppletUiOptions.h"
#include "widgets/Closeable.h"
#include "widgets/chat/ChatMessageContainerWidget.h"
#include "widgets/chat/ChatUserInputWidget.h"
#include "widgets/chat/IChatWindow.h"
#include "widgets/theme/ThemeController.h"

// The chat's window: the customer's chat with the technician, and the buttons that pause and end the session.
class MainWindow final : public QDialog, public IChatWindow, public SessionWindow {
    Q_OBJECT

public:
    MainWindow(const ThemeController& theme, const AppletUiOptions& options);

    void setPauseHandler(std::function<void()> handler) { _onPause = std::move(handler); }
    void showAccess(const interprocess::ipcmessages::TechnicianAccess& access);
    // To be called when the customer wants to write.
    void openToWrite();
    bool hasDraft() const { return _input->hasText(); }
    bool isAnyFileUnderWay() const { return _messages->isAnyFileUnderWay(); }
    // Whether the session has ended for good.
    bool isOver() const { return _messages->isOver(); }

    // IChatWindow
    IMessageContainer* getMessageContainer() override { return _messages; }
    void showAndRaise() override;
    // Shows a button that asks for the proxy's password again, after the customer has cancelled the question.
    // An empty handler takes the button away.
    void offerProxyQuestion(std::function<void()> ask);
    void setConnected(bool isConnected) override;
    void setSendMessageHandler(std::function<void(const std::string&)> handler) override;
    void keepDraft(const std::string& draft, std::function<void(const std::string&)> onChange) override;
    void setSendFileHandler(std::function<void(const std::string&)> handler) override;

protected:
    void closeEvent(QCloseEvent* event) override;
    void showEvent(QShowEvent* event) override;
    void changeEvent(QEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    QLabel* createLogo();
    QToolButton* createButton(const char* name, const QString& text, const QIcon& icon);
    void showNow();
    void orderFocus(const QWidget& newest);
    bool goToLine(int step);
    void onItemAdded(ChatMessageContainerWidget::ChatItemType type);

    const ThemeController& _theme;
    const AppletUiOptions _options;
    const QIcon _pauseIcon;
    const QIcon _resumeIcon;
    // In the order in which the keyboard reaches them.
    QToolButton* _pauseButton;
    QToolButton* _endButton;
    QScrollArea* _scrollArea;
    ChatMessageContainerWidget* _messages;
    // The last place in the chat that the keyboard reaches.
    QWidget* _lastStop;
    QPushButton* _proxyQuestion;
    ChatUserInputWidget* _input;
    QTimer _scrollTimer;
    bool _isAtEnd = true;
    bool _hasBeenShown = false;
    std::function<void()> _onPause;
    std::function<void()> _onProxyQuestion;
};
