#pragma once

#include <functional>
#include <string>

#include <QDialog>
#include <QPointer>
#include <QTextEdit>
#include <QTimer>
#include <QToolButton>
#include <QWidget>

#include "widgets/theme/ThemeController.h"

// Where the customer writes and picks files to send. Return sends, Shift+Return starts a new line.
class ChatUserInputWidget final : public QWidget {
    Q_OBJECT

public:
    ChatUserInputWidget(const ThemeController& theme, QWidget* parent);

    // When the customer can't write, the window itself gets the focus. On a button, a blank would press it.
    void takeFocus() { (isEnabled() ? _input : window())->setFocus(Qt::OtherFocusReason); }
    // Takes a key that the customer has pressed while another widget had the focus.
    void write(QKeyEvent& key);
    bool hasText() const { return !_input->document()->isEmpty(); }
    // Puts a draft from earlier windows before what the customer has typed in these.
    void keepDraft(const QString& draft, std::function<void(const std::string&)> onChange);
    // Says in the empty field that the servers can't be reached.
    void showReconnecting(bool isReconnecting);

    std::function<void(const std::string& text)> sendMessageHandler;
    std::function<void(const std::string& path)> sendFileHandler;
    std::function<bool()> canSendFileHandler;

protected:
    bool eventFilter(QObject* watched, QEvent* event) override;
    void paintEvent(QPaintEvent* event) override;

private:
    QToolButton* createButton(const char* name, const char* asset, const QString& text);
    void fitHeight();
    void sendMessage();
    void sendFile();

    const ThemeController& _theme;
    QToolButton* _sendFileButton;
    QTextEdit* _input;
    QToolButton* _sendMessageButton;
    QTimer _draftPause;
    std::function<void(const std::string&)> _onDraft;
    QPointer<QDialog> _fileChoice;
    QPointer<QDialog> _fileNotice;
};
