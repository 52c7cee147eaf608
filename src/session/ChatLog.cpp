#include "session/ChatLog.h"

#include <algorithm>
#include <optional>
#include <utility>

#include "common/Clock.h"
#include "text/Random.h"
#include "text/json/JsonRecord.h"

namespace solvane::service {
namespace {

constexpr int linesAtOnce = 50;
constexpr std::size_t leastSize = 1024;
// It takes too long to write a longer chat to the disk.
constexpr std::size_t mostKeptBytes = 512 << 10;
constexpr char storeKey[] = "Chat";
constexpr char member[] = "items";
constexpr char readersKey[] = "ChatReaders";

const std::string& idOf(const interprocess::ipcmessages::IpcMessage& item) {
    using namespace interprocess::ipcmessages;
    if (const auto* const file = std::get_if<FileTransferItem>(&item)) return file->info.guid;
    const auto* const line = std::get_if<ChatMessage>(&item);
    return line ? line->messageId : std::get<SystemMessage>(item).messageId;
}

} // namespace

ChatLog::ChatLog(interprocess::IIpcController& ipcController, common::ITaskQueue& queue,
                 common::ISafeStore& answers, common::ISafeStore& store)
    : _ipcController(ipcController), _queue(queue), _answers(answers), _store(store) {
    load();
}

void ChatLog::load() {
    _customer = _answers.getValue(customerKey);
    rapidjson::Document readers;
    if (const auto known = _store.getValue(readersKey);
        !known.empty() && !persistence::readJson(known, readers))
        persistence::fromJsonValue(readers, _readers);
    std::vector<std::string> items;
    const auto kept = _store.getValue(storeKey);
    if (kept.empty() || !persistence::deserializeUnder(member, kept, items)) return;
    for (const auto& json : items) {
        auto item = persistence::json_deserialize(json);
        if (!item) continue;
        if (auto* const file = std::get_if<FileTransferItem>(&*item)) {
            file->history = true;
            show(*file);
            continue;
        }
        if (auto* const line = std::get_if<ChatMessage>(&*item)) line->history = true;
        _kept.insert(idOf(*item));
        append(*item);
    }
    _firstNew = _items.size();
}

void ChatLog::keep() const {
    if (_items.empty()) return;
    keepReaders();
    if (_size > mostKeptBytes) {
        _store.removeValue(storeKey);
        return;
    }
    std::vector<std::string> items;
    for (const auto& item : _items) items.push_back(persistence::json_serialize(item));
    _store.setValue(storeKey, persistence::serializeUnder(member, items));
}

const common::FileTransferInfo* ChatLog::findFile(const std::string& guid) const {
    const auto found = _files.find(guid);
    return found == _files.end() ? nullptr : &std::get<FileTransferItem>(_items[found->second]).info;
}

void ChatLog::setCustomer(const std::string& user, bool isLinked) {
    _reader = user;
    if (user.empty() || user == _customer || (!isLinked && !_customer.empty())) return;
    // After a crash, lines without a reader are for the new customer.
    keepReaders();
    _customer = user;
    _answers.setValue(customerKey, user);
}

void ChatLog::keepFor(const std::string& user, const std::string& id) {
    if (!user.empty() && _readers.emplace(id, user).second && user != _customer) keepReaders();
}

void ChatLog::keepReaders() const {
    rapidjson::Document readers;
    persistence::toJsonValue(_readers, readers, readers.GetAllocator());
    _store.setValue(readersKey, persistence::toJsonText(readers));
}

std::string ChatLog::readerOf(const IpcMessage& item) const {
    const auto* const notice = std::get_if<SystemMessage>(&item);
    if (notice && common::topicOf(notice->message) != common::SystemMessageTopic::Access) return {};
    const auto* const line = std::get_if<ChatMessage>(&item);
    const auto* const file = std::get_if<FileTransferItem>(&item);
    const bool isHistory = (line && line->history) || (file && file->history);
    return isHistory || _reader.empty() ? _customer : _reader;
}

bool ChatLog::isShown(std::size_t place) const {
    const auto& reader = _readers.at(idOf(_items[place]));
    return reader.empty() || reader == _reader;
}

void ChatLog::append(IpcMessage item) {
    const auto* const line = std::get_if<ChatMessage>(&item);
    if (const auto& id = idOf(item); _readers.count(id) == 0) _readers[id] = readerOf(item);
    _size += leastSize + (line ? line->message.value.size() : 0);
    _items.push_back(std::move(item));
    goOn();
}

ChatLog::SystemMessage ChatLog::noticeNow(common::SystemMessageType type, common::SystemMessage message,
                                          std::vector<std::string> arguments) {
    return {common::util::getCurrentTimeMillis(), common::util::generateUuid(), type, message,
            std::move(arguments)};
}

void ChatLog::add(SystemMessage message) {
    if (_heard.insert(message.messageId).second && _kept.erase(message.messageId) == 0)
        append(std::move(message));
}

void ChatLog::tellAccess(common::SystemMessage now, const std::string& technician) {
    using Notice = common::SystemMessage;
    std::optional<Notice> last;
    bool isAboutAnother = false;
    for (auto place = _items.size(); place-- > 0 && !last;) {
        const auto* const notice = std::get_if<SystemMessage>(&_items[place]);
        if (!notice || !isShown(place)) continue;
        // The notices before a transfer are about another technician.
        isAboutAnother |= notice->message == Notice::SessionTransferred;
        if (common::topicOf(notice->message) != common::SystemMessageTopic::Access) continue;
        last = notice->message;
        isAboutAnother |= notice->args != std::vector{technician};
    }
    if (last == Notice::ControlResumed) last = Notice::RemoteControlConnected;
    if (last == Notice::ScreenSharingResumed) last = Notice::RemoteViewConnected;
    const bool isPause = now == Notice::ScreenSharingPaused;
    const bool isNews = !isPause && (std::exchange(_isAccessAwaited, false) || isAboutAnother);
    if (!isNews && (last ? *last == now : !isPause && !_hasAccessBegun)) return;
    if (last == Notice::ScreenSharingPaused && !isPause)
        now = now == Notice::RemoteViewConnected ? Notice::ScreenSharingResumed : Notice::ControlResumed;
    const bool isBeginning = now == Notice::RemoteControlConnected || now == Notice::RemoteViewConnected;
    add(noticeNow(isBeginning ? common::SystemMessageType::Success : common::SystemMessageType::Alert, now,
                  {technician}));
}

bool ChatLog::isNew(const ChatMessage& message) const {
    return _heard.count(message.messageId) == 0;
}

void ChatLog::add(const ChatMessage& message) {
    _heard.insert(message.messageId);
    if (_kept.erase(message.messageId) == 0) append(message);
}

void ChatLog::add(const FileTransferItem& item) {
    _queue.push([this, item] { show(item); });
}

void ChatLog::show(const FileTransferItem& item) {
    const auto [known, isNew] = _files.emplace(item.info.guid, _items.size());
    if (isNew) return append(item);
    const auto place = known->second;
    std::get<FileTransferItem>(_items[place]).info = item.info;
    if (_areWindowsThere && place < _next && isShown(place)) send(item);
}

void ChatLog::sendHistory() {
    _areWindowsThere = true;
    _next = 0;
    goOn();
}

void ChatLog::goOn() {
    if (!_areWindowsThere || _isSending || !sendSome()) return;
    _isSending = true;
    _queue.push([this](bool& runAgain, std::uint32_t) { runAgain = _isSending = sendSome(); });
}

bool ChatLog::sendSome() {
    for (int i = 0; i < linesAtOnce && _areWindowsThere && _next < _items.size(); ++i, ++_next) {
        if (!isShown(_next)) continue;
        auto item = _items[_next];
        const bool isHistory = _next < _firstNew;
        if (auto* const line = std::get_if<ChatMessage>(&item)) line->history |= isHistory;
        if (auto* const file = std::get_if<FileTransferItem>(&item)) file->history |= isHistory;
        send(item);
    }
    _firstNew = std::max(_firstNew, _next);
    return _areWindowsThere && _next < _items.size();
}

void ChatLog::send(const IpcMessage& message) const {
    _ipcController.send(helper::ApplicationType::AttendedUi, persistence::json_serialize(message));
}

} // namespace solvane::service
