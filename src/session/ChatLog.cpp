#include "session/ChatLog.h"

#include <algorithm>
#include <utility>

#include "common/logging/Logger.h"

namespace solvane::service {
namespace {

using interprocess::ipcmessages::IpcMessage;

constexpr int linesAtOnce = 50;
constexpr std::size_t mostBytes = 32 << 20;
constexpr std::size_t leastSize = 1024;

} // namespace

ChatLog::ChatLog(interprocess::IIpcController& ipcController, common::ITaskQueue& queue)
    : _ipcController(ipcController), _queue(queue) {}

bool ChatLog::isFull() const {
    return _size > mostBytes;
}

void ChatLog::count(std::size_t textSize) {
    _size += leastSize + textSize;
    if (isFull()) common::Logger("ChatLog").error("The chat is full, what comes now is left out");
}

void ChatLog::add(SystemMessage message) {
    if (isFull()) {
        // Shown all the same: that the session is being recorded, say. But the windows would keep the id.
        message.messageId.clear();
    } else if (_systemMessageIds.insert(message.messageId).second) {
        count(0);
        _systemMessages.push_back(message);
    }
    send(std::move(message));
}

bool ChatLog::add(const ChatMessage& message) {
    if (isFull() || !_chatMessageIds.insert(message.messageId).second) return false;
    count(message.message.value.size());
    _chatMessages.push_back(message);
    _chatMessages.back().history = true;
    send(message);
    return true;
}

void ChatLog::add(const FileTransferItem& item) {
    _queue.push([this, item](bool&, std::uint32_t) { show(item); });
}

void ChatLog::show(const FileTransferItem& item) {
    const auto known = std::find_if(_files.begin(), _files.end(),
                                    [&](const auto& file) { return file.now.guid == item.info.guid; });
    if (known == _files.end()) {
        count(0);
        _files.push_back({item.info, item.info});
    } else {
        known->now = item.info;
    }
    send(item);
}

void ChatLog::sendHistory() {
    std::vector<std::pair<std::int64_t, IpcMessage>> history;
    history.reserve(_systemMessages.size() + _chatMessages.size() + _files.size() * 2);
    for (const auto& message : _systemMessages) history.emplace_back(message.time, message);
    for (const auto& message : _chatMessages) history.emplace_back(message.time, message);
    for (const auto& [atFirst, now] : _files) {
        history.emplace_back(atFirst.time, FileTransferItem{atFirst, true});
        if (now.status != atFirst.status) history.emplace_back(atFirst.time, FileTransferItem{now, true});
    }
    std::stable_sort(history.begin(), history.end(),
                     [](const auto& one, const auto& other) { return one.first < other.first; });
    const bool isSending = !_outgoing.empty();
    for (auto& [time, message] : history) _outgoing.push_back(std::move(message));
    if (!isSending && !_outgoing.empty())
        _queue.push([this](bool& runAgain, std::uint32_t) { runAgain = sendSome(); });
}

void ChatLog::send(IpcMessage message) {
    _outgoing.push_back(std::move(message));
    if (_outgoing.size() == 1) sendSome();
}

bool ChatLog::sendSome() {
    for (int i = 0; i < linesAtOnce && !_outgoing.empty(); ++i) {
        _ipcController.send(helper::ApplicationType::AttendedUi,
                            persistence::json_serialize(_outgoing.front()));
        _outgoing.pop_front();
    }
    return !_outgoing.empty();
}

} // namespace solvane::service
