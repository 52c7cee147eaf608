#pragma once

#include <map>
#include <memory>
#include <optional>
#include <utility>

#include <QSystemTrayIcon>
#include <QTimer>

#include "widgets/AppletUiOptions.h"
#include "widgets/chat/Announcement.h"
#include "widgets/chat/ChatColumn.h"
#include "widgets/chat/ChatMessageGroupWidget.h"
#include "widgets/chat/FileTransferItemWidget.h"
#include "widgets/chat/IMessageContainer.h"
#include "widgets/chat/SystemMessageItem.h"
#include "widgets/theme/ThemeController.h"

// The chat's lines and files, the oldest first. What the technician sends also shows as a notification.
class ChatMessageContainerWidget final : public ChatColumn, public IMessageContainer {
    Q_OBJECT

public:
    enum class ChatItemType { System, Message, File, None };

    ChatMessageContainerWidget(const AppletUiOptions& options, const ThemeController& theme, QWidget* parent);

    // Whether the customer is sending a file. They can send only one at a time.
    bool isSendingFile() const;
    // Whether the customer would lose a file if the session ended now.
    bool isAnyFileUnderWay() const;
    // Whether the session has ended for good, so that the customer can write no more.
    bool isOver() const;
    // Takes away the line about the servers, which are reached again.
    void endHindrance();

    // IMessageContainer
    void addMessage(const std::string& sender, const std::string& message, bool ownMessage, std::int64_t time,
                    bool history) override;
    void addSystemMessage(const common::SystemMessageType& type, const common::SystemMessage& message,
                          std::int64_t time, const std::vector<std::string>& args) override;
    void showUnsentLines(const std::vector<std::string>& lines) override;
    void addFile(const common::FileTransferInfo& info, bool history) override;
    void updateFile(const common::FileTransferInfo& info) override;
    void setFileCancelHandler(std::function<void(const std::string&)> handler) override;
    void setFileDownloadHandler(FileTransferItemWidget::DownloadHandler handler) override;
    void hideNotificationIcon() override;

    // Called for each new item.
    std::function<void(ChatItemType)> itemAddedHandler;
    // Called when the customer clicks on the icon in the tray or on a notification.
    std::function<void()> iconClickedHandler;

protected:
    void paintEvent(QPaintEvent* event) override;

private:
    struct Transfer {
        FileTransferItemWidget* item;
        // Takes the item's place when the transfer ends.
        SystemMessageItem* result;
        bool isHistory;
    };

    void addPassage(const QString& sender, const Passage& passage, bool isOwn, qint64 time, bool isNews);
    void showHindrance(common::SystemMessage message, const QString& text);
    void showPresent();
    void addFileNow(const common::FileTransferInfo& info, bool isHistory);
    void showResult(const Transfer& transfer);
    SystemMessageItem* createSystemMessageItem(qint64 time);
    // Null, after a line in the log, when there was none.
    const Transfer* findTransfer(const std::string& guid) const;
    void finishAdding(ChatItemType type);
    // Shows a notification, and has a screen reader say it.
    void notify(const QString& title, const QString& text);

    const ThemeController& _theme;
    const QColor _background;
    // In a session without a chat, the client's own lines show as notifications.
    const bool _isSeen;
    ChatItemType _lastItemType = ChatItemType::None;
    ChatMessageGroupWidget* _lastGroup = nullptr;
    // These stand below the chat for as long as they are true.
    std::vector<std::string> _unsentLines;
    std::optional<std::pair<common::SystemMessage, QString>> _hindrance;
    QTimer _unsentPause;
    std::map<std::string, Transfer> _transfers;
    std::function<void(const std::string&)> _onCancel;
    FileTransferItemWidget::DownloadHandler _onDownload;
    Announcement* _announcement;
    std::unique_ptr<QSystemTrayIcon> _notificationIcon;
    // Of many notifications that come at once, only the last is shown.
    QTimer _notificationPause;
    QString _notificationTitle;
    QString _notificationText;
};
