#include "widgets/chat/ChatMessageContainerWidget.h"

#include <algorithm>
#include <utility>

#include <QCoreApplication>
#include <QDateTime>
#include <QLoggingCategory>
#include <QPaintEvent>
#include <QPainter>

#include "widgets/IncomingWork.h"
#include "widgets/Resources.h"
#include "widgets/Texts.h"
#include "widgets/chat/SystemMessageTranslator.h"

namespace {

using Topic = common::SystemMessageTopic;

Q_LOGGING_CATEGORY(category, "ChatMessageContainerWidget")

constexpr QMargins margins(0, 10, 0, 10);
constexpr int spacing = 10;
constexpr int notificationMs = 10'000;
constexpr int notificationPauseMs = 200;
constexpr int unsentPauseMs = 500;
// The customer reads a notification at a glance, and it must not hide much of the screen.
constexpr int longestNotification = 250;
constexpr int longestNotifiedName = 20;
// After a restart of the windows, older lines come again and are no news.
constexpr qint64 newsMs = 10'000;

const char* iconName(common::SystemMessageType type) {
    switch (type) {
        case common::SystemMessageType::Alert:
            return "Chat.SystemMessage.Alert";
        case common::SystemMessageType::Success:
            return "Chat.SystemMessage.Success";
        case common::SystemMessageType::Fail:
            return "Chat.SystemMessage.Fail";
        case common::SystemMessageType::Question:
            return "Chat.SystemMessage.Question";
    }
    return "";
}

} // namespace

ChatMessageContainerWidget::ChatMessageContainerWidget(const AppletUiOptions& options,
                                                       const ThemeController& theme, QWidget* parent)
    : ChatColumn(margins, spacing, parent),
      _theme(theme),
      _background(theme.color("Chat.MessageBoxBackground")),
      _isSeen(options.chatEnabled),
      _announcement(new Announcement(this)) {
    _unsentPause.setSingleShot(true);
    _unsentPause.setInterval(unsentPauseMs);
    connect(&_unsentPause, &QTimer::timeout, this, &ChatMessageContainerWidget::showPresent);
    if (options.applicationType != helper::ApplicationType::Attended) return;
    _notificationIcon = std::make_unique<QSystemTrayIcon>(QIcon(productIconPath));
    _notificationIcon->setToolTip(QCoreApplication::translate("QAction", "QMSG_ATTENDED_TITLE"));
    const auto onClicked = [this] {
        if (iconClickedHandler) iconClickedHandler();
    };
    connect(_notificationIcon.get(), &QSystemTrayIcon::activated, this, onClicked);
    connect(_notificationIcon.get(), &QSystemTrayIcon::messageClicked, this, onClicked);
    _notificationIcon->show();
    _notificationPause.setSingleShot(true);
    _notificationPause.setInterval(notificationPauseMs);
    connect(&_notificationPause, &QTimer::timeout, this, [this] {
        _notificationIcon->showMessage(_notificationTitle, _notificationText, QIcon(productIconPath),
                                       notificationMs);
    });
}

bool ChatMessageContainerWidget::isSendingFile() const {
    return std::any_of(_transfers.begin(), _transfers.end(), [](const auto& transfer) {
        const auto& item = *transfer.second.item;
        return item.isUnderWay() && item.info().sender.empty() && !item.info().isFetched();
    });
}

bool ChatMessageContainerWidget::isAnyFileUnderWay() const {
    return std::any_of(_transfers.begin(), _transfers.end(), [](const auto& transfer) {
        const auto& item = *transfer.second.item;
        const auto& info = item.info();
        // The customer loses nothing with a file that the technician fetches, or has only offered.
        return item.isUnderWay() && !info.isFetched() &&
               (info.sender.empty() || info.status != common::FileTransferInfo::Status::New);
    });
}

void ChatMessageContainerWidget::addMessage(const std::string& sender, const std::string& message,
                                            bool ownMessage, std::int64_t time, bool history) {
    bool isFirst = true;
    for (auto& passage : passagesOf(QString::fromStdString(message))) {
        const bool isNews = std::exchange(isFirst, false) && !ownMessage && !history;
        doIncoming(this, [=, name = nameOf(sender), passage = std::move(passage)] {
            addPassage(name, passage, ownMessage, time, isNews);
        });
    }
}

void ChatMessageContainerWidget::addPassage(const QString& sender, const Passage& passage, bool isOwn,
                                            qint64 time, bool isNews) {
    const auto name = !sender.isEmpty() ? sender : isOwn ? tr("QMSG_MESSAGE_YOU") : tr("QMSG_MESSAGE_EXPERT");
    if (_lastItemType != ChatItemType::Message || !_lastGroup->continues(name, isOwn)) {
        _lastGroup = new ChatMessageGroupWidget(name, isOwn, _theme, this);
        append(_lastGroup);
    }
    _lastGroup->addPassage(passage, time);
    if (isNews) notify(fill(tr("QMSG_MESSAGEBYAGENT"), {quote(name, longestNotifiedName)}), textOf(passage));
    finishAdding(ChatItemType::Message);
}

void ChatMessageContainerWidget::addSystemMessage(const common::SystemMessageType& type,
                                                  const common::SystemMessage& message, std::int64_t time,
                                                  const std::vector<std::string>& args) {
    doIncoming(this, [=] {
        QStringList values;
        for (const auto& value : args) values.append(quote(nameOf(value)));
        const auto text = fill(SystemMessageTranslator::translateSystemMessage(message), values);
        const bool isNews = QDateTime::currentMSecsSinceEpoch() - time < newsMs;
        if (isNews && _isSeen) _announcement->say(text);
        if (isNews && !_isSeen) notify(QCoreApplication::translate("QAction", "QMSG_ATTENDED_TITLE"), text);
        const auto topic = common::topicOf(message);
        if (topic == Topic::Hindrance || topic == Topic::End) return showHindrance(message, text);
        auto* const notice = createSystemMessageItem(time);
        notice->setIcon(_theme.asset(iconName(type)));
        notice->setText(text);
        finishAdding(ChatItemType::System);
    });
}

void ChatMessageContainerWidget::showHindrance(common::SystemMessage message, const QString& text) {
    if (_hindrance && _hindrance->first == message) return;
    _hindrance = {message, text};
    showPresent();
}

bool ChatMessageContainerWidget::isOver() const {
    return _hindrance && common::topicOf(_hindrance->first) == Topic::End;
}

void ChatMessageContainerWidget::endHindrance() {
    _announcement->say(tr("QMSG_SESSION_CONNECTED"));
    if (std::exchange(_hindrance, std::nullopt)) showPresent();
}

void ChatMessageContainerWidget::showUnsentLines(const std::vector<std::string>& lines) {
    doIncoming(this, [=] {
        if (lines == _unsentLines) return;
        const bool isNew = lines.size() > _unsentLines.size();
        _unsentLines = lines;
        // Most lines arrive in the chat at once, and would only flicker here.
        isNew ? _unsentPause.start() : showPresent();
    });
}

void ChatMessageContainerWidget::showPresent() {
    if (_unsentLines.empty() && !_hindrance) return setFooter(nullptr);
    auto* const present = new ChatColumn({}, spacing, this);
    const auto now = QDateTime::currentMSecsSinceEpoch();
    if (!_unsentLines.empty()) {
        auto* const group = new ChatMessageGroupWidget(tr("QMSG_MESSAGE_YOU"), true, _theme, present);
        for (const auto& line : _unsentLines) {
            for (auto& passage : passagesOf(QString::fromStdString(line)))
                group->addPassage(std::move(passage), now);
        }
        present->append(group);
    }
    if (_hindrance) {
        auto* const notice = new SystemMessageItem(_theme, present);
        notice->setIcon(_theme.asset(iconName(common::SystemMessageType::Alert)));
        notice->setText(_hindrance->second);
        present->append(notice);
    }
    setFooter(present);
    if (itemAddedHandler) itemAddedHandler(ChatItemType::System);
}

SystemMessageItem* ChatMessageContainerWidget::createSystemMessageItem(qint64 time) {
    auto* const item = new SystemMessageItem(_theme, this);
    item->setTime(time, _theme.color("Chat.MessageBoxForeground"));
    append(item);
    return item;
}

void ChatMessageContainerWidget::addFile(const common::FileTransferInfo& info, bool history) {
    doIncoming(this, [=] { addFileNow(info, history); });
}

void ChatMessageContainerWidget::addFileNow(const common::FileTransferInfo& info, bool isHistory) {
    // The handlers may be set after the first file has come.
    auto* const widget = new FileTransferItemWidget(
        [this](const auto& guid) {
            if (_onCancel) _onCancel(guid);
        },
        [this](const auto& guid, const auto& path, std::int64_t replacedTime) {
            if (_onDownload) _onDownload(guid, path, replacedTime);
        },
        _theme, info, this);
    append(widget);

    if (!isHistory) {
        const auto title = !info.sender.empty() ? fill(tr("QMSG_FILESENDBYAGENT"),
                                                       {quote(nameOf(info.sender), longestNotifiedName)})
                           : info.isFetched()   ? widget->text()
                                                : tr("QMSG_FILESENDBYCUSTOMER");
        notify(title, widget->displayName());
    }
    finishAdding(ChatItemType::File);

    auto* const result = createSystemMessageItem(info.time);
    result->hide();
    const auto& transfer = _transfers[info.guid] = {widget, result, isHistory};
    if (!widget->isUnderWay()) showResult(transfer);
}

void ChatMessageContainerWidget::showResult(const Transfer& transfer) {
    const auto& info = transfer.item->info();
    auto* result = transfer.result;
    // The file's technician has gone, and the customer may have scrolled far past the file's own item.
    if (info.problem == common::FileProblem::Lost) {
        result = createSystemMessageItem(info.time);
        finishAdding(ChatItemType::System);
    }
    result->setText(transfer.item->text());
    result->setIcon(_theme.asset(info.status == common::FileTransferInfo::Status::Finished
                                     ? "Chat.SystemMessage.Success"
                                     : "Chat.SystemMessage.Fail"));
    transfer.item->hide();
    result->show();
}

void ChatMessageContainerWidget::updateFile(const common::FileTransferInfo& info) {
    doIncoming(this, [=] {
        const auto* const transfer = findTransfer(info.guid);
        if (!transfer) return;
        auto& item = *transfer->item;
        const auto former = item.info();
        item.update(info);
        const bool isNews = former.status != item.info().status || former.problem != item.info().problem;
        if (!isNews) return;
        if (!item.isUnderWay()) {
            showResult(*transfer);
        } else if (info.status == common::FileTransferInfo::Status::InProgress) {
            return;
        }
        if (!transfer->isHistory) _announcement->say(item.text());
    });
}

const ChatMessageContainerWidget::Transfer* ChatMessageContainerWidget::findTransfer(
    const std::string& guid) const {
    const auto found = _transfers.find(guid);
    if (found != _transfers.end()) return &found->second;
    qCWarning(category) << "Failed to get file transfer item with the following guid:" << guid.c_str();
    return nullptr;
}

void ChatMessageContainerWidget::finishAdding(ChatItemType type) {
    _lastItemType = type;
    if (itemAddedHandler) itemAddedHandler(type);
}

void ChatMessageContainerWidget::notify(const QString& title, const QString& text) {
    _announcement->say(title + '\n' + text);
    if (!_notificationIcon) return;
    _notificationTitle = title;
    _notificationText = fitted(text.simplified(), longestNotification);
    if (!_notificationPause.isActive()) _notificationPause.start();
}

void ChatMessageContainerWidget::setFileCancelHandler(std::function<void(const std::string&)> handler) {
    _onCancel = std::move(handler);
}

void ChatMessageContainerWidget::setFileDownloadHandler(FileTransferItemWidget::DownloadHandler handler) {
    _onDownload = std::move(handler);
}

void ChatMessageContainerWidget::hideNotificationIcon() {
    if (_notificationIcon) _notificationIcon->hide();
}

void ChatMessageContainerWidget::paintEvent(QPaintEvent* event) {
    QPainter(this).fillRect(event->rect(), _background);
}
